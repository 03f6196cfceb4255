// Plays the story as it is written, in the garden as it is. Whoever skips, leaves or loses the game in the middle of a task
// must find the garden as if he had watched it, or as it was before. Only some of all moments are tried;
//
//     KILLS=1000 ./test game/story        # each action of each task

#include "game/story/Story.h"

#include "engine/base/Files.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/input/Input.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "engine/scene/Scene.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/audio/Music.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/garden/nameables/Nameables.h"
#include "game/features/garden/pets/MapPets.h"
#include "game/foundation/Localization.h"
#include "game/home/HomeStory.h"
#include "game/map/ChooseProp.h"
#include "game/map/Lighting.h"
#include "game/map/MapCamera.h"
#include "game/map/Profiles.h"
#include "game/map/Residents.h"
#include "game/persistence/UserSettings.h"
#include "game/story/ChapterDownloads.h"
#include "game/story/Places.h"
#include "game/story/spare/QuietDownloads.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"
#include "game/video/Video.h"

using namespace story;
using features::TestGame;
using foundation::L, foundation::LanguageCode;

namespace {

class StoryTest : public testing::Test {
protected:
    using Garden = std::map<std::string, std::string>;  // all that can be seen of it

    StoryTest() {
        game.frameTime = 0.1f;
        Open();
    }

    // A start of the game, up to the garden; the story has not gone on yet.
    void Open() {
        game.Get<AreaUnlockSystem>();
        game.Get<features::pets::PetInventorySystem>();
        game.Get<features::pets::MapPetSystem>();
        game.Get<features::nameables::Nameables>();
        home = &game.Get<home::HomeStory>();
        screen = game.Get<home::MainMapStateFactory>().CreateState();
        Fiber loading(game.Get<map::MapLoader>().LoadMap("Main"));
        game.Frames(10);
        main = &game.Get<StorylineProgressionCollection>().GetMainStorylineProgression();
        auto& events = game.Get<StoryEvents>();
        started = On(events.TaskStarted, [this] { isPlaying = true; });
        ended = On(events.TaskEnded, [this] { isPlaying = false; });
        game.Get<TaskRunEvents>().CustomSkipMapActionCriteria = [this](auto&) {
            ++begun;
            return CustomSkipMapActionOption::Default;
        };
    }
    void Enter() {
        game.Get<FlowStack>().Push(screen);
        while (!screen->IsMapIdle()) game.Frames(1);
    }
    void Kill() {
        screen.reset();
        game.Kill();
        Open();
    }

    Garden Look() {
        Garden seen;
        auto& areas = screen->GetMap().AreasService;
        for (auto* one : areas.IterateComponents<map::MapObjectID>())
            seen[one->Id()] = one->GetObject().IsActive() ? "there" : "hidden";
        for (auto* prop : areas.IterateComponents<map::MapProp>())
            seen[map::IdOf(*prop)] += fmt::format(" look {}", prop->CurrentVariationId());
        for (auto* who : areas.IterateComponents<map::Map3DModel>())
            if (auto* body = who->GetObject().Get<map::MapMoveable>();
                body && !who->GetObject().Get<features::pets::MapPet>()) {
                const Vec3 place = body->TargetPosition(), to = body->Direction();
                seen[map::IdOf(*who)] += fmt::format(" at {:.0f} {:.0f} turned to {:.1f} {:.1f} on {}", place.x,
                                                     place.z, to.x, to.z, who->GetObject().Parent()->name);
            }
        const auto profile = game.Get<map::PostProcessingProfileStack>().PostProcessingProfile();
        seen["light"] = fmt::format("{:.2f} {} {}", map::MapLighting::Darkness(),
                                    map::MapLightingSetup::Get().CurrentTheme(), profile ? profile->name : "");
        seen["black"] = std::to_string(game.Get<views::UIViewManager>().FrontFill());
        seen["stars"] = std::to_string(game.Get<economy::InventoryService>().GetAmount("star"));
        seen["map"] = screen->GetMap().CurrentMap;
        return seen;
    }
    // Of what is there in both: places come one after the other. Whoever leaves early may still be on the map before.
    static std::string Differences(const Garden& expected, const Garden& seen) {
        std::string all;
        if (expected.at("map") != seen.at("map")) return all;
        for (auto& [what, how] : expected)
            if (auto found = seen.find(what); found != seen.end() && found->second != how)
                all += fmt::format("\n  {}: {}\n    in place of {}", what, found->second, how);
        return all;
    }

    // Somebody who only wants to go on.
    void TapWhateverThereIs() {
        if (auto view = game.View<DialogOverlayView>()) view->Dismissed.Raise();
        if (auto view = game.View<map::ChoosePropView>(); view && view->ManualSelectionEnabled) {
            auto cards = view->fixedContainer->GetObject().FindAllBelow<map::ChoosePropVariationButton>();
            view->SelectVariation(*cards.front()->Variation);
            view->Confirmed.Raise();
        }
        if (auto view = game.View<MultiTapView>())
            for (auto* button : view->GetObject().FindAllBelow<ui::UIButton>()) button->Clicked.Raise(*button);
        if (auto view = game.View<StoryChoiceSelectionView>()) view->Close(0);
        if (auto view = game.View<ImageRevealView>()) view->Tapped.Raise();
        if (auto view = game.View<features::nameables::NameForm>()) view->ConfirmClicked.Raise();
    }

    LoadedTask Load(const ITaskInfo& info) {
        LoadedTask loaded;
        auto load = [to = &loaded, from = &game.Get<ChapterTaskLoader>(), task = &info](this auto) -> Routine<> {
            *to = co_await from->LoadTask(task);
        };
        for (Fiber loading(load()); !loaded.task;) game.Frames(1);
        return loaded;
    }

