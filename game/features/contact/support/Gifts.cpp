#include "game/features/contact/support/Gifts.h"

#include "engine/base/Collections.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "game/backend/SupportGifts.h"
#include "game/cloudsave/SettingsSync.h"
#include "game/features/fair/merge-board/MergeBoardEvent.h"
#include "game/features/garden/pets/Pets.h"
#include "game/features/offers/consecutive-offers/ConsecutiveOffers.h"
#include "game/features/offers/endless-offer/EndlessOffer.h"
#include "game/features/offers/piggy-bank/PiggyBank.h"
#include "game/features/season/pass/Season.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/persistence/UserSettings.h"
#include "game/story/StoryProps.h"
#include "game/views/SharedViews.h"

namespace features::support {

using backend::supportGift;

// After the inventory's own items, in this order. The last one closes the game.
const std::vector<AttachmentClaimer::Kind>& AttachmentClaimer::Kinds() {
    static const std::vector<Kind> kinds{
        {"AdsOff", &AttachmentClaimer::TurnAdsOff},
        {"level_progression", &AttachmentClaimer::SkipLevelsWithStars},
        {"level_progression_without_stars", &AttachmentClaimer::SkipLevelsWithoutStars},
        {"consecutive_offers_progression", &AttachmentClaimer::UnlockOffers},
        {"endless_offer", &AttachmentClaimer::MoveOnPath},
        {"PiggyBankCoins", &AttachmentClaimer::FillPiggyBank},
        {"PiggyBankOpen", &AttachmentClaimer::OpenPiggyBank},
        {InventoryItem::SeasonPassExtraStages, &AttachmentClaimer::GiveSeasonStages},
        {"story_day", &AttachmentClaimer::GoToDay}};
    return kinds;
}

// At a fair's farewell its energy becomes coins, and pieces belong to one: until then they wait in their letter.
bool AttachmentClaimer::Supports(const std::string& name) const {
    if (name == InventoryItem::MergeBoardEnergy) return needs.fair.fair.IsOn() || !needs.fair.fair.Data();
    if (needs.inventory.DoesItemExist(name) || Contains(Kinds(), name, &Kind::name)) return true;
    const auto* piece = needs.fair.fair.IsOn() ? needs.fair.Content().Pieces.Find(name) : nullptr;
    return piece && !piece->IsCover() && piece->Id != mergeboard::PieceDefinition::EmptyPiece;
}

// At once: one that doesn't know of a golden ticket yet would send its own state without it.
Routine<> AttachmentClaimer::TellOtherPhones() const {
    while (needs.progress.IsUnderWay()) co_await Frame{};  // without what he has just got
    co_await needs.progress.Synchronize();
}

// One that fails takes no other away.
template <class Give> static void Try(const std::string& gift, Give give) {
    try {
        give();
    } catch (...) {
        Log::Error("UserSupport", "{} can't be given: {}", gift, engine::CurrentExceptionText());
    }
}

Routine<> AttachmentClaimer::Claim(std::vector<ItemAmount> gifts, bool silently) {
    Shows shows;
    std::vector<ItemAmount> items;
    for (auto& gift : gifts) {
        const bool isKind = Contains(Kinds(), gift.ItemId, &Kind::name);
        if (!isKind && needs.inventory.DoesItemExist(gift.ItemId))
            items.push_back(gift);
        else if (!isKind)
            Try(gift.ItemId, [&] { needs.fair.GivePieces(gift.ItemId, gift.Amount); });
    }
    Try("Items", [&] { GiveItems(items, shows); });
    for (auto& kind : Kinds())
        for (auto& gift : gifts) {
            if (gift.ItemId != kind.name) continue;
            Try(gift.ItemId, [&] { (this->*kind.give)(gift.Amount, shows); });
            if (kind.give == &AttachmentClaimer::GoToDay) break;  // nobody is sent to two of them
        }
    needs.settings.SaveLocalSettings();
    telling.Start(TellOtherPhones());
    if (silently) shows.clear();
    return [](this auto, Shows shows) -> Routine<> {
        for (auto& show : shows) co_await std::move(show);
    }(std::move(shows));
}

// The team can also take something away, but never more than there is.
void AttachmentClaimer::GiveItems(const std::vector<ItemAmount>& items, Shows& shows) {
    std::vector<ItemAmount> given;
    const auto hasAlready = [&](const std::string& item) {  // what nobody needs twice
        return needs.pets.IsPetUnlocked(item) ||
               (item == InventoryItem::SeasonPassTicket &&
                (needs.season.HasTicket() || Contains(given, item, &ItemAmount::ItemId)));
    };
    const auto animals = needs.assets.LoadAsset<pets::PetDatabase>();
    for (auto& item : items) {
        const bool isAnimal = animals && animals->GetPet(item.ItemId);  // there is one of each, whatever is sent
        if (item.Amount > 0 && !hasAlready(item.ItemId)) given.push_back({item.ItemId, isAnimal ? 1 : item.Amount});
        if (item.Amount < 0)
            needs.inventory.Consume(item.ItemId, -std::max(item.Amount, -needs.inventory.GetAmount(item.ItemId)),
                                    supportGift);
    }
    if (given.empty()) return;
    // The next fair begins with a full store: this comes on top of it.
    if (Contains(given, InventoryItem::MergeBoardEnergy, &ItemAmount::ItemId) && !needs.fair.fair.IsOn())
        needs.fair.energy.EnsureHasEnoughEnergy();
    DefaultRewardData show;
    show.BlockOtherViews = true;
    shows.push_back(needs.rewards.Show(needs.rewards.GrantForLater(given, supportGift), show));
}

// ---- Levels and days ----

int AttachmentClaimer::SkipLevels(int next) {
    if (next < 1) return 0;
    const int now = needs.levels.CurrentLevel(), then = std::min(needs.levels.NumberOfAvailableLevels(), next - 1);
    if (then <= now) return 0;
    needs.levels.SetCurrentLevel(then);
    return then - now;
}
void AttachmentClaimer::SkipLevelsWithStars(int next, Shows& shows) {
    if (const int skipped = SkipLevels(next); skipped > 0) GiveItems({{InventoryItem::Star, skipped}}, shows);
}
void AttachmentClaimer::SkipLevelsWithoutStars(int next, Shows&) { SkipLevels(next); }

// Who isn't told of it goes on playing: with what the days before it have built, and its first task.
void AttachmentClaimer::GoToDay(int day, Shows& shows) {
    if (day < story::StorylineProgression::FirstPlayableChapter ||
        day > needs.chapters.GetMaxAvailableChapter(story::StorylineDatabase::Main))
        return;
    needs.storylines.GetMainStorylineProgression().GotoChapter(day);
    needs.built.EnsureAllUnlockedPropsArePickable(needs.storylines.GetAllStorylines());  // as at a start
    needs.tasks.TaskJumpedTo.Raise();
    needs.tasks.NewTasksUnlocked.Raise();
    shows.push_back(Close());
}

Routine<> AttachmentClaimer::Close() {
    co_await views::Tell(needs.views, L::Get("Day successfully set!"),
                         L::Get("The application will now close. Please relaunch the application"), L::Get("OK"));
    engine::Application::Quit();
}

// ---- What features have ----

void AttachmentClaimer::TurnAdsOff(int, Shows&) { needs.store.user->IsPayingUser = true; }
void AttachmentClaimer::UnlockOffers(int, Shows&) { needs.chains.UnlockNext(); }
void AttachmentClaimer::MoveOnPath(int tiers, Shows&) {
    constexpr int farthest = 1'000'000;  // of any path
    needs.path.SetProgress(needs.path.Progress() + std::clamp(tiers, -farthest, farthest));
}

void AttachmentClaimer::FillPiggyBank(int coins, Shows& shows) {
    const int before = needs.piggyBank.Coins();
    needs.piggyBank.AddCoins(coins);
    const int added = std::max(needs.piggyBank.Coins() - before, 0);
    if (added > 0)
        shows.push_back(views::Tell(
            needs.views, L::Get("You received"),
            L::Format("{0} coins have been added to your Thimble Hoard vault", L::FormatNumber(added)), L::Get("OK")));
    // The vault is full, or not open to him yet.
    if (coins > added) GiveItems({{InventoryItem::Coin, coins - added}}, shows);
}

void AttachmentClaimer::OpenPiggyBank(int, Shows& shows) {
    const int coins = needs.piggyBank.Coins();
    if (coins <= 0) return;
    needs.piggyBank.Claim("UserSupport");
    DefaultRewardData show;
    show.BlockOtherViews = true;
    auto granted = std::make_shared<VisualInventoryDeltaValuesTransaction>(needs.shown);
    granted->Add({InventoryItem::Coin, coins}, supportGift);
    shows.push_back(needs.rewards.Show(std::move(granted), show));
}

// The golden ticket, and the points that are missing for some more stages.
void AttachmentClaimer::GiveSeasonStages(int, Shows&) {
    const int points = needs.season.IsOn() ? needs.season.PointsOfExtraStages() : 0;
    if (!needs.season.HasTicket()) needs.inventory.Add(InventoryItem::SeasonPassTicket, 1, supportGift);
    if (points > 0) needs.season.AddPoints(points);
}

}  // namespace features::support
