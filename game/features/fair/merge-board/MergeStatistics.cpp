/*
 * Counts what happens during a visit to the board and tells it as events, together with events
 * about the album's photos and stages. Start closes a visit that is still open, begins a new
 * record and listens to the game, the board and the inventory. Keep brings the record up to date
 * and leaves a copy in the saved state; End tells the record and takes that copy away. So what the
 * saved state still holds at boot is a visit that did not reach End.
 */
#include "game/features/fair/merge-board/MergeStatistics.h"

#include "engine/base/Digest.h"
#include "game/analytics/Analytics.h"
#include "game/composition/LifeCycle.h"

namespace features::merge_board {

using namespace mergeboard;

MergeStatistics::MergeStatistics(persistence::UserSettings& settings, analytics::IAnalytics& analytics,
                                 const Fair& fair, album::PhotoAlbum& album, InventoryService& inventory,
                                 composition::ApplicationLifeCycleEvents& life)
    : state(settings),
      analytics(analytics),
      fair(fair),
      album(album),
      inventory(inventory),
      boot(life.BootCompleted,
           [this] {
               // The slot is emptied and saved before the event goes out, so a visit isn't told
               // twice. It still says "ABORTED", the default, because only End writes "COMPLETED".
               if (auto unfinished = std::exchange(state->Visit, std::nullopt); unfinished && !game) {
                   state.Save();
                   this->analytics.LogEvent(*unfinished);
               }
           }),
      photo(album.PhotoClaimed,
            [this](const album::AlbumPhoto& won) {
                auto event = OfAlbum<PhotoAlbumPhotoReceivedEvent>();
                event.AlbumId = won.PhotoAlbumId;
                event.GroupId = won.GroupId;
                // Without an id it is the group's own photo, and PhotoId stays unset.
                if (!won.Id.empty()) event.PhotoId = won.Id;
                this->analytics.LogEvent(event);
            }),
      claimed(album.RewardClaimed, [this](const album::PhotoAlbum::Stage& stage) {
          // While a fair is being paid out the film is taken from Ending, not from the album.
          auto event = OfStage<PhotoAlbumRewardClaimedEvent>(stage, Ending ? Ending->Film : this->album.Film());
          event.RewardId = stage.GivesPhoto() ? stage.Photo.Id : stage.Gift.ItemId;
          event.RewardAmount = stage.GivesPhoto() ? 1 : stage.Gift.Amount;
          event.RewardType = stage.GivesPhoto() ? "Photo" : "Client";
          this->analytics.LogEvent(event);
      }) {}

// As statistics know a fair to which the service has given no id.
static std::string IdToTell(const std::string& fair) { return fair.empty() ? "IS_NULL_OR_EMPTY" : fair; }

template <class T> T MergeStatistics::OfAlbum() const {
    T event;
    const bool isSwitchedOff = fair.SecondsLeft() > 0 && !fair.IsOn();
    // Ending comes first, because the fair itself may have no data by then. "DISABLED" means that
    // there is time left but the fair isn't on.
    event.MergeFeatureInstanceId = Ending          ? IdToTell(Ending->Id)
                                   : isSwitchedOff ? "DISABLED"
                                   : fair.Data()   ? IdToTell(fair.Id())
                                                   : "NOT_ACTIVE";
    // End leaves visit as it is, so album events after a visit carry the id of the last one;
    // before the first it is the row of zeros.
    event.MergeLevelSessionId = visit.MergeLevelSessionId;
    event.PhotoAlbumFeatureInstanceId =
        Ending || isSwitchedOff || album.IsOn() ? event.MergeFeatureInstanceId : "NOT_ACTIVE";
    return event;
}
template <class T> T MergeStatistics::OfStage(const album::PhotoAlbum::Stage& stage, int film) const {
    T event = OfAlbum<T>();
    event.StageOrder = stage.Order;
    event.CamerasRequiredStage = stage.Film;
    event.CurrentAmountCameras = film;
    return event;
}

void MergeStatistics::Start(MergeGame& played, AlsoGiven ordersAlsoGive) {
    // Must come before visit is overwritten, or the numbers of an open visit would be lost.
    End();
    game = &played;
    alsoGiven = std::move(ordersAlsoGive);
    visit = {};
    visit.MergeFeatureInstanceId = IdToTell(fair.Id());
    visit.MergeLevelSessionId = engine::NewUuid();
    start = engine::Clock::Time();
    energy = inventory.GetAmount(InventoryItem::MergeBoardEnergy);
    toldFilm = album.Film();

    MergeLevelStarted started;
    // Copies only the two ids of the base; the other fields are filled in here.
    static_cast<MergeBoardAnalyticsBaseEvent&>(started) = visit;
    started.EnergyAmount = energy;
    if (const auto meta = fair.Meta()) started.MergeContext = meta->Context;
    analytics.LogEvent(started);

    const auto listen = [this](auto& event, auto handler) { subscriptions.push_back(On(event, std::move(handler))); };
    listen(inventory.InventoryChanged, [this](const ItemChangeInfo& change) {
        if (change.Item != InventoryItem::MergeBoardEnergy) return;
        const int now = inventory.GetAmount(change.Item);
        // Only a fall counts as consumed: from 41 to 38 adds 3, from 38 to 50 adds 0, and 50 is
        // what the next change is compared with.
        visit.EnergyConsumed += std::max(std::exchange(energy, now) - now, 0);
    });
    listen(game->HandledInput, [this](const MergeInputResult& result) {
        visit.MergeCount += result.Type == MergeInputResultType::Merge;
        visit.BubbledPiecesSpawned += result.Bubble != nullptr;
        Keep();
    });
    // An empty tile is a piece too, with a role of its own, and isn't counted as spawned.
    listen(game->GetBoard().PieceAdded,
           [this](const PiecePtr& piece) { visit.PiecesSpawned += piece->IsMain() && !piece->Is(PieceRole::Empty); });
    listen(game->GetBoard().PieceRemoved, [this](const PiecePtr& piece) {
        visit.WebbedBlockerUnlocked += piece->Is(PieceRole::Web);
        visit.BoxedBlockerUnlocked += piece->Is(PieceRole::Crate);
    });
    listen(game->GetObjectives().ObjectiveCompleted,
           [this](const ObjectiveDefinition& objective) { Completed(objective); });
    keeping.Start(KeepOn());
}

void MergeStatistics::Count() {
    const Board& board = game->GetBoard();
    visit.SecondsPlayed = static_cast<int>(engine::Clock::Time() - start);
    visit.EmptyTilesLeft = 0;
    for (Coord at : board.Cells()) visit.EmptyTilesLeft += board.Get(at) && board.Get(at)->Is(PieceRole::Empty);
}

// Beside the board, and written with it; also while he only looks.
void MergeStatistics::Keep() {
    Count();
    state->Visit = visit;
}
Routine<> MergeStatistics::KeepOn() {
    for (;;) {
        Keep();
        co_await Wait{5};
    }
}

void MergeStatistics::End() {
    if (!game) return;
    subscriptions.clear();
    // Listeners and the keeping fiber stop first, so that nothing touches the record any more.
    // Count still reads the board and has to run before game is cleared.
    keeping.Terminate();
    Count();
    visit.SessionStatus = "COMPLETED";
    game = nullptr;
    state->Visit.reset();
    state.Save();
    analytics.LogEvent(visit);
}

void MergeStatistics::Completed(const ObjectiveDefinition& objective) {
    MergeTaskCompleted task;
    static_cast<MergeBoardAnalyticsBaseEvent&>(task) = visit;
    task.TaskId = objective.Id();
    // Two of "a" and one of "b" give "2 x a,1 x b,", with the comma at the end.
    for (auto& goal : objective.Goals) task.TaskCost += fmt::format("{} x {},", goal.Amount, goal.Piece);
    task.PieceReceived = objective.PieceReward;
    const auto tell = [&](const std::string& type, int amount) {
        // The event has room for one kind only: the first amount above zero wins, in the order
        // film, other items, coins.
        if (amount < 1 || task.TokensReceived > 0) return;
        task.TokenType = type;
        task.TokensReceived = amount;
    };
    tell("cameras", objective.PhotoAlbumReward);  // film
    for (auto& item : alsoGiven(objective)) tell(item.ItemId, item.Amount);
    tell(InventoryItem::Coin, objective.CurrencyReward);
    task.TaskProgression = game->GetObjectives().CompletedCount();
    analytics.LogEvent(task);
}

void MergeStatistics::TellReachedStages(std::optional<int> since) {
    const int film = album.Film(), told = std::exchange(toldFilm, film), before = since.value_or(told);
    // Stages above the old amount up to and including the new one: from 10 to 25, those at 15 and
    // 25 are told, the one at 10 is not.
    for (auto& stage : album.Stages())
        if (stage.Film > before && stage.Film <= film)
            analytics.LogEvent(OfStage<PhotoAlbumStageUnlockedEvent>(stage, film));
}

}  // namespace features::merge_board