    // Actions that are played by themselves, beside any task.
    template <class T> T& Action() {
        if (!alone) alone.emplace(engine::Object::Create("Task").Add<MapTask>(), *main->AllTasks().front(), *screen);
        return alone->Task.GetObject().Add<T>();
    }
    Routine<> Play(MapAction& action) { return game.Get<MapActionLogicRegistry>().Run(action, *alone); }

    // The next one does not begin at once. False if there is no such day.
    bool OpenDay(int chapter) {
        game.Get<persistence::UserSettings>().GetSettings<ReleasedChaptersState>()->MaxReleasedChapters["Main"] =
            chapter;
        main->JumpTo(chapter);
        return !main->AllTasks().empty();
    }
    // From behind the line that begins so, until somebody speaks.
    void ReadFurtherDown(int day, const std::string& task, const std::string& start) {
        const std::string folder = fmt::format("assets/bundles/Story_Main_{:02}/", day);
        const std::string text =
            *engine::Files::Read(folder + engine::Files::List(folder, "*-" + task + ".task").at(0));
        const size_t found = text.find("\n" + start);
        ASSERT_NE(found, text.npos) << task << " has no line " << start;
        const auto line = static_cast<int>(std::count(text.begin(), text.begin() + found + 1, '\n')) + 2;
        Enter();
        OpenDay(day);
        EXPECT_EQ(game.Get<StoryProgressCheater>().GoTo(day, task, true, line), "");
        while (!game.View<DialogOverlayView>()) game.Frames(1);
    }

    // The garden just before this task, with everybody at home.
    const ITaskInfo& Prepare(int chapter, size_t task) {
        constexpr int stars = 9;
        home->controller.reset();
        Fiber loading(game.Get<map::MapLoader>().LoadMap("Main"));
        while (!loading.IsTerminated()) game.Frames(1);
        OpenDay(chapter);
        main->JumpTo(chapter, main->AllTasks()[task]);
        game.Get<StoryProps>().ResetPropStateForStorylineProgress(*main);
        game.Get<StoryEvents>().TaskJumpedTo.Raise();
        game.Get<economy::InventoryService>().Set("star", stars, std::nullopt);
        map::MapLighting::SetDarkness(0);
        map::MapLightingSetup::Get().SetTheme({});
        for (auto* who : screen->GetMap().AreasService.IterateComponents<map::MapMoveable>()) {
            auto* model = who->GetObject().Get<map::Map3DModel>();
            if (!model) continue;
            auto [place, _] = homes.try_emplace(map::IdOf(*who), who->Position(), who->Direction());
            who->StopFollow();
            who->Halt();
            who->SetPosition(place->second.first);
            who->SetDirection(place->second.second);
            model->StopAnimation();
        }
        return *main->AllTasks()[task];
    }

    void Begin(const ITaskInfo& task) {
        begun = 0;
        tunes.clear();
        screen->MainScreenAcquired.Raise();  // an intro begins by itself
        if (task.ActionType != TaskType::Intro)
            game.Get<StoryEvents>().TaskCompletedByCurrency.Raise(task, TaskCost{"star", task.StarsRequired, "Test"});
        game.Frames(1);
        // The buttons go first, and new places open.
        for (int frame = 0; !isPlaying && begun == 0 && frame < 300; ++frame) game.Frames(1);
    }
    // Up to the first moment at which so many actions have begun. False if the task has ended before.
    bool PlayUntil(int actions) {
        for (int frame = 0; isPlaying && begun < actions; ++frame) {
            if (frame == 3000) throw std::runtime_error("it never ends");
            TapWhateverThereIs();
            game.Frames(1);
            const auto* music = game.Get<audio::MusicTrackStack>().Playing();
            tunes[begun] = music ? music->name : "";
        }
        return isPlaying;
    }
    // Before anybody walks away.
    void AwaitLight() {
        const float usual = std::exchange(game.frameTime, 1 / 30.f);
        game.Frames(5);
        while (game.Get<views::UIViewManager>().FrontFill() > 0) game.Frames(1);
        game.frameTime = usual;
    }
    void PlayToTheEnd() { PlayUntil(1000); }

    // What stands before the face of somebody on the map, if he can be seen at all.
    std::set<std::string> WhatHides(const std::string& who) {
        constexpr int samples = 5;
        constexpr float face = 18, aboveNeck = 20;  // half of it, and its middle
        std::set<std::string> all;
        auto& areas = screen->GetMap().AreasService;
        auto* person = areas.GetMapComponent<map::Map3DModel>(who);
        if (!person || !person->Figure()) return all;
        auto& view = map::ClientGameSetup::Get();
        const Vec3 head = person->Figure()->BonePosition("Head") + Vec3(0, aboveNeck, 0);
        const Vec2 middle(view.FromWorld(head));
        const auto distance = [&](auto& one) { return glm::dot(view.Forward(), one.GetTransform().Position()); };
        std::map<std::string, int> hidden;
        for (int i = 0; i < samples * samples; ++i) {
            const Vec2 at = middle + face * (Vec2(i % samples, i / samples) / 2.f - 1.f);
            for (auto* other : areas.IterateComponents<map::Map3DModel>())
                if (other != person && other->Figure() && other->Figure()->tint.a > 0 &&
                    distance(*other) < distance(*person) &&
                    other->Figure()->Extent().Contains(at - Vec2(view.FromWorld(other->GetTransform().Position()))))
                    ++hidden[map::IdOf(*other)];
            for (auto* picture : areas.IterateComponents<map::MapProjectedImage>())
                if (picture->zLayer == map::MapZLayer::Upright && !picture->isBackground && picture->IsVisible() &&
                    distance(*picture) - picture->order < distance(*person) && picture->IsOpaqueAt(at))
                    ++hidden[picture->SpriteName()];
        }
        for (auto& [what, count] : hidden)
            if (count > samples * samples / 4) all.insert(what);
        if (IsBehindPortrait(head)) ++behindPortraits;
        return all;
    }

