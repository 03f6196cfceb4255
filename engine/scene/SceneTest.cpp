/*
 * Checks the scene by what its callbacks write: the test components append words to the shared
 * string calls, and Taken hands these over and empties it, so a test compares exact sequences.
 * Time is virtual and moves by Application::Step, except in the last test. Beyond the order of
 * callbacks the tests cover templates and their messages, transforms, spawned copies and shared
 * assets. Each test starts with empty calls and ends with Scene::Clear.
 */
#include "engine/scene/Scene.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "engine/scene/Colliders.h"
#include "engine/scene/Fields.h"
#include "engine/scene/SceneTestTypes.h"
#include "engine/scene/SpawnPool.h"
#include "engine/scene/Template.h"

using namespace testtypes;

namespace {

class SceneTest : public testing::Test {
protected:
    // Clearing matters because the Scene::Clear of the test before may have written to calls as
    // well.
    SceneTest() {
        Clock::MakeVirtual();
        calls.clear();
    }
    ~SceneTest() override { Scene::Clear(); }

    static std::string Taken() { return std::exchange(calls, {}); }
};

// Goes by the file name "t", which is why the expected messages begin with "t:" and a line.
std::unique_ptr<Template> Read(const std::string& text) { return Template::Read(Json::Parse(text, "t"), "t"); }

}  // namespace

TEST_F(SceneTest, CallbacksComeInTheirOrder) {
    Object& room = Object::Create("room");
    // Inactive before anything is added, so the components wait and the first Taken is empty.
    room.SetActive(false);
    Object& lamp = Object::Create("lamp", &room);
    lamp.Add<Lamp>();
    Object::Create("early", &room).Add<Early>();
    EXPECT_EQ(Taken(), "");

    std::vector<std::string> watched;
    On created{Scene::ComponentCreated,
               [&](Component& component) { calls += "told:" + component.GetObject().name + " "; }};
    room.SetActive(true);
    // One pass after the other: the listener hears of both components only after lamp's Created,
    // and before anything is enabled. Early writes nothing at these points.
    EXPECT_EQ(Taken(), "created:lamp told:lamp told:early enabled:lamp ");
    Application::Step(0.01f);
    // Started comes first. Then the class's order decides: Early is called before the Lamp, though
    // it was added later.
    EXPECT_EQ(Taken(), "started:lamp early update:lamp ");

    lamp.Get<Lamp>()->SetEnabled(false);
    Application::Step(0.01f);
    EXPECT_EQ(Taken(), "disabled:lamp early ");

    Handle<Lamp> handle = lamp.Get<Lamp>();
    room.Destroy();
    EXPECT_TRUE(handle) << "usable until the end of the frame";
    Application::Step(0.01f);
    // Destroy only marks, so Early still gets its update in this step. There is no
    // "disabled:lamp", as the Lamp was already off.
    EXPECT_EQ(Taken(), "early destroyed:lamp ");
    EXPECT_FALSE(handle);
}

// Such as a button that has yet to grow: it would catch every tap.
TEST_F(SceneTest, WhatHasShrunkToNothingIsNotHit) {
    Object& object = Object::Create("box");
    object.Add<BoxCollider>().size = {1, 1, 1};
    // The ray runs from z -5 along +z for 10 units and so right through the box. At x 3 it passes
    // beside it, as the box is only 1 wide.
    const auto isHit = [](float x) { return static_cast<bool>(Rays::Nearest({x, 0, -5}, {0, 0, 1}, 10, -1)); };
    EXPECT_TRUE(isHit(0));
    EXPECT_FALSE(isHit(3));
    object.transform.SetLocalScale(0);
    EXPECT_FALSE(isHit(0));
    // Asked beside the box as well: a scale of 0 must not make it hit everywhere.
    EXPECT_FALSE(isHit(3));
}

