#include "game/mergeboard/Objectives.h"

#include "engine/base/Collections.h"
#include "game/foundation/Logging.h"
#include "game/mergeboard/BoardRandom.h"

namespace mergeboard {

std::string ObjectiveDefinition::Id() const {
    std::string id = "Objective_";
    for (auto& goal : Goals) id += (&goal == Goals.data() ? "Goal_" : "&Goal_") + goal.Piece;
    if (CurrencyReward > 0) id += fmt::format("_CReward={}", CurrencyReward);
    if (EnergyReward > 0) id += fmt::format("_EReward={}", EnergyReward);
    if (PhotoAlbumReward > 0) id += fmt::format("_PAReward={}", PhotoAlbumReward);
    if (!PieceReward.empty()) id += "_PReward=" + PieceReward;
    return id;
}

void ObjectivesDefinitions::Check(const PieceSet& pieces) const {
    std::set<std::string> ids, wishes;
    for (auto& objective : Objectives) {
        if (objective.Goals.empty() || objective.Goals.size() > 2)
            throw std::runtime_error(objective.Id() + " must have one or two goals");
        for (auto& goal : objective.Goals) pieces.Get(goal.Piece);
        if (!objective.PieceReward.empty()) pieces.Get(objective.PieceReward);
        std::string wish;
        for (auto& goal : objective.Goals) wish += fmt::format("{} {},", goal.Amount, goal.Piece);
        const bool isKnown = !objective.CanBeLooped && !wishes.insert(wish).second;
        if (isKnown || !ids.insert(objective.Id()).second) throw std::runtime_error(objective.Id() + " is there twice");
    }
    if (std::ranges::none_of(Objectives, &ObjectiveDefinition::CanBeLooped))
        throw std::runtime_error("There are no looping objectives");  // whoever has served all would wait in vain
}

Objectives::Objectives(const ObjectivesDefinitions& definitions, Board& board, MergeLevelBasicData& saved, int seed)
    : definitions(definitions), board(board), saved(saved), random(std::make_unique<BoardRandom>(seed)) {
    std::erase_if(saved.CurrentObjectivesIDs.Ids, [&](auto& id) {
        auto found = std::ranges::find(definitions.Objectives, id, &ObjectiveDefinition::Id);
        if (found != definitions.Objectives.end()) {
            current.push_back(&*found);
            return false;
        }
        Log::Warning("MergeBoard", "{} is no longer asked for", id);
        return true;
    });
    Populate();
}

int Objectives::CountToWin() const {
    return static_cast<int>(std::ranges::count(definitions.Objectives, false, &ObjectiveDefinition::CanBeLooped));
}

bool Objectives::CanBeCompleted(const ObjectiveDefinition& objective) const {
    return std::ranges::all_of(objective.Goals,
                               [&](auto& goal) { return board.CountUncovered(goal.Piece) >= goal.Amount; });
}
bool Objectives::IsWanted(const std::string& piece) const {
    return std::ranges::any_of(
        current, [&](auto* objective) { return Contains(objective->Goals, piece, &GoalDefinition::Piece); });
}

std::vector<PiecePtr> Objectives::GetObjectivePieces(const ObjectiveDefinition& objective) const {
    std::map<std::string, int> missing;
    for (auto& goal : objective.Goals) missing[goal.Piece] += goal.Amount;
    std::vector<PiecePtr> found;
    for (auto& piece : board.Pieces()) {
        const auto wanted = missing.find(piece->Id());
        if (wanted == missing.end() || wanted->second < 1 || board.IsCovered(piece->At)) continue;
        --wanted->second;
        found.push_back(piece);
    }
    return found;
}

bool Objectives::Complete(const ObjectiveDefinition& objective) {
    const auto place = std::ranges::find(current, &objective);
    if (place == current.end() || !CanBeCompleted(objective)) return false;

    auto& done = saved.CompletedObjectives;
    ++done.Total;
    saved.PhotoAlbumCurrency += objective.PhotoAlbumReward;
    auto& record = done.TrackedCompletedObjectives.emplace_back(objective.Id());
    if (objective.CurrencyReward > 0) record.MergeBoardCurrencyReward = std::to_string(objective.CurrencyReward);
    if (!objective.PieceReward.empty()) record.MergeBoardPieceReward = objective.PieceReward;
    for (auto& goal : objective.Goals)
        record.GoalsPersistableData.emplace_back(goal.Piece, std::to_string(goal.Amount));

    for (auto& piece : GetObjectivePieces(objective)) board.Remove(piece);
    auto& ids = saved.CurrentObjectivesIDs.Ids;
    ids.erase(ids.begin() + (place - current.begin()));
    current.erase(place);
    Populate();
    ObjectiveCompleted.Raise(objective);
    return true;
}

// Known by what they want: what they pay may change while a fair is on.
bool Objectives::WasServed(const ObjectiveDefinition& objective) const {
    return std::ranges::any_of(saved.CompletedObjectives.TrackedCompletedObjectives, [&](auto& served) {
        return std::ranges::equal(served.GoalsPersistableData, objective.Goals, [](auto& had, auto& wants) {
            return had.TargetPieceId == wants.Piece && had.TargetPieceAmount == std::to_string(wants.Amount);
        });
    });
}

bool Objectives::HasMakers(const ObjectiveDefinition& objective) const {
    return std::ranges::all_of(objective.Goals, [&](auto& goal) {
        return std::ranges::any_of(board.Set().DropsFrom(goal.Piece), [&](auto* maker) {
            return !maker->IsFinite && board.CountUncovered(maker->Id) > 0;
        });
    });
}

const ObjectiveDefinition* Objectives::Next() const {
    std::vector<const ObjectiveDefinition*> open, again;
    for (auto& objective : definitions.Objectives) {
        if (Contains(current, &objective)) continue;
        if (objective.CanBeLooped)
            again.push_back(&objective);
        else if (!WasServed(objective))
            open.push_back(&objective);
    }
    if (!again.empty()) std::ranges::rotate(again, again.begin() + random->Range(0, static_cast<int>(again.size())));
    std::ranges::copy(again, std::back_inserter(open));
    const auto isNew = [&](auto* one) {
        return std::ranges::none_of(current, [&](auto* other) { return other->Person == one->Person; });
    };
    for (auto* one : open)
        if (isNew(one) && HasMakers(*one)) return one;
    for (auto* one : open)
        if (isNew(one)) return one;
    return open.empty() ? nullptr : open.front();
}

void Objectives::Populate() {
    const bool two = CompletedCount() >= definitions.MinCompletedObjectivesToStartMultiObjectives;
    const int wanted = two ? ObjectivesDefinitions::MaxObjectivesWhenMultiObjectives : 1;
    bool any = false;
    while (static_cast<int>(current.size()) < wanted) {
        const auto* next = Next();
        if (!next) break;
        current.push_back(next);
        saved.CurrentObjectivesIDs.Ids.push_back(next->Id());
        for (auto& goal : next->Goals) saved.KnownPieces.Add(goal.Piece);
        any = true;
    }
    if (any) NewObjectivesAssigned.Raise();
}

}  // namespace mergeboard
