/*
 * Turns outlines written as text into templates and checks the objects, fields and error messages
 * that come out. The fixture lays a button kind into a temporary asset folder for each test, so
 * what "button" means is settled here and not by the game's own kinds. The first tests go straight
 * through ReadOutline and Template::Read; the later ones load by name through Resources or a
 * Bundle. A kind or view added to the folder is followed by another Resources::Reset before it is
 * read.
 */
#include "engine/scene/Outline.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/scene/Scene.h"
#include "engine/scene/SceneTestTypes.h"
#include "engine/scene/Template.h"

using namespace testtypes;

namespace {

class OutlineTest : public testing::Test {
protected:
    // The kind must be on disk and the folder set before Resources starts afresh. Its methodName
    // "None" is what a button without an arrow keeps, and its icon child carries a Lamp for fields
    // that the Sign lacks.
    OutlineTest() {
        Clock::MakeVirtual();
        Files::Delete(folder);
        Files::Write(folder + "/resources/Kinds/button.json", R"({"name": "button", "components": [
            {"class": "Sign", "size": [100, 40], "methodName": "None"}],
            "children": [{"name": "icon", "components": [{"class": "Lamp", "strength": 4, "color": "#000000"}]}]})");
        Files::SetAssetFolder(folder);
        Resources::Reset();
    }
    ~OutlineTest() override {
        Scene::Clear();
        Files::Delete(folder);
    }
    // Both calls get the same file name, so a mistake found in either reads "v.view:LINE: ...".
    static std::unique_ptr<Template> Read(const std::string& text) {
        return Template::Read(ReadOutline(text, "v.view"), "v.view");
    }
    const std::string folder = testing::TempDir() + "/outline-assets";
};

}  // namespace

// Every part of a line in one outline. strength=9 on the button ends at the icon's Lamp, since the
// button's own component has no such field, and /buy in the root's line names an object that is
// only made further down.
TEST_F(OutlineTest, ALineMakesAnObjectOfItsKind) {
    auto made = Read(R"(# the shop
object Shop +Lamp strength=2 switchObject=/buy layer=3 places=[hall, yard]

    button buy "Buy \"it\" # now" 10,-20.5 200x50 -> BuyClicked(7) strength=9 icon.color="#FF0000" icon.active=false
        object note 1,2,3 scale=2
    button  # as it is
)");
    Object& root = made->Root();
    EXPECT_EQ(root.name, "Shop");
    EXPECT_EQ(root.layer, 3);
    EXPECT_EQ(root.Get<Lamp>()->strength, 2);
    EXPECT_EQ(root.Get<Lamp>()->places, (std::vector<std::string>{"hall", "yard"}));
    ASSERT_EQ(root.Children().size(), 2u);
    Object& buy = *root.Children()[0];
    EXPECT_EQ(root.Get<Lamp>()->switchObject, &buy);
    // Two numbers give x and y; z stays 0.
    EXPECT_EQ(buy.transform.LocalPosition(), Vec3(10, -20.5f, 0));
    auto& sign = *buy.Get<Sign>();
    EXPECT_EQ(sign.text, "Buy \"it\" # now");
    EXPECT_EQ(sign.mSize, Vec2(200, 50));
    EXPECT_EQ(sign.receiver, &root);
    EXPECT_EQ(sign.methodName, "BuyClicked");
    EXPECT_EQ(sign.ID, 7);
    // The kind's own icon and the note indented below the line: children are added to those of the
    // kind, not put in their place.
    ASSERT_EQ(buy.Children().size(), 2u);
    EXPECT_EQ(buy.FindChild("icon")->Get<Lamp>()->strength, 9);
    EXPECT_FALSE(buy.FindChild("icon")->IsActive());
    // Six digits leave the colour opaque, so alpha is 1.
    EXPECT_EQ(buy.FindChild("icon")->Get<Lamp>()->color, (Color{1, 0, 0, 1}));
    EXPECT_EQ(buy.FindChild("note")->transform.LocalScale(), Vec3(2));
    // Without a name on its line an object keeps the one in its kind's file.
    EXPECT_EQ(root.Children()[1]->name, "button");
    EXPECT_EQ(root.Children()[1]->Get<Sign>()->methodName, "None");
}