TEST_F(SceneTest, WhatIsTakenOutOfATreeThatGoesLivesOn) {
    Object &room = Object::Create("room"), &garden = Object::Create("garden"), &lamp = Object::Create("lamp", &room);
    room.Add<Lamp>();
    lamp.Add<Lamp>();
    calls.clear();
    // Moves the lamp while End is at work, when it is already disabled and on the list of those to
    // be destroyed.
    On saved{Scene::ComponentDestroyed, [&](Component& gone) {
                 if (&gone.GetObject() == &room) lamp.SetParent(&garden, Keep::Local);
             }};
    room.DestroyNow();
    // Both are disabled first. With room's Lamp destroyed, the listener moves lamp under the live
    // garden, where it is enabled again; End then finds it no longer below room and passes it by.
    EXPECT_EQ(calls, "disabled:room disabled:lamp destroyed:room enabled:lamp ");
    EXPECT_EQ(lamp.Parent(), &garden);
}

TEST_F(SceneTest, ComponentsBringTheirCompanionsAndMayAddNeighbours) {
    Object& object = Object::Create("a");
    object.Add<BreaksToo>();
    EXPECT_TRUE(object.Get<Early>()) << "also what a base class requires";

    Object& other = Object::Create("b");
    other.SetActive(false);
    other.Add<LampMaker>();
    other.SetActive(true);
    // The neighbour is added while b is being activated. Its object is live by then, so it is
    // created and enabled at once, before the maker itself is enabled.
    EXPECT_EQ(Taken(), "created:b enabled:b maker ready maker enabled ");
}

TEST_F(SceneTest, AFailingCallbackIsLoggedAndTheFrameGoesOn) {
    EngineLog::SetTerminal(false);
    std::string logged;
    On written{EngineLog::Written, [&](const LogEntry& entry) { logged += entry.text; }};
    Object& object = Object::Create("a");
    object.Add<Breaks>();
    object.Add<Lamp>();
    // Throws away what adding the components wrote, so that only the step is compared.
    Taken();
    Application::Step(0.01f);
    // The Lamp was added after the component that throws and still gets its update. Early is there
    // as a companion of Breaks.
    EXPECT_EQ(Taken(), "started:a early update:a ");
    // The first part comes from CallList::Call, the rest names the exception's type and its text.
    EXPECT_EQ(logged, "Update of Breaks: std::runtime_error: no light");
    EngineLog::SetTerminal(true);
}

TEST_F(SceneTest, TemplatesAreCopiedWithTheirReferences) {
    auto lamps = Read(R"({"name": "lamps", "layer": 3, "position": [1, 2], "components": [
        {"class": "Lamp", "strength": 2.5, "extent": [7, 8], "color": "#FF000080", "phase": "Cameras",
         "switchObject": "/switch", "other": "/switch/inner", "parts": [{"name": "x", "part": "/switch/inner"}]}],
        "children": [{"name": "switch", "active": false, "children": [
            {"name": "inner", "scale": 2, "components": [{"class": "Lamp", "enabled": false}, {"class": "NoSuchThing"}]}]}]})");
    EXPECT_EQ(Taken(), "") << "a template is inert";

    Object& copy = lamps->Create();
    EXPECT_EQ(copy.name, "lamps(Clone)");
    // Only one Lamp reports: the one on inner lies below the inactive switch and has not been
    // created.
    EXPECT_EQ(Taken(), "created:lamps(Clone) enabled:lamps(Clone) ");
    auto& lamp = *copy.Get<Lamp>();
    Object& inner = *copy.FindChild("switch/inner");
    EXPECT_EQ(lamp.strength, 2.5f);
    // The file says "extent" and the member is size: a field's name in files can differ from the
    // member's.
    EXPECT_EQ(lamp.size, Vec2(7, 8));
    EXPECT_EQ(lamp.phase, Late::Cameras);
    // The last two digits are alpha: hex 80 is 128, and 128 / 255 is about 0.502.
    EXPECT_NEAR(lamp.color.a, 0.5, 0.01);
    EXPECT_EQ(lamp.switchObject, copy.FindChild("switch"));
    // The path names an object, and the field's type picks the component on it.
    EXPECT_EQ(lamp.other, inner.Get<Lamp>());
    EXPECT_EQ(lamp.parts[0].part, inner.Get<Lamp>());
    EXPECT_FALSE(inner.Get<Lamp>()->IsEnabled());
    EXPECT_EQ(inner.Get<MissingComponent>()->className, "NoSuchThing");
    EXPECT_EQ(copy.FindBelow<IShining>(), &lamp);
    // The second is the disabled Lamp below the inactive switch, which a search finds only with
    // Include.
    EXPECT_EQ(copy.FindAllBelow<IShining>(Inactive::Include).size(), 2u);

    lamp.strength = 9;
    lamp.notAuthored = 6;
    Object& second = copy.Copy();
    EXPECT_EQ(second.Get<Lamp>()->strength, 9);
    // strength is a field and is copied as 9; notAuthored is none, so the 6 is left behind and the
    // copy has its initial 5.
    EXPECT_EQ(second.Get<Lamp>()->notAuthored, 5) << "all but fields starts fresh";
    // References within the tree lead to the copy's own objects, not to those of the first.
    EXPECT_EQ(second.Get<Lamp>()->other, second.FindChild("switch/inner")->Get<Lamp>());
}

