#pragma once

// The calendar: a house whose windows are the days. The pictures of its themes have the same names, so all share these.

#include "game/economy/RewardGrid.h"
#include "game/economy/Rewards.h"
#include "game/features/progress/level-calendar/LevelCalendar.h"
#include "game/ui/Sprite.h"
#include "game/views/Tooltips.h"

namespace engine {
class ParticleSystem;
}

namespace features::level_calendar {

// A window: shut, with a parcel in it, or lit, and then somebody looks out. While a parcel is in ice, won levels crack that.
class COMPONENT() VisualDay : public engine::Component {
public:
    FIELD() Handle<Object> shut;
    FIELD() Handle<Object> prize;   // on each fifth day
    FIELD() Handle<Object> missed;  // its parcel waits too, behind the next one
    FIELD() Handle<Object> date;    // marks today's among those, and once its parcel is taken
    FIELD() std::vector<Handle<ui::UISprite>> parcels;
    FIELD() Handle<Object> lit;
    FIELD() Handle<ui::UISprite> guest;
    FIELD() Handle<Object> today;
    FIELD() Handle<Object> gift;       // in it
    FIELD() Handle<ui::UISprite> ice;  // while levels are missing
    FIELD() std::vector<Handle<Object>> cracks;
    FIELD() Handle<engine::ParticleSystem> splinters;
    FIELD() Handle<ui::UILabel> day;
    FIELD() Handle<views::HideableTooltip> toolTip;
    FIELD() Handle<ui::UILabel> toolTipLabel;
    FIELD() Handle<Object> toolTipBox;
    FIELD() engine::Curve hop;
    FIELD() float shakeAmount = 14;              // degrees, of a parcel that is about to be opened
    FIELD() engine::Curve giveRewardShakeCurve;  // of those; none: to and fro, less and less
    BUTTON(VisualDayClicked) Event<> Clicked;

    // What it says of itself: a theme may have words of its own.
    FIELD() std::string multipleLevelsToCompleteMessage = "Complete {0} levels to receive this present";
    FIELD() std::string singleLevelToCompleteMessage = "Complete 1 level to receive this present";
    FIELD() std::string collectPreviousFirstMessage = "Collect the previous gifts first";
    FIELD() std::string unlocksInLessThan1DayMessage = "Unlocks in less than 1 day";
    FIELD() std::string unlocksInXDaysMessage = "Unlocks in {0} days";
    FIELD() std::string unlocksIn1DayMessage = "Unlocks in 1 day";

    enum class Look { Shut, Missed, Next, Ready, Lit };  // Ready: its parcel can be opened
    bool IsToday = false;
    void Show(int number, Look look, bool isPrize);
    void ShowProgress(int completed, int required);
    Routine<> Crack(int completed, int required);  // the same before his eyes; the last level breaks the ice
    void Say(const std::string& text);
    void KeepShut(bool isNew);  // until Open, since he has not seen it open yet; not new: it looks missed
    Routine<> Open();           // before his eyes, if it has been kept shut
    Routine<> Hop();            // its parcel
    Routine<> Stir();           // that is about to be opened
    Routine<> LightUp();

private:
    void Sparkle();
    int number = 0;
    Handle<Object> door;  // that keeps it shut
};

class COMPONENT() LevelCalendarView : public views::UIView {
public:
    struct Guest {
        FIELD() Handle<ui::UIAtlas> atlas;
        FIELD() std::string sprite;
    };
    FIELD() Handle<Object> days;
    FIELD() Vec2 cell{116, 111};                    // of a month with five days in a row
    FIELD() std::vector<Handle<Object>> dayPivots;  // the first days stand there, in their size
    FIELD() std::vector<Guest> guests;
    FIELD() Handle<ui::UILabel> timeInfoText;
    FIELD() Handle<ui::UILabel> timeText;
    FIELD() Handle<Object> playButton;
    BUTTON(CloseViewClicked) Event<> OnCloseViewClicked;
    BUTTON(ShowInfoViewCliked) Event<> ShowInfoView;
    BUTTON(PlayButtonClicked) Event<> OnPlayButtonClicked;

    // Few days fill the house too: they are larger, and fewer stand in a row.
    void Place(std::vector<Handle<VisualDay>> made);
    const std::vector<Handle<VisualDay>>& VisualDays() const { return visualDays; }
    Handle<VisualDay> DayAt(int index) const;  // none for one that the service has added since

    std::function<void()> UpdateTime;  // each second

protected:
    void Update() override;

private:
    std::vector<Handle<VisualDay>> visualDays;
    double nextUpdate = 0;
};

class COMPONENT() LevelCalendarPopupInfoView : public views::UIView {
public:
    FIELD() Handle<Object> spotLight;
    FIELD() Handle<Object> modelPresenter;           // of a special prize
    FIELD(0) Handle<ui::UISprite> parcel;            // stands there until it has come, or if there is none
    FIELD() Handle<ui::UILabel> spotlightStageText;  // its day
    FIELD() Handle<RewardGrid> rewards;
    BUTTON(CloseInfoView) Event<> CloseViewClicked;
    void ShowDay(int number);
};

// A theme's own parcel.
class COMPONENT() LevelCalendarVisualGift : public engine::Component, public IVisualGift {
public:
    FIELD() Handle<Object> gift;
    FIELD() Handle<ui::UISprite> lid;
    FIELD() Handle<engine::ParticleSystem> sparks;
    FIELD() engine::Curve scaleInCurve = engine::Curve({{0, 0, 0, 3}, {0.3f, 1.12f, 0, 0}, {0.45f, 1, 0, 0}});
    FIELD() float waitForReadyDuration = 0;  // once it stands there
    FIELD() float waitTimeAfterOpen = 0;
    void Init(int) override { GetObject().SetActive(false); }
    Routine<> Appear() override;
    Routine<> Disappear() override;
    Routine<> AnimateOpen() override;
    Object& GetSceneObject() override { return GetObject(); }

private:
    Routine<> ThrowLid();
};

// "1/2", or a tick, at a result.
class COMPONENT() LevelCalendarGain : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> amount;
    FIELD() Handle<Object> done;
    void Show(int completed, int required);
};

}  // namespace features::level_calendar
