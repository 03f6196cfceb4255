/*
 * Plays three small clips on a figure with one child, the arm, stepping a virtual clock so that
 * each result can be worked out by hand. What a clip moves is read back from the arm, mostly its
 * local x, and what its events call is read from the shared string calls. Taken empties that
 * string, so each check sees just what came since the one before. The steps within a test build on
 * each other and cannot be reordered.
 */
#include "engine/scene/Clip.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "engine/scene/Fields.h"
#include "engine/scene/Scene.h"
#include "engine/scene/SceneTestTypes.h"
#include "engine/scene/spare/StateAnimator.h"

using namespace testtypes;

namespace {

// Members are built in the order they are declared, before the constructor's body runs: the assets
// before the references to them, the object before the player added to it.
class ClipTest : public testing::Test {
protected:
    ClipTest() {
        Clock::MakeVirtual();
        calls.clear();
        Object::Create("arm", &object).Add<Lamp>();
        object.Add<Listener>();
        for (auto* clip : {&wave, &walk, &once}) player.AddClip(*clip);
        player.playAutomatically = false;
        // Lets the components start before a test begins. playAutomatically is already off by
        // then, so no clip plays unasked, and whatever the start recorded is dropped by the second
        // clear.
        Application::Step(0.001f);
        calls.clear();
    }
    // A destructor's body runs before the members are destroyed, so the scene is emptied while the
    // clips its player refers to still exist.
    ~ClipTest() override { Scene::Clear(); }

    // Fills a clip from text without an asset file. AfterLoad has to come last, when the fields
    // are in place.
    static std::unique_ptr<Clip> Read(const std::string& name, const std::string& text) {
        auto clip = std::make_unique<Clip>();
        FieldReader(name).ReadFields(TypeOf<Clip>, clip.get(), Json::Parse(text, name));
        clip->name = name;
        clip->AfterLoad();
        return clip;
    }
    // Keeps the words that begin with "event" and puts a space after each, which is why the
    // expected strings end in one.
    static std::string Taken() {
        std::string events;
        std::istringstream words(std::exchange(calls, {}));
        for (std::string word; words >> word;)
            if (word.starts_with("event")) events += word + " ";
        return events;
    }
    // Looks the arm up anew at each call and needs it to exist, so it cannot be used once a test
    // has destroyed the arm.
    float X() const { return object.FindChild("arm")->transform.LocalPosition().x; }

    // Lasts 1 s, by its longest curves. The slopes equal the rise between the keys, so the
    // movement is even: at time t, x is 10 * t and alpha is 1 - t. The events are deliberately out
    // of order here, while the tests expect them by time.
    std::unique_ptr<Clip> waveAsset = Read("wave", R"({"wrap": "Loop", "tracks": [
        {"path": "arm", "field": "position.x", "curve": [[0, 0, 10, 10], [1, 10, 10, 10]]},
        {"path": "arm", "component": "Lamp", "field": "strength", "curve": 3},
        {"path": "arm", "component": "Lamp", "field": "color.a", "curve": [[0, 1, -1, -1], [1, 0, -1, -1]]}],
        "events": [{"time": 0.75, "method": "Say", "text": "late"}, {"time": 0, "method": "Say", "text": "first"},
                   {"time": 0.5, "method": "Count", "id": 5}]})");
    // A constant curve has its single key at 0 and gives no length, so the length is written out.
    std::unique_ptr<Clip> walkAsset = Read("walk", R"({"length": 2, "wrap": "Loop", "tracks": [
        {"path": "arm", "field": "position.x", "curve": 100}]})");
    // Moves x at 40 a second and ends at 0.5 s with x at 20. Its event lies exactly on that end.
    std::unique_ptr<Clip> onceAsset = Read("once", R"({"tracks": [
        {"path": "arm", "field": "position.x", "curve": [[0, 0, 40, 40], [0.5, 20, 40, 40]]},
        {"path": "arm", "field": "active", "curve": 1}], "events": [{"time": 0.5, "method": "Say", "text": "end"}]})");
    Clip &wave = *waveAsset, &walk = *walkAsset, &once = *onceAsset;
    Object& object = Object::Create("figure");
    ClipPlayer& player = object.Add<ClipPlayer>();
};

}  // namespace

TEST_F(ClipTest, ALoopMovesWhatItNamesAndCallsInPassing) {
    EXPECT_TRUE(player.Play("wave"));
    // A name that is not found must leave the clip already playing alone, as the next step shows.
    EXPECT_FALSE(player.Play("nothing"));
    Application::Step(0.25f);
    EXPECT_NEAR(X(), 2.5f, 1e-4);
    auto& lamp = *object.FindChild("arm")->Get<Lamp>();
    EXPECT_EQ(lamp.strength, 3);
    EXPECT_NEAR(lamp.color.a, 0.75f, 1e-4);
    EXPECT_EQ(Taken(), "event:first ");
    Application::Step(0.25f);
    EXPECT_EQ(Taken(), "event:5 ");
    Application::Step(0.25f);
    EXPECT_EQ(Taken(), "event:late ") << "each once, also on the very frame";
    // From 0.75 s two steps lead to 1.35 s, which is 0.35 s into the second round: the event at 0
    // comes again, the one at 0.5 is not yet due, and x is 3.5.
    for (int i = 0; i < 2; ++i) Application::Step(0.3f);
    EXPECT_EQ(Taken(), "event:first ");
    EXPECT_NEAR(X(), 3.5f, 1e-3);

    object.SetActive(false);
    object.SetActive(true);
    EXPECT_FALSE(player.IsPlaying()) << "it does not resume by itself";
}