TEST_F(OutlineTest, MistakesAreNamedWithTheirLine) {
    struct Case {
        std::string text, message;
    };
    for (auto& [text, message] : std::vector<Case>{
             {"object a\n  buton b", "v.view:2: there is no kind 'buton'; there are: object, button"},
             {"object a\n\n  button weight=3", "v.view:3: nothing in 'button' has a field 'weight'"},
             {"object a\n  button color=red", "v.view:2: color: expected a colour such as \"#FFCB2B\", found 'red'"},
             {"object a\nobject b", "v.view:2: a template has one root; indent what lies below it"},
             {"object a b", "v.view:1: 'b' is no name, place or size, and 'a' has a name"},
             {"object a +Sign \"open", "v.view:1: a text without its end"},
             {"object a\n  button ->", "v.view:2: expected the name of a handler after '->'"},
             {"# nothing", "v.view:1: the template is empty"}}) {
        // The whole message is compared, so a change of wording must be made here as well. Reading
        // without a throw is a failure too.
        try {
            Read(text);
            ADD_FAILURE() << text;
        } catch (const std::runtime_error& error) {
            EXPECT_EQ(error.what(), message);
        }
    }
}

TEST_F(OutlineTest, AFolderMayHaveKindsOfItsOwn) {
    // This button has a Lamp and no Sign, so the component found tells which of the two files was
    // taken.
    Files::Write(folder + "/resources/Kinds/Scenes/button.json",
                 R"({"name": "button", "components": [{"class": "Lamp", "strength": 7}]})");
    Resources::Reset();
    auto lamp = Template::Read(ReadOutline("button red", "Scenes/Pond.view"), "Scenes/Pond.view");
    EXPECT_EQ(lamp->Root().Get<Lamp>()->strength, 7);
    // The same line under a name outside Scenes still gets the general kind.
    EXPECT_TRUE(Read("button red")->Root().Get<Sign>());
}

TEST_F(OutlineTest, AViewIsLoadedAndExtendedLikeAnyTemplate) {
    Files::Write(folder + "/resources/Views/Shop.view", "object Shop\n  button buy \"Buy\"\n");
    // "extends" names the view without its ending, so a JSON template can build on an outline.
    Files::Write(folder + "/resources/Views/More.json", R"({"extends": "Views/Shop", "name": "More"})");
    Resources::Reset();
    auto more = Resources::Load<Template>("Views/More");
    ASSERT_TRUE(more);
    EXPECT_EQ(more->Root().FindChild("buy")->Get<Sign>()->text, "Buy");
    EXPECT_TRUE(Resources::Load<Template>("Views/Shop"));
}

// What a later build publishes reaches games that were made before it. What lies beside the game was made with it.
TEST_F(OutlineTest, WordsOfANewerBuildArePassedOver) {
    // Unknown here are the fields glow, weight and icon.depth, the value Noon and the class
    // Nightlight; the known words between them must still take effect.
    const std::string view = R"(object Shop +Lamp glow=3 strength=2 phase=Noon +Nightlight
    button buy weight=3 "Buy" icon.depth=2 -> Buy)";
    const std::string json = R"({"name": "a", "mood": "merry", "components": [
        {"class": "Lamp", "glow": {"x": 1}, "parts": [{"depth": 1, "name": "b"}], "strength": 4}]})";
    const std::string asset = R"({"class": "LampSetup", "glow": [1, 2], "count": 7})";
    const std::string deaf = "object Shop\n    object card -> Buy";
    // Both bundles hold the same four files. Only the place differs: one lies outside the asset
    // folder, the other in it, and that alone decides whether unknown words are passed over.
    const auto pack = [&](const std::string& file) {
        PackBundle(file, {{"Shop.view", view}, {"a.json", json}, {"Lamps.json", asset}, {"Deaf.view", deaf}});
        return Bundle::Open(file);
    };
    EngineLog::SetTerminal(false);
    const auto newer = pack(testing::TempDir() + "/newer.assetbundle"), own = pack(folder + "/own.assetbundle");
    const auto shop = newer->Load<Template>("Shop"), tree = newer->Load<Template>("a");
    ASSERT_TRUE(shop && tree);
    EXPECT_EQ(shop->Root().Get<Lamp>()->strength, 2);
    // The unreadable value is dropped and the field stays at Movers.
    EXPECT_EQ(shop->Root().Get<Lamp>()->phase, Late::Movers);
    EXPECT_EQ(shop->Root().Get<MissingComponent>()->className, "Nightlight");
    EXPECT_EQ(shop->Root().FindChild("buy")->Get<Sign>()->methodName, "Buy");
    EXPECT_EQ(tree->Root().Get<Lamp>()->strength, 4);
    // Passing over works inside list elements as well: depth is skipped, the name beside it is
    // read.
    EXPECT_EQ(tree->Root().Get<Lamp>()->parts.at(0).name, "b");
    EXPECT_EQ(newer->Load<LampSetup>("Lamps")->count, 7);
    // A handler on an object with nothing to call it is refused even in the newer bundle.
    EXPECT_FALSE(newer->Load<Template>("Deaf")) << "nobody could press it";
    for (auto* name : {"Shop", "a", "Lamps"}) EXPECT_FALSE(own->Load<Asset>(name)) << name;
    EngineLog::SetTerminal(true);
}