TEST_F(SceneTest, AWrongTemplateNamesThePlaceAndWhatWasExpected) {
    struct Case {
        std::string component, message;
    };
    for (auto& [component, message] : std::vector<Case>{
             {R"({"class": "Lamp", "strenght": 2})",
              "t:2: Lamp has no field 'strenght'; it has: strength, extent, color, phase, switchObject, other, parts, "
              "places"},
             {R"({"class": "Lamp", "strength": "2"})", "t:2: strength: expected a number, found a text"},
             {R"({"class": "Lamp", "phase": "Noon"})",
              "t:2: phase: expected one of: Movers, Cameras, TextLayout, ElementLayout, Followers, WidgetMeshes, "
              "SkeletonMeshes, Save, Flush, Count, found 'Noon'"},
             {R"({"class": "Lamp", "color": "red"})", "t:2: color: expected a colour such as \"#FFCB2B\", found 'red'"},
             {R"({"class": "Lamp", "other": "/nowhere"})", "t:2: there is no object '/nowhere' in this template"},
             {R"({"class": "Lamp", "other": "/bare"})", "t:2: '/bare' has no IShining"}}) {
        try {
            Read("{\"name\": \"a\", \"children\": [{\"name\": \"bare\"}], \"components\": [\n" + component + "]}");
            ADD_FAILURE() << component;
        } catch (const std::runtime_error& error) {
            EXPECT_EQ(error.what(), message);
        }
    }
    // -1 and 32 lie just outside 0 to 31, 4000000000 is more than a signed 32-bit number holds,
    // and 2.5 is not whole.
    for (auto* layer : {"-1", "32", "4000000000", "2.5"})
        EXPECT_THROW(Read(fmt::format(R"({{"name": "a", "layer": {}}})", layer)), std::runtime_error) << layer;
}

TEST_F(SceneTest, MessagesReachHandlersAndButtonsByName) {
    Object& object = Object::Create("a");
    auto& lamp = object.Add<Lamp>();
    int pressed = 0;
    On press{lamp.OnPressed, [&] { ++pressed; }};
    // Dim takes its payload off the strength: 1 less 0.25 leaves 0.75.
    EXPECT_TRUE(object.Send("Dim", 0.25f));
    EXPECT_EQ(lamp.strength, 0.75f);
    EXPECT_TRUE(object.Send("Pressed", 3)) << "a handler without parameter takes any message";
    EXPECT_EQ(pressed, 1);
    // Send answers false when nothing has a handler of that name.
    EXPECT_FALSE(object.Send("Unknown"));
}

TEST_F(SceneTest, TransformsFollowTheirParents) {
    Object& parent = Object::Create("p");
    Object& child = Object::Create("c", &parent);
    parent.transform.SetLocalPosition({10, 0, 0});
    parent.transform.SetLocalScale(2);
    parent.transform.SetLocalAngles({0, 90, 0});
    child.transform.SetLocalPosition({0, 0, 1});
    // The child's (0,0,1) is doubled to (0,0,2), turned by the yaw to (2,0,0) and moved by 10,
    // which gives (12,0,0).
    EXPECT_LT(glm::distance(child.transform.Position(), Vec3(12, 0, 0)), 1e-5f) << "yaw turns +z onto +x";
    EXPECT_LT(glm::distance(FromAngles({90, 0, 0}) * Vec3(0, 0, 1), Vec3(0, -1, 0)), 1e-5f) << "pitch turns +z onto -y";
    // 540 is one full turn and 180.
    EXPECT_NEAR(ToAngles(FromAngles({0, 540, 0})).y, 180, 1e-3);
    EXPECT_LT(glm::distance(ToAngles(FromAngles({10, 200, 30})), Vec3(10, 200, 30)), 1e-3f);

    // Cleared first, so that the change seen at the end comes from SetParent alone.
    child.transform.ClearChanged();
    child.SetParent(nullptr, Keep::World);
    EXPECT_LT(glm::distance(child.transform.Position(), Vec3(12, 0, 0)), 1e-5f);
    // With the parent gone, its scale of 2 has to go into the child's own for the world size to
    // stay.
    EXPECT_EQ(child.transform.LocalScale(), Vec3(2));
    EXPECT_TRUE(child.transform.HasChanged());
}

