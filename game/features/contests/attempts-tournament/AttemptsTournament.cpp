#include "game/features/contests/attempts-tournament/AttemptsTournament.h"

#include "engine/particles/ParticleSystem.h"
#include "game/analytics/Analytics.h"
#include "game/audio/Sounds.h"
#include "game/features/contests/league/LeagueReports.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/EndOfContent.h"
#include "game/levelplay/Levels.h"
#include "game/levelplay/PlayFlow.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"
#include "game/views/ContentAreas.h"
#include "game/views/Fading.h"

namespace features::contests {

// ---- Points ----

std::vector<PointsForAttempt> AttemptsTournamentConfig::GetPointsForAttemptsAscending() const {
    auto table = PointsForAttempts;
    std::ranges::sort(table, {}, &PointsForAttempt::Attempts);
    return table;
}

int AttemptsTournamentConfig::GetPointsForAttempts(const std::string& difficulty, int attempts) const {
    int points = 0;
    for (auto& row : GetPointsForAttemptsAscending())
        if (row.Attempts <= attempts) points = row.Points;
    return difficulty == "Hard" ? 2 * points : points;
}

// Who has just won the last level on the way still sees what it has brought.
bool GardenShow::IsThere() const {
    const auto* played = needs.playing.GetContext();
    const bool comesAgain =
        played ? played->Identifier() == levelplay::levelsThatComeAgain : needs.levels.AllLevelsCompleted();
    return league.event.IsOn() && comesAgain == options.isForLevelsThatComeAgain;
}

levelplay::LevelProxy GardenShow::NextLevel() const {
    return needs.levels.AllLevelsCompleted() ? needs.levelsThatComeAgain.selector.GetLevelProxy()
                                             : needs.levels.GetNextLevelProxyToPlay();
}

std::string GardenShow::Difficulty() const {
    const auto level = NextLevel();
    return level.IsValid() ? levelplay::ToString(level.Difficulty()) : "Normal";
}

// Those before the show began don't count.
int GardenShow::FailedTries() const {
    const auto* data = league.event.Data();
    return std::max(0, needs.results.CurrentAttempt() - 1 - (data ? data->TriesBefore : 0));
}

League::Options GardenShow::WithRules(League::Options league) const {
    league.begun = [this](LeagueInstanceCustomData& data) { data.TriesBefore = needs.results.CurrentAttempt() - 1; };
    league.thanksWhoNeverJoined = false;
    return league;
}

int GardenShow::PointsNow(int triesLater) const {
    return options.config().GetPointsForAttempts(Difficulty(), FailedTries() + triesLater);
}

void GardenShow::Count(const levelplay::LevelResult& level) {
    earned = 0;
    if (!league.event.Data()) return;
    const int failed = std::max(0, level.LevelAttemptCount - 1 - league.event.Data()->TriesBefore);
    if (level.IsWon()) league.event.Data()->TriesBefore = 0;
    session = level.LevelSessionId;
    if (!level.IsWon() || level.ComesAgain() != options.isForLevelsThatComeAgain) return;
    const int points = options.config().GetPointsForAttempts(level.LevelDifficulty, failed);
    if (league.event.IsOn())
        earned = points;
    else if (!counts)
        return;
    league.Won(points);
    league.Send();
}

// ---- Around a level ----

LeagueScreens::Looks GardenShow::Looks() const {
    auto looks = options.looks;
    looks.name = "Garden Show";
    looks.badge = "AttemptsTournament/AttemptsTournamentLevelStartBadge";
    looks.board = "AttemptsTournament/AttemptsTournamentMapView";
    looks.qualification = "AttemptsTournament/AttemptsTournamentQualificationView";
    looks.end = "AttemptsTournament/AttemptsTournamentEndView";
    looks.objective = [](auto&) {
        return ObjectiveLook{"Atlases/Fair", "Pumpkin",
                             "Collect {0} tokens to enter the tournament with other players and win great prizes!"};
    };
    looks.isForNextLevel = [this] { return IsThere(); };
    looks.explain = [this](auto& views) { return Explain(views); };
    return looks;
}

GardenShow::GardenShow(const GardenShowServices& services, Options given)
    : needs(services.needs),
      league(needs.league, WithRules(given.league)),
      options(std::move(given)),
      screens(needs.screens, league, Looks()),
      around(needs.places, Places()),
      decided(needs.results.LevelDecided, [this](const levelplay::LevelResult& level) { Count(level); }),
      visited(needs.flows.PlayFlowCreated,
              [this](levelplay::CorePlayFlow& flow) {
                  started = flow.LevelStartedHook.Register([this](const levelplay::LevelAttempt& attempt) {
                      if (IsThere() && league.event.Data()->HasClaimedQualifyingReward) ReportStart(attempt.LevelProxy);
                      return Routine<>();
                  });
              }),
      accepted(league.PointsAccepted, [this](int points) {
          needs.analytics.LogEvent(
              league.About(TournamentScoreCommittedEvent{{{}, session, league.event.Data()->LevelProgress}, points}));
      }) {
    needs.places.Areas().Offer("LevelStartView", {.id = options.name,
                                                  .look = "AttemptsTournament/AttemptsTournamentCurtains",
                                                  .isThere = [this] { return IsThere(); },
                                                  .area = "Curtains"});
    needs.places.Areas().Offer("OutOfMovesView", {.id = options.name,
                                                  .look = "AttemptsTournament/AttemptsTournamentOutOfMovesCharacter",
                                                  .isThere = [this] { return IsThere(); },
                                                  .area = "Top",
                                                  .created = [this](Object& made) { ShowToken(made); }});
}

void GardenShow::ReportStart(const levelplay::LevelProxy& level) const {
    needs.analytics.LogEvent(
        AttemptsTournamentLevelStartedEvent{.FeatureType = league.options.type,
                                            .FeatureInstanceId = league.event.Id(),
                                            .LevelNumber = level.HumanNumber(),
                                            .LevelName = level.LevelAssetName(),
                                            .TournamentLevelNumber = league.event.Data()->LevelProgress + 1,
                                            .TokenReward = PointsNow()});
}

levelplay::AroundLevel::Options GardenShow::Places() {
    return {
        .id = options.name,
        .isThere = [this] { return IsThere(); },
        .start = {.look = "AttemptsTournament/AttemptsTournamentPointsIndicator",
                  .fill = [this](Object& made) { ShowTries(made); }},
        .prize = Token("AttemptsTournament/AttemptsTournamentPrize"),
        .board = Token("AttemptsTournament/AttemptsTournamentToken"),
        .background = {.look = "AttemptsTournament/AttemptsTournamentLevelBackground"},
        .result = {.look = "AttemptsTournament/AttemptsTournamentTokens",
                   .fill =
                       [this](Object& made) {
                           made.Get<AttemptsTournamentTokenAnimator>()->Show(earned, league.PointsSoFar());
                       },
                   .isThere = [this] { return earned > 0; },
                   .play = [](Object& made) { return made.Get<AttemptsTournamentTokenAnimator>()->AnimateToken(); }},
        .loses = {.look = "AttemptsTournament/AttemptsTournamentConsequenceDisplay",
                  .fill =
                      [this](Object& made) {
                          auto& loss = *made.Get<AttemptsTournamentConsequenceDisplay>();
                          loss.fromAmountLabel->SetText(L::FormatNumber(PointsNow()));
                          loss.toAmountLabel->SetText(L::FormatNumber(PointsNow(1)));
                      },
                  .isThere = [this] { return PointsNow(1) < PointsNow(); },
                  .report = [this] { return fmt::format("Tokens to lose: {}", PointsNow()); }},
        .saves = Token("AttemptsTournament/AttemptsTournamentLevelObjectiveTop")};
}

void GardenShow::ShowToken(Object& made) const {
    auto& token = *made.Get<AttemptsTournamentToken>();
    token.Show(PointsNow(token.attemptOffset), Difficulty() == "Hard",
               options.config().GetPointsForAttemptsAscending());
}

void GardenShow::ShowTries(Object& made) {
    const int tries = FailedTries();
    auto& indicator = *made.Get<AttemptsTournamentPointsIndicator>();
    indicator.Show(options.config(), Difficulty(), triesShown < 0 ? tries : triesShown, tries);
    triesShown = tries;
    infoPressed = On(indicator.InfoPressed, [this] {
        if (explaining.IsTerminated()) explaining.Start(screens.ShowInfo(needs.screens.needs.views));
    });
}

Routine<> GardenShow::Explain(views::IViewPresentation& views) const {
    auto& view = Create<AttemptsTournamentInfoView>("AttemptsTournament/AttemptsTournamentInfoView");
    for (size_t i = 0; i < view.amountLabels.size(); ++i)
        view.amountLabels[i]->SetText(
            L::FormatNumber(options.config().GetPointsForAttempts("Normal", static_cast<int>(i))));
    co_await views::Ask<bool>(views, view, {{view.Closed, true}});
}

// ---- What they show ----

void AttemptsTournamentToken::Show(int points, bool isHard, const std::vector<PointsForAttempt>& table) {
    const int usual = isHard ? points / 2 : points;
    const bool isBest = !table.empty() && usual >= table.front().Points;
    const bool isLeast = !table.empty() && usual <= table.back().Points;
    const size_t worth = isBest ? 0 : isLeast ? 2 : 1;
    if (tokensEarnedLabel) tokensEarnedLabel->SetText(fmt::format("x{}", points));
    if (hardTag) hardTag->SetActive(isHard);
    if (pumpkin) pumpkin->SetSprite(pumpkins.at(worth));
    if (figure) figure->GetTracks().Set(0, moods.at(worth), true);
}

// The last one stands for all that follow.
void AttemptsTournamentPointsIndicator::Show(const AttemptsTournamentConfig& config, const std::string& difficulty,
                                             int lastAttempts, int attempts) {
    const auto place = [&](int failed) { return std::min(static_cast<size_t>(failed), tries.size() - 1); };
    const size_t before = place(lastAttempts), now = place(attempts);
    for (size_t i = 0; i < tries.size(); ++i) {
        const int failed = i == now ? attempts : static_cast<int>(i);
        tries[i].amount->SetText(L::FormatNumber(config.GetPointsForAttempts(difficulty, failed)));
        tries[i].arrow->SetActive(i == before);
    }
    if (before != now) sliding.Start(Slide(tries[before].arrow, tries[now].arrow->transform.LocalPosition()));
}

Routine<> AttemptsTournamentPointsIndicator::Slide(Handle<Object> arrow, Vec3 to) {
    co_await Wait{0.6f};  // the view comes first
    if (!arrow) co_return;
    const ui::InputLock untilHeHasSeenIt;
    co_await FiberAnimation::MoveLocalTransform(arrow, arrow->transform.LocalPosition(), to, movementCurve, 1.2f);
}

void AttemptsTournamentTokenAnimator::Show(int points, int all) {
    constexpr int mostTokens = 6;  // all of them in less than a second
    earned = points;
    shown = all - points;
    total = all;
    step = std::max(1, (points + mostTokens - 1) / mostTokens);
    tokenLabel->SetText(fmt::format("x{}", points));
    tokenLabel->GetObject().SetActive(false);
    pointsLabel->SetText(L::FormatNumber(total));
}

Routine<> AttemptsTournamentTokenAnimator::AnimateToken() {
    const Handle<AttemptsTournamentTokenAnimator> self = this;
    const int count = (earned + step - 1) / step;
    OnExit done{[=] {
        if (!self) return;
        self->pointsLabel->SetText(L::FormatNumber(self->total));
        self->tokenLabel->GetObject().SetActive(false);
    }};
    pointsLabel->SetText(L::FormatNumber(shown));
    flights.Run(SayHowMany(), true);
    for (int i = 0; i < count; ++i) {
        Object& flying = token->Create(&*tokenPivot);
        flying.SetLayerBelow(GetObject().layer);
        const float place = (static_cast<float>(i) - static_cast<float>(count - 1) / 2) * tokenOffset;
        flying.transform.SetLocalPosition({place, 0, -0.1f * static_cast<float>(i)});
        flights.Run(Fly(&flying, pause * static_cast<float>(i)), true);
    }
    while (self && !flights.IsDone()) co_await Frame{};
}

Routine<> AttemptsTournamentTokenAnimator::Appear(Handle<Object> appearing) const {
    return FiberAnimation::ScaleTransform(std::move(appearing), Vec3(0), Vec3(1), scaleInCurve, 0.15f);
}

Routine<> AttemptsTournamentTokenAnimator::SayHowMany() {
    const Handle<Object> words = &tokenLabel->GetObject();
    words->SetActive(true);
    co_await Appear(words);
    co_await Wait{0.4f};
    if (words) co_await views::Fade(words, 1, 0, 0.4f, fadeOutCurve);
}

Routine<> AttemptsTournamentTokenAnimator::Fly(Handle<Object> flying, float delay) {
    const Handle<AttemptsTournamentTokenAnimator> self = this;
    co_await Appear(flying);
    co_await Wait{delay};
    if (!flying) co_return;
    const Vec3 from = flying->transform.Position();
    co_await FiberAnimation::Animate(duration, [=](float part) {
        if (!flying || !self) return;
        const Vec3 to = self->tokenTarget->transform.Position();
        flying->transform.SetPosition(from + (to - from) * self->movementCurve.Evaluate(part) +
                                      Vec3(0, 1, 0) * self->downwardsMovementCurve.Evaluate(part));
        flying->transform.SetLocalScale(self->scaleCurve.Evaluate(part));
        flying->transform.SetLocalAngles({0, 0, self->rotationAngle * part});
    });
    if (!self || !flying) co_return;
    self->shown = std::min(self->shown + self->step, self->total);
    self->pointsLabel->SetText(L::FormatNumber(self->shown));
    self->machine->GetTracks().Set(2, self->popcornMachineHitAnimation, false);
    self->hit->Play();
    audio::Sounds::Play("Drop");
    flying->FindBelow<engine::ParticleSystem>()->Stop();
    co_await views::Fade(flying, 1, 0, 0.12f, self->fadeOutCurve);
    if (flying) flying->Destroy();
}

}  // namespace features::contests
