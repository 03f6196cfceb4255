#include "game/story/Story.h"

#include "engine/scene/Outline.h"
#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeScreen.h"
#include "game/map/Map.h"
#include "game/map/Speakers.h"

using namespace story;
using features::TestGame;
using map::MapSpeaker;

namespace {

struct SpeechTest : testing::Test {
    SpeechTest() {
        game.Get<StorySystem>();
        run.emplace(task, info, game.ShowMap());
        run->Map.GetMap().AddArea(area->Create());
        line.SpeakerId = "Juno";
        line.Text = "Over here!";
    }
    MapSpeaker& juno() { return *game.Get<map::MapAreasService>().GetMapComponent<MapSpeaker>("Juno"); }
    bool IsShown() { return juno().IsSpeaking() && juno().Bubble() && juno().Bubble()->IsVisible(); }
    Routine<> Play(MapAction& action) { return game.Get<MapActionLogicRegistry>().Run(action, *run); }

    TestGame game;
    std::unique_ptr<engine::Template> area =
        engine::Template::Read(engine::ReadOutline("object area\n    object Juno +MapObjectID +MapSpeaker", "A"), "A");
    engine::Object& object = engine::Object::Create("Task");
    MapTask& task = object.Add<MapTask>();
    MapActionSpeak& line = object.Add<MapActionSpeak>();
    ITaskInfo info;
    std::optional<TaskRunContext> run;
};

}  // namespace

TEST_F(SpeechTest, ALineStaysForItsTimeAboveWhoeverSaysIt) {
    line.AutoStopTime = 2;
    Fiber said(Play(line));
    game.Seconds(1);
    ASSERT_TRUE(IsShown());
    const auto place = [&] { return juno().Bubble()->GetTransform().Position(); };
    const Vec3 before = place();
    juno().GetTransform().SetPosition(juno().GetTransform().Position() + Vec3(30, 0, 30));
    game.Frames(2);
    EXPECT_GT(place().x, before.x + 1);
    game.Seconds(1.2f);
    EXPECT_TRUE(IsShown()) << "the time counts from the last letter on";
    game.Seconds(1);
    EXPECT_FALSE(IsShown());
    EXPECT_TRUE(said.IsTerminated());
}

TEST_F(SpeechTest, ALongLineIsBrokenAndANameFromTheRightIsTurnedRoundOnce) {
    for (const char* name : {"Bernard", "שלום"}) {
        line.Text = fmt::format("{}, that was the second verse. It isn't there yet.", name);
        Fiber said(Play(line));
        game.Seconds(1);
        const auto& label = *juno().Bubble()->label;
        EXPECT_TRUE(label.text.starts_with(name)) << "the label brings it into the order in which it is drawn";
        EXPECT_LE(label.Size().x, juno().Bubble()->widestText);
        EXPECT_GT(label.Size().y, 2 * label.textHeight - 1);
    }
}

TEST_F(SpeechTest, WithoutATimeItStaysUntilTheTaskEndsOrIsSkipped) {
    auto say = [&] {
        Fiber said(Play(line));
        game.Seconds(1);
        EXPECT_TRUE(said.IsTerminated());
        EXPECT_TRUE(IsShown());
    };
    say();
    auto& silence = object.Add<MapActionStopSpeak>();
    silence.SpeakerId = "Juno";
    Fiber stopped(Play(silence));
    game.Seconds(0.5f);
    EXPECT_FALSE(IsShown());
    say();
    game.Get<StoryEvents>().TaskEnded.Raise(info);
    EXPECT_FALSE(IsShown());
    say();
    run->IsSkipping = true;
    Fiber skipped(Play(line));
    EXPECT_TRUE(skipped.IsTerminated());
    EXPECT_FALSE(IsShown());
}

TEST_F(SpeechTest, WhoSaysSomethingMoreIsHeardToTheEnd) {
    line.AutoStopTime = 1;
    auto& next = object.Add<MapActionSpeak>();
    next.SpeakerId = "Juno";
    next.Text = "No, there!";
    for (float after : {1.f, 1.65f}) {  // before the first one's time is over, and while its bubble goes
        SCOPED_TRACE(after);
        Fiber first(Play(line));
        game.Seconds(after);
        Fiber second(Play(next));
        game.Seconds(3);
        EXPECT_TRUE(IsShown());
        EXPECT_EQ(juno().Bubble()->label->text, next.Text);
        game.Get<StoryEvents>().TaskEnded.Raise(info);
    }
}

TEST_F(SpeechTest, NobodyCallsOutWhileThePlayerSaysHowTheStoryGoesOn) {
    auto& stories = game.Get<StorylineProgressionCollection>();
    stories.BuildStorylines();
    stories.InitializeStorylines();
    Fiber said(Play(line));
    game.Seconds(1);
    auto& question = object.Add<MapActionStoryChoices>();
    question.choiceStoryLineId = "Cake";
    Fiber asked(Play(question));
    game.Await<StoryChoiceSelectionView>();
    EXPECT_FALSE(IsShown());
}
