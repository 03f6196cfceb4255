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
                if (!won.Id.empty()) event.PhotoId = won.Id;
                this->analytics.LogEvent(event);
            }),
      claimed(album.RewardClaimed, [this](const album::PhotoAlbum::Stage& stage) {
          auto event = OfStage<PhotoAlbumRewardClaimedEvent>(stage, this->album.Film());
          event.RewardId = stage.GivesPhoto() ? stage.Photo.Id : stage.Gift.ItemId;
          event.RewardAmount = stage.GivesPhoto() ? 1 : stage.Gift.Amount;
          event.RewardType = stage.GivesPhoto() ? "Photo" : "Client";
          this->analytics.LogEvent(event);
      }) {}

template <class T> T MergeStatistics::OfAlbum() const {
    T event;
    static_cast<MergeBoardAnalyticsBaseEvent&>(event) = visit;
    event.PhotoAlbumFeatureInstanceId = album.IsOn() ? fair.Id() : "NOT_ACTIVE";
    return event;
}
template <class T> T MergeStatistics::OfStage(const album::PhotoAlbum::Stage& stage, int film) const {
    T event = OfAlbum<T>();
    event.StageOrder = stage.Order;
    event.CamerasRequiredStage = stage.Film;
    event.CurrentAmountCameras = film;
    return event;
}

void MergeStatistics::Start(MergeGame& played) {
    End();
    game = &played;
    visit = {};
    visit.MergeFeatureInstanceId = fair.Id();
    visit.MergeLevelSessionId = engine::NewUuid();
    start = engine::DateTime::UtcNow();
    energy = inventory.GetAmount(InventoryItem::MergeBoardEnergy);

    MergeLevelStarted started;
    static_cast<MergeBoardAnalyticsBaseEvent&>(started) = visit;
    started.EnergyAmount = energy;
    if (const auto meta = fair.Meta()) started.MergeContext = meta->Context;
    analytics.LogEvent(started);

    const auto listen = [this](auto& event, auto handler) { subscriptions.push_back(On(event, std::move(handler))); };
    listen(inventory.InventoryChanged, [this](const ItemChangeInfo& change) {
        if (change.Item != InventoryItem::MergeBoardEnergy) return;
        const int now = inventory.GetAmount(change.Item);
        visit.EnergyConsumed += std::max(std::exchange(energy, now) - now, 0);
    });
    listen(game->HandledInput, [this](const MergeInputResult& result) {
        visit.MergeCount += result.Type == MergeInputResultType::Merge;
        visit.BubbledPiecesSpawned += result.Bubble != nullptr;
        // Kept beside the board, and written with it.
        visit.SecondsPlayed = static_cast<int>(engine::DateTime::UtcNow() - start);
        state->Visit = visit;
    });
    listen(game->GetBoard().PieceAdded,
           [this](const PiecePtr& piece) { visit.PiecesSpawned += piece->IsMain() && !piece->Is(PieceRole::Empty); });
    listen(game->GetBoard().PieceRemoved, [this](const PiecePtr& piece) {
        visit.WebbedBlockerUnlocked += piece->Is(PieceRole::Web);
        visit.BoxedBlockerUnlocked += piece->Is(PieceRole::Crate);
    });
    listen(game->GetObjectives().ObjectiveCompleted,
           [this](const ObjectiveDefinition& objective) { Completed(objective); });
}

void MergeStatistics::End() {
    if (!game) return;
    subscriptions.clear();
    const Board& board = game->GetBoard();
    visit.SecondsPlayed = static_cast<int>(engine::DateTime::UtcNow() - start);
    for (Coord at : board.Cells()) visit.EmptyTilesLeft += board.Get(at) && board.Get(at)->Is(PieceRole::Empty);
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
    for (auto& goal : objective.Goals) task.TaskCost += fmt::format("{} x {},", goal.Amount, goal.Piece);
    task.PieceReceived = objective.PieceReward;
    if (objective.CurrencyReward > 0) {
        task.TokenType = InventoryItem::Coin;
        task.TokensReceived = objective.CurrencyReward;
    }
    task.TaskProgression = game->GetObjectives().CompletedCount();
    analytics.LogEvent(task);

    const int film = game->BasicData().PhotoAlbumCurrency, before = film - objective.PhotoAlbumReward;
    for (auto& stage : album.Stages())
        if (stage.Film > before && stage.Film <= film)
            analytics.LogEvent(OfStage<PhotoAlbumStageUnlockedEvent>(stage, film));
}

}  // namespace features::merge_board