    // Of people, as it looks from here: one stands on the head of the other.
    bool IsInTower(const std::string& who) {
        constexpr Vec2 body{60, 115};
        const auto feet = [&](auto& one) {
            return Vec2(map::ClientGameSetup::Get().FromWorld(one.GetTransform().Position())) / body;
        };
        auto& areas = screen->GetMap().AreasService;
        auto* person = areas.GetMapComponent<map::MapResident>(who);
        return person && std::ranges::any_of(areas.IterateComponents<map::MapResident>(), [&](auto* other) {
                   const Vec2 apart = glm::abs(feet(*other) - feet(*person));
                   const auto* figure = other->GetObject().template Get<map::Map3DModel>()->Figure();
                   return other->home == 0 && figure && figure->tint.a > 0 && apart.x < 0.35f && apart.y > 0.7f &&
                          apart.y < 1.5f;
               });
    }

    bool IsOnScreen(const engine::Component& thing) {
        auto* screens = ui::UICamera::FindCameraForLayer(thing.GetObject().layer);  // none for the map
        auto& camera = screens ? screens->GetCamera() : *screen->GetMap().Camera.CachedCamera();
        const Vec2 at(camera.WorldToScreen(thing.GetTransform().Position()));
        return glm::clamp(at, Vec2(0), engine::Device::ScreenSize()) == at;
    }
    // Those of the right places, once they are there.
    static std::vector<ui::UIButton*> RightButtons(const MultiTapView& view, const MapActionMultiTap& search) {
        const auto buttons = view.GetObject().FindAllBelow<ui::UIButton>();
        std::vector<ui::UIButton*> right;
        for (size_t i = 0; i < buttons.size(); ++i)
            if (search.taps.at(i).isCorrect) right.push_back(buttons[i]);
        return right;
    }

    // Those who talk are large, before the map.
    bool IsBehindPortrait(const Vec3& face) {
        auto* dialog = engine::Scene::FindFirst<DialogOverlayView>();
        if (!dialog) return false;
        const Vec2 seen(screen->GetMap().Camera.CachedCamera()->WorldToScreen(face));
        auto& camera = ui::UICamera::FindCameraForLayer(dialog->GetObject().layer)->GetCamera();
        for (auto* figure : {dialog->left.Get(), dialog->right.Get()}) {
            if (!figure->GetObject().IsActive()) continue;
            for (auto& piece : figure->GetSkeleton().Pieces()) {
                Vec2 low(FLT_MAX), high(-FLT_MAX);
                for (auto& corner : piece.vertices) {
                    const Vec2 at(camera.WorldToScreen(figure->GetTransform().PointToWorld(corner.position)));
                    low = glm::min(low, at);
                    high = glm::max(high, at);
                }
                if (glm::clamp(seen, low, high) == seen) return true;
            }
        }
        return false;
    }

    // `tries` gets a task and a number of actions; it answers false if there are not so many.
    void ForSomeMoments(int count, const std::function<bool(int chapter, size_t task, int actions)>& tries) {
        constexpr int all = 1000;
        const int every = std::max(1, all / (getenv("KILLS") ? atoi(getenv("KILLS")) : count));
        int moment = 0;
        for (int chapter = 1; OpenDay(chapter); ++chapter)
            for (size_t task = 0, tasks = main->AllTasks().size(); task < tasks; ++task)
                for (int actions = 1; actions < 30; ++actions)
                    if (++moment % every == 0 && !tries(chapter, task, actions)) break;
    }

    TestGame game;
    std::shared_ptr<home::MainMapState> screen;
    home::HomeStory* home = nullptr;
    StorylineProgression* main = nullptr;
    std::optional<TaskRunContext> alone;
    std::map<std::string, std::pair<Vec3, Vec3>> homes;
    int begun = 0;                     // actions of the task that plays
    std::map<int, std::string> tunes;  // that were heard last while these played
    int behindPortraits = 0;           // who spoke
    bool isPlaying = false;
    On started, ended;
};

}  // namespace

TEST_F(StoryTest, WhoSkipsAtAnyActionSeesTheSameAsWhoWatches) {
    const int every = getenv("KILLS") ? 1 : 25;  // of all actions
    game.frameTime = 0.5f;
    Enter();
    int moment = 0, skipped = 0;
    for (int chapter = 1; OpenDay(chapter); ++chapter)
        for (size_t index = 0, tasks = main->AllTasks().size(); index < tasks; ++index) {
            Begin(Prepare(chapter, index));
            PlayToTheEnd();
            const auto watched = Look();
            const auto heard = tunes;
            const int all = begun;
            for (int actions = 1; actions <= all; ++actions) {
                if (++moment % every != 0) continue;
                auto& task = Prepare(chapter, index);
                Begin(task);
                const bool skips = PlayUntil(actions) && game.Get<SkipController>().CanSkip();
                if (skips) game.Get<TaskRunEvents>().SkipClicked.Raise();
                PlayToTheEnd();  // also what can't be skipped, or the next task would begin in the middle of it
                if (!skips) continue;
                ++skipped;
                EXPECT_EQ(Differences(watched, Look()), "")
                    << "skips " << task.ID << " after " << actions << " actions";
                for (auto& [action, tune] : tunes)
                    if (const auto usual = heard.find(action); action > actions && usual != heard.end())
                        EXPECT_EQ(tune, usual->second) << "at action " << action << " of " << task.ID;
            }
        }
    EXPECT_GT(skipped, moment / every / 2);
}

