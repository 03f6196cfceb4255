#include "game/features/contests/league/LevelGoal.h"

#include "game/foundation/Logging.h"
#include "game/match3/Goals.h"

namespace features::contests {

using match3::ColorType;

// A colour may also go by the name of its pieces' look.
static std::optional<ColorType> ReadColor(const std::string& name) {
    if (name == "Orange") return ColorType::Green;
    const auto value = engine::TypeOf<ColorType>.ValueOf(name);
    return value ? std::optional(static_cast<ColorType>(*value)) : std::nullopt;
}

TournamentGoalData::TournamentGoalData(const std::string& objective) {
    std::vector<std::string> parts;
    for (auto part : objective | std::views::split('-')) parts.emplace_back(part.begin(), part.end());
    collectsPieces = !parts.empty() && parts[0] == "Collect";
    if (parts.size() > 1) EntityID = parts[1];
    if (parts.size() < 3) return;
    ColorVisualName = parts[2];
    ColorType = ReadColor(ColorVisualName);
    if (ColorType) return;
    Log::Error("Contests", "There is no colour '{}' to collect", ColorVisualName);
    EntityID.clear();
}

int TournamentGoalData::PointsFor(const match3::Entity& piece) const {
    static const std::map<std::string, int, std::less<>> power{
        {"Rocket", 1}, {"Bomb", 2}, {"Magic", 3}, {"HelperMissile", 1}, {"Cross", 2}};
    if (collectsPieces) {
        auto* colored = piece.GetComponent<match3::Colorable>();
        return !EntityID.empty() && piece.Id() == EntityID &&
               (!ColorType || (colored && colored->Color() == *ColorType));
    }
    const auto found = power.find(piece.Id());
    return found == power.end() ? 0 : found->second;
}

ObjectiveLook TournamentGoalData::Look() const {
    return {"Atlases/Pieces", collectsPieces ? EntityID + ColorVisualName : "Rocket"};
}

LevelGoal::LevelGoal(const LevelGoalServices& services, std::string name, Objective objective)
    : needs(services.needs),
      name(std::move(name)),
      objective(std::move(objective)),
      newGame(needs.playLevels.NewGameStarted,
              [this](levelplay::PlayLevelImplementation& game) {
                  started = On(game.GamePlayStarted, [this](levelplay::PlayLevelImplementation& now) { Follow(now); });
              }),
      replaced(needs.aftermath.PieceReplaced, [this](const match3::Entity& piece) { Count(piece); }) {}

void LevelGoal::Follow(levelplay::PlayLevelImplementation& game) {
    const std::string now = objective();
    goal = now.empty() ? std::nullopt : std::optional(TournamentGoalData(now));
    collected = On(game.Board()->Simulation().System<match3::CollectSlotCollectSystem>().EntityCollected,
                   [this](match3::Entity& piece) { Count(piece); });
}

void LevelGoal::Count(const match3::Entity& piece) {
    const int points = goal ? goal->PointsFor(piece) : 0;
    if (points < 1) return;
    needs.results.Count(name, points);
    Counted.Raise();
}

}  // namespace features::contests
