#include "engine/scene/Outline.h"
#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/garden/nameables/Nameables.h"
#include "game/home/HomeScreen.h"
#include "game/map/Areas.h"
#include "game/map/ChooseProp.h"
#include "game/map/Map.h"
#include "game/story/Story.h"
#include "game/story/TaskText.h"
#include "game/ui/Button.h"
#include "game/video/Video.h"

using namespace story;

namespace {

const std::vector<std::string> actions{"ShowBars",
                                       "HideBars",
                                       "InterruptSkip",
                                       "ShowImage image=Story/LetterDry",
                                       "ShowImage image=Story/LetterDry doInitialFade=false preserveBlackBars",
                                       "HideImage",
                                       "HideImageWithoutFading",
                                       "Message message=Hello seconds=0.5",
                                       "ImageReveal imageAfter=Story/LetterDry",
                                       "ImageReveal imageAfter=Story/LetterDry mode=ControlledByMapActions",
                                       "ImageRevealSetProgress percentage=50 duration=0.6",
                                       "HideImageReveal",
                                       "DayNight to=FadeToNight duration=0.5",
                                       "Wait seconds=0.3",
                                       "Fade to=FadeToBlack",
                                       "Fade to=FadeToMap",
                                       "ChangeProp prop=Well look=2",
                                       "Choose prop=Well",
                                       "Odrin: Yes.",
                                       "Juno happy: No!",
                                       "CloseDialog",
                                       "Speak who=Juno text=Hey seconds=0.4",
                                       "StopSpeak who=Juno",
                                       "Move who=Juno at=[300,-200]",
                                       "Disable what=Juno",
                                       "Enable what=Juno",
                                       "SetName nameable=Boat title=Who",
                                       "PlayVideo video=OldDays",
                                       "Split image=Story/Carving",
                                       "CloseSplit",
                                       "ShowTemplate template=Story/TreasureMapView",
                                       "HideTemplate tapToContinue",
                                       "MultiTap prompt=Where\n    Tap at=[10,10] isCorrect \"Juno: There!\"",
                                       "StoryChoices from=Cake question=What",
                                       "ShowSkip",
                                       "HideSkip",
                                       "WaitForAreasLoad",
                                       "UpgradeProp prop=Well",
                                       "SyncPropVariations prop=Well like=Well",
                                       "Zoom at=Well duration=0.4",
                                       "CameraShake duration=0.5",
                                       "PfCameraShake duration=0.5",
                                       "Place who=Juno at=[100,-100]",
                                       "Follow who=Juno whom=Pemmet",
                                       "StopFollow who=Juno",
                                       "WaitTillNotMoving who=Juno",
                                       "Stay who=Juno dontWait",
                                       "StayAll dontWait",
                                       "Parent who=Juno on=Well",
                                       "Parent who=Juno",
                                       "PlayAnimation who=Juno plays=Wave",
                                       "StopAnimation who=Juno",
                                       "Music music=Audio/Music/Memory",
                                       "StopMusic",
                                       "LightingTheme theme=Autumn",
                                       "PostProcessingProfile profile=Memory",
                                       "PostProcessingProfile ends"};

// Some wait for the one before, others don't.
std::string AnyTask(std::mt19937& random) {
    std::string text = "task \"Any\"\n";
    for (auto count = 3 + random() % 8; count > 0; --count) {
        std::string line = actions[random() % actions.size()];
        if (random() % 2 && !line.contains(": ") && !line.contains("dontWait"))
            line.insert(std::min(line.find('\n'), line.size()), " dontWait");
        text += line + "\n";
    }
    return text;
}

// Whatever the player is asked.
void Answer(features::TestGame& game) {
    if (auto talk = game.View<DialogOverlayView>()) talk->Dismissed.Raise();
    if (auto picture = game.View<ImageRevealView>()) picture->Tapped.Raise();
    if (auto film = game.View<video::PlayVideoView>()) film->SkipClicked.Raise();
    if (auto form = game.View<features::nameables::NameForm>()) form->ConfirmClicked.Raise();
    if (auto shown = game.View<MapActionTemplateView>()) shown->DismissClicked.Raise();
    if (auto question = game.View<StoryChoiceSelectionView>()) question->Close(0);
    if (auto choice = game.View<map::ChoosePropView>()) choice->Confirmed.Raise();
    if (auto search = game.View<MultiTapView>())
        if (const auto places = search->GetObject().FindAllBelow<ui::UIButton>(); !places.empty())
            places.front()->Clicked.Raise(*places.front());
}

}  // namespace

TEST(AnyTaskTest, WhateverATaskDoesAtOnceItEndsAndLeavesTheGarden) {
    features::TestGame game;
    game.frameTime = 1 / 20.f;
    game.Get<StorySystem>();
    game.Get<features::nameables::Nameables>();
    auto& stories = game.Get<StorylineProgressionCollection>();
    stories.BuildStorylines();
    stories.InitializeStorylines();
    auto& map = game.ShowMap();
    const std::string outline = R"(object garden +MapArea
    object Juno +MapObjectID +MapMoveable +MapSpeaker +MapDisablable
    object Well +MapObjectID +MapProp defaultVariationID=1 +PropAnimator
        object Old +MapPropVariation id=1
        object New +MapPropVariation id=2 icon=Bench1)";
    const auto garden = engine::Template::Read(engine::ReadOutline(outline, "garden"), "garden");
    map.GetMap().AddArea(garden->Create());
    const ITaskInfo info{.ID = "Any", .StorylineId = "Main", .MapId = "Main", .Chapter = 1};
    auto& events = game.Get<TaskRunEvents>();

    for (unsigned seed = 0; seed < 300 && !HasFailure(); ++seed) {
        std::mt19937 random(seed);
        const std::string text = AnyTask(random);
        SCOPED_TRACE(text);
        const auto task = engine::Template::Read(ReadTask(text, "Any"), "Any");
        const auto run = std::make_shared<TaskRunContext>(*task->Root().Get<MapTask>(), info, map);
        ActionsRunner runner(run, game.Get<MapActionLogicRegistry>(), events, game.Get<SkipController>());
        Fiber playing{FiberBucket::Update};
        playing.Start(runner.RunActions(run->Task.GetActions()));
        const int skipped = random() % 3 ? -1 : static_cast<int>(random() % 60);
        try {
            for (int frame = 0; frame < 2000 && !playing.IsTerminated(); ++frame) {
                if (frame == skipped) events.SkipClicked.Raise();
                if (frame % 7 == 3) Answer(game);
                game.Frames(1);
            }
        } catch (const std::exception& error) {
            ADD_FAILURE() << error.what();
        }
        EXPECT_TRUE(playing.IsTerminated());
        playing.Terminate();
        game.Get<StoryEvents>().TaskEnded.Raise(info);
        game.Seconds(2);
        EXPECT_TRUE(map.GetMap().Visible());
        EXPECT_FALSE(game.View<StoryImageView>() || game.View<ImageRevealView>() || game.View<BarsView>() ||
                     game.View<SplitView>() || game.View<DialogOverlayView>() || game.View<video::PlayVideoView>());
        EXPECT_FALSE(game.Get<DialogPlayer>().IsDialogRunning());
        game.Get<views::UIViewManager>().SetFrontFill(0);
    }
}