TEST_F(SceneTest, RotationsLookAndTurn) {
    // Straight up and straight down are the hard ones, as they run along the up axis and leave no
    // sideways direction. Some are longer than 1, so length must not matter.
    for (Vec3 forward : {Vec3(1, 0, 0), Vec3(0, 1, 0), Vec3(0, -3, 0), Vec3(1, 2, -3), Vec3(0, 0, -1)})
        EXPECT_LT(glm::distance(LookRotation(forward) * Vec3(0, 0, 1), glm::normalize(forward)), 1e-5f);
    EXPECT_LT(glm::distance(LookRotation({1, 0, 1}) * Vec3(0, 1, 0), Vec3(0, 1, 0)), 1e-5f) << "upright";
    const Quaternion from = FromAngles({0, 350, 0}), to = FromAngles({0, 20, 0});
    // From 350 to 20 is 30 degrees across zero. A step of 20 ends at 370, which is 10.
    EXPECT_NEAR(ToAngles(RotateTowards(from, to, 20)).y, 10, 1e-2) << "the short way";
    // 90 is more than the 30 that are left, so it stops at the goal and does not overshoot.
    EXPECT_NEAR(ToAngles(RotateTowards(from, to, 90)).y, 20, 1e-2);
}

TEST_F(SceneTest, SpawnedCopiesAreUsedAgain) {
    auto lamp = Read(R"({"name": "lamp", "components": [{"class": "Lamp"}, {"class": "Listener"}]})");
    Object& owner = Object::Create("pool");
    SpawnPool pool(owner);
    // Makes two copies ahead of need. The third Spawn below finds none idle and adds one, hence
    // three children.
    pool.Prepare(lamp->Root(), 2);
    EXPECT_EQ(Taken(), "") << "idle ones have not come to life";
    Object& one = pool.Spawn(lamp->Root(), {1, 2, 0});
    EXPECT_EQ(one.transform.Position(), Vec3(1, 2, 0));
    EXPECT_EQ(pool.SourceOf(one), &lamp->Root());
    pool.Spawn(lamp->Root(), {});
    pool.Spawn(lamp->Root(), {});
    EXPECT_EQ(owner.Children().size(), 3u);
    Taken();
    pool.Despawn(one);
    // Giving back the same copy twice must count once; otherwise two later spawns could get the
    // same object.
    pool.Despawn(one);
    EXPECT_EQ(Taken(), "disabled:lamp(Clone) despawned ");
    EXPECT_EQ(&pool.Spawn(lamp->Root(), {}), &one);
    // Destroyed behind the pool's back. The other two are in use, so the next Spawn has to make a
    // new copy, which brings the children back to three.
    one.DestroyNow();
    pool.Spawn(lamp->Root(), {});
    EXPECT_EQ(owner.Children().size(), 3u);
}

