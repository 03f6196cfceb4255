#pragma once

// The garden show: the fewer tries a level takes, the more it counts. Whoever has won all levels has a show of his own,
// with those that come again. Here is what both share; AttemptsTournamentSystems.h has the two.
//
//     GardenShow show{needs.show, {.name = "AttemptsTournamentMP", …}};
//     show.PointsNow();                          // for the level that is played, or comes next

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/features/contests/league/LeagueScreens.h"
#include "game/features/contests/league/LevelGoal.h"
#include "game/foundation/FiberRunner.h"

namespace engine {
class ParticleSystem;
}
namespace levelplay {
struct EndOfContentLevelsSystem;
class PlayFlowContextGetter;
}  // namespace levelplay

namespace features::contests {

struct PointsForAttempt {
    DESCRIPTION("Number of attempts.") KEY("Attempts") int Attempts = 0;  // that have failed, and more
    KEY("Points") int Points = 0;                                         // Points given for that number of attempts.
};
struct AttemptsTournamentConfig : LeagueConfig {
    DESCRIPTION("The points given for a completed level depending on number of attempts.")
    KEY("PointsForAttempt") REQUIRED std::vector<PointsForAttempt> PointsForAttempts{PointsForAttempt()};

    // Of a level after so many that have failed; a hard one counts twice.
    int GetPointsForAttempts(const std::string& difficulty, int attempts) const;
    std::vector<PointsForAttempt> GetPointsForAttemptsAscending() const;
};

// Sent when the starting a attempts tournament level
struct EVENT("attemptsTournamentLevelStarted", "Tournaments") AttemptsTournamentLevelStartedEvent
    : analytics::BasicEvent {
    std::string FeatureType;        // The scheduled feature type of the tournament, e.g. 'collection-league'.
    std::string FeatureInstanceId;  // The feature instance id.
    int LevelNumber = 0;            // The level number in the main level database.
    std::string LevelName;          // The level file name from the main level database.
    int TournamentLevelNumber = 0;  // The level progression in the tournament, starting at 1.
    int TokenReward = 0;            // Number of tokens possible to earn in this attempt
};

// What each try is worth, and which one comes now.
class COMPONENT() AttemptsTournamentPointsIndicator : public engine::Component {
public:
    struct Try {
        FIELD() Handle<ui::UILabel> amount;
        FIELD() Handle<Object> arrow;
    };
    FIELD() std::vector<Try> tries;  // the first one first
    FIELD() engine::Curve movementCurve;
    BUTTON(ClickedButton) Event<> InfoPressed;
    void Show(const AttemptsTournamentConfig& config, const std::string& difficulty, int lastAttempts, int attempts);

private:
    Routine<> Slide(Handle<Object> arrow, Vec3 to);
    Fiber sliding;
};

// What the level brings if it is won now. The fewer tries, the larger the pumpkin, and the happier who grows them.
class COMPONENT() AttemptsTournamentToken : public engine::Component {
public:
    FIELD(0) Handle<ui::UILabel> tokensEarnedLabel;
    FIELD(0) Handle<Object> hardTag;
    FIELD(0) Handle<ui::UISprite> pumpkin;
    FIELD(0) Handle<engine::SkeletalAnimation> figure;
    // Pictures and animations for the most points, some, and the least.
    FIELD() std::vector<std::string> pumpkins{"PumpkinKing", "Pumpkin", "PumpkinSmall"};
    FIELD() std::vector<std::string> moods;
    FIELD() int attemptOffset = 0;  // 1: what the next try is worth
    void Show(int points, bool isHard, const std::vector<PointsForAttempt>& table);
};

// From one number to a smaller one: what the next try is worth.
class COMPONENT() AttemptsTournamentConsequenceDisplay : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> fromAmountLabel, toAmountLabel;
};

// What a win has brought flies onto the scales.
class COMPONENT() AttemptsTournamentTokenAnimator : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> tokenLabel, pointsLabel;
    FIELD() Handle<engine::SkeletalAnimation> machine;
    FIELD() Handle<engine::Template> token;
    FIELD() Handle<Object> tokenPivot, tokenTarget;
    FIELD() Handle<engine::ParticleSystem> hit;  // at each that lands
    FIELD() engine::Curve movementCurve, downwardsMovementCurve, scaleCurve;
    FIELD() engine::Curve scaleInCurve = engine::Curve({{0, 0, 0, 3}, {0.7f, 1.15f, 0, 0}, {1, 1, 0, 0}});
    FIELD() engine::Curve fadeOutCurve;  // none: evenly
    FIELD() float tokenOffset = 60, duration = 0.5f, pause = 0.12f;
    FIELD() float rotationAngle = 360;  // that a token turns on its way
    FIELD() std::string popcornMachineHitAnimation = "Hit";

    void Show(int earned, int total);  // the total with what was earned
    Routine<> AnimateToken();

private:
    Routine<> Appear(Handle<Object> appearing) const;
    Routine<> SayHowMany();
    Routine<> Fly(Handle<Object> flying, float delay);
    int earned = 0, shown = 0, total = 0, step = 1;
    FiberRunner flights;
};

class COMPONENT() AttemptsTournamentInfoView : public views::UIView {
public:
    FIELD() std::vector<Handle<ui::UILabel>> amountLabels;  // the first try first
    BUTTON(CloseButtonClicked) Event<> Closed;
};

struct GardenShowServices : composition::SystemComposer {
    struct Needs {
        LeagueServices& league;
        LeagueScreenServices& screens;
        levelplay::MainLevelsManager& levels;
        levelplay::EndOfContentLevelsSystem& levelsThatComeAgain;
        levelplay::LevelResults& results;
        levelplay::PlayFlowEvents& flows;
        levelplay::PlayFlowContextGetter& playing;
        analytics::IAnalytics& analytics;
        levelplay::LevelPlaces& places;
    } needs;
};

class GardenShow {
public:
    struct Options {
        std::string name;  // of its places around a level
        std::function<const AttemptsTournamentConfig&()> config;
        League::Options league;
        LeagueScreens::Looks looks;  // its pop-up and its button
        bool isForLevelsThatComeAgain = false;
    };
    GardenShow(const GardenShowServices& services, Options options);

    const GardenShowServices::Needs& needs;
    League league;
    int PointsNow(int triesLater = 0) const;  // of the level that is played, or comes next

private:
    bool IsThere() const;  // for the level that is played, or comes next
    levelplay::LevelProxy NextLevel() const;
    std::string Difficulty() const;
    int FailedTries() const;
    League::Options WithRules(League::Options league) const;
    void Count(const levelplay::LevelResult& level);
    void ReportStart(const levelplay::LevelProxy& level) const;
    void ShowTries(Object& made);
    void ShowToken(Object& made) const;
    levelplay::LevelPart Token(const char* look) const {
        return {.look = look,
                .fill = [this](Object& made) { ShowToken(made); },
                .isThere = [this] { return PointsNow() > 0; }};
    }
    LeagueScreens::Looks Looks() const;
    levelplay::AroundLevel::Options Places();
    Routine<> Explain(views::IViewPresentation& views) const;

    const Options options;
    const levelplay::BegunWhile counts{needs.flows, [this] { return IsThere(); }};
    int earned = 0;       // by the latest level
    std::string session;  // of that level, for statistics
    int triesShown = -1;
    LeagueScreens screens;
    levelplay::AroundLevel around;
    On decided, visited, started, accepted, infoPressed;
    Fiber explaining;
};

}  // namespace features::contests
