#pragma once

// What the player sees of it. Each of the two pictures finds by itself what was tapped; the game's view tells the other one.

#include "engine/scene/Colliders.h"
#include "engine/scene/Template.h"
#include "game/economy/RewardGrid.h"
#include "game/features/games/find-the-difference/FindTheDifference.h"
#include "game/ui/Sprite.h"
#include "game/views/View.h"

namespace features::find_the_difference {

using engine::Object;

// Made by the packer beside a picture, for each of its differences.
class ASSET() FindTheDifferencePicture : public engine::DataAsset {
public:
    struct Difference {
        FIELD() std::string name;
        FIELD() Vec2 place;  // from the picture's middle
        FIELD() Vec2 size;
        FIELD() Vec2 mark;         // from that place
        FIELD() float radius = 0;  // of the mark, and of where a tap finds it
    };
    FIELD() std::vector<Difference> differences;
};

class COMPONENT() FindTheDifferenceItem : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> patch;  // what is different there
    FIELD() Handle<ui::UISprite> tickSprite;

    bool IsFound = false;
    void Show(const FindTheDifferencePicture::Difference& difference, ui::UIAtlas* changes);  // none: the first picture
    void SetFound(bool showTick);
    bool HitTest(Vec2 position) const;  // in the world

private:
    Routine<> DrawTick();
    float radius = 0;
    Fiber tick;
};

class COMPONENT() REQUIRES(engine::BoxCollider) FindTheDifferencePuzzle : public engine::Component {
public:
    static constexpr float INCORRECT_CLICK_PENALTY_TIME = 0.4f;
    FIELD() Handle<ui::UITextureQuad> background;
    FIELD() Handle<Object> incorrectCross;
    FIELD() Handle<engine::Template> itemTemplate;

    Event<int> OnItemFound;
    Event<> OnIncorrectPress;

    // Without `changes` it is as it should be, and shows no marks.
    void Initialize(Handle<engine::Texture> picture,
                    const std::vector<FindTheDifferencePicture::Difference>& differences, ui::UIAtlas* changes);
    void MarkItemAsFound(int index) { items[static_cast<size_t>(index)]->SetFound(showsTicks); }
    bool AreAllItemsFound() const;
    const std::vector<Handle<FindTheDifferenceItem>>& Items() const { return items; }
    HANDLER void OnPress(bool pressed);
    void Press(Vec2 position);

protected:
    void Update() override;

private:
    std::vector<Handle<FindTheDifferenceItem>> items;
    bool showsTicks = false;
    float incorrectCrossVisibilityTimer = 0;
};

class COMPONENT() FindTheDifferenceGameView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> countdownText;
    FIELD() Handle<Object> clock;  // beats in the last seconds
    FIELD() Handle<ui::UILabel> levelProgressText;
    FIELD() Handle<FindTheDifferencePuzzle> FirstPuzzle;
    FIELD() Handle<FindTheDifferencePuzzle> SecondPuzzle;
    FIELD() std::vector<Handle<ui::UISprite>> flowers;  // one blooms for each that was found
    FIELD() Handle<engine::Template> petalTemplate;
    FIELD() Handle<Object> levelCompletedPivot;
    FIELD() Handle<Object> levelFailedPivot;
    FIELD(0) Handle<Object> levelInProgressPivot;  // while he may look
    FIELD() std::string levelCompletedSoundDefinition = "GoalDone";
    FIELD() std::string levelLostSoundDefinition = "Lose";
    FIELD() std::string incorrectPressSoundDefinition = "Denied";
    FIELD() std::string itemFoundSoundDefinition;  // empty: each is higher than the last one

    BUTTON(DismissClicked) Event<> DismissClickedEvent;
    Event<int> ItemFoundEvent;

    void UpdateTimerUI(float secondsLeft);
    void ResetFlowers(size_t count);
    void ShowInProgress(bool isInProgress) const {
        if (levelInProgressPivot) levelInProgressPivot->SetActive(isInProgress);
    }

protected:
    void Created() override;
    void Destroyed() override { petals.clear(), beat.Terminate(); }

private:
    void ShowFound(int index);  // a petal flies to its flower, which blooms
    Routine<> Bloom(Vec3 from, Handle<ui::UISprite> flower);
    Routine<> Beat();
    std::vector<On> found;
    std::vector<Fiber> petals;
    Fiber beat;
    int shownSeconds = -1, bloomed = 0;
};

class COMPONENT() FindTheDifferenceStartGameView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> timerLabel;
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<RewardGrid> rewards;
    BUTTON(PlayClicked) Event<> StartGameClickedEvent;
};

class COMPONENT() FindTheDifferenceFailedGameView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<RewardGrid> rewards;
    BUTTON(RetryClicked) Event<> StartGameClickedEvent;
};

}  // namespace features::find_the_difference
