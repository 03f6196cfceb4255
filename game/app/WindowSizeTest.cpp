/*
 * Tests that a view which has lived through changes of the window looks like one just opened.
 * Compare makes two copies of a template, takes one from phone over tall to wide and the other
 * straight to wide, and then compares their parts. The test feeds it the views from the resources
 * and the asset bundles and gathers the complaints in one text, so a single run names them
 * together.
 */
#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/ui/Element.h"
#include "game/ui/Sprite.h"
#include "game/views/View.h"

namespace app {

using engine::Template;
using ui::UIElement;

namespace {

constexpr Vec2 phone{720, 1280}, tall{720, 1700}, wide{1600, 900};

// Owns the view it creates and destroys it at the end of its scope, so the game must outlive it.
struct Shown {
    Shown(features::TestGame& game, const Template& look) : game(game), view(&look.Create<views::UIView>()) {}
    ~Shown() { view->GetObject().DestroyNow(); }
    void Resize(Vec2 window) const {
        ui::GetElement(view->GetObject())->SetSizeAndDoLayout(view->CalculateViewSizeForScreen(window));
        game.Frames(1);
    }
    std::vector<UIElement*> Parts() const { return view->GetObject().FindAllBelow<UIElement>(); }
    // Takes the middle of the screen as the origin and forgives one unit. On a screen 720 wide, a
    // part 800 wide that stands 20 aside reaches 400 - 20 = 380, enough for 359; at 50 aside it
    // reaches 350 and leaves a gap.
    bool IsCoveredBy(const UIElement& part) const {
        const Vec2 screen = ui::GetElementSize(view->GetObject()), place(part.GetTransform().Position());
        const Vec2 reach = part.Size() / 2.f - glm::abs(place);
        return reach.x >= screen.x / 2 - 1 && reach.y >= screen.y / 2 - 1;
    }
    features::TestGame& game;
    const Handle<views::UIView> view;
};

// Gives what is wrong.
std::string Compare(features::TestGame& game, const Template& look) {
    const Shown resized(game, look), fresh(game, look);
    resized.Resize(phone);
    // What covers the whole phone is meant as a background, so it must still cover the wide window
    // later.
    std::vector<UIElement*> covers;
    for (auto* sprite : resized.view->GetObject().FindAllBelow<ui::UISprite>(engine::Inactive::Include))
        if (auto* part = sprite->Element(); part && resized.IsCoveredBy(*part)) covers.push_back(part);
    resized.Resize(tall);
    resized.Resize(wide);
    fresh.Resize(wide);
    std::string wrong;
    for (auto* part : covers)
        if (!resized.IsCoveredBy(*part)) wrong += part->GetObject().Path() + " leaves the sides free\n";
    // Both come from one template, so the parts at the same index belong together.
    const auto parts = resized.Parts(), others = fresh.Parts();
    for (size_t i = 0; i < std::min(parts.size(), others.size()); ++i)
        if (glm::distance(parts[i]->LocalPosition(), others[i]->LocalPosition()) > 1 ||
            glm::distance(parts[i]->Size(), others[i]->Size()) > 1)
            wrong += parts[i]->GetObject().Path() + " stands elsewhere\n";
    return wrong;
}

}  // namespace

TEST(WindowSizeTest, AViewIsAsIfItHadBeenOpenedInTheWindowAsItIsNow) {
    features::TestGame game;
    std::string wrong;
    const auto look = [&](Template* found) {
        // A template whose root has no UIView is passed over.
        if (found && found->Root().Get<views::UIView>()) wrong += Compare(game, *found);
    };
    for (auto& path : engine::Resources::List(""))
        if (engine::Resources::ReadFile(path, ".view")) look(engine::Resources::Load<Template>(path).Get());
    for (auto* folder : {"/bundles/", "/fetched/"})
        for (auto& file : engine::Files::List(engine::Files::AssetFolder() + folder, "*.assetbundle")) {
            const auto bundle = engine::Bundle::Open(engine::Files::AssetFolder() + folder + file);
            if (!bundle) continue;
            for (auto& path : bundle->List())
                if (bundle->ReadFile(path, ".view")) look(bundle->Load<Template>(path).Get());
        }
    EXPECT_EQ(wrong, "");
}

}  // namespace app
