/*
 * Settles at the first boot whether someone is an existing player, and offers such a player the
 * way to the shop once. The stored verdict steers both the tutorial conditions and the pop-up.
 * Completing the tutorial under its id ends both.
 */
#include "game/features/shop/screen/ShopTutorials.h"
#include "game/foundation/Texts.h"

namespace features::shop {

// At his first start with this shop, and for good.
void ShopTutorials::Remember() {
    // Written only while nothing is stored, so levels won later don't turn a new player into an
    // existing one.
    if (!existing->Exists()) existing->Save(TrueOrFalse(HasReachedMinimumLevel()));
    StatusUpdated.Raise(IsExistingPlayer());
}

bool ShopTutorials::HasReachedMinimumLevel() const {
    // Strictly above: with 20 configured, level 20 doesn't count and 21 does.
    return needs.levels.CurrentLevel() > config->TutorialsConfig.MinimumLevelForExistingPlayers;
}

bool ShopTutorials::CanRun() const {
    return !needs.tutorials.HasCompletedTutorial(PersistId) && needs.store.products.HasStoreReadyProducts() &&
           config->TutorialsConfig.TutorialsEnabled;
}

bool ShopTutorials::CanLeadToShop() const { return CanRun() && HasReachedMinimumLevel(); }

Routine<> ShopTutorials::TellOfShop(views::IViewPresentation& views, bool& breakFlow) {
    if (!needs.tutorials.AreAllowed() || !IsExistingPlayer() || !CanLeadToShop() || needs.tutorials.RunningTutorial())
        co_return;
    breakFlow = true;
    auto& view = Create<TutorialPlacement>("Tutorials/NewShopPlacement");
    const bool wantsToGo = co_await views::Ask<bool>(views, view, {{view.Confirmed, true}});
    needs.tutorials.SetCompletedTutorial(PersistId, true);  // he knows, also if he stays here
    if (wantsToGo) needs.screen.Push(0);
}

}  // namespace features::shop
