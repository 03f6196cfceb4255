#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/ui/Button.h"
#include "game/views/View.h"

namespace app {

using engine::Template;

// A frame's cross that a view does without is no way on.
static bool IsThere(const engine::Object* object) {
    return !object || (object->IsActive() && IsThere(object->Parent()));
}

static bool HasWayOn(engine::Object& view) {
    return std::ranges::any_of(view.FindAllBelow<ui::UIButton>(engine::Inactive::Include),
                               [](auto* button) { return button->clickOnEscapeKey && IsThere(&button->GetObject()); });
}

// Else who knows his phone by its back key is caught.
TEST(BackKeyTest, LeadsOnFromEveryView) {
    const std::set<std::string> others{
        // They go by themselves, or with what lies above them.
        "ActivateChoosePropIndicatorView", "BarsView", "BeginnersLuckRewardView", "BootPresentationView",
        "ForceUpdateRewardView", "LoadingView", "MainMapButtonsView", "MessageBoxViewAds",
        "PreGameBoosterActivatedView", "ReengagementRewardView", "SkipView", "SpinnerView", "SplitView",
        "StoryImageView", "StoryMessageView",
        // Their way on comes later.
        "BattleRoyaleFindingPlayersView", "FilmView",
        // He is asked to choose, or has to update.
        "LeagueClimbView", "LiveVersionForceUpdateView", "MultiTapView", "SetNameView", "StoryChoiceSelectionView",
        "UserSettingsDiffView"};
    features::TestGame game;
    std::string stuck;
    const auto look = [&](const std::string& path, Template* found) {
        if (!found || !found->Root().Get<views::UIView>() || HasWayOn(found->Root())) return;
        const std::string name = path.substr(path.rfind('/') + 1);
        if (!others.contains(name)) stuck += path + "\n";
    };
    for (auto& path : engine::Resources::List(""))
        if (engine::Resources::ReadFile(path, ".view")) look(path, engine::Resources::Load<Template>(path).Get());
    for (auto* folder : {"/bundles/", "/fetched/"})
        for (auto& file : engine::Files::List(engine::Files::AssetFolder() + folder, "*.assetbundle")) {
            const auto bundle = engine::Bundle::Open(engine::Files::AssetFolder() + folder + file);
            if (!bundle) continue;
            for (auto& path : bundle->List())
                if (bundle->ReadFile(path, ".view")) look(path, bundle->Load<Template>(path).Get());
        }
    EXPECT_EQ(stuck, "");
}

}  // namespace app