TEST_F(StoryTest, WhoLeavesSeesTheSameAsWhoWatches) {
    Enter();
    ForSomeMoments(20, [&](int chapter, size_t index, int actions) {
        Begin(Prepare(chapter, index));
        PlayToTheEnd();
        auto watched = Look();
        auto& task = Prepare(chapter, index);
        Begin(task);
        if (!PlayUntil(actions)) return false;
        screen->MainScreenLost.Raise();
        screen->MainScreenAcquired.Raise();
        if (screen->IsStoryInProgress()) return true;  // already the next one
        AwaitLight();
        EXPECT_EQ(Differences(watched, Look()), "") << "leaves " << task.ID << " after " << begun << " actions";
        return true;
    });
}

TEST_F(StoryTest, WhoeverTalksAndWhateverCanBeChosenIsSeen) {
    constexpr int patience = 200;  // frames until all have arrived
    int lines = 0;
    std::set<std::string> outside;  // tasks in which somebody talks who is not on the screen
    std::set<std::string> towers;
    Enter();
    const MapActionDialog* said = nullptr;
    const MapActionMultiTap* search = nullptr;
    game.Get<TaskRunEvents>().CustomSkipMapActionCriteria = [&](auto& action) {
        if (auto* asked = dynamic_cast<const MapActionMultiTap*>(&action)) search = asked;
        if (auto* line = dynamic_cast<const MapActionDialog*>(&action)) said = line;
        return CustomSkipMapActionOption::Default;
    };
    auto isSomebodyWalking = [&] {
        return std::ranges::any_of(screen->GetMap().AreasService.IterateComponents<map::Map3DModel>(), [](auto* one) {
            auto* body = one->GetObject().template Get<map::MapMoveable>();
            return body && body->IsMoving();
        });
    };
    auto watch = [&](const std::string& scene, const std::function<bool()>& lasts) {
        for (; lasts(); game.Frames(1)) {
            if (auto* line = std::exchange(said, nullptr)) {
                SCOPED_TRACE(fmt::format("{}, line {}: {}", scene, line->line, line->speaker));
                ++lines;
                for (int frame = 0; frame < patience && isSomebodyWalking(); ++frame) game.Frames(1);
                EXPECT_EQ(WhatHides(line->speaker), std::set<std::string>());
                auto* who = screen->GetMap().AreasService.GetMapComponent<map::Map3DModel>(line->speaker);
                if (who && !IsOnScreen(*who)) outside.insert(scene);
                if (IsInTower(line->speaker)) towers.insert(scene);
            }
            if (auto view = game.View<map::ChoosePropView>(); view && view->ManualSelectionEnabled)
                for (auto* card : view->GetObject().FindAllBelow<map::ChoosePropVariationButton>())
                    EXPECT_TRUE(IsOnScreen(*card->Variation)) << scene << ": " << card->Variation->GetObject().name;
            if (auto view = game.View<MultiTapView>(); view && search)
                for (auto* button : RightButtons(*view, *search)) {
                    EXPECT_TRUE(IsOnScreen(*button)) << scene << ": " << button->GetObject().name;
                    search = nullptr;
                }
            TapWhateverThereIs();
        }
    };
    for (int chapter = 1; OpenDay(chapter); ++chapter)
        for (size_t index = 0, tasks = main->AllTasks().size(); index < tasks; ++index) {
            auto& task = Prepare(chapter, index);
            Begin(task);
            watch(task.ID, [&] { return isPlaying; });
        }
    Prepare(2, 1);
    screen->MainScreenAcquired.Raise();
    for (std::string scene : {"Intro", "OutroWin", "OutroLose"}) {
        Fiber fair(home->PlayTask("MergeBoardFeature", scene));
        watch(scene, [&] { return !fair.IsTerminated(); });
    }
    EXPECT_FALSE(search) << "he finds the right place";
    const std::set<std::string> intended{"Main/1/Hedge", "Main/2/Tin",      "Main/4/Frost",
                                         "Main/5/Arbor", "Main/5/Pavilion", "Main/6/Sofa"};
    EXPECT_EQ(outside, intended)
        << "whoever else talks out of the picture needs a Zoom before his line; here stand those who call "
           "from elsewhere, or show us something";
    EXPECT_EQ(towers, std::set<std::string>());
    EXPECT_LT(behindPortraits, lines / 10) << "only where more stand together than there is room for";
}

TEST_F(StoryTest, TheGardenGrowsDarkBeforeSomethingElseTakesItsPlace) {
    game.frameTime = 0.5f;
    Enter();
    const auto isCovered = [&] { return game.View<StoryMessageView>() || !screen->GetMap().Visible(); };
    int covers = 0;
    for (int chapter = 1; OpenDay(chapter); ++chapter)
        for (size_t index = 0, tasks = main->AllTasks().size(); index < tasks; ++index) {
            auto& task = Prepare(chapter, index);
            for (Begin(task); isPlaying;) {
                const float darkness = game.Get<views::UIViewManager>().FrontFill();
                const bool wasCovered = isCovered();
                TapWhateverThereIs();
                game.Frames(1);
                if (wasCovered || !isCovered()) continue;
                ++covers;
                EXPECT_GT(darkness, 0.9f) << task.ID;
            }
        }
    EXPECT_GT(covers, 5);
}

// It costs no star, and he can play it again.
TEST_F(StoryTest, WhoLosesTheGameInATaskFindsTheGardenAsItWasBefore) {
    ForSomeMoments(2, [&](int chapter, size_t index, int actions) {
        Prepare(chapter, index);
        game.Get<persistence::UserSettings>().SaveLocalSettings();
        game.Frames(1);
        Kill();
        const auto before = Look();
        Enter();
        const auto* task = main->AllTasks()[index];
        Begin(*task);
        if (!PlayUntil(actions)) return false;
        SCOPED_TRACE(fmt::format("kills {} after {} actions", task->ID, begun));
        Kill();
        EXPECT_EQ(Differences(before, Look()), "");
        EXPECT_FALSE(main->IsTaskCompleted(main->AllTasks()[index]->ID));
        return true;
    });
}

