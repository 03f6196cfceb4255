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

class BoosterRunner;

enum class TutorialDismissType {
    TapToContinue,
    TapCluster,
    TapPowerPiece,
    HighlightGoals,
    HighlightMoves,
    HighlightBooster,  // goes on with a tap anywhere; one on its button uses it
    UseBooster,        // for free, on the lit cell at the finger, else on any lit one; without lit ones, on any cell
    UseSwapBooster,    // the same for one that wants several taps: on all lit cells
    ChooseCharacter    // in the window that explains them
};

struct TutorialCell {
    FIELD() int x = 0;
    FIELD() int y = 0;
    operator match3::Point() const { return {x, y}; }
};

struct TutorialStep {
    FIELD() std::string message = "<Tutorial Message>";  // nobody overlooks that it is missing; "": no bubble
    FIELD() TutorialDismissType dismissType = TutorialDismissType::TapToContinue;
    FIELD() std::vector<TutorialCell> activeCells;
    FIELD() std::optional<TutorialCell> fingerLocation;  // with one, only its cluster may be tapped
    FIELD() std::string boosterId;
    FIELD() std::string characterToChoose;
    FIELD() int region = 0;                      // the step waits until play has come to it
    FIELD() float delayAfterDismiss = 0.5f;      // 0: the same
    FIELD() float customMessagePosition = 0.5f;  // 0: at the bottom, 1: at the top
};

class ASSET() TutorialAsset : public engine::DataAsset {
public:
    FIELD() std::vector<TutorialStep> steps;

    // Outside the main levels: who has come so far there knows.
    FIELD() bool skippableBasedOnMainLevelProgress = false;
    FIELD() int skipAfterThisMainLevelHumanNumber = 0;
};

class COMPONENT() TutorialStepView : public views::UIView {
public:
    FIELD() Handle<Object> bubble;
    FIELD() Handle<ui::UILabel> message;
    FIELD() Handle<Object> finger;
    FIELD() Handle<Object> downArrow;    // is copied for each piece that has to come down
    FIELD() Handle<Object> dismissArea;  // takes all taps
    FIELD() float messageRange = 700;    // from the lowest to the highest place of the bubble, if the screen has room

    void Initialize(const TutorialStep& step);
    void PointAt(const Vec3& place, const Object& shownWith);      // in the world of that object's camera
    void KeepVisible(const Vec3& place, const Object& shownWith);  // the bubble gives way, if there is room elsewhere
    void KeepFree(const Vec3& place, const Object& shownWith);     // the same, but it matters less
    void CreateDownArrow(const Vec3& place, const Object& shownWith);
    void ForgetPlaces();     // those to keep visible and free, and the arrows
    HANDLER void Dismiss();  // the first tap completes the text, the next one closes
    Event<> BackPressed;     // the phone's back key, if a tap does not close it

protected:
    void Update() override;

private:
    float HalfHeight() const;  // of the screen
    void PlaceBubble();
    Vec2 PlaceOf(const Vec3& place, const Object& shownWith) const;
    float messagePlace = 0;
    std::vector<Vec2> lit, free;
    std::vector<Handle<Object>> arrows;
};

class TutorialFlow {
public:
    TutorialFlow(views::IViewPresentation& views, match3::BlastVisualLevelSimulation& board,
                 std::vector<Handle<Object>> movesPositions, BoosterRunner* boosters)
        : views(views), board(board), movesPositions(std::move(movesPositions)), boosters(boosters) {}

    // Tutorials/003, or Tutorials/Event/003 for the level of another database. None: the level explains nothing.
    static Handle<TutorialAsset> Find(const LevelProxy& level);
    static std::string TextOf(const LevelProxy& level);        // that file, however it is laid out; empty: none
    std::function<Routine<>(std::string id)> ChooseCharacter;  // none: that step passes by
    static bool IsStillNeeded(const TutorialAsset& tutorial, const LevelProxy& level, int farthestMainLevel);
    Routine<> Run(Handle<TutorialAsset> tutorial);

private:
    Routine<> DoStep(TutorialStep step, views::MaskOverlay& dark);
    void LightUp(const TutorialStep& step, TutorialStepView& view, views::MaskOverlay& dark);
    match3::Entity* FindPower() const;  // a power piece on the board, or none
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
