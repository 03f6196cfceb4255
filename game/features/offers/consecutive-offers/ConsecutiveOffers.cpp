#include "game/features/offers/consecutive-offers/ConsecutiveOffers.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/TimerLabel.h"

namespace features::offers {

// ---- Records ----

// One version after the other, as they once were.
std::optional<Json> UpgradedChain(Json metaData, int from) {
    if (from < 0) return std::nullopt;
    Json& overview = metaData["overview"];
    if (from == 1) overview["ConsecutiveOfferTemplate"] = "ThreeOffersPlusPrize";
    if (from == 3) {
        if (overview["ConsecutiveOfferTemplate"].Text() == "ThreeOfersPlusPrize")
            overview["ConsecutiveOfferTemplate"] = "ThreeOffersPlusPrize";
        overview["AllAvailableFromStart"] = false;
    }
    if (from == 4) {
        CopyRenamed(metaData, "overview", "allAvailableFromStart", "AllAvailableFromStart");
        CopyRenamed(metaData, "overview", "buttonTextureURL", "sideMapButtonTextureURL");
        auto offers = metaData["offers"].TakeItems();
        for (Json& offer : offers)
            for (auto* isOn : {"automaticRewardLayout", "useClaimedOverlay"}) offer[isOn] = true;
        metaData["offers"] = std::move(offers);
    }
    if (from == 5) {
        const Json button = std::as_const(overview)["buttonTextureURL"],
                   picture = std::as_const(overview)["textureURL"];
        const Json prize = Json::Object{{"identifier", std::as_const(metaData)["prize"]["prizeIdentifier"]},
                                        {"buttonTextureURL", button},
                                        {"templateTextureURL", picture}};
        metaData["template"] =
            Json::Object{{"prize", Json::Object{{"finalPrizes", Json::Array{prize}}}},
                         {"noPrize", Json::Object{{"buttonTextureURL", button}, {"textureURL", picture}}}};
    }
    return metaData;
}

void ConsecutiveOffersInstanceCustomData::MergeFromOther(const ConsecutiveOffersInstanceCustomData& newest,
                                                         const ConsecutiveOffersInstanceCustomData*) {
    MergeShown(newest);
    persistence::MergeLists(PurchasedOffers, newest.PurchasedOffers);
    if (!newest.FinalPrize.empty()) FinalPrize = newest.FinalPrize;
    IsPrizeInCoins |= newest.IsPrizeInCoins;
}

void ConsecutiveOffersCustomData::MergeFromOther(const ConsecutiveOffersCustomData& newest,
                                                 const ConsecutiveOffersCustomData* last) {
    SpecialOfferCustomData::MergeFromOther(newest, last);
    for (auto& [prize, count] : newest.PrizesShown) PrizesShown[prize] = std::max(PrizesShown[prize], count);
}

// ---- Rules ----

const ChainTemplate* ChainTemplate::Find(const std::string& name) {
    static constexpr ChainTemplate all[] = {{"OneOfferPlusPrize", 1, true, false},    {"TwoOffers", 2, false, false},
                                            {"TwoOffersPlusPrize", 2, true, false},   {"ThreeOffers", 3, false, false},
                                            {"ThreeOffersPlusPrize", 3, true, false}, {"FourOffers", 4, false, false},
                                            {"ThreeOffersPlusBuyAll", 4, false, true}};
    const auto found = std::ranges::find(all, name, &ChainTemplate::name);
    return found == std::end(all) ? nullptr : &*found;
}

static bool HasBuyAll(const ConsecutiveOfferMetaData& chain) {
    const auto* look = ChainTemplate::Find(chain.Overview.ConsecutiveOfferTemplate);
    return look && look->hasBuyAll;
}

std::vector<OfferStatus> StatusesOf(const ConsecutiveOfferMetaData& chain, const std::vector<std::string>& purchased) {
    using enum OfferStatus;
    std::vector<OfferStatus> statuses;
    for (auto& offer : chain.Offers) {
        const bool isFree = statuses.empty() || statuses.back() == Purchased || offer.AvailableFromStart ||
                            chain.Overview.AllAvailableFromStart;
        const bool isBought = Contains(purchased, offer.AnalyticsId);
        statuses.push_back(isBought ? Purchased : isFree ? Active : Locked);
    }
    // Who has bought one can't buy it once more with all the others.
    if (HasBuyAll(chain) && !purchased.empty()) statuses.back() = Locked;
    return statuses;
}

bool HasMoreOffers(const ConsecutiveOfferMetaData& chain, const std::vector<std::string>& purchased) {
    if (!HasBuyAll(chain)) return purchased.size() < chain.Offers.size();
    return !Contains(purchased, chain.Offers.back().AnalyticsId) && purchased.size() + 1 < chain.Offers.size();
}

// ---- What the service says ----

std::optional<OfferOverviewBase> ConsecutiveOffers::OverviewOf(const std::string& id) const {
    const auto meta = live.Meta(id);
    return meta ? std::optional<OfferOverviewBase>(meta->Overview) : std::nullopt;
}

Offers::Pictures ConsecutiveOffers::PicturesOf(const std::string& id) const {
    const auto& look = live.Meta(id)->Template;
    Pictures pictures{look.NoPrizeConfig.TemplateTextureURL, look.NoPrizeConfig.ButtonTextureURL};
    const auto prize = std::ranges::find(look.Prize.FinalPrizes, PrizeOf(id), &FinalPrize::Identifier);
    if (prize == look.Prize.FinalPrizes.end()) return pictures;
    if (!prize->TemplateTextureURL.empty()) pictures.view = prize->TemplateTextureURL;
    if (!prize->ButtonTextureURL.empty()) pictures.button = prize->ButtonTextureURL;
    return pictures;
}

static std::string ProblemOfTemplate(const ConsecutiveOfferMetaData& chain) {
    const std::string& name = chain.Overview.ConsecutiveOfferTemplate;
    const auto* look = ChainTemplate::Find(name);
    if (!look) return fmt::format("Not supported template=({})", name);
    if (look->offers == std::ssize(chain.Offers)) return "";
    return fmt::format("Wrong number of offers configured. Expected=({}); Configured=({})", look->offers,
                       chain.Offers.size());
}

std::string ConsecutiveOffers::ProblemOf(const std::string& id) const {
    const auto meta = live.Meta(id);
    auto problems = ProblemsOfOffers(*meta);
    problems.push_back(ProblemOfPrize(id, *meta));
    problems.push_back(ProblemOfTemplate(*meta));
    return Joined(std::move(problems));
}

std::vector<std::string> ConsecutiveOffers::ProblemsOfOffers(const ConsecutiveOfferMetaData& chain) const {
    const auto& offers = chain.Offers;
    std::vector<std::string> problems;
    for (auto& offer : offers) {
        const auto problem = Joined({services.ProblemOf(offer.Price()), services.ProblemOf(offer.Reward),
                                     offer.AnalyticsId.empty() ? "No AnalyticId defined for offer" : ""});
        if (!problem.empty())
            problems.push_back(fmt::format("SubOffer #{} {} = {}", &offer - offers.data(), offer.AnalyticsId, problem));
    }
    std::set<std::string> names;
    for (auto& offer : offers)
        if (!offer.AnalyticsId.empty() && !names.insert(offer.AnalyticsId).second)
            problems.push_back(fmt::format("Duplicated AnalyticId=({})", offer.AnalyticsId));
    return problems;
}

std::string ConsecutiveOffers::ProblemOfPrize(const std::string& id, const ConsecutiveOfferMetaData& chain) const {
    const std::string& name = chain.Overview.ConsecutiveOfferTemplate;
    const auto* look = ChainTemplate::Find(name);
    if (!look || !look->hasFinalPrize) return "";
    if (const auto promised = PrizeOf(id); !promised.empty())
        return prizes.Find(promised) ? "" : fmt::format("No prize asset {} available", promised);
    const auto& all = chain.Template.Prize.FinalPrizes;
    if (all.empty()) return fmt::format("No prize configured for template with final prize. Template=({})", name);
    std::string unknown, onItsWay, owned;
    for (auto& one : all) {
        const auto prize = prizes.Find(one.Identifier);
        const bool isKnown = prize || services.needs.inventory.DoesItemExist(one.Identifier);
        if (!prize || prize->isOwned) (prize ? owned : isKnown ? onItsWay : unknown) += " " + one.Identifier;
    }
    if (!unknown.empty())
        return fmt::format("No compatible final prize or miss configured. Configured=({})", unknown.substr(1));
    if (!onItsWay.empty()) return fmt::format("No prize asset {} available", onItsWay.substr(1));
    if (all.size() == 1) return fmt::format("Final prize is already unlocked. Prize=({})", owned.substr(1));
    return fmt::format("No prize available in pool for template. Template=({})", name);
}

std::optional<Offers::Sale> ConsecutiveOffers::SaleOf(const std::string& id, const std::string& part) const {
    const auto meta = live.Meta(id);
    const auto* data = live.Data(id);
    if (!data || !meta) return std::nullopt;
    const auto offer = std::ranges::find(meta->Offers, part, &OfferConfig::AnalyticsId);
    if (offer == meta->Offers.end()) return std::nullopt;
    auto afterwards = data->PurchasedOffers;
    afterwards.push_back(part);
    const int index = static_cast<int>(offer - meta->Offers.begin());
    auto rewards = offer->Reward;
    std::string prize = HasMoreOffers(*meta, afterwards) ? "" : PrizeOf(id);
    if (data->IsPrizeInCoins && !prize.empty())
        rewards.push_back(services.needs.inventory.WhatHeGets({std::exchange(prize, ""), 1}));
    return Sale{.offer = id,
                .part = part,
                .index = index,
                .price = offer->Price(),
                .rewards = std::move(rewards),
                .prize = std::move(prize),
                .tag = fmt::format("ConsecutiveOffer-{}-Tier{}", meta->Overview.AnalyticsId, index)};
}

// ---- The great prize ----

// What he was promised stays until he sees the chain again.
std::string ConsecutiveOffers::PrizeOf(const std::string& id) const {
    const auto* data = live.Data(id);
    if (data && !data->FinalPrize.empty()) return data->FinalPrize;
    const auto meta = live.Meta(id);
    return meta ? ChoosePrize(*meta) : "";
}

std::string ConsecutiveOffers::ChoosePrize(const ConsecutiveOfferMetaData& chain) const {
    const auto* look = ChainTemplate::Find(chain.Overview.ConsecutiveOfferTemplate);
    if (!look || !look->hasFinalPrize) return "";
    const auto& shown = live.Always().PrizesShown;
    const auto& all = chain.Template.Prize.FinalPrizes;
    std::string chosen;
    int fewest = all.size() > 1
                     ? services.needs.configuration.GetConfiguration<ConsecutiveOffersConfig>()->MaxPrizeShownCount
                     : std::numeric_limits<int>::max();
    for (auto& one : all) {
        const auto prize = prizes.Find(one.Identifier);
        const auto count = shown.find(one.Identifier);
        const int times = count == shown.end() ? 0 : count->second;
        if (prize && !prize->isOwned && times < fewest) std::tie(chosen, fewest) = std::pair(one.Identifier, times);
    }
    return chosen;
}

void ConsecutiveOffers::PromisePrize(const std::string& id) {
    const auto meta = live.Meta(id);
    const auto& all = meta->Template.Prize.FinalPrizes;
    const std::string prize = ChoosePrize(*meta);
    if (prize.empty()) return;
    live.Data(id)->FinalPrize = prize;
    if (all.size() > 1) ++live.Always().PrizesShown[prize];
    live.Save();
    auto event = About<ConsecutiveOfferPrizeInfoEvent>(id);
    event.PrizeId = prize;
    event.PrizePosition = static_cast<int>(std::ranges::find(all, prize, &FinalPrize::Identifier) - all.begin());
    services.needs.analytics.LogEvent(event);
}

// The service may have added a prize since the chain began, or he has won his elsewhere.
void ConsecutiveOffers::RenewPromise(const std::string& id) {
    const auto hasPrize = [&] {
        const auto prize = prizes.Find(live.Data(id)->FinalPrize);
        return prize && prize->isOwned;
    };
    if (live.Data(id)->FinalPrize.empty() || hasPrize()) PromisePrize(id);
    live.Data(id)->IsPrizeInCoins = hasPrize();
    live.Save();
}

// ---- Buying ----

bool ConsecutiveOffers::IsForSale(const Sale& sale) const {
    const auto meta = live.Meta(sale.offer);
    const auto* data = live.Data(sale.offer);
    if (!data || !meta) return false;
    // The service may have taken it off the list, or given it another place.
    const auto offer = std::ranges::find(meta->Offers, sale.part, &OfferConfig::AnalyticsId);
    return offer != meta->Offers.end() &&
           StatusesOf(*meta, data->PurchasedOffers)[static_cast<size_t>(offer - meta->Offers.begin())] ==
               OfferStatus::Active;
}

// The prize has come with the last purchase. But two may have been the last but one, one of them paid later.
bool ConsecutiveOffers::CountSale(const std::string& id, const std::string& part) {
    auto& data = *live.Data(id);
    if (!Contains(data.PurchasedOffers, part)) data.PurchasedOffers.push_back(part);
    if (HasMoreOffers(*live.Meta(id), data.PurchasedOffers)) return false;
    GivePrize(id);
    return true;
}

void ConsecutiveOffers::GivePrize(const std::string& id) {
    const std::string promised = live.Data(id)->FinalPrize;
    if (promised.empty() || live.Data(id)->IsPrizeInCoins) return;
    auto& inventory = services.needs.inventory;
    const auto prize = prizes.Find(promised);  // none: its figure has yet to arrive, and it is his all the same
    const bool isOwned = prize ? prize->isOwned : inventory.GetAmount(promised) > 0;
    auto& news = live.Always().NewPrizes;
    if (!Contains(news, promised)) news.push_back(promised);
    if (!isOwned) inventory.Add(promised, 1, "ConsecutiveOffer");
}

// The end of one chain leads here for all others, too: the next one may have ended by the time it is its turn.
void ConsecutiveOffers::EndIfAllIsBought(const std::string& id) {
    const auto chain = live.Meta(id);
    const auto* data = live.Data(id);
    if (!chain || !data || !ProblemsOfOffers(*chain).empty() || HasMoreOffers(*chain, data->PurchasedOffers)) return;
    GivePrize(id);
    End(id, "RewardGiven");
}

// Who closes the game in the middle of it sees it the next time.
Routine<> ConsecutiveOffers::ShowNews() {
    for (const std::string& id : std::vector(live.Always().NewPrizes)) {
        if (!prizes.Find(id)) continue;  // it can't be seen yet
        co_await prizes.Celebrate(id);
        std::erase(live.Always().NewPrizes, id);
        live.Save();
    }
}

// The nearest one before it that he could have now leads to it.
static std::string WhyLocked(const ConsecutiveOfferMetaData& chain, const std::vector<OfferStatus>& statuses,
                             int locked) {
    int next = locked - 1;
    while (next >= 0 && statuses[next] != OfferStatus::Active) --next;
    if (next < 0) return "";
    const bool isFree = chain.Offers[next].SpecialOfferType == SpecialOfferTypeEnum::Free;
    return isFree ? L::Get("Claim the active offer to unlock the next one")
                  : L::Get("Purchase the active offer to unlock the next one");
}

void ConsecutiveOffers::UnlockNext() {
    for (auto& id : Shown()) {
        const auto chain = live.Meta(id);
        if (!chain || chain->Overview.AllAvailableFromStart) continue;
        auto& bought = live.Data(id)->PurchasedOffers;
        const auto statuses = StatusesOf(*chain, bought);
        const auto next = std::ranges::find(statuses, OfferStatus::Active);
        if (next != statuses.end())
            bought.push_back(chain->Offers.at(static_cast<size_t>(next - statuses.begin())).AnalyticsId);
        EndIfAllIsBought(id);
    }
    live.Save();
}

ConsecutiveOfferView& ConsecutiveOffers::CreateView(const std::string& id) const {
    const auto meta = live.Meta(id);
    const auto& overview = meta->Overview;
    auto& view = engine::Create<ConsecutiveOfferView>("ConsecutiveOffers/ConsecutiveOfferView" +
                                                      overview.ConsecutiveOfferTemplate);
    view.GetObject().name = "ConsecutiveOfferView_" + overview.AnalyticsId;
    view.Parameters = {id};
    view.timer->Setup(static_cast<float>(live.SecondsLeft(id)), {.TimeFormatOptions = DetailedDaysFormatting});
    if (!overview.NotificationDisplayName.empty()) view.title->SetText(L::Get(overview.NotificationDisplayName));
    const auto picture = services.Picture(PicturesOf(id).view);
    view.texture->SetTexture(picture);
    view.texture->GetObject().SetActive(static_cast<bool>(picture));
    if (view.withoutTexture) view.withoutTexture->SetActive(!picture);
    for (size_t i = 0; i < view.offers.size(); ++i) {
        const auto& offer = meta->Offers[i];
        const bool isFree = offer.SpecialOfferType == SpecialOfferTypeEnum::Free;
        view.offers[i]->Fill(
            services.needs.inventory,
            {.rewards = offer.AutomaticRewardLayout || !picture ? offer.Reward : std::vector<ItemAmount>(),
             .title = L::Get(offer.Title),
             .purchased = isFree ? L::Get("Claimed") : L::Get("Purchased"),
             .reduction = isFree ? "" : offer.PriceReduction,
             .hasTick = offer.UseClaimedOverlay});
    }
    ShowPrices(view, *meta);
    if (view.prizePresenterPivot) ShowPrizeOf(id, view, *view.prizePresenterPivot);
    return view;
}

void ConsecutiveOffers::ShowPrizeOf(const std::string& id, const ConsecutiveOfferView& view,
                                    engine::Object& pivot) const {
    std::string promise;
    if (live.Data(id)->IsPrizeInCoins) {
        const auto& inventory = services.needs.inventory;
        const ItemAmount coins = inventory.WhatHeGets({PrizeOf(id), 1});
        engine::Object& picture = engine::Object::Create("coins", &pivot);
        picture.Add<ui::UIElement>().mSize = ui::GetElementSize(pivot);
        SetSpriteForItem(inventory, picture.Add<ui::UISprite>(), coins.ItemId);
        picture.SetLayerBelow(pivot.layer);
        promise = GetFormattedQuantity(inventory, coins);
    } else if (const auto prize = prizes.Find(PrizeOf(id))) {
        ShowPrize(*prize, pivot);
        promise = prize->promise;
    } else {
        return;
    }
    if (view.prizeDescription) view.prizeDescription->SetText(promise);
}

void ConsecutiveOffers::ShowPrices(const ConsecutiveOfferView& view, const ConsecutiveOfferMetaData& chain) const {
    for (size_t i = 0; i < view.offers.size(); ++i) {
        const std::string price = services.TextOf(chain.Offers[i].Price());
        const bool buysAll = HasBuyAll(chain) && i + 1 == chain.Offers.size();
        view.offers[i]->price->SetText(buysAll ? L::Format("Buy all {0}", price) : price);
    }
}

// What is new springs open once he has seen what he has bought.
static std::vector<OfferStatus> WithNewOnesLocked(std::vector<OfferStatus> now,
                                                  const std::vector<OfferStatus>& before) {
    for (size_t i = 0; i < now.size(); ++i)
        if (before[i] == OfferStatus::Locked) now[i] = OfferStatus::Locked;
    return now;
}

Routine<> ConsecutiveOffers::ShowBought(Sale sale) const {
    if (!sale.isLate) co_await services.needs.bought.Show(sale.rewards);
}

// After each purchase it opens again, below what he has bought, with the next offer, unless its time is up by then, or the
// service has spoilt it.
Routine<bool> ConsecutiveOffers::Show(std::string id, views::IViewPresentation& views) {
    std::vector<OfferStatus> before;
    struct Bought {
        Sale sale;
        std::shared_ptr<void> counters;  // wait for it
    };
    std::optional<Bought> latest;  // that he has yet to see
    bool hasBought = false;
    while (Contains(Shown(), id)) {
        std::optional<Bought> bought;
        RenewPromise(id);
        const auto meta = live.Meta(id);
        const auto statuses = StatusesOf(*meta, live.Data(id)->PurchasedOffers);
        std::vector<std::optional<Sale>> sales;  // as he sees them, also if the service changes a price meanwhile
        for (auto& offer : meta->Offers) sales.push_back(SaleOf(id, offer.AnalyticsId));
        auto& made = CreateView(id);
        if (before.size() != statuses.size()) before = statuses;  // it may be another list by now
        made.Show(latest ? WithNewOnesLocked(statuses, before) : statuses, before);
        const Handle<ConsecutiveOfferView> view = &made;
        const auto close = [&] {
            if (view && !view->IsClosing()) view->Close();
        };
        bool hasNews = false;
        const auto lookAgain = [&] {  // his other phone has bought some, or all
            const auto* data = live.Data(id);
            hasNews = !data || StatusesOf(*meta, data->PurchasedOffers) != statuses;
            if (hasNews) close();
            return hasNews;
        };
        On accepted{made.Accepted, [&](int index) {
                        const auto& sale = sales.at(static_cast<size_t>(index));
                        if (lookAgain() || !sale) return;
                        if (statuses[index] == OfferStatus::Active) {
                            if (IsForSale(*sale)) return Sell(*sale);
                            hasNews = true;  // the service has taken it away
                            close();
                        }
                        if (statuses[index] == OfferStatus::Locked)
                            view->offers[index]->Explain(WhyLocked(*meta, statuses, index));
                    }};
        On dismissed{made.Dismissed, close};
        On priced{services.PricesTold(), [&] {
                      if (view) ShowPrices(*view, *meta);
                  }};
        On sold{Sold, [&](const Sale& sale) {
                    if (sale.offer != id) return;
                    bought = {sale, std::move(notShownYet)};
                    close();
                }};
        On changed{live.Changed, [&] {
                       if (!IsSelling()) lookAgain();
                   }};
        const auto shown = views.ShowView(made);
        const views::ScopedView closes{view};
        if (const auto seen = std::exchange(latest, {})) {
            co_await ShowBought(seen->sale);
            if (view && !view->IsClosing()) view->Show(statuses, before);
        }
        before = statuses;
        co_await shown->WaitForClose();
        if (!bought && !hasNews) co_return hasBought;
        hasBought |= bought.has_value();
        latest = std::move(bought);
    }
    if (latest) co_await ShowBought(latest->sale);
    co_await ShowNews();
    co_return hasBought;
}

}  // namespace features::offers