// The star is not spent either.
TEST_F(StoryTest, WhoClosesTheGameWhileHeIsAskedForALookIsAskedAgain) {
    Enter();
    const auto& task = Prepare(2, 1);
    Begin(task);
    while (!game.View<map::ChoosePropView>()) {
        if (auto view = game.View<DialogOverlayView>()) view->Dismissed.Raise();
        game.Frames(1);
    }
    const std::string name = task.ID;
    engine::Application::Quit();
    screen.reset();
    game.Away(60);
    engine::TakeBackQuit();
    Open();
    EXPECT_FALSE(main->IsTaskCompleted(name));
    EXPECT_EQ(Look()["stars"], "9");
    EXPECT_FALSE(screen->GetMap().AreasService.GetMapComponent<map::MapProp>("TreeHouse")->IsBuilt());
}

TEST_F(StoryTest, ADayThatBeginsOnAnotherMapComesOutOfTheDark) {
    Enter();
    const auto& morning = Prepare(6, 0);
    Fiber loading(game.Get<map::MapLoader>().LoadMap("Hill"));
    while (!loading.IsTerminated()) game.Frames(1);
    Begin(morning);
    const auto& black = game.Get<views::UIViewManager>();
    while (black.FrontFill() < 1) game.Frames(1);
    while (!game.View<StoryMessageView>()) {
        EXPECT_EQ(black.FrontFill(), 1);
        game.Frames(1);
    }
    PlayToTheEnd();
    EXPECT_EQ(screen->GetMap().CurrentMap, "Main");
    EXPECT_EQ(black.FrontFill(), 0);
}

TEST_F(StoryTest, WhoIsPutSomewhereFacesWhereHeShallAtOnce) {
    Enter();
    auto& who = *screen->GetMap().AreasService.GetMapComponent<map::MapMoveable>("Odrin");
    auto& place = Action<MapActionPlace>();
    place.moveableId = "Odrin";
    for (float angle : {0.f, 170.f}) {
        place.angle = angle;
        Fiber placed(Play(place));
        EXPECT_GT(glm::dot(who.GetTransform().DirectionToWorld({0, 0, 1}), who.Direction()), 0.999f) << angle;
    }
}

TEST_F(StoryTest, AThingMovesOnceItsPlaceHasCome) {
    Enter();
    auto& look = Action<MapActionZoom>();
    look.objectId = "Signpost";
    look.teleport = true;
    auto& turn = Action<MapActionPlayAnimation>();
    turn.map3dModelId = "Windsock";
    turn.animation = "West";
    const auto windsock = [&] {
        return screen->GetMap().AreasService.GetMapComponent<map::MapAnimationPlayer>("Windsock");
    };
    screen->GetMap().AreaSceneController.UnloadInvisibleAreas();
    ASSERT_FALSE(windsock());
    Fiber looking(Play(look)), turning(Play(turn));
    for (int frame = 0; frame < 100 && !windsock(); ++frame) game.Frames(1);
    game.Frames(3);
    ASSERT_TRUE(windsock());
    EXPECT_EQ(windsock()->GetCurrentPlayingAnimationId(), "West");
}

TEST_F(StoryTest, WhoIsSentElsewhereOnHisWayGoesThere) {
    Enter();
    auto& camera = screen->GetMap().Camera;
    camera.LimitsEnabled = false;
    camera.SetPosition(camera.Position() + Vec3(9000, 0, 0));  // nobody sees him, so he need not walk all of it
    auto& who = *screen->GetMap().AreasService.GetMapComponent<map::MapMoveable>("Odrin");
    const auto move = [&](Vec2 to) {
        auto& action = Action<MapActionMove>();
        action.moveableId = "Odrin";
        action.target = to;
        return Play(action);
    };
    Fiber first(move({1672, -828})), second(move({1000, -828}));
    for (int frame = 0; frame < 300 && !second.IsTerminated(); ++frame) game.Frames(1);
    EXPECT_TRUE(second.IsTerminated());
    EXPECT_NEAR(who.Position().x, 1000, 1);
}

TEST_F(StoryTest, WhoBeginsATaskFurtherDownFindsBuiltWhatIsChosenBefore) {
    ReadFurtherDown(2, "Tin", "Choose prop=Picnic");
    EXPECT_TRUE(screen->GetMap().AreasService.GetMapComponent<map::MapProp>("Picnic")->IsBuilt());
    EXPECT_EQ(game.Get<map::PropsModel>().GetPropSkin("Picnic"), -1) << "nobody has chosen yet";
}

TEST_F(StoryTest, AnIntroCanAlsoBeginFurtherDown) {
    constexpr int whenAllAreThere = 10;
    Enter();
    OpenDay(2);
    for (int time = 0; time < 2; ++time) {  // once more while it plays
        EXPECT_EQ(game.Get<StoryProgressCheater>().GoTo(2, "Morning", true, whenAllAreThere), "");
        game.Frames(1);
        while (!game.View<DialogOverlayView>()) {
            game.Frames(1);
            ASSERT_FALSE(game.View<StoryMessageView>()) << "the day's title";
        }
    }
    PlayToTheEnd();
    EXPECT_TRUE(main->IsTaskCompleted(main->AllTasks()[0]->ID));
    game.Seconds(3);
    EXPECT_FALSE(isPlaying);
}

