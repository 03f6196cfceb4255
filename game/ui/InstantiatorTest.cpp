/*
 * Creates small views from JSON whose "slot" child holds an instantiator, and checks what comes
 * out of it. The fixture writes the inner template, a button with an icon, into a temporary asset
 * folder, from where the instantiators load it by name. The first test follows parameters,
 * references, layout and copying; the second covers missing sizes, embedded templates and an
 * instantiator without a template.
 */
#include "game/ui/Instantiator.h"

#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/scene/Template.h"
#include "game/ui/Label.h"
#include "game/ui/UITestTypes.h"

using namespace testtypes;
using engine::Template;

namespace {

class InstantiatorTest : public Screen {
protected:
    InstantiatorTest() {
        const std::string folder = testing::TempDir() + "/ui-assets";
        engine::Files::Write(folder + "/resources/Button.json", R"({"name": "Button", "components": [
            {"class": "UIElement", "size": [100, 40]}, {"class": "UIButton"}, {"class": "TitledButton"}],
            "children": [{"name": "icon", "components": [
                {"class": "UIElement", "size": [20, 20], "autoSizing": "RightAnchor"}]}]})");
        engine::Files::SetAssetFolder(folder);
        // Comes after the change of folder, so that "Button" is looked up in the new one.
        engine::Resources::Reset();
    }
    static Object& Create(const std::string& instantiator) {
        // The Receiver sits on the root, where the reference "/" points. Layer 4 is given to view
        // and slot but not in the button's file, so finding it on the icon shows that it was
        // passed down.
        return Template::Read(Json::Parse(R"({"name": "view", "layer": 4, "components": [{"class": "Receiver"}],
            "children": [{"name": "slot", "layer": 4, "components": [)" +
                                          instantiator + "]}]}"),
                              "view")
            ->Create();
    }
};

}  // namespace

TEST_F(InstantiatorTest, TheInnerTemplateIsFilledAndBoundToTheOuter) {
    std::string told;
    On written{engine::EngineLog::Written, [&](const engine::LogEntry& entry) { told += entry.text; }};
    // Needed just while the view is created, since the title is translated as the parameters are
    // applied.
    UILabel::Localize = [](const std::string& text) { return "<" + text + ">"; };
    Object& view = Create(R"({"class": "UIElement", "size": [200, 60]},
        {"class": "UIInstantiator", "Template": "Button",
         "parameters": {"speed": 2.5, "tint": "#FF0000", "title": "Play", "Clicked": "Chosen"},
         "references": [{"name": "Clicked", "object": "/"}, {"name": "friendOfMine", "object": "/"}]})");
    UILabel::Localize = nullptr;
    auto& slot = *view.FindChild("slot")->Get<UIInstantiator>();
    Object& made = *slot.GetInstance();
    EXPECT_EQ(made.name, "Button_instance");
    EXPECT_EQ(made.FindChild("icon")->layer, 4);
    auto& inner = *slot.GetInstance<TitledButton>();
    EXPECT_EQ(inner.speed, 2.5f);
    EXPECT_EQ(inner.tint, (Color{1, 0, 0, 1}));
    EXPECT_EQ(inner.title, "<Play>");
    // Has a reference but no parameter. The field wants a component, so the one on the referenced
    // object is taken.
    EXPECT_EQ(inner.friendOfMine, view.Get<Receiver>());
    EXPECT_EQ(GetElementSize(made), Vec2(200, 60));
    // The button grows from 100 to 200 in width, so its right edge moves by 50 and takes the icon
    // along from 0 to 50.
    EXPECT_EQ(made.FindChild("icon")->transform.LocalPosition().x, 50) << "laid out";
    made.Get<UIButton>()->FireEvent();
    EXPECT_EQ(Heard(), "chosen(-1,) ");
    EXPECT_EQ(told, "") << "nothing is wrong with it";

    // A copy of the whole has its own instance, and not a second one.
    Object& copy = view.Copy();
    // The copied handle already points to the copied child, so Created makes no other.
    ASSERT_EQ(copy.FindChild("slot")->Children().size(), 1u);
    EXPECT_NE(copy.FindChild("slot")->Get<UIInstantiator>()->GetInstance(), &made);

    slot.CreateInstance();
    Frames(1);
    EXPECT_EQ(view.FindChild("slot")->Children().size(), 1u);
}

TEST_F(InstantiatorTest, SizesStatesAndEmbeddedTemplates) {
    Object& unsized = Create(R"({"class": "UIInstantiator", "Template": "Button", "shouldStartDisabled": true})");
    EXPECT_EQ(GetElementSize(*unsized.FindChild("slot")), Vec2(100, 40));
    EXPECT_FALSE(unsized.FindChild("slot")->Get<Instantiator>()->GetInstance()->IsActive());

    // The mark is on the slot itself, next to the instantiator: the search upwards begins at the
    // object's own components.
    Object& store = Create(R"({"class": "EmbeddedTemplates"}, {"class": "UIInstantiator", "Template": "Button"})");
    EXPECT_TRUE(store.FindChild("slot")->Children().empty());
    EXPECT_FALSE(store.FindChild("slot")->IsActive());

    Object& empty = Create(R"({"class": "UIInstantiator"})");
    // Asking tries to create the instance once more, and without a template the answer stays null.
    EXPECT_EQ(empty.FindChild("slot")->Get<Instantiator>()->GetInstance(), nullptr);
}
