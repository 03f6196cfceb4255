#include "game/features/fair/merge-board/MergeBoardEvent.h"

#include "game/economy/VisualInventory.h"
#include "game/features/fair/merge-board/MergeVisit.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/FiberHelper.h"
#include "game/liveops/FeatureManager.h"
#include "game/tutorials/Tutorials.h"

namespace features::merge_board {

// What people say before and after it: assets/bundles/Story_MergeBoardFeature_01.
static constexpr auto storyline = "MergeBoardFeature";

OpenVisit::~OpenVisit() {
    if (auto last = visit.lock()) last->End();
}

const mergeboard::MergeContent& MergeBoardEvent::Content() {
    if (!published) published.emplace(needs.listed, needs.downloader);
    if (!content) content = published->Read();
    return *content;
}

void MergeBoardEvent::FetchNewestContent() {
    if (!published && fair.Data()) published.emplace(needs.listed, needs.downloader);
}

void MergeBoardEvent::TakeNewestContent() {
    if (published && published->ApplyChange()) formerContent.push_back(std::exchange(content, nullptr));
}

bool MergeBoardEvent::IsProduct(const Purchase& purchase) const { return needs.store.IsOffered(purchase); }

void MergeBoardEvent::AddLesson() {
    needs.tutorials.AddCondition("MergeShop", [this] {
        const auto offers = shop.GetOffers();
        return !offers.empty() && offers[0].Config.OfferId == MergeShop::tutorialOffer && !offers[0].IsSoldOut();
    });
}

void MergeBoardEvent::GivePieces(const std::string& piece, int count) {
    const auto* known = Content().Pieces.Find(piece);
    if (!fair.Data() || !known || known->IsCover()) return;
    auto& chest = fair.Data()->RewardedPiecesQueue;
    chest.insert(chest.end(), static_cast<size_t>(std::max(count, 0)), piece);
    fair.Save();
}

int MergeBoardEvent::FilmOf(const std::string& id) {
    const auto* board = boards->Boards.Find(BoardOf(id));
    const auto* basic = board ? board->GetData<mergeboard::MergeLevelBasicData>("mb") : nullptr;
    const bool isLatest = !fair.Data() || fair.Id() == id;  // an old one may end again, by news of his other phone
    return (basic ? basic->PhotoAlbumCurrency : 0) +
           (isLatest ? needs.inventory.GetAmount(InventoryItem::PhotoAlbumCurrency) : 0);
}

void MergeBoardEvent::TakeFilm(const ItemChangeInfo& gift) {
    const bool isGift = gift.ChangeByAmount > 0 && gift.ProductOrCause != ItemChangeInfo::Merged;
    if (gift.Item != InventoryItem::PhotoAlbumCurrency || !isGift || !fair.Data()) return;
    album.CollectPhotos();
    statistics.TellReachedStages(album.Film() - gift.ChangeByAmount);
    fair.Save();
}

bool MergeBoardEvent::HasAlbum(const MergeBoardInstanceCustomData& mine) const {
    return needs.levels.GetFarthestUnlockedHumanNumber() >= albumConfig->LevelRequired ||
           !mine.Album.ClaimedRewards.empty();
}

std::optional<album::AlbumOfFair> MergeBoardEvent::AlbumNow() {
    const auto meta = fair.Meta();
    if (!meta || !HasAlbum(*fair.Data())) return std::nullopt;
    return album::AlbumOfFair{{meta, &meta->Album}, FilmOf(fair.Id()), fair.Data()->Album};
}

// At a quiet moment on the map: the old one ends, the next one begins with full energy and a word of welcome. For both,
// people talk first.
Routine<> MergeBoardEvent::AtMap(PlacementViewMediator& views, bool& breakFlow) {
    if (!config->Enabled) co_return;
    co_await TellOfEnd(views);
    if (fair.Begin()) {
        energy.EnsureHasEnoughEnergy();
        shop.GiveWaiting();
        SetWaitsForGreeting(true);
    }
    if (WaitsForGreeting() && fair.IsOn() && needs.placements.HasRoomFor(2)) co_await Greet(views, breakFlow);
}

Routine<> MergeBoardEvent::TellOfEnd(PlacementViewMediator& views) {
    if (!config->Enabled) co_return;  // what he has there waits, also if its time is over
    if (fair.IsOver() && needs.placements.HasRoomFor(2)) co_await End(views);
}

void MergeBoardEvent::SetWaitsForGreeting(bool waits) {
    if (WaitsForGreeting() == waits) return;
    fair.Data()->WaitsForGreeting = waits;
    fair.Save();
}

Routine<> MergeBoardEvent::Greet(PlacementViewMediator& views, bool& breakFlow) {
    co_await needs.story.PlayTask(storyline, "Intro");
    views.IncrementViewShownCount();
    SetWaitsForGreeting(false);

    auto& made = engine::Create<MergeBoardStartView>("MergeBoard/MergeBoardStartView");
    Handle<MergeBoardStartView> view = &made;
    if (!album.GivesPhotos()) view->words->SetText(L::Get("Merge gifts, win prizes!"));
    Fiber timer(views::ShowCountdown({view->timerLabel, [this] { return fair.SecondsLeft(); }, L::Get("Ended"),
                                      [](int seconds) {
                                          return L::FormatSecondsAsColumnSeparated(seconds, L::Get("Ended"),
                                                                                   DetailedDaysFormatting);
                                      }}));
    const bool wantsToPlay = co_await views::Ask<bool>(views, *view, {{view->Confirmed, true}}, false);
    if (wantsToPlay) Enter(breakFlow);
}

Routine<> MergeBoardEvent::Linked(bool& breakFlow) {
    if (fair.IsOn() && !WaitsForGreeting()) Enter(breakFlow);
    co_return;
}

void MergeBoardEvent::Enter(bool& breakFlow) {
    breakFlow = true;
    needs.flows.Push(FlowOf("MergeBoardFlow", [this] { return Clicked(); }));
}

float MergeBoardEvent::EnergyPart() const {
    if (fair.SecondsLeft() <= 0) return 0;
    return static_cast<float>(energy.CurrentEnergy()) / static_cast<float>(std::max(energy.MaxEnergy(), 1));
}

Routine<> MergeBoardEvent::Clicked() {
    if (fair.SecondsLeft() <= 0 && co_await fair.AskWhetherOver(needs.internet)) co_return co_await End(needs.views);
    if (fair.SecondsLeft() > 0) co_await Visit();
}

Routine<> MergeBoardEvent::Visit() {
    const auto here = needs.screens.Top();
    co_await needs.screens.WaitForChange();
    if (needs.screens.Top() != here) co_return;  // he has begun a level meanwhile
    if (WaitsForGreeting()) needs.story.SkipTask(storyline, "Intro");
    SetWaitsForGreeting(false);
    auto visit = std::make_shared<MergeVisit>(*this);
    open.visit = visit;
    std::exception_ptr fault;
    try {
        co_await needs.screens.Push(visit);
        while (co_await visit->Play()) co_await needs.screens.ChangeToSameScreen();
    } catch (...) {
        if (needs.screens.Top() != visit) throw;
        fault = std::current_exception();  // nobody shall stay where nothing answers any more
    }
    const bool wantsLevel = visit->WantsLevel();
    const bool isOver = fair.SecondsLeft() <= 0;  // on the map the clock is set anew, and may show a second more
    co_await needs.screens.Pop();
    if (fault) std::rethrow_exception(fault);
    if (wantsLevel)
        needs.levelFlows.StartNextLevelFlow();
    else if (isOver && co_await fair.AskWhetherOver(needs.internet))
        co_await End(needs.views);
}

static int GetCoinsToReceive(float rate, int amount) {
    const double coins = std::ceil(rate * static_cast<float>(amount));
    return std::isfinite(coins) ? static_cast<int>(std::clamp<double>(coins, 0, std::numeric_limits<int>::max())) : 0;
}

// Counted, paid and over in one frame: nobody is paid twice, and nobody misses it.
Routine<> MergeBoardEvent::End(views::IViewPresentation& views) {
    if (!fair.Data()) co_return;  // he has ended it on his other phone
    const bool hasWon = album.AreAllPhotosWon();
    co_await needs.story.PlayTask(storyline, hasWon ? "OutroWin" : "OutroLose");
    if (!fair.Data()) co_return;
    for (auto& step : album.Stages())  // energy that still waits there becomes coins with the rest
        if (step.Gift.ItemId == InventoryItem::MergeBoardEnergy && step.IsReached && !step.IsClaimed)
            if (const auto gift = album.Claim(step.Order))
                needs.inventory.Add(gift->ItemId, gift->Amount, "PhotoAlbumInventoryRewards");
    const int held = energy.CurrentEnergy(), film = album.GetExcess(),
              forFilm = GetCoinsToReceive(config->PhotoCurrencyConversionRate, film);
    const auto forEnergy = [this](int amount) { return GetCoinsToReceive(config->MergeEnergyConversionRate, amount); };

    auto& made = engine::Create<MergeBoardEndView>("MergeBoard/MergeBoardEndView");
    Handle<MergeBoardEndView> view = &made;
    view->words->SetText(hasWon ? L::Get("Your album is full of friends!") : L::Get("What a lovely fair it was!"));
    view->ShowAmounts(held, film, forEnergy(held) + forFilm);
    views::ScopedView closes{view};
    const bool isClaimed =
        co_await views::Ask<bool>(views, *view, views::Closes::ByCaller, {{view->ClaimClicked, true}});

    if (!fair.Data()) co_return;
    const int amount = std::min(energy.CurrentEnergy(), held);  // his other phone may have used some of it
    const int coins = forEnergy(amount) + forFilm;
    if (amount > 0) needs.inventory.Consume(InventoryItem::MergeBoardEnergy, amount, "MergeEnergyConversion");
    std::vector<RewardGiver::Granted> granted;
    for (auto [paid, cause] :
         {std::pair(forEnergy(amount), "MergeEnergyConversion"), {forFilm, "PhotoCurrencyConversion"}})
        if (paid > 0) granted.push_back(needs.rewards.Grant({{InventoryItem::Coin, paid}}, cause));
    fair.Data()->CoinsForRest = coins;
    fair.End();
    if (coins > 0 && isClaimed) co_await FlyCoins(view, std::move(granted), amount, film, coins);
}

// However it ends, the gifts that wait in the album are his. Energy is worth nothing any more: it becomes coins, too.
void MergeBoardEvent::HasEnded(const Fair::Ended& over) {
    const std::shared_ptr<const album::PhotoAlbumFeatureMetaData> plan(std::shared_ptr<void>(), &over.meta.Album);
    const int film = FilmOf(over.id);
    statistics.Ending = {over.id, film};
    auto gifts = HasAlbum(over.data) ? album.ClaimAll({plan, film, over.data.Album}) : std::vector<ItemAmount>();
    statistics.Ending.reset();
    if (const int twice = std::exchange(over.data.RestPaidTwice, 0); twice > 0)
        TakeBack(needs.inventory, {{InventoryItem::Coin, twice}}, "MergeEnergyConversion");
    if (const int given = needs.inventory.GetAmount(InventoryItem::PhotoAlbumCurrency); given > 0 && !fair.Data())
        needs.inventory.Consume(InventoryItem::PhotoAlbumCurrency, given, "PhotoCurrencyConversion");
    std::vector<ItemAmount> forEnergy;
    std::erase_if(gifts, [&](auto& gift) {
        if (gift.ItemId != InventoryItem::MergeBoardEnergy) return false;
        const int coins = GetCoinsToReceive(config->MergeEnergyConversionRate, gift.Amount);
        if (coins > 0) forEnergy.push_back({InventoryItem::Coin, coins});
        return true;
    });
    if (!gifts.empty() || !forEnergy.empty()) {
        needs.gifts.Give({{gifts, "PhotoAlbumInventoryRewards"}, {forEnergy, "MergeEnergyConversion"}}, "Garden Fair");
        needs.features.NewsCame.Raise();  // the turn of gifts is over, and he shall see at once what they are for
    }
    const auto* board = boards->Boards.Find(BoardOf(over.id));
    if (const auto* basic = board ? board->GetData<mergeboard::MergeLevelBasicData>("mb") : nullptr)
        boards->AddLessons(basic->TutorialsData.PlayedSequences);  // not once more
    boards->Boards.Remove(BoardOf(over.id));
    boards.Save();
}

// While they fly to their counter, what is left of all amounts dwindles.
Routine<> MergeBoardEvent::FlyCoins(Handle<MergeBoardEndView> view, std::vector<RewardGiver::Granted> granted,
                                    int energy, int film, int coins) {
    const auto notShown = [&] { return needs.inventory.Coins() - needs.shown.GetVisualAmount(InventoryItem::Coin); };
    const int later = notShown() - coins;  // out of the album
    On landed{needs.shown.VisualInventoryChanged, [&](const std::string& item) {
                  if (!view || item != InventoryItem::Coin) return;
                  const int left = notShown() - later;
                  const float part = std::clamp(static_cast<float>(left) / static_cast<float>(coins), 0.f, 1.f);
                  const auto partOf = [part](int all) {
                      return static_cast<int>(std::nearbyint(part * static_cast<float>(all)));
                  };
                  view->ShowAmounts(partOf(energy), partOf(film), left);
              }};
    const Vec3 from = view->coinsToReceiveLabel->GetTransform().Position();
    std::vector<Routine<>> flights;
    for (auto& one : granted) flights.push_back(one->Animate([from](auto&) { return from; }));
    co_await FiberHelper::RunParallel(std::move(flights));
}

}  // namespace features::merge_board
