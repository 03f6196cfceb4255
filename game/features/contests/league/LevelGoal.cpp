#include "game/features/contests/league/LevelGoal.h"

#include "engine/base/Clock.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/GameBoard.h"
#include "game/levelplay/PlayLevel.h"
#include "game/match3/Clicks.h"
#include "game/match3/Goals.h"
#include "game/match3/effects/EffectPool.h"
#include "game/ui/Label.h"

namespace features::contests {

using levelplay::GameBoard;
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

static int PointsOfPower(std::string_view id) {
    static const std::map<std::string_view, int> power{
        {"Rocket", 1}, {"Bomb", 2}, {"Magic", 3}, {"HelperMissile", 1}, {"Cross", 2}};
    const auto found = power.find(id);
    return found == power.end() ? 0 : found->second;
}

int TournamentGoalData::PointsFor(const match3::Entity& piece) const {
    if (!collectsPieces) return PointsOfPower(piece.Id());
    auto* colored = piece.GetComponent<match3::Colorable>();
    return !EntityID.empty() && piece.Id() == EntityID && (!ColorType || (colored && colored->Color() == *ColorType));
}

// They take the place of pieces, and go off.
int TournamentGoalData::PointsFor(const levelplay::CoinAftermath::Plan& spareMoves) const {
    int points = 0;
    if (collectsPieces)
        for (auto& [piece, kind] : spareMoves.replacements) points += PointsFor(*piece);
    else
        for (auto& kind : spareMoves.powerPieces) points += PointsOfPower(kind);
    return points;
}

ObjectiveLook TournamentGoalData::Look() const {
    if (!collectsPieces)
        return {"Atlases/Contests", "Sprout",
                "Use {0} {1} to enter the tournament with other players and win great prizes!"};
    ObjectiveLook look{"Atlases/Pieces", EntityID};
    if (ColorType) look.sprite += engine::TypeOf<match3::ColorType>.NameOf(static_cast<int>(*ColorType));
    if (look.sprite == "CookieRed")
        look.invitation = "Collect {0} {1} to enter the tournament with other players and win great prizes!";
    return look;
}

// ---- Around the level ----

levelplay::LevelPart LevelGoal::Part(const char* look, std::function<std::string()> text,
                                     std::function<bool()> isThere) {
    return {.look = look,
            .fill =
                [this, text = std::move(text)](Object& made) {
                    auto& points = *made.Get<LeaguePoints>();
                    points.Show(TournamentGoalData(options.objective().value_or("")).Look(), text());
                    if (points.title) points.title->SetText(L::Get(options.title));
                },
            .isThere = std::move(isThere)};
}

levelplay::LevelPart LevelGoal::Loss() {
    auto part =
        Part("Contests/LeagueLoss", [this] { return L::FormatNumber(AtStake()); }, [this] { return AtStake() > 0; });
    part.fill = [this, fill = std::move(part.fill)](Object& made) {
        fill(made);
        if (options.canSave())
            made.Get<LeaguePoints>()->title->SetText(L::Get(options.title) + "\n" + L::Get("Not saved"));
    };
    part.report = [this] { return options.reportLoss(AtStake()); };
    return part;
}

LevelGoal::LevelGoal(LevelGoalServices& shared, Options given)
    : services(shared),
      options(std::move(given)),
      around(needs.places,
             {.id = options.name,
              .isThere = [this] { return options.objective().has_value(); },
              .start = options.start,
              .board = Part("Contests/LeagueCounter", [] { return "0"; }),  // what there is yet is of the level before
              .result = Part(
                  "Contests/LeagueGain", [this] { return "+" + L::FormatNumber(won); }, [this] { return won > 0; }),
              .loses = Loss()}),
      newGame(needs.playLevels.NewGameStarted,
              [this](levelplay::PlayLevelImplementation& game) {
                  started = On(game.GamePlayStarted, [this](levelplay::PlayLevelImplementation& now) { Follow(now); });
              }),
      planned(needs.aftermath.Planned,
              [this](auto& plan) {
                  bySpareMoves = goal ? goal->PointsFor(plan) : 0;
                  if (goal && goal->collectsPieces)
                      levelplay::CoinAftermath::Rehearse(
                          *board, plan, [this](match3::Entity& piece) { bySpareMoves += goal->PointsFor(piece); });
                  if (bySpareMoves > 0) needs.results.Count(options.name, bySpareMoves);
              }),
      decided(needs.results.LevelDecided, [this](const levelplay::LevelResult& level) {
          collected = On();  // what goes off now has been counted
          won = level.IsWon() ? level.Counted(options.name) : 0;
      }) {}

// ---- While it is played ----

void LevelGoal::Follow(levelplay::PlayLevelImplementation& game) {
    const auto now = options.objective();
    goal = now ? std::optional(TournamentGoalData(*now)) : std::nullopt;
    board = game.Board();
    tapped.reset();
    gained = bySpareMoves = 0;
    auto& simulation = board->Simulation();
    begun = On(simulation.SimulationStarted, [this] {
        if (gained == 0) tapped.reset();  // a booster comes without a tap
        if (bySpareMoves > 0) showing.Start(ShowGain(*board, true));
    });
    clicked = On(simulation.System<match3::ClickSystem>().LocationClicked, [this](match3::Point at) { tapped = at; });
    collected =
        On(simulation.System<match3::CollectSlotCollectSystem>().EntityCollected, [this](match3::Entity& piece) {
            if (goal) Count(goal->PointsFor(piece));
        });
}

void LevelGoal::Count(int points) {
    if (points < 1) return;
    needs.results.Count(options.name, points);
    gained += points;
    if (board && showing.IsTerminated()) showing.Start(ShowGain(*board, false));
}

// Once the board has shown what the tap has done.
Routine<> LevelGoal::ShowGain(GameBoard& played, bool isWon) {
    const Handle<GameBoard> shown = &played;
    co_await Frame{};
    while (shown && shown->VisualLevelSimulation().AreAnimationsRunning()) co_await Frame{};
    const int gain = std::exchange(gained, 0) + (isWon ? std::exchange(bySpareMoves, 0) : 0);
    if (!shown || gain < 1) co_return;
    if (auto counter = around.OnBoard())
        counter->Get<LeaguePoints>()->Show(goal->Look(), L::FormatNumber(SoFar() - bySpareMoves));
    constexpr float fits = 200;  // beside the middle of the board
    constexpr Vec3 belowPraise{0, -190, 0};
    const Vec3 middle = shown->GetObject().transform.Position();
    const bool atTap = tapped && !isWon;
    Vec3 place = atTap ? shown->VisualLevelSimulation().WorldPositionFromLocation(*tapped) : middle + belowPraise;
    place.x = std::clamp(place.x, middle.x - fits, middle.x + fits);
    const int now = engine::Clock::FrameCount();
    if (std::exchange(services.gainShownAt, now) == now) place.y -= isWon ? 120 : 70;
    auto* effect = match3::EffectPool::Instance().SpawnEffect(
        isWon ? "DriftingTournamentProgressLarge" : "DriftingTournamentProgress", {place, shown->GetObject().layer},
        {.text = fmt::format("+{}", gain)});
    if (auto* points = effect ? effect->GetObject().FindBelow<LeaguePoints>() : nullptr)
        goal->Look().ShowOn(*points->objective);
}

}  // namespace features::contests