TEST_F(StoryTest, WhoMistypesATaskStaysWhereHeIs) {
    Enter();
    OpenDay(2);
    const int day = main->CurrentChapter();
    EXPECT_TRUE(game.Get<StoryProgressCheater>().GoTo(3 - day, "Swingg", false).contains("has no task 'Swingg'"));
    EXPECT_EQ(main->CurrentChapter(), day);
}

TEST_F(StoryTest, WhoZoomsAsATaskEndsDoesNotLoseHisPlace) {
    constexpr int lastLine = 25;
    game.frameTime = 1 / 60.f;
    Enter();
    OpenDay(2);
    EXPECT_EQ(game.Get<StoryProgressCheater>().GoTo(2, "Swing", true, lastLine), "");
    while (!isPlaying) game.Frames(1);
    while (isPlaying) game.Frames(1);
    game.Frames(6);
    auto& camera = screen->GetMap().Camera;
    const Vec2 window = engine::Device::ScreenSize(), middle = window * Vec2(0.3f, 0.75f);
    const auto seenThere = [&] {  // a place of the map's pictures
        const Rect view = camera.View();
        return Vec2(view.x, view.y) + middle / window * Vec2(view.width, view.height);
    };
    engine::Input::PointerDown(0, middle);
    engine::Input::PointerDown(1, middle + Vec2(60, 0));
    const Vec2 held = seenThere();
    for (int i = 1; i < 40; ++i) {
        engine::Input::PointerMoved(0, middle - Vec2(4 * i, 0));
        engine::Input::PointerMoved(1, middle + Vec2(60 + 4 * i, 0));
        game.Frames(1);
    }
    EXPECT_LT(glm::distance(seenThere(), held), 60);
    engine::Input::Reset();
}

TEST_F(StoryTest, WhoBeginsATaskInTheMiddleOfItsMusicHearsIt) {
    ReadFurtherDown(3, "Lantern", "Music ");
    const auto* music = game.Get<audio::MusicTrackStack>().Playing();
    ASSERT_TRUE(music);
    EXPECT_TRUE(music->name.ends_with("Memory")) << music->name;
}

TEST_F(StoryTest, WhoBeginsATaskBehindItsFilmIsNotLeftInTheDark) {
    ReadFurtherDown(3, "Bridge", "PlayVideo ");
    EXPECT_EQ(game.Get<views::UIViewManager>().FrontFill(), 0);
}

TEST_F(StoryTest, WhatHeHasDecidedHoldsIfHeLeavesBeforeItHasPlayed) {
    Enter();
    OpenDay(1);
    const auto& tasks = main->AllTasks();
    const auto cake = std::ranges::find_if(tasks, [](auto* one) { return one->TemplateFileName == "5-Cake"; });
    Begin(Prepare(1, cake - tasks.begin()));
    while (!game.View<StoryChoiceSelectionView>()) {
        TapWhateverThereIs();
        game.Frames(1);
    }
    game.View<StoryChoiceSelectionView>()->Close(0);
    game.Seconds(2);
    ASSERT_TRUE(isPlaying);
    screen->MainScreenLost.Raise();
    EXPECT_TRUE(
        game.Get<StorylineProgressionCollection>().GetStorylineByIdentifier("Cake").IsTaskCompleted("Cake/1/Keep"));
    game.Get<persistence::UserSettings>().SaveLocalSettings();
    game.Frames(1);
    Kill();
    EXPECT_EQ(game.Get<map::PropsModel>().GetPropSkin("Cake"), 1) << "under glass";
}

TEST_F(StoryTest, WhatHeBuildsWithoutATaskIsStillThereAtTheNextStart) {
    OpenDay(2);
    std::map<std::string, int> chosen;
    for (auto& thing : game.Get<content::IVistelAssetLoader>().LoadAsset<map::PropsDatabase>()->props)
        if (thing.isFree) chosen[thing.id] = thing.GetFirstPickableVariation()->id;
    ASSERT_TRUE(chosen.contains("Sofa")) << "a task of the sixth day asks about it, too";
    chosen["TreeHouse"] = -1;  // that is the story's: its task was lost on its way
    for (auto& [thing, look] : chosen) game.Get<map::PropsModel>().SetPropSkin(thing, std::max(look, 1));
    game.Frames(1);
    Kill();
    for (auto& [thing, look] : chosen) EXPECT_EQ(game.Get<map::PropsModel>().GetPropSkin(thing), look) << thing;
}

TEST_F(StoryTest, ATaskLeadsTheCameraUntilItIsOver) {
    Prepare(2, 1);  // no intro waits
    Enter();
    auto& camera = screen->GetMap().Camera;
    const auto isAt = [&](const Vec3& place) { return glm::distance(camera.Position(), place) < 60; };
    const Vec3 pond(1400, 0, -900), further(1300, 0, -800);
    auto& look = Action<MapActionMove>();
    look.moveableId = "Camera";
    look.target = {pond.x, pond.z};
    Fiber looking(Play(look));
    game.Seconds(0.4f);
    EXPECT_FALSE(isAt(pond)) << "it glides";
    game.Seconds(1);
    EXPECT_TRUE(isAt(pond));

    auto& odrin = *screen->GetMap().AreasService.GetMapComponent<map::MapMoveable>("Odrin");
    odrin.SetPosition(pond);
    auto& follow = Action<MapActionFollow>();
    follow.moveableId = "Camera";
    follow.followId = "Odrin";
    Fiber following(Play(follow));
    game.Seconds(2);
    odrin.SetPosition(further);
    game.Frames(3);
    EXPECT_TRUE(isAt(further));
    game.Get<StoryEvents>().TaskEnded.Raise(*main->AllTasks().front());
    odrin.SetPosition(pond);
    game.Frames(3);
    EXPECT_TRUE(isAt(further)) << "now it is the player's";
}

