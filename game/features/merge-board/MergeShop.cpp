#include "game/features/merge-board/MergeShop.h"

#include "game/foundation/Logging.h"

namespace features::merge_board {

// Purchases count wherever they were made, as long as the goods are the same.
void MergeShopPersistableState::MergeFromOther(const MergeShopPersistableState& newest,
                                               const MergeShopPersistableState* last) {
    for (auto* other : {&newest, last}) {
        if (!other) continue;
        IsTutorialOfferAllowed |= other->IsTutorialOfferAllowed;
        if (other->HasPurchasedTutorialOffer && !std::exchange(HasPurchasedTutorialOffer, true))
            TutorialOfferSeed = other->TutorialOfferSeed;
        if (other->Seed != Seed) continue;
        for (auto& [id, bought] : other->BoughtDictionary) {
            auto& own = BoughtDictionary.try_emplace(id, BoughtState{id, 0}).first->second;
            own.Quantity = std::max(own.Quantity, bought.Quantity);
        }
    }
}

std::vector<GameItem> MergeShopOffer::Rewards() const {
    std::vector<GameItem> rewards;
    for (auto& item : Config.OfferedItems)
        rewards.push_back({item.Category == ItemCategory::MergeBoardPiece ? MergeShop::pieceType : "Inventory",
                           item.PieceId, item.Quantity});
    return rewards;
}

MergeShop::MergeShop(persistence::UserSettings& settings, GameItemsDistributor& items,
                     MergeBoardFeatureHandler& handler, ConfigGetter<MergeBoardConfig> config)
    : state(settings), handler(handler), config(config) {
    items.RegisterSupportedGameItems(*this);
}

int64_t MergeShop::GetSecondsToNextRefresh() const {
    const int64_t period = int64_t{config->MergeShopConfig.RefreshTime} * 60;
    return period < 1 ? 0 : period - engine::Clock::UtcMilliseconds() / 1000 % period;
}

int MergeShop::MakeSeed() const {
    const int64_t period = int64_t{config->MergeShopConfig.RefreshTime} * 60;
    const int64_t turn = period < 1 ? 0 : engine::Clock::UtcMilliseconds() / 1000 / period;
    return state->SeedOffset + static_cast<int>(turn);
}

void MergeShop::RegenerateIfNeeded() {
    const int seed = MakeSeed();
    if (seed == state->Seed) return;
    state->Seed = seed;
    state->BoughtDictionary.clear();
    state.Save();
    NewSeed.Raise();
}
void MergeShop::ForceRegenerate() {
    ++state->SeedOffset;
    state.Save();
    RegenerateIfNeeded();
}

std::optional<int> MergeShop::RefreshPrice() const {
    auto& shop = config->MergeShopConfig;
    const int64_t left = GetSecondsToNextRefresh();
    if (shop.RefreshCost < 1 || (left > 0 && left <= shop.ManualRefreshMinimumSecondsForNextAutoRefresh)) return {};
    return shop.RefreshCost;
}

void MergeShop::AllowFreebies() {
    if (state->IsTutorialOfferAllowed) return;
    state->IsTutorialOfferAllowed = true;
    state.Save();
}

std::vector<MergeShopOffer> MergeShop::GetOffers() const {
    auto& shop = config->MergeShopConfig;
    std::vector<MergeShopOffer> offers;
    auto add = [&](MergeShopOfferConfig offer) {
        const auto bought = state->BoughtDictionary.find(offer.OfferId);
        const int count = bought == state->BoughtDictionary.end() ? 0 : bought->second.Quantity;
        offers.push_back({std::move(offer), count});
    };
    if (state->IsTutorialOfferAllowed) {
        const bool isFirst = !state->HasPurchasedTutorialOffer || state->TutorialOfferSeed == state->Seed;
        if (isFirst) {
            add({.OfferId = tutorialOffer, .Type = OfferType::Free, .OfferedItems = {{"Box1"}}});
        } else if (!shop.FreebieItems.empty()) {
            const auto item = ShuffleWithSeed(shop.FreebieItems, state->Seed).front();
            add({.OfferId = "Free" + item.PieceId, .Type = OfferType::Free, .OfferedItems = {item}});
        }
    }
    for (auto* list : {&shop.RegularOffers, &shop.BundlesTopOffers, &shop.BundlesBottomOffers}) {
        const auto shuffled = ShuffleWithSeed(*list, state->Seed);
        for (size_t i = 0; i < (list == &shop.RegularOffers ? places : std::min<size_t>(1, shuffled.size())); ++i)
            if (i < shuffled.size() && offers.size() < places) add(shuffled[i]);
    }
    return offers;
}

void MergeShop::RegisterBought(const std::string& offerId) {
    if (offerId == tutorialOffer) {
        state->HasPurchasedTutorialOffer = true;
        state->TutorialOfferSeed = state->Seed;
    }
    ++state->BoughtDictionary.try_emplace(offerId, BoughtState{offerId, 0}).first->second.Quantity;
    state.Save();
}

void MergeShop::GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) {
    auto* data = handler.Data();
    for (auto& item : items) {
        if (!IsItemSupported(item)) continue;
        if (data) {
            data->RewardedPiecesQueue.insert(data->RewardedPiecesQueue.end(),
                                             static_cast<size_t>(std::max(item.Amount, 0)), item.ItemId);
        } else {
            Log::Error("MergeBoard", "There is no board to which '{}' could be given ({})", item.ItemId,
                       info.AnalyticsTag);
        }
    }
    if (data) handler.Save();
}

