#pragma once

// Where the player chooses whom to play as: on the start view of a level, and on the board until the first move. The
// boosters on offer change with the character. Earlier levels ask nothing; RpgCharacterDatabase says from which on.
//
// A level may have a preferred character. It comes by itself for that visit, but who tries again keeps whom he has chosen,
// and is asked once.

#include "engine/scene/Curve.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/levelplay/BoosterButtons.h"
#include "game/levelplay/Characters.h"
#include "game/levelplay/PlayLevel.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/SharedViews.h"

namespace levelplay {

// One of several characters that stand together. The chosen one comes to the front, on an arc.
class COMPONENT() RpgCharacterSwitchPivot : public engine::Component {
public:
    FIELD() std::string characterId;
    FIELD() Handle<Object> visual;
    FIELD() Handle<Object> nameLabel;         // of the chosen one, once he is in front
    FIELD() Handle<Object> recommendedPivot;  // of the one that the level prefers
    FIELD() Vec3 deselectOffset{0, 0, 0};
    FIELD() Vec3 midOffset{50, 0, 0};
    FIELD() float deselectScale = 0.75f;
    FIELD() float duration = 1;

    void Select(bool isChosen, bool instantly);
    void SetAtTime(float time);  // 0: at the back, 1: in front

private:
    Routine<> Move(bool isChosen);
    Fiber animFiber;
};

class COMPONENT() CharacterSwitchButton : public engine::Component {
public:
    FIELD() std::vector<Handle<RpgCharacterSwitchPivot>> characters;
    FIELD() Handle<Object> button;
    FIELD() Handle<Object> together;                                 // in its place, before there is a choice
    FIELD() std::vector<Handle<engine::SkeletalAnimation>> figures;  // worry about who has just failed
    BUTTON(OnSwitchClicked) Event<> Clicked;

    void Show(const std::string& characterId, bool instantly);
    void Recommend(const std::string& characterId);
};

// Of its children, whose names are characters, only the player's own is there.
class COMPONENT() PlayersCharacter : public engine::Component {};

// On the board.
class COMPONENT() RpgCharacterIngameButton : public engine::Component {
public:
    FIELD() Handle<ui::UIResourceQuad> portrait;
    BUTTON(OnCharacterClicked) Event<> Clicked;
};

class COMPONENT() ChooseCharacterPowerView : public views::UIView {
public:
    struct CharacterInfo {
        FIELD() std::string characterId;
        FIELD() Handle<Object> scaleRoot;  // smaller while another one is chosen
        FIELD() Handle<Object> infoRoot;   // of the chosen one only
        FIELD() Handle<ui::UIWidget> characterImage;
    };
    FIELD() std::vector<CharacterInfo> infos;
    FIELD() float scaleWhenUnselected = 0.9f;
    FIELD() engine::Curve selectCurve;  // of the sizes
    FIELD() Handle<Object> finger;      // on the one who has to be chosen
    FIELD() Handle<Object> button;      // to agree
    FIELD() Handle<Object> invitation;  // in its place until then

    std::string ChosenId;
    std::string forceSelectId;  // nobody else can be chosen; empty: all can
    bool IsChoiceValid() const { return forceSelectId.empty() || ChosenId == forceSelectId; }
    void UpdateUI();
    HANDLER void ClickedCharacter(ui::UIEvent button);  // the payload says whom
    HANDLER void ClickedOk() {
        if (!IsClosing() && IsChoiceValid()) CloseWith(ChosenId);
    }

private:
    Routine<> ScaleCharacters();
    Fiber animFiber;
};

class CharacterChoice {
public:
    CharacterChoice(RpgModel& model, BoosterModel& boosters, BoosterButtonsListener& buttons,
                    views::IViewPresentation& views, PlayFlowEvents& flows, PlayLevelFactory& playLevels);

private:
    bool IsOffered() const { return flow && flow->LevelProxy.HumanNumber() >= model.Database().unlockChoosingAtLevel; }
    void Changed();
    void Follow(CorePlayFlow& created);
    void StartViewCreated(CharacterSwitchButton& created);
    const std::string& GetNextId() const;
    void ShowCharacter(bool instantly);
    Routine<> StartViewShown();
    Routine<> StartViewIsBack();
    Routine<> Introduce();
    Routine<> Suggest();

    void RefreshIngameButton();
    Routine<> ChooseOnBoard();
    Routine<> ChooseInLesson(std::string id);
    Routine<std::optional<std::string>> AskWhoHelps(std::string onlyId);  // empty: any; none: closed without an answer

    RpgModel& model;
    BoosterModel& boosters;
    BoosterButtonsListener& buttons;
    views::IViewPresentation& views;
    CorePlayFlow* flow = nullptr;
    std::weak_ptr<PlayLevelImplementation> game;
    Handle<CharacterSwitchButton> startView;
    Handle<RpgCharacterIngameButton> ingameButton;
    bool isLessonOver = false;        // which is about what the present one can do
    std::map<int, bool> suggestions;  // by level: failed with another character; true: has been seen
    composition::OnComponent<CharacterSwitchButton> startViews;
    composition::OnComponent<PlayersCharacter> pictures;
    composition::OnComponent<RpgCharacterIngameButton> ingameButtons;
    On changed, flowCreated, gameCreated, switched, ingameClicked;
    std::vector<On> flowHooks, gameHooks;
};

}  // namespace levelplay