// With the names that he has given, in the real fonts.
TEST_F(StoryTest, AllThatIsSaidIsLargeEnoughToRead) {
    constexpr float readable = 26;  // units; it shrinks until it fits
    auto& names = game.Get<features::nameables::NameablesModel>();
    auto& view = Create<DialogOverlayView>("Story/DialogOverlayView");
    game.Get<views::UIViewManager>().ShowViewInstance(view);
    auto read = [&](const MapTask& task, const std::string& text) {
        view.message->SetText(L::Get(text, task.TextContext()));
        game.Frames(1);
        EXPECT_GE(view.message->ShownSize(), readable) << view.message->text;
    };
    for (auto& [language, name] : {std::pair(LanguageCode::EN, "🌹🌹🌹🌹🌹🌹🌹🌹🌹🌹🌹🌹🌹🌹🌹🌹🌹🌹"),
                                   {LanguageCode::DE, "WWWWWWWWWWWWWWWWWW"},
                                   {LanguageCode::JA, "さくらまる第三世号さくらまる第三世号"}}) {
        L::Runtime()->Choose(language);
        for (auto& one : foundation::SingletonAsset<features::nameables::NameablesDatabase>::Instance().nameables)
            names.SetName(one, name);
        for (auto& info : game.Get<content::IVistelAssetLoader>().LoadAsset<TaskInfoDatabase>()->tasks) {
            const LoadedTask loaded = Load(info);
            for (auto* said : loaded.task->GetActionsOfType<MapActionDialog>()) read(*loaded.task, said->text);
            for (auto* search : loaded.task->GetActionsOfType<MapActionMultiTap>())
                for (auto& tap : search->taps) read(*loaded.task, tap.text);
        }
    }
    L::Runtime()->Choose(std::nullopt);
}

TEST_F(StoryTest, WhoTellsOfAFaultCanSayWhatPlays) {
    Enter();
    const auto& task = Prepare(1, 2);
    Begin(task);
    ASSERT_TRUE(PlayUntil(2));
    const auto& runner = game.Get<TaskRunner>();
    const auto& stories = game.Get<StorylineProgressionCollection>();
    const auto& content = game.Get<content::ContentRevision>();
    const std::string which = fmt::format(" '{}' (day 1, {}), ", task.Title, task.TemplateFileName);
    EXPECT_TRUE(DescribeStory(runner, stories, content).starts_with("day 1, plays" + which));
    PlayToTheEnd();
    EXPECT_TRUE(DescribeStory(runner, stories, content).starts_with("day 1, last" + which));
}

// Who comes to a late day on his second phone has only the places of the first ones there.
TEST_F(StoryTest, ADayFetchesThePlacesWhereItPlays) {
    auto& assets = game.Get<content::IVistelAssetLoader>();
    const auto things = assets.LoadAsset<map::PropsDatabase>();
    for (auto& info : assets.LoadAsset<TaskInfoDatabase>()->tasks) {
        const auto fetched = game.Get<ChapterDownloads>().Content({info.StorylineId, info.Chapter});
        const LoadedTask loaded = Load(info);
        for (auto* action : loaded.task->GetActions())
            for (auto& name : action->Names())
                if (auto* thing = things->GetProp(name))
                    EXPECT_TRUE(std::ranges::any_of(
                        fetched, [&](auto& one) { return one->identifier.ends_with("_" + thing->area); }))
                        << info.ID << ", line " << action->line << ": " << name << " in " << thing->area;
    }
}

TEST_F(StoryTest, ADayCanBeFetchedWithoutAView) {
    const StoryPrerequisiteDownloader days(game.Get<ChapterDownloads>().storyPrerequisites,
                                           game.Get<composition::Prerequisites>());
    const StorylineChapter late{"Main", 6};
    EXPECT_TRUE(days.AreDownloadsRequired(late));
    std::vector<float> progress;
    Fiber fetching(days.Download(late, [&](float now) { progress.push_back(now); }));
    for (int i = 0; i < 600 && !fetching.IsTerminated(); ++i) game.Frames(1);
    EXPECT_FALSE(days.AreDownloadsRequired(late));
    EXPECT_TRUE(std::ranges::is_sorted(progress));
    EXPECT_FALSE(days.AreDownloadsRequired({"Main", 99})) << "it needs nothing";
    EXPECT_FALSE(days.AreDownloadsRequired({"Never written", 1}));
}

TEST_F(StoryTest, AFilmHasComeBeforeItsTaskBegins) {
    const auto tasks = game.Get<content::IVistelAssetLoader>().LoadAsset<TaskInfoDatabase>();
    const auto bridge = std::ranges::find(tasks->tasks, "4-Bridge", &ITaskInfo::TemplateFileName);
    const auto hasCome = [&] {
        return game.Get<content::ExistenceQuerier>().IsAssetBundleCached({video::BundleOf("OldDays"), {}});
    };
    EXPECT_FALSE(hasCome());
    Fiber asked([](this auto, const ChapterDownloads* downloads, const ITaskInfo* task) -> Routine<> {
        EXPECT_FALSE(co_await downloads->CallsOff(task));
    }(&game.Get<ChapterDownloads>(), &*bridge));
    for (int i = 0; i < 600 && !asked.IsTerminated(); ++i) game.Frames(1);
    EXPECT_TRUE(asked.IsTerminated());
    EXPECT_TRUE(hasCome());
}

TEST_F(StoryTest, EveryKindOfActionThatAWriterMayUseDoesSomething) {
    auto& logics = game.Get<MapActionLogicRegistry>();
    int kinds = 0;
    for (auto* type : engine::Type::Implementing(engine::TypeOf<MapAction>)) {
        if (!type->Find("Component") || type->Namespace().ends_with("test")) continue;
        EXPECT_TRUE(logics.Knows(*type)) << type->Name();
        ++kinds;
    }
    EXPECT_GT(kinds, 45);
}