// ---- Energy ----

int MergeEnergyShopProgress::GetProgress() const {
    auto* data = handler.Data();
    if (!data) return 1;
    const auto now = engine::DateTime::UtcNow();
    if (data->LastShopProgressDate.Date() != now.Date()) {
        data->LastShopProgressDate = now;
        data->ShopProgress = 1;
        handler.Save();
    }
    return data->ShopProgress;
}
void MergeEnergyShopProgress::IncrementProgress() const {
    if (auto* data = handler.Data()) {
        ++data->ShopProgress;
        handler.Save();
    }
}
std::optional<OfferPerShopProgress> MergeEnergyShopProgress::GetOffer() const {
    std::map<int, OfferPerShopProgress> offers;
    for (auto& offer : config->MergeEnergyShopConfig.OffersPerShopProgress) offers[offer.ShopProgress] = offer;
    if (offers.empty()) return std::nullopt;
    const auto found = offers.find(GetProgress());
    return found == offers.end() ? offers.rbegin()->second : found->second;
}

// ---- The stall ----

void MergeShopView::ShowTime(const MergeShop& shop) {
    const int64_t left = shop.GetSecondsToNextRefresh();
    const std::string text = left > 0 ? L::FormatSecondsAsColumnSeparated(left, "", HideHoursIfZero) : "";
    if (timer->text != text) timer->SetText(text);
    const auto price = shop.RefreshPrice();
    refresh->GetObject().SetActive(price.has_value());
    if (price) refresh->SetPrice(*price);
}

void MergeShopView::Show(const MergeShop& shop, const mergeboard::PieceSet& pieces, InventoryService& inventory) {
    const auto offers = shop.GetOffers();
    for (size_t i = 0; i < places.size(); ++i) {
        Object& place = *places[i];
        place.SetActive(i < offers.size());
        if (i >= offers.size()) continue;
        const MergeShopOffer& offer = offers[i];
        const MergeShopOfferItem& item = offer.Config.OfferedItems.front();
        auto& icon = *place.FindAnywhereBelow("icon")->Get<ui::UISprite>();
        const bool isPiece = item.Category == ItemCategory::MergeBoardPiece;
        icon.SetAtlas(isPiece ? engine::Resources::Load<ui::UIAtlas>("Atlases/Merge") : nullptr);
        if (isPiece) {
            const auto* piece = pieces.Find(item.PieceId);
            icon.SetSprite(piece ? piece->Icon() : "");
        } else if (auto* data = inventory.GetItemMetaData(item.PieceId)) {
            icon.SetSprite(data->IconSpriteName);
        }
        icon.SetAlpha(offer.IsSoldOut() ? 0.35f : 1);
        place.FindAnywhereBelow("amount")->Get<ui::UILabel>()->SetText(
            item.Quantity > 1 ? fmt::format("x{}", item.Quantity) : "");
        auto& buy = *place.FindBelow<views::AnimatedButton>(engine::Inactive::Include);
        const bool isFree = offer.Config.Type == OfferType::Free;
        buy.SetDisabled(offer.IsSoldOut());
        buy.SetTitle(offer.IsSoldOut() ? L::Get("Sold out") : isFree ? L::Get("Free!") : "");
        buy.SetPrice(offer.IsSoldOut() || isFree ? 0 : offer.Config.Price);
    }
    ShowTime(shop);
}

}  // namespace features::merge_board
