#pragma once

// The board of one attempt, on the game screen: a tap runs the rules once, to their very end, and the picture follows
// over the next frames. A move is used when the tap set something off.

#include "engine/scene/Colliders.h"
#include "game/levelplay/BoardAnimator.h"
#include "game/levelplay/LevelSession.h"
#include "game/levelplay/MovesCounter.h"
#include "game/match3/LevelAnalytics.h"
#include "game/match3/visual/VisualSimulation.h"

namespace views {
class IViewPresentation;
}

namespace levelplay {

class BoosterRunner;

// Touches on the board, in the world.
class COMPONENT() REQUIRES(engine::BoxCollider) InputArea : public engine::Component {
public:
    Event<Vec3> TouchDown, TouchUp;
    HANDLER void OnPress(bool pressed);
};

class COMPONENT() GameBoard : public engine::Component {
public:
    FIELD() Handle<InputArea> inputArea;
    FIELD() Handle<match3::BlastVisualLevelSimulation> visualLevelSimulation;
    FIELD() Handle<GameBoardMovesLeftAnimator> movesCounter;
    FIELD() Handle<GameBoardAnimator> animator;
    FIELD() Handle<ui::UILabel> levelNoLabel;
    FIELD() Handle<Object> goals;                // after a win the coins are counted in their place
    FIELD() Handle<ui::UIElement> above, below;  // what the board leaves room for; a tablet is low

    std::vector<match3::ClusterPower> ClusterPowers;  // of the player's character; none: everybody's
    StartingMovesRules StartingMoves;
    Event<> InteractionEnabled;                        // once in each stretch of play
    std::function<Routine<>()> LevelCompleteFunction;  // with the won board still there
    bool SkipVisualEndState = false;                   // don't wait for the board to come to rest
    BoosterRunner* Boosters = nullptr;                 // for lessons about them
    std::function<Routine<>(std::string id)> ChooseCharacter;

    ~GameBoard() override;
    void Initialize(LevelProxy level);
    void End();
    void Step();                                                      // each frame
    void SetClusterPowers(std::vector<match3::ClusterPower> powers);  // of another character: before the first move

    Routine<> PlayLevel();                                       // until the level ends; EndResult says how
    Routine<> PlayTutorial(views::IViewPresentation& views);     // if the level has one
    LevelEndResult EndResult() const { return levelEndResult; }  // Abandoned while nothing is decided
    LevelEndResult Decide() const;                               // now; Undetermined while play goes on
    bool IsDecided() const { return simulation && Decide().state != LevelEndState::Undetermined; }
    void GiveContinue(int moves, const std::string& continueType);

    bool IsBoardInteractable() const;
    void EnablePieceClicking();
    void DisablePieceClicking() { touched.End(); }
    Routine<match3::Point> WaitForClick();

    void CheatComplete() { isWonByCheat = true; }
    void CheatFail();  // takes its moves away

    int MovesUsed() const { return session->MovesUsed; }
    int MovesLeft() const { return session->MovesLeft; }
    void WriteToPlayedLevelResult(LevelPlayedInfo& result) const;

    LevelSession& Session() const { return *session; }
    match3::LevelSimulation& Simulation() const { return *simulation; }
    match3::BlastVisualLevelSimulation& VisualLevelSimulation() const { return *visualLevelSimulation; }

protected:
    void Destroyed() override { End(); }

private:
    void MakeRoom();  // once more when the window has changed
    void OnTouch(const Vec3& position);
    Routine<> WaitForBoardAnimations();

    struct Move {
        match3::Point location;
        double time;
    };

    std::unique_ptr<LevelSession> session;
    std::unique_ptr<match3::LevelSimulation> simulation;
    std::optional<match3::TurnsWorth> turnsWorth;
    LevelEndResult levelEndResult;
    bool isWonByCheat = false;
    std::optional<Move> lastMove;
    Vec2 madeRoomIn{0, 0};
    float designedHeight = 0, designedMiddle = 0;  // of the board
    On touched;
    std::vector<On> subscriptions;
};

COMMAND("win", "Completes the level that is being played") std::string WinLevel();
COMMAND("move", "Taps where a player would who looks one move ahead") std::string PlayMove();
COMMAND("lose", "Uses up its moves") std::string LoseLevel();

}  // namespace levelplay
