#pragma once

// What a level explains at its start, step by step: Tutorials/NNN. The board darkens but for what the step is about, a
// bubble says something, a finger points, and only the right tap is taken.

#include "game/levelplay/Levels.h"
#include "game/match3/visual/CollectGoals.h"
#include "game/match3/visual/VisualSimulation.h"
#include "game/ui/Label.h"
#include "game/views/MaskOverlay.h"
#include "game/views/Presentation.h"

namespace levelplay {

using namespace foundation;

class BoosterRunner;

enum class TutorialDismissType {
    TapToContinue,
    TapCluster,
    TapPowerPiece,
    HighlightGoals,
    HighlightMoves,
    HighlightBooster,  // goes on with a tap anywhere
    UseBooster         // for free, at the place of the finger or else on one of the lit cells
};

struct TutorialCell {
    FIELD() int x = 0;
    FIELD() int y = 0;
    operator match3::Point() const { return {x, y}; }
};

struct TutorialStep {
    FIELD() std::string message;
    FIELD() TutorialDismissType dismissType = TutorialDismissType::TapToContinue;
    FIELD() std::vector<TutorialCell> activeCells;
    FIELD() std::optional<TutorialCell> fingerLocation;  // with one, only its cluster may be tapped
    FIELD() std::string boosterId;
    FIELD() float delayAfterDismiss = 0.5f;
    FIELD() float customMessagePosition = 0.5f;  // 0: at the bottom, 1: at the top
};

class ASSET() TutorialAsset : public engine::DataAsset {
public:
    FIELD() std::vector<TutorialStep> steps;
};

class COMPONENT() TutorialStepView : public views::UIView {
public:
    FIELD() Handle<Object> bubble;
    FIELD() Handle<ui::UILabel> message;
    FIELD() Handle<Object> finger;
    FIELD() Handle<Object> downArrow;    // is copied for each piece that has to come down
    FIELD() Handle<Object> dismissArea;  // takes all taps
    FIELD() float messageRange = 700;    // from the lowest to the highest place of the bubble

    void Initialize(const TutorialStep& step);
    void PointAt(const Vec3& place, const Object& shownWith);  // in the world of that object's camera
    void CreateDownArrow(const Vec3& place, const Object& shownWith);
    HANDLER void Dismiss();  // the first tap completes the text, the next one closes

protected:
    void Update() override;
};

class TutorialFlow {
public:
    TutorialFlow(views::IViewPresentation& views, match3::BlastVisualLevelSimulation& board,
                 std::vector<Handle<Object>> movesPositions, BoosterRunner* boosters)
        : views(views), board(board), movesPositions(std::move(movesPositions)), boosters(boosters) {}

    static Handle<TutorialAsset> Find(const LevelProxy& level);  // none: the level explains nothing
    Routine<> Run(Handle<TutorialAsset> tutorial);

private:
    Routine<> DoStep(TutorialStep step, views::MaskOverlay& dark);
    std::function<bool(match3::Entity&)> AllowedPieces(const TutorialStep& step) const;
    int GroupAt(match3::Point location) const;  // 0: none
    Routine<> UseBoosterOnce(TutorialStep step, views::MaskOverlay& dark, TutorialStepView& view);

    views::IViewPresentation& views;
    match3::BlastVisualLevelSimulation& board;
    const std::vector<Handle<Object>> movesPositions;
    BoosterRunner* const boosters;  // or none
};

COMMAND("EnableGameboardTutorials", "Set to false to prevent new gameboard tutorials from running") void
EnableGameboardTutorials(bool enable);
bool AreGameboardTutorialsEnabled();

}  // namespace levelplay
