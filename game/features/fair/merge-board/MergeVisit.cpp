/*
 * Runs the screen of the merge board from its opening to its end, and carries out what the rules
 * and the buttons ask for. ScreenAcquired builds game and view, Play keeps them going frame by
 * frame, and End stops what still runs and saves the board. What a button asks for goes through
 * Ask, one thing at a time; purchases go through Buy, which sets isElsewhere so that the fair's
 * end waits for them. After a co_await the view, the shop or the game may be gone, which is why
 * they are tested again so often.
 */
#include "game/features/fair/merge-board/MergeVisit.h"

#include "engine/base/Collections.h"
#include "engine/base/Random.h"
#include "engine/scene/Scene.h"
#include "game/audio/Sounds.h"
#include "game/economy/ItemDefinitions.h"
#include "game/economy/QuickRewards.h"
#include "game/economy/VisualInventory.h"
#include "game/features/fair/merge-board/MergeLessons.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"
#include "game/mergeboard/Headless.h"
#include "game/mergeboard/visual/PieceTexts.h"
#include "game/persistence/PlayersRecord.h"
#include "game/tutorials/Tutorials.h"
#include "game/views/SharedViews.h"
#include "game/views/Tooltips.h"

namespace features::merge_board {

using namespace mergeboard;

static void SetText(ui::UILabel& label, const std::string& text) {
    // ShowCounters comes here each frame, so a label is touched only when its text is another one.
    if (label.text != text) label.SetText(text);
}

// ---- The screen ----

// Names of lessons are copied into the settings, and may bring a blank along, or a row with nothing in it.
static std::vector<std::string> OnlyNames(std::vector<std::string> lessons) {
    // Keeps letters and digits only: " First Merge" becomes "FirstMerge". The parameter is
    // unsigned because isalnum is undefined for negative characters.
    for (auto& lesson : lessons) std::erase_if(lesson, [](unsigned char c) { return !std::isalnum(c); });
    std::erase(lessons, "");
    return lessons;
}

LevelData MergeVisit::LoadBoard() const {
    const std::string id = event.BoardId();
    const LevelData* saved = event.boards->Boards.Find(id);
    // Boards are kept by id; under an id that has none yet, play begins with the level from the
    // content.
    if (!saved) return event.Content().Level;
    // Cut or changed by hand: who can't play on it begins anew.
    const auto& board = saved->BoardData;
    // At least 3 by 3 tiles and three pieces: a board of 7 by 2 is given up, however many pieces
    // it has.
    const bool isWhole = board.width >= 3 && board.height >= 3 && board.pieces.size() > 2;
    if (isWhole) return *saved;
    Log::Error("MergeBoard", "The saved board '{}' is damaged, and a new one begins: {}", id,
               JsonSerializer::Encode(*saved).substr(0, 500));
    return event.Content().Level;
}

Routine<> MergeVisit::ScreenAcquired() {
    // A game left from an earlier opening is ended and saved first, so that LoadBoard finds its
    // last state.
    End();
    // Has to come before Content() is read: pieces, orders and a new board are all taken from it.
    event.TakeNewestContent();
    const MergeContent& content = event.Content();
    boardsTakenOver = event.boards->TakenOver;
    // The game gets this visit as its last partner but one: through it, it gives and takes coins,
    // hands out rewards and saves. The random number makes each opening play differently.
    game = std::make_unique<MergeGame>(content.Pieces, content.Objectives, LoadBoard(), *this,
                                       engine::GlobalRandom::Int(0, std::numeric_limits<int>::max()));
    game->BubbleRequirements = OnlyNames(event.config->MergeBubbledPiecesTutorialRequirementList);
    auto& lessons = game->BasicData().TutorialsData.PlayedSequences;
    // Lessons are also remembered beside the boards. Those that this board doesn't know are added,
    // each once, so that a board begun anew counts them as played.
    for (auto& lesson : event.boards->Lessons)
        if (!Contains(lessons, lesson)) lessons.push_back(lesson);
    view = &engine::Create<MergeGameView>("MergeBoard/MergeGameView");
    needs.views.ShowView(*view);
    view->info->MayHaveFilm = [this](const Piece& piece) { return MayHaveFilm(piece); };
    // Another piece, or another rest of the same one, is another offer. Heard before the view asks.
    const auto forgetFilm = [this] {
        keepsFilm = false;
        // No piece has this number, so MayHaveFilm announces the next offer even if it is for the
        // same piece.
        offeredFor = -1;
    };
    subscriptions.emplace_back(game->SelectedPieceChanged, forgetFilm);
    subscriptions.emplace_back(game->WaitEnded, [this, forgetFilm](const PiecePtr& piece) {
        if (piece == game->SelectedPiece()) forgetFilm();
    });
    view->AlsoGiven = [this](const ObjectiveDefinition& order) {
        // The view has room for one more thing, so only the first item is shown; without one, or
        // without data about it, the place stays empty.
        const auto also = event.OrdersAlsoGive(order);
        const auto* item = also.empty() ? nullptr : needs.inventory.GetItemMetaData(also[0].ItemId);
        return item ? ObjectiveView::Also{item->IconSpriteName, item->IconAtlas, also[0].Amount}
                    : ObjectiveView::Also();
    };
    view->Initialize(*game);
    view->board->HidePieces();  // the curtain is still up
    opener = view->GetObject().FindBelow<album::PhotoAlbumOpenerButton>(engine::Inactive::Include);
    opener->Initialize(event.album);
    event.statistics.Start(*game, event.OrdersAlsoGive);
    Listen();
    // Set before the first ShowCounters; otherwise the energy he already has would sound like
    // energy that has just come.
    shownEnergy = EnergyOnCounter();
    ShowCounters();
    co_return;
}

void MergeVisit::Listen() {
    // All of them land in subscriptions, which End clears in one go before the game is destroyed.
    const auto listen = [this](auto& raised, auto handler) { subscriptions.push_back(On(raised, std::move(handler))); };
    listen(view->LostFocus, [this] { game->SaveImmediately(); });
    listen(view->ChainAsked, [this](const std::string& piece) { Ask(ShowChain(piece)); });
    listen(view->PayAsked, [this](const PiecePtr& piece) { Ask(Pay(piece)); });
    listen(view->FilmAsked, [this](const PiecePtr& piece) { Ask(WatchFilm(piece)); });
    listen(view->SellAsked, [this](const PiecePtr& piece) { Ask(AskToSell(piece)); });
    listen(view->BuyEnergyClicked, [this] { Ask(ShowEnergyShop()); });
    listen(view->ShopClicked, [this] { Ask(ShowShop()); });
    listen(game->HandledInput, [this](const MergeInputResult& result) {
        // The shop opens only if energy is all that is lacking; a piece that couldn't spawn anyway
        // doesn't open it.
        if (result.Type == MergeInputResultType::NoEnergyForSpawn && game->CanSpawn(*result.FromPiece))
            Ask(ShowEnergyShop());
    });
    listen(needs.inventory.InventoryChanged, [this](const ItemChangeInfo& change) {
        if (view && change.Item == InventoryItem::SeasonPassPoints) view->news->SetActive(true);
        if (change.Item == InventoryItem::PhotoAlbumCurrency) FillAlbum();
    });
    listen(needs.store.Arrived, [this] { shows.Run(ShowArrived()); });
    listen(opener->Clicked, [this] { Ask(ShowAlbum()); });
    listen(view->ObjectiveServed, [this](const ObjectiveDefinition& objective, const ObjectiveView& from) {
        shows.Run(ShowFilm(objective.PhotoAlbumReward, from.film->GetTransform().Position()), true);
        QuickRewardData show;
        show.WorldPos = from.coins->GetTransform().Position() - Vec3(20, 0, 0);  // "x10" would leave the screen
        show.Layer = view->GetObject().layer;
        // GiveReward has put the transaction into served. The exchange hands it over once, and an
        // order that gave nothing of this kind leaves it null.
        if (served) shows.Run(needs.rewards.Show(std::exchange(served, nullptr), show), true);
    });
}

void MergeVisit::End() {
    if (!game) return;
    // The order matters: first nothing may call in any more, then the fibers that use game and
    // view stop, then the statistics make their last count on the board. Only after that is the
    // game saved and destroyed.
    subscriptions.clear();
    for (Fiber* fiber : {&asked, &bought, &filling, &filmHint, &lessons}) fiber->Terminate();
    shows.Terminate();
    for (auto* rising : engine::Scene::FindAll<QuickRewardUISpriteEffect>())  // else they end over the map
        rising->GetObject().Destroy();
    served = nullptr;
    event.statistics.End();
    game->SaveImmediately();
    if (view) view->End();
    game = nullptr;
}

void MergeVisit::Ask(Routine<> answer) {
    // What is asked while something else is still running, or while the view closes, is dropped
    // and not queued, so a second tap can't open a second dialog on top.
    if (asked.IsTerminated() && view && !view->IsClosing()) asked.Start(std::move(answer));
}

// The result is true if the board has become outdated while he was on it, and false if he left,
// wants a level, or the fair is over.
Routine<bool> MergeVisit::Play() {
    if (!view) co_return false;
    co_await view->board->Reveal();
    // The view may have been closed during Reveal. The last function tells the lessons whether all
    // flying rewards have landed.
    if (view)
        lessons.Start(TeachFirstSteps(view, [this] { event.shop.AllowFreebies(); }, [this] { return shows.IsDone(); }));
    // At the end of the fair's time the loop still goes on while he pays or watches a film, so
    // that what he gets isn't cut off.
    while (game && view && !view->IsClosing() && !wantsLevel && (event.fair.SecondsLeft() > 0 || isElsewhere)) {
        // An outdated board is left only once the running request has ended.
        if (IsOutdated() && asked.IsTerminated()) co_return true;
        ShowCounters();
        co_await Frame{};
    }
    co_return false;
}

// The amount that is shown, not the one he owns: while something still flies to the counter the
// two differ.
int MergeVisit::EnergyOnCounter() const { return needs.shown.GetVisualAmount(InventoryItem::MergeBoardEnergy); }

// "41 /50", and when it is full. What comes is heard; what flies to the counter has a sound already.
void MergeVisit::ShowCounters() {
    const int energy = EnergyOnCounter(), most = event.energy.MaxEnergy(), left = event.energy.GetTimeLeftUntilFull();
    SetText(*view->mostEnergy, fmt::format("/{}", most));
    // 41 of 50 gives 0.82, and 60 of 50 is cut to a full bar. The lower bound of 1 keeps a maximum
    // of zero from dividing by zero.
    const float part = std::min(static_cast<float>(energy) / static_cast<float>(std::max(most, 1)), 1.0f);
    if (view->energyBar->fillAmount != part) view->energyBar->SetFillAmount(part);
    SetText(*view->energyTimer, left > 0 ? L::Format("Full in {0}", ClockText(left)) : "");
    // Only a rise is heard. ShowTrade sets isEnergyFlying for energy that flies in, and brings
    // shownEnergy up to date when it has landed.
    if (energy > shownEnergy && !isEnergyFlying) audio::Sounds::Play(view->energyIncreasedSoundId);
    shownEnergy = energy;
    SetText(*view->timeLeft,
            L::FormatSecondsAsColumnSeparated(event.fair.SecondsLeft(), L::Get("Ended"), DetailedDaysFormatting));
}

// ---- For developers ----

std::string PlayFair(MergeBoardEvent& fair, int steps) {
    // The fair holds its visit weakly, so there may be none, or one that isn't open.
    const auto visit = fair.open.visit.lock();
    return visit && visit->IsOpen() ? visit->PlayAhead(steps) : "nobody is at the fair";
}

std::string MergeVisit::PlayAhead(int steps) {
    int done = 0;
    // Ends after the wanted number of steps, or after three in a row in which nothing could be
    // done. A step that succeeds sets idle back to 0.
    for (int idle = 0; done < steps && idle < 3;) {
        idle = PlayStep(*game) ? 0 : idle + 1;
        done += idle == 0;
        game->Tick(1);
        // Both a lack of energy and a standstill are answered with more energy, and Tick has let a
        // second pass, so that the next step has a better chance.
        if (idle > 0 || CurrentEnergy() < 1) event.energy.AddExtraEnergy(50);
    }
    served = nullptr;  // the counters need not wait for it
    // So many steps in one frame leave pieces that should still fly away; they are destroyed, and
    // then everything is drawn from the present state.
    for (auto& gone : view->board->TakeLeaving())
        if (gone) gone->GetObject().Destroy();
    view->ArrangeObjectives();
    view->board->RefreshAll();
    opener->Refresh();
    return fmt::format("{} steps, {} goals", done, game->GetObjectives().CompletedCount());
}

// ---- What the rules ask for ----

void MergeVisit::GiveCoins(int amount, const std::string& context) {
    needs.inventory.Add(InventoryItem::Coin, amount, "MergeBoardEngine_GiveCurrency-" + context);
}
bool MergeVisit::TryConsumeCoins(int amount, const std::string& context) {
    // Tested before anything is taken: on false he still has all his coins.
    if (needs.inventory.Coins() < amount) return false;
    needs.inventory.Consume(InventoryItem::Coin, amount, "MergeBoardEngine_ConsumeCurrency-" + context);
    return true;
}

// His at once; the counters wait until it has been seen.
void MergeVisit::GiveReward(const ObjectiveDefinition& objective) {
    // An empty transaction to which the parts of the order are added, zero amounts left out. The
    // film isn't among them; ObjectiveServed shows it separately.
    auto granted = needs.rewards.Grant({}, "");
    const auto give = [&](const ItemAmount& item, const char* tag) {
        if (item.Amount > 0) granted->Add(item, tag);
    };
    give({InventoryItem::Coin, objective.CurrencyReward}, "MergeBoardObjective");
    give({InventoryItem::MergeBoardEnergy, objective.EnergyReward}, EnergyTracker::tag);
    for (auto& item : event.OrdersAlsoGive(objective)) give(item, "MergeBoardSeasonPassReward");
    // Kept until the view raises ObjectiveServed and knows where on the screen the reward should
    // rise.
    if (!granted->GetItems().empty()) served = std::move(granted);
}

std::vector<std::string>& MergeVisit::RewardedPieces() {
    auto* data = event.fair.Data();
    // The caller gets a reference, so there has to be a list even when the fair has no data.
    return data ? data->RewardedPiecesQueue : noPieces;
}
bool MergeVisit::TakeFreeBubble() {
    auto* data = event.fair.Data();
    // The exchange marks the bubble as given in the same step: the first call returns true, later
    // ones false. Without data there is none.
    return data && !std::exchange(data->WasFreeBubbleGranted, true);
}
bool MergeVisit::HasFreeSkip(PieceRole role) const {
    auto* data = event.fair.Data();
    // One free skip for consumers and one for all other roles, counted apart. CountSkip has to
    // choose the counter by the same rule.
    return data && (role == PieceRole::Consumer ? data->FreeWindUpsGrantedAmount : data->FreeCooldownGrantedAmount) < 1;
}
void MergeVisit::CountSkip(PieceRole role) {
    if (auto* data = event.fair.Data())
        ++(role == PieceRole::Consumer ? data->FreeWindUpsGrantedAmount : data->FreeCooldownGrantedAmount);
}

// Everything that has changed in this frame is written together at its end.
void MergeVisit::Save(LevelData board, bool immediately) {
    // Without a fair there is nothing to write to, and an outdated board must not replace the
    // newer one.
    if (!event.fair.Data() || IsOutdated()) return;
    // The hash is taken first, because the next line moves the board away.
    event.fair.Data()->BoardHash = board.Hash();
    event.boards->Boards.Update(event.BoardId(), std::move(board));
    // Otherwise the change stays with the boards in memory until a later call that is immediate.
    if (!immediately) return;
    // Photos are collected and stages told before the two saves, so that what they change is
    // written along with the board.
    event.album.CollectPhotos();
    event.statistics.TellReachedStages();
    event.fair.Save();
    event.boards.Save();
}

// ---- What the buttons ask for ----

static std::string WhatIsPaid(const MergeGame& game, const Piece& piece) {  // for statistics
    // A piece in a bubble or under a web may itself be a spawner, so what lies over it is asked
    // about first.
    if (game.BubbleOver(piece)) return "BubbleWaitSkipped";
    if (game.GetBoard().CoverOf(piece.At)) return "WebRemoved";
    return (piece.Is(PieceRole::Consumer) ? "ConsumerWaitSkipped_" : "SpawnerWaitSkipped_") + piece.Id();
}

Routine<> MergeVisit::Pay(PiecePtr piece) {
    const auto price = game->PriceOf(*piece);
    // No price means that there is nothing to pay for, while a price of 0 is a free skip: it goes
    // straight to GiveBought without any purchase.
    if (!price) co_return;
    if (*price > 0) {
        game->Pause(piece);  // it waits while the player gets himself coins
        // Runs however this routine is left, also when it is refused or terminated; the game may
        // be gone by then.
        OnExit goesOn{[this, piece] {
            if (game) game->Unpause(piece);
        }};
        const auto result =
            co_await PayCoins(*price, {}, "MergeBoardEngine_ConsumeCurrency-" + WhatIsPaid(*game, *piece),
                              [this] { return !IsOutdated(); });
        if (!result.Success || !view || !game) co_return;
        // Read before GiveBought, which may change the piece or its place.
        const Vec3 place = view->board->WorldPosition(piece->At);
        view->GiveBought(piece);  // in the frame of the payment
        co_await ShowTrade(*price, {}, place);
        co_return;
    }
    view->GiveBought(piece);
}

static const char* FilmPlaceOf(const MergeGame& game, const Piece& piece) {
    return game.BubbleOver(piece) ? "MergeBubble" : "MergeSpawner";
}

bool MergeVisit::MayHaveFilm(const Piece& piece) {
    const auto& ads = event.config->AdsData;
    const bool isBubble = game->BubbleOver(piece) != nullptr;
    // A bubble is judged by its coin price, a spawner by the seconds it still has to wait. With a
    // limit of 300 seconds, one that waits 301 has no film yet and gets it a second later.
    const bool isSmall = isBubble
                             ? static_cast<float>(game->PriceOf(piece).value_or(0)) <= ads.BubbleMaximumCoinPriceForAd
                             : piece.Spawner && game->IsWaiting(piece) &&
                                   game->GetRemainingWaitTime(piece) <= ads.SpawnerMaximumSecondsForAd;
    const char* place = FilmPlaceOf(*game, piece);
    // Once a film has been offered for this piece, keepsFilm holds the offer even if MayOffer
    // would now refuse, so the button doesn't vanish under his finger.
    if (!ads.IsEnabled || !isSmall || !(keepsFilm || needs.films.MayOffer(place))) return false;
    keepsFilm = true;
    // The view may ask again and again; the exchange lets the offer be announced and explained
    // once per piece.
    if (std::exchange(offeredFor, piece.Number) != piece.Number) {
        needs.films.Offered.Raise({place, {}});
        filmHint.Start(ExplainFilm(place, view->info->film));
    }
    return true;
}

// Whether the player knows that there are films at this place.
static std::shared_ptr<ILocalStorageString> KnownFilm(const MergeBoardEvent::Needs& needs, const std::string& place) {
    // One entry for each place and each player, so a second player on the same phone gets the
    // hints as well.
    return needs.storage.Signed("RewardedAdsStorage", "TutorialShown_" + place + PlayerHere(needs.settings));
}

std::string ForgetFilmHints(MergeBoardEvent& fair) {
    // The places named elsewhere in this file; a new one with a hint has to be added here, too.
    for (const char* place : {"MergeEnergy", "MergeShopPieceOffersRefresh", "MergeSpawner", "MergeBubble"})
        KnownFilm(fair.needs, place)->Delete();
    return "they come again";
}

Routine<> MergeVisit::ExplainFilm(std::string place, Handle<engine::Object> button) {
    const auto known = KnownFilm(needs, place);
    if (known->Exists()) co_return;
    co_await Wait{view->delay};
    // Returning before Save leaves the hint unseen, so it is tried again at the next offer.
    const bool isTaught = needs.tutorials.RunningTutorial() != nullptr;  // something else: this can wait
    if (!button || !button->IsActiveInHierarchy() || isTaught) co_return;
    known->Save("1");
    button->FindBelow<views::HideableTooltip>()->ShowForDuration(view->hintDuration);
}

Routine<> MergeVisit::WatchFilm(PiecePtr piece) {
    // Asked once more, as the wait may have ended or the price changed since the button was drawn.
    if (!MayHaveFilm(*piece)) co_return;
    game->Pause(piece);
    isElsewhere = true;
    OnExit goesOn{[this, piece] {
        // The next film has to be allowed by MayOffer again, even for the same piece.
        isElsewhere = keepsFilm = false;
        if (game) game->Unpause(piece);
    }};
    // The piece is given inside the callback, so it doesn't depend on this routine going on after
    // the film; only the showing comes later.
    const bool wasWatched = co_await needs.films.Watch({FilmPlaceOf(*game, *piece), {}}, [this, piece](auto&) {
        if (view && game) view->GiveBought(piece);
    });
    if (wasWatched && view && game) view->ShowBought(piece);  // the film has hidden and silenced it
}

Routine<> MergeVisit::AskToSell(PiecePtr piece) {
    views::BasicDialogViewController dialog(needs.views);
    const std::string question = IsWaitedFor(*game, *piece)
                                     ? L::Get("Somebody is waiting for it. Do you still want to sell it for one coin?")
                                     : L::Get("Do you really want to sell it for one coin?");
    dialog.ShowView(PieceName(*piece->Definition), question, L::Get("Sell"), L::Get("Keep"));
    const auto answer = co_await dialog.WaitForResultAndClose();
    // Sell takes no piece but sells the selected one, so it must still be the one the question was
    // about.
    if (answer == views::BasicDialogResult::FirstButtonClicked && view && game && game->SelectedPiece() == piece)
        view->Sell();
}

// However long it takes him, the fair's end waits until he is back; but then nothing is sold there any more.
Routine<PurchaseResult> MergeVisit::Buy(std::shared_ptr<Purchase> purchase, std::string tag) {
    // The purchase's own condition is moved into the new one and asked after the fair's time; a
    // purchase without one depends on the time alone.
    purchase->isStillOffered = [this, isOffered = std::move(purchase->isStillOffered)] {
        return event.fair.SecondsLeft() > 0 && (!isOffered || isOffered());
    };
    isElsewhere = true;
    // Comes back on each way out, or Play would go on after the fair's end.
    OnExit back{[this] { isElsewhere = false; }};
    co_return co_await needs.shop.Purchase(std::move(purchase), std::move(tag));
}

// What is no item isn't named here: the caller gives it, in the same frame.
Routine<PurchaseResult> MergeVisit::PayCoins(int price, std::vector<GameItem> bought, const std::string& tag,
                                             std::function<bool()> isStillOffered) {
    auto purchase = std::make_shared<CoinPurchase>();
    purchase->CoinPrice = price;
    // Pay passes an empty list, since what it sells is a change to a piece on the board;
    // GiveBought makes that change after the payment.
    purchase->isGivenByBuyer = bought.empty();
    purchase->Rewards = std::move(bought);
    purchase->isStillOffered = std::move(isStillOffered);
    return Buy(purchase, tag);
}

Routine<bool> MergeVisit::PayWithFilm(std::string place, GameItem bought, std::string tag) {
    auto purchase = std::make_shared<RewardedVideoPurchase>();
    purchase->RewardedVideoContext = std::move(place);
    purchase->Rewards = {std::move(bought)};
    return PayOutsideTheGame(purchase, std::move(tag));
}

// With a film or money: it is his before he is back, and only then flies to its counter.
Routine<bool> MergeVisit::PayOutsideTheGame(std::shared_ptr<Purchase> purchase, std::string tag) {
    // The counters keep the old amounts until he is back. The updates go on again when this
    // routine ends, whether or not he has paid.
    needs.shown.PauseUpdates();
    OnExit resume{[this] { needs.shown.UnpauseUpdates(); }};
    co_return (co_await Buy(std::move(purchase), std::move(tag))).Success;
}

// Paid later, but while he is still here: he may have waited for it. The shop shows by itself what comes there.
Routine<> MergeVisit::ShowArrived() {
    while (isElsewhere) co_await Frame{};
    co_await needs.late.Show(needs.views);
}

// It has happened: coins fly from their counter to what they have paid for, and what was bought from there to its own.
Routine<> MergeVisit::ShowTrade(int price, std::vector<ItemAmount> bought, Vec3 place) {
    const bool hasEnergy = Contains(bought, InventoryItem::MergeBoardEnergy, &ItemAmount::ItemId);
    // Set with "or", so that a trade without energy doesn't silence the flag of one whose energy
    // is still in the air.
    isEnergyFlying |= hasEnergy;
    OnExit landed{[this, hasEnergy] {
        if (!hasEnergy) return;
        isEnergyFlying = false;
        // Without this, ShowCounters would take the landed energy for a new rise and play its
        // sound on top.
        shownEnergy = EnergyOnCounter();
    }};
    VisualInventoryDeltaValuesTransaction trade(needs.shown);
    // Negative, as coins leave their counter; a film or a free thing has price 0 and lets none
    // fly.
    if (price > 0) trade.Add({InventoryItem::Coin, -price}, "");
    trade.Add(bought, "");
    co_await trade.Animate([place](auto&) { return place; });
}

// What an order has brought already flies to the album's bar, and fills it. The player goes on meanwhile.
Routine<> MergeVisit::ShowFilm(int amount, Vec3 from) {
    if (amount > 0) {
        auto flight = needs.shown.CreateAnimator({.reportInstantly = false, .initialize = false});
        // He can go on merging while the film flies.
        flight->ShouldDisableInput = false;
        flight->AddAnimatingItem(InventoryItem::PhotoAlbumCurrency, amount);
        co_await flight->Animate([from](auto&) { return from; }, false);  // the counters go on, too
    }
    FillAlbum();
}

void MergeVisit::FillAlbum() {
    // One filling at a time, and none behind the album's own screen. What comes in the meantime is
    // shown by the Refresh in ShowAlbum.
    if (opener && !isInAlbum && filling.IsTerminated()) filling.Start(opener->Fill());
}

Routine<> MergeVisit::ShowAlbum() {
    // If the album's assets can't be fetched, he stays at the board and nothing has been changed
    // yet.
    if (!co_await event.albumAssets.FetchNow(needs.downloads)) co_return;
    OnExit left{[this] { isInAlbum = false; }};
    isInAlbum = true;  // one would hear the bar on the board through the album's own
    filling.Terminate();
    // Filling was cut off halfway, so the bar is set to its true state before he leaves the board
    // and again when he is back.
    if (opener) opener->Refresh();
    co_await event.albumFlow.Run();
    if (opener) opener->Refresh();
}

Routine<> MergeVisit::ShowChain(std::string piece) {
    // A piece that belongs to no set has no chain to show.
    if (!game->Pieces().HasSet(piece)) co_return;
    auto& chain = engine::Create<MergeSetView>("MergeBoard/MergeSetView");
    chain.Show(*game, piece);
    views::ScopedView closes{&chain};
    co_await needs.views.ShowViewAndWait(chain);
}

Routine<> MergeVisit::ShowEnergyShop() {
    const MergeEnergyShopProgress progress(event.fair, event.config);
    auto offer = progress.GetOffer();
    auto& made = engine::Create<MergeEnergyShopView>("MergeBoard/MergeEnergyShopView");
    Handle<MergeEnergyShopView> shop = &made;
    shop->buy->GetObject().Parent()->SetActive(offer.has_value());  // the whole jar
    // Reads offer without a test: it is called only where there is one, here below and after
    // isOutdated, which is false without an offer.
    const auto showOffer = [&] {
        shop->amountLabel->SetText(fmt::format("+{}", offer->EnergyAmount));
        shop->buy->SetTitle(offer->CurrencyPrice > 0 ? "" : L::Get("FREE"));
        shop->buy->SetPrice(offer->CurrencyPrice);
    };
    if (offer) showOffer();
    const auto isOutdated = [&] {  // a day has begun, or his other phone has bought some
        const auto now = progress.GetOffer();
        // Compares the progress and not the price, since two steps may cost the same.
        return offer && now && now->ShopProgress != offer->ShopProgress;
    };
    ItemAmount won{InventoryItem::MergeBoardEnergy, 0};
    const auto showFilm = [&] {
        won.Amount = progress.EnergyForFilm();
        shop->film->SetTitle(fmt::format("+{}", won.Amount));
    };
    showFilm();
    const char* place = "MergeEnergy";
    bool hasWatched = false;
    On watched{needs.films.Watched, [&](const FilmOffer& film) {
                   // Watched is raised for films at other places, too.
                   if (film.Place != place) return;
                   hasWatched = true;
                   progress.CountFilm();
                   progress.IncrementProgress();  // the next jar is dearer after it, too
               }};
    // Its functions hold references to this routine's variables and read won at the moment of the
    // tap, after showFilm may have changed the amount.
    FilmButton film(
        needs.films, shop->film->GetObject(),
        {.offer = {place, {won}},
         .isNeeded = [&] { return won.Amount > 0; },
         .buy = [&] { return PayWithFilm(place, {"Inventory", won.ItemId, won.Amount}, "MergeEnergyShopAds"); },
         .watched = [&] { return ShowTrade(0, {won}, shop ? shop->film->GetTransform().Position() : Vec3(0)); }});
    if (shop->film->GetObject().IsActive()) KnownFilm(needs, place)->Save("1");  // its button says it all
    bool wantsEnergy = false;
    // The handlers only leave a mark; the loop below does the work, because it can wait for the
    // payment.
    On buy{shop->OnPurchaseClicked, [&] { wantsEnergy = true; }};
    // Ends this loop and the one in Play, which then returns false.
    On play{shop->OnPlayClicked, [&] { wantsLevel = true; }};
    auto state = needs.views.ShowView(*shop);
    views::ScopedView closes{shop};
    while (shop && !shop->IsClosing() && !wantsLevel) {
        if (wantsEnergy && offer && !film.IsWatching()) {
            const GameItem energy{"Inventory", InventoryItem::MergeBoardEnergy, offer->EnergyAmount};
            // If the day changes while he gets himself coins, he isn't charged the price of
            // yesterday's jar.
            const auto isOffered = [&] { return !isOutdated(); };
            if ((co_await PayCoins(offer->CurrencyPrice, {energy}, "MergeEnergyShop", isOffered)).Success) {
                // Counted before the shop is tested: he has paid even if its view has closed
                // meanwhile, and the next jar has to be dearer.
                progress.IncrementProgress();
                if (!shop) break;
                shop->film->GetObject().Get<ui::UIButton>()->SetEnabled(false);  // it would end with the view
                co_await ShowTrade(offer->CurrencyPrice, {{InventoryItem::MergeBoardEnergy, offer->EnergyAmount}},
                                   shop->amountLabel->GetTransform().Position());
                break;
            }
        }
        // A second tap while he pays is no other purchase.
        wantsEnergy = false;
        if (hasWatched && !film.IsWatching()) break;  // and the jar has another price now
        if (shop && !film.IsWatching() && isOutdated()) {
            // The button takes the new price in the same frame, before another tap can be
            // answered.
            offer = progress.GetOffer();
            showOffer();
            showFilm();
            film.Refresh();
        }
        co_await Frame{};
    }
}

Routine<> MergeVisit::ShowShop() {
    event.shop.RegenerateIfNeeded();
    auto& made = engine::Create<MergeShopView>("MergeBoard/MergeShopView");
    Handle<MergeShopView> shop = &made;
    // Called by several events as well as from the loop, so it tests shop and game itself.
    const auto show = [this, shop] {
        if (shop && game) shop->Show({event.shop, game->Pieces(), needs.inventory, needs.shop});
    };
    show();
    const char *filmPlace = "MergeShopPieceOffersRefresh", *refreshTag = "MergeShopRefresh";
    const GameItem otherGoods{MergeShop::pieceType, MergeShop::refreshItem, 1};
    FilmButton film(needs.films, *shop->film,
                    {.offer = {filmPlace, {}},
                     .isNeeded = [this] { return event.config->AdsData.IsEnabled && event.shop.RefreshPrice(); },
                     .buy = [&] { return PayWithFilm(filmPlace, otherGoods, refreshTag); }});
    std::optional<int> wanted;
    bool wantsOther = false;
    On buy{shop->BuyClicked, [&](int place) { wanted = place; }};
    On other{shop->RefreshClicked, [&] { wantsOther = true; }};
    bool hasOthers = false;
    // Raised for each change of goods, paid or by itself. Only a mark is set, so that the new
    // goods don't appear while the loop still shows the payment.
    On changed{event.shop.NewSeed, [&] { hasOthers = true; }};
    On priced{needs.store.products.StoreProductsUpdated, show};
    On merged{event.fair.Changed, show};  // his other phone may have bought some of it
    On configured{needs.configuration.ConfigurationUpdated, show};
    auto state = needs.views.ShowView(*shop);
    views::ScopedView closes{shop};
    Fiber clock([this, shop](this auto) -> Routine<> {  // goes on while he buys something
        for (; shop; co_await Frame{}) shop->ShowTime(event.shop);
    }());
    if (event.shop.CanRefresh()) filmHint.Start(ExplainFilm(filmPlace, shop->film));
    while (shop && !shop->IsClosing()) {
        if (wanted) {
            co_await BuyOffer(shop, *wanted);
            show();
        } else if (const auto price = event.shop.RefreshPrice(); wantsOther && price && event.shop.CanRefresh()) {
            // The seed is remembered as it was at the tap. If other goods have come by themselves
            // the seeds differ, and he doesn't pay for what he has got for nothing.
            const auto isOffered = [&stall = event.shop, seed = event.shop.Seed()] {
                stall.RegenerateIfNeeded();  // other goods may come by themselves while he gets himself coins
                return stall.Seed() == seed && stall.CanRefresh();
            };
            if ((co_await PayCoins(*price, {otherGoods}, refreshTag, isOffered)).Success && shop)
                co_await ShowTrade(*price, {}, shop->refresh->GetTransform().Position());
        }
        wanted.reset();  // what he has tapped while he paid, too
        wantsOther = false;
        event.shop.RegenerateIfNeeded();
        // The film is asked about first: while it runs the exchange isn't reached, and the mark
        // stays for later.
        if (!film.IsWatching() && std::exchange(hasOthers, false)) {  // once his coins have got there, or he is back
            if (shop) audio::Sounds::Play(shop->shopRefreshedSoundId);
            show();
        }
        if (shop) film.Refresh();
        co_await Frame{};
    }
    if (view && game) view->board->RefreshAll();
}

void MergeVisit::PopUp(const ItemAmount& item, Vec3 place, int layer) {
    QuickRewardData show;
    show.WorldPos = place;
    show.Layer = layer;
    auto had = std::make_shared<InventoryItemTransaction>();  // it has been given
    had->Add(item, "");
    shows.Run(needs.rewards.Show(std::move(had), show), true);
}

Routine<> MergeVisit::BuyOffer(Handle<MergeShopView> shop, int place) {
    const auto found = event.shop.OfferAt(place);
    // Places 0 to 5 are single goods, 6 and 7 the baskets.
    const bool isBasket = place >= static_cast<int>(MergeShop::places);
    if (!found) co_return;
    // A basket stays for sale beyond its limit; GetBaskets only chooses by how often each was
    // bought.
    if (found->IsSoldOut() && !isBasket) {
        audio::Sounds::Play(shop->itemOutOfStockSoundId);
        co_return;
    }
    // A copy, with the seed beside it: the stall may get other goods during the payment, and then
    // this place holds something else.
    const MergeShopOffer offer = *found;
    const int seed = event.shop.Seed();
    const auto purchase = offer.MakePurchase();
    // Holds references to this routine's variables, which live until the purchase below has ended.
    purchase->isStillOffered = [&] {  // his other phone may buy the last one while he gets himself coins
        // WithCount asks for the present count; the one in offer is from the moment of the tap.
        return isBasket || !event.shop.WithCount(offer.Config).IsSoldOut();
    };
    bool isBought = false;
    if (offer.Config.Type == OfferType::IAP)
        isBought = co_await PayOutsideTheGame(purchase, MergeShop::TagOf(offer));
    else
        isBought = (co_await Buy(purchase, MergeShop::TagOf(offer))).Success;
    if (!isBought) co_return;
    // Comes before the test of the views, so that the purchase counts even if he has left. With
    // the seed the stall can tell whether it belongs to the goods it has now.
    event.shop.RegisterBought(offer.Config.OfferId, seed);
    if (!shop || !view || !game) co_return;
    std::vector<Vec3> places;
    // The places are noted while the shop is still there, as the flights may outlast it.
    for (size_t i = 0; i < offer.Config.OfferedItems.size(); ++i) places.push_back(shop->ItemPosition(place, i));
    const int layer = shop->GetObject().layer;
    while (!bought.IsTerminated()) co_await Frame{};
    if (!view || !game) co_return;
    // Runs in a fiber of its own, apart from this request: if he closes the stall, the wait below
    // ends and the pieces fly on.
    bought.Start(ShowBought(offer, std::move(places), layer));
    while (shop && !shop->IsClosing() && !bought.IsTerminated()) co_await Frame{};
}

// First his coins fly there. Then pieces go into the chest on the board, all else to its counter; what has none here pops
// up. While pieces fly he may leave the stall, and all buttons answer him.
Routine<> MergeVisit::ShowBought(MergeShopOffer offer, std::vector<Vec3> places, int layer) {
    const auto& items = offer.Config.OfferedItems;
    std::vector<ItemAmount> others;
    // Only things with a counter on this screen can fly to one; the rest is left to PopUp.
    for (auto& item : items)
        if (item.Category == ItemCategory::InventoryItem && needs.shown.RewardAreaModel.GetTargetPosition(item.PieceId))
            others.push_back({item.PieceId, item.Quantity});
    // Taken before the first wait, or the counters would show the new amounts before anything has
    // flown there.
    const auto notShownYet = needs.shown.HoldBack(others);
    std::vector<Routine<>> flights;
    int gifts = 0;
    // A basket with 3 of one piece, 2 of another and 50 energy makes 5 gifts.
    for (auto& item : items) gifts += item.Category == ItemCategory::MergeBoardPiece ? item.Quantity : 0;
    {
        view->board->ExpectGifts(gifts);
        // The expected gifts are taken back at the end of this block, when FlyToBox has been
        // called for each piece, and also if the board closes before that.
        OnExit areOnTheirWay{[this, gifts] {
            if (view && game) view->board->ExpectGifts(-gifts);
        }};
        if (offer.Config.Type == OfferType::CoinPurchase && offer.Config.Price > 0)
            co_await ShowTrade(offer.Config.Price, {}, places[0]);
        else
            co_await Wait{0.5f};
        if (!view || !game) co_return;
        audio::Sounds::Play(items.size() > 1 ? view->purchasedBundleSoundId : view->purchasedSingleItemSoundId);
        for (size_t i = 0; i < items.size(); ++i) {
            const ItemAmount item{items[i].PieceId, items[i].Quantity};
            if (items[i].Category == ItemCategory::MergeBoardPiece)
                view->board->FlyToBox(item.ItemId, item.Amount, places[i], layer);
            else if (Contains(others, item.ItemId, &ItemAmount::ItemId))
                flights.push_back(ShowTrade(0, {item}, places[i]));
            else
                PopUp(item, places[i], layer);
        }
    }
    co_await FiberHelper::RunParallel(std::move(flights));
    while (view && view->board->AreGiftsFlying()) co_await Frame{};
}

}  // namespace features::merge_board