TEST_F(SceneTest, TemplatesExtendOthersAndDataAssetsAreShared) {
    const std::string folder = testing::TempDir() + "/scene-assets";
    Files::Delete(folder);
    Files::Write(folder + "/resources/Base.json", R"({"name": "base", "components": [{"class": "Lamp", "strength": 3}],
        "children": [{"name": "a"}, {"name": "b", "layer": 2}]})");
    // Children are matched by name: b is changed and keeps its layer 2 from the base, a is taken
    // out and c is added, which leaves b and c.
    Files::Write(folder + "/resources/Views/More.json",
                 R"({"extends": "Base", "name": "more", "components": [{"class": "Lamp", "size": [5, 5]}],
        "children": [{"name": "b", "active": false}, {"name": "a", "remove": true}, {"name": "c"}]})");
    Files::Write(folder + "/resources/Lamps.json", R"({"class": "LampSetup", "count": -3, "prices": {"red": 1.5}})");
    Files::SetAssetFolder(folder);
    Resources::Reset();

    // Written in lower case, though the file is Views/More.json: names are found regardless of
    // case.
    auto more = Resources::Load<Template>("views/more");
    ASSERT_TRUE(more);
    EXPECT_EQ(more->Root().Get<Lamp>()->strength, 3);
    EXPECT_EQ(more->Root().Get<Lamp>()->size, Vec2(5, 5));
    ASSERT_EQ(more->Root().Children().size(), 2u);
    EXPECT_EQ(more->Root().Children()[0]->layer, 2);
    EXPECT_FALSE(more->Root().Children()[0]->IsActive());

    // Hands back the error's text, or an empty one if nothing was thrown, so a missing error fails
    // the comparison as well.
    auto complaint = [](auto make) -> std::string {
        try {
            make();
        } catch (const std::runtime_error& error) {
            return error.what();
        }
        return "";
    };
    EXPECT_EQ(Create<Lamp>("Views/More").strength, 3);
    EXPECT_EQ(complaint([] { Create("Views/Moore"); }), "There is no template 'Views/Moore'");
    EXPECT_EQ(complaint([] { Create<Sign>("Views/More"); }), "Views/More.json: the template has no Sign");

    Files::Write(folder + "/resources/Base.json", R"({"name": "base", "components": [{"class": "Lamp", "strength": 4}],
        "children": [{"name": "a"}]})");
    // Only Base.json has changed on disk, and one template, the loaded one that extends it, is
    // read anew. New copies then have strength 4.
    EXPECT_EQ(Template::ReadAllAnew(), 1u);
    EXPECT_EQ(Create<Lamp>("Views/More").strength, 4);

    auto setup = Resources::Load<LampSetup>("Lamps");
    ASSERT_TRUE(setup);
    // The -3 in the file does not stay as written; it comes out as 1.
    EXPECT_EQ(setup->count, 1);
    EXPECT_EQ(setup->prices["red"], 1.5f);
    // The same asset again and not a second one read from the file.
    EXPECT_EQ(Resources::Load<LampSetup>("lamps"), setup);
    EXPECT_EQ(Resources::Load<LampSetup>("Missing"), nullptr);

    // They may refer to each other in a ring.
    Files::Write(folder + "/resources/Red.json", R"({"class": "LampSetup", "next": "Green"})");
    Files::Write(folder + "/resources/Green.json", R"({"class": "LampSetup", "next": "Red"})");
    // Both handles are let go before the Reset, so nothing from the old files is held while the
    // ring is loaded.
    setup = nullptr;
    more = nullptr;
    Resources::Reset();
    auto red = Resources::Load<LampSetup>("Red");
    ASSERT_TRUE(red && red->next);
    // Green's reference must lead to the very asset that is being loaded; reading Red again would
    // never end.
    EXPECT_EQ(red->next->next, red);
    more = Resources::Load<Template>("views/more");
    setup = Resources::Load<LampSetup>("Lamps");

    more = nullptr;
    // Only More has lost its handle. setup and the two of the ring are still held and stay.
    EXPECT_EQ(Resources::UnloadUnused(), 2);  // and the text of the one that it extends
    EXPECT_TRUE(setup);
    // Unlike UnloadUnused this does not ask who still holds it: the handle here becomes null.
    Resources::Unload(*setup);
    EXPECT_FALSE(setup);
}

TEST_F(SceneTest, NoFrameIsAsLongAsTheGameWasHidden) {
    // Needs the real clock, since the virtual one would not move during the sleep.
    Clock::MakeReal();
    // A frame before hiding, from which the next one's length is measured.
    Application::Frame();
    Application::SetHidden(true);
    std::this_thread::sleep_for(std::chrono::milliseconds(600));
    Application::SetHidden(false);
    Application::Frame();
    // Hidden for 0.6 seconds, so a frame that counted that time would exceed 0.5.
    EXPECT_LT(Clock::UnscaledFrameTime(), 0.5f);
}
