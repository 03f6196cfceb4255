#pragma once

// What selected boosters do. Those that were chosen before a level come to lie on its board, after its lesson and before
// play. One that is selected during play darkens all but the board and waits for a tap there; a second tap on its button,
// the cross and the phone's back button put it back.
//
// A booster is taken from the player in the frame in which the board changes: never before, and never twice.

#include "engine/scene/Curve.h"
#include "game/levelplay/BoosterButtons.h"
#include "game/levelplay/Boosters.h"
#include "game/levelplay/PlayFlow.h"
#include "game/levelplay/PlayLevel.h"
#include "game/match3/effects/EffectPool.h"

namespace views {
class MaskOverlay;
}

namespace levelplay {

// Names what the booster does, while the player chooses a cell.
class COMPONENT() BoosterSelectionView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<Object> cross;
    BUTTON(OnPutBackClicked) Event<> PutBackClicked;
};

// Announces a booster that comes to lie on the board.
class COMPONENT() PreGameBoosterActivatedView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UISprite> icon;
    FIELD() Handle<Object> animationPivot;
    FIELD() Curve scaleCurve;
    BUTTON(Tapped) Event<> Tapped;  // he knows it, and the ones that follow
};

class BoosterRunner {
public:
    BoosterRunner(BoosterModel& model, BoosterButtonsListener& buttons, economy::InventoryService& inventory,
                  views::IViewPresentation& views, PlayFlowEvents& flows, PlayLevelFactory& playLevels);

    Event<const std::string&> InGameBoosterActivated, InGameBoosterActivatedFinishedAnimation;

    // For features that give boosters away: they come to lie on the board one after the other, and cost nothing.
    Routine<> PlaceOnBoard(PlayLevelImplementation& game, std::vector<std::string> boosterIds);

    // While there is one, only its booster can be taken, and only for its cells.
    struct Lesson {
        std::string boosterId;             // none: the lesson is about something else
        std::vector<match3::Point> cells;  // none: all
        bool isFree = true;                // else only where it always is
    };
    void SetLesson(std::optional<Lesson> lesson);
    const BoosterButton* ButtonOf(const std::string& boosterId) const;  // that is on screen; or none

private:
    void NewGame(PlayLevelImplementation& game);
    void Selected(Booster& booster);
    bool IsPaidFor(const Booster& booster) const { return !booster.ShouldBeFree() && !booster.IsUnlimited(); }
    std::vector<BoosterInfo> Describe() const;
    std::vector<match3::Point> CellsToChoose(const GameBoard& board) const;

    Routine<> PlaceSelected(PlayLevelImplementation& game);
    Routine<> Place(PlayLevelImplementation& game, std::string boosterId, bool isPaidFor);
    Routine<> Use(PlayLevelImplementation& game, std::string boosterId, std::shared_ptr<void> held);
    Routine<> ChooseCell(PlayLevelImplementation& game, std::string boosterId,
                         std::shared_ptr<std::optional<match3::Point>> chosenCell);

    // Each changes the board, and gives the seconds until that has been shown; none: it does nothing there.
    std::optional<float> Hammer(GameBoard& board, match3::Point cell);
    std::optional<float> Rake(GameBoard& board, match3::Point cell);
    std::optional<float> Shuffle(GameBoard& board, match3::Point cell);
    match3::SpawnedEffect* Spawn(GameBoard& board, const char* effect, Vec3 place,
                                 match3::EffectParameters parameters = {}) const;

    BoosterModel& model;
    BoosterButtonsListener& buttons;
    economy::InventoryService& inventory;
    views::IViewPresentation& views;
    std::weak_ptr<PlayLevelImplementation> game;  // that is being played
    bool isInHurry = false;                       // to play it: nothing more is announced
    struct Chosen {
        std::string boosterId;
        bool isPaidFor;  // unlimited time may run out while the board is made ready
    };
    std::vector<Chosen> chosen;  // before the present attempt
    std::optional<Lesson> lesson;
    std::weak_ptr<Booster> use;                    // of one during play, as long as it lasts
    std::shared_ptr<views::MaskOverlay> darkness;  // round the cells to choose from; it fades after the choice
    On flowCreated, newGame, selected, spent;
    std::vector<On> flowHooks, gameHooks;
};

}  // namespace levelplay