TEST_F(StoryTest, WhatHisOtherPhoneHasDoneMeanwhileCostsNoStar) {
    Enter();
    auto& task = Prepare(1, 2);
    auto& inventory = game.Get<economy::InventoryService>();
    const int stars = inventory.GetAmount("star");
    Begin(task);
    ASSERT_TRUE(PlayUntil(2));
    main->CompleteTask(task);  // as it arrives from there
    PlayToTheEnd();
    EXPECT_EQ(inventory.GetAmount("star"), stars);
}

// He has begun on a new phone, and his account is known there only now.
TEST_F(StoryTest, AnIntroThatHisOtherPhoneHasLeftBehindIsNotTheLatestTask) {
    Enter();
    const auto& first = Prepare(1, 0);
    ASSERT_EQ(first.ActionType, TaskType::Intro);
    Begin(first);
    ASSERT_TRUE(PlayUntil(2));
    const std::string latest = "Main/2/Swing";
    game.Get<persistence::UserSettings>().GetSettings<MainStorylinePersistableState>()->Merge(
        {.CurrentChapter = 2,
         .TaskStates = {{latest, TaskState::Completed}},
         .LastCompletedTaskId = latest,
         .LastCompletedTaskTime = engine::DateTime::UtcNow()});
    game.Get<persistence::UserSettings>().SettingsSynced.Raise();
    PlayToTheEnd();
    ASSERT_TRUE(main->GetLastCompletedTask());
    EXPECT_EQ(main->GetLastCompletedTask()->ID, latest);
}

// His other phone has come to the next day while he chooses how the fountain looks.
TEST_F(StoryTest, AnIntroWaitsUntilThePlayerHasChosen) {
    Prepare(2, 1);
    Enter();
    ASSERT_FALSE(home->controller->IsStoryInProgress());
    auto& world = screen->GetMap();
    auto* fountain = world.AreasService.GetMapComponent<map::MapProp>("Fountain");
    world.ClickableManager.Down.Raise(fountain->GetTransform().Position(),
                                      fountain->GetObject().Get<map::MapClickable>());
    game.Seconds(2);
    ASSERT_TRUE(game.View<map::ChoosePropView>());

    OpenDay(3);
    game.Get<StoryEvents>().NewTasksUnlocked.Raise();
    ASSERT_TRUE(main->GetFirstPendingIntroTask());
    game.Seconds(2);
    EXPECT_TRUE(game.View<map::ChoosePropView>());
    EXPECT_FALSE(home->controller->IsStoryInProgress());
    game.View<map::ChoosePropView>()->Cancelled.Raise();
    game.Seconds(3);
    EXPECT_TRUE(home->controller->IsStoryInProgress());
}

TEST_F(StoryTest, WhoWaitsForAnIntroHasHisButtonsAlsoAfterAScenePlayedBesideIt) {
    On missing{game.Get<TaskRunner>().TaskRequested.Register([](const ITaskInfo* task) {
        return [](this auto, bool isMissing) -> Routine<bool> {
            co_return isMissing;
        }(task->StorylineId == StorylineDatabase::Main);
    })};
    Prepare(2, 0);
    Enter();
    ASSERT_TRUE(main->GetFirstPendingIntroTask());
    const auto hasButtons = [&] { return screen->UI.ButtonsView()->GetButtonAreaRoot().IsActive(); };
    game.Seconds(2);
    ASSERT_TRUE(hasButtons());
    Fiber greeting(home->PlayTask("MergeBoardFeature", "Intro"));
    while (!greeting.IsTerminated()) {
        TapWhateverThereIs();
        game.Frames(1);
    }
    game.Seconds(3);
    EXPECT_TRUE(hasButtons());
}

TEST_F(StoryTest, TheTableOfTheFairStandsThereUntilItIsOver) {
    Prepare(2, 1);
    Enter();
    const auto play = [&](const char* scene) {
        for (Fiber fair(home->PlayTask("MergeBoardFeature", scene)); !fair.IsTerminated(); game.Frames(1))
            TapWhateverThereIs();
    };
    play("Intro");
    game.Get<persistence::UserSettings>().SaveLocalSettings();
    game.Frames(1);
    Kill();
    Enter();
    EXPECT_EQ(Look()["FairTable"], "there look 1");
    play("OutroLose");
    EXPECT_EQ(Look()["FairTable"], "there look 0");
}

// The log has the fault; the player has his garden, its buttons, and what he has paid for.
TEST_F(StoryTest, ATaskThatFailsLeavesAGardenThatCanBePlayed) {
    Enter();
    auto& task = Prepare(1, 2);
    ASSERT_EQ(task.ActionType, TaskType::Default);
    auto& screenFill = game.Get<views::UIViewManager>();
    std::string told;
    On failed{game.Get<TaskRunner>().TaskFailed, [&](auto&, auto& why) { told = why; }};
    Begin(task);
    ASSERT_TRUE(PlayUntil(2));
    screenFill.SetFrontFill(1);  // it has just made the screen black
    game.Get<TaskRunEvents>().CustomSkipMapActionCriteria = [](auto&) -> CustomSkipMapActionOption {
        throw std::runtime_error("a fault in an action");
    };
    for (int frame = 0; isPlaying && frame < 3000; ++frame) {
        TapWhateverThereIs();
        game.Frames(1);
    }
    game.Seconds(3);
    EXPECT_TRUE(main->IsTaskCompleted(task.ID));
    EXPECT_TRUE(screen->UI.ButtonsView()->GetButtonAreaRoot().IsActive());
    EXPECT_EQ(screenFill.FrontFill(), 0);
    EXPECT_TRUE(screen->IsMapIdle());
    EXPECT_EQ(told, "std::runtime_error: a fault in an action");
}