TEST_F(ClipTest, ALoopGoesOnAfterDays) {
    player.Play("wave");
    // Near a million, neighbouring floats lie 0.0625 apart, so a step of 1/60 s simply added to
    // such a time would be rounded away. The clip has to move on regardless: thirty steps make
    // half a second, and x reaches 5.
    player.Find("wave")->time = 1'000'000;
    for (int i = 0; i < 30; ++i) Application::Step(1 / 60.f);
    EXPECT_NEAR(X(), 5, 0.1f);
    EXPECT_EQ(Taken(), "event:first event:5 ");
}

TEST_F(ClipTest, AClipThatHasEndedKeepsItsPose) {
    player.Play("once");
    Application::Step(0.3f);
    // The second step would lead to 0.6 s, past the end at 0.5, so the pose must be that of the
    // last key and the event on the end must still come.
    Application::Step(0.3f);
    EXPECT_EQ(X(), 20);
    EXPECT_FALSE(player.IsPlaying("once"));
    EXPECT_EQ(Taken(), "event:end ");
    Application::Step(0.3f);
    EXPECT_EQ(X(), 20);

    auto& state = *player.Find("once");
    // Sample applies states as they stand, so one that has ended needs both its enabled flag and a
    // weight again. No step is needed: 0.25 s gives 40 * 0.25 = 10.
    state.enabled = true;
    state.weight = 1;
    state.time = 0.25f;
    player.Sample();
    EXPECT_EQ(X(), 10) << "posed by hand";

    player.Stop();
    // With a negative speed Play begins at the end of the clip: 0.5 - 0.1 = 0.4 s, and 40 * 0.4 =
    // 16.
    state.speed = -1;
    player.Play("once");
    Application::Step(0.1f);
    EXPECT_NEAR(X(), 16, 1e-4) << "backwards from its end";
}

TEST_F(ClipTest, ClipsFadeIntoEachOther) {
    player.Play("walk");
    Application::Step(0.1f);
    player.CrossFade("once", 0.2f);
    Application::Step(0.1f);
    // Halfway through the fade both weigh one half: walk holds 100, and once has reached 40 * 0.1
    // = 4.
    EXPECT_NEAR(X(), 0.5f * 100 + 0.5f * 4, 1e-3);
    Application::Step(0.1f);
    EXPECT_NEAR(X(), 8, 1e-3);
    EXPECT_FALSE(player.IsPlaying("walk"));

    // The queued clip has to wait while once, now 0.2 s into its 0.5, has more left than the fade
    // takes. The four later steps carry it past its end and walk to full weight.
    player.CrossFadeQueued("walk", 0.1f);
    Application::Step(0.1f);
    EXPECT_FALSE(player.IsPlaying("walk"));
    for (int i = 0; i < 4; ++i) Application::Step(0.1f);
    EXPECT_TRUE(player.IsPlaying("walk"));
    EXPECT_EQ(X(), 100);
}

TEST_F(ClipTest, StatesFollowTriggersAndEnds) {
    auto& animator = object.Add<StateAnimator>();
    animator.states = {{"Idle", "walk", 1}, {"Greet", "once", 1}};
    animator.transitions = {{"Idle", "Greet", "hello", 0}, {"Greet", "Idle", "", 0}};
    Application::Step(0.1f);
    EXPECT_EQ(animator.CurrentState(), "Idle");
    animator.SetTrigger("hello");
    Application::Step(0.1f);
    EXPECT_EQ(animator.CurrentState(), "Greet");
    // Six steps make 0.6 s, more than the 0.5 s of once, so the animator returns to Idle without a
    // trigger being set.
    for (int i = 0; i < 6; ++i) Application::Step(0.1f);
    EXPECT_EQ(animator.CurrentState(), "Idle");
    animator.SetTrigger("hello");
    // A trigger taken back before the next step must not cause a transition.
    animator.ResetTrigger("hello");
    Application::Step(0.1f);
    EXPECT_EQ(animator.CurrentState(), "Idle");
    EXPECT_EQ(animator.ClipLength("once"), 0.5f);
    animator.Play("Greet");
    // No step follows, so Reset itself has to apply the pose of walk.
    animator.Reset();
    EXPECT_EQ(X(), 100) << "the initial pose, at once";
}

TEST_F(ClipTest, WhatIsNotThereIsToldAndWhatGoesAwayIsLeftAlone) {
    EngineLog::SetTerminal(false);
    std::string told;
    // Collects what is logged while it is in scope. The text is compared whole, so one further
    // message would fail the test too.
    On written{EngineLog::Written, [&](const LogEntry& entry) { told += entry.text; }};
    auto odd = Read("odd", R"({"tracks": [{"path": "arm", "component": "Lamp", "field": "weight", "curve": 1}]})");
    player.AddClip(*odd);
    player.Play("odd");
    EXPECT_EQ(told, "Clip 'odd': Lamp has no 'weight' to move at 'arm'");
    EngineLog::SetTerminal(true);

    player.Play("wave");
    // The arm goes while wave is moving it. Nothing is checked afterwards: the step just has to
    // get through.
    object.FindChild("arm")->DestroyNow();
    Application::Step(0.1f);
    // Both events fall on the same moment, so the second is still due when the first has been
    // delivered.
    auto gone =
        Read("gone", R"({"length": 1, "events": [{"time": 0, "method": "Leave"}, {"time": 0, "method": "Leave"}]})");
    player.AddClip(*gone);
    player.Play("gone");
    Application::Step(0.1f);
}
