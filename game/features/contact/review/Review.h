#pragma once

// Every so many levels the player is asked whether he likes the game. Whoever gives it five stars is sent to the store, and
// thanked once with coins; all others may write to us what would be better.

#include "game/backend/Backend.h"
#include "game/backend/Support.h"
#include "game/composition/LifeCycle.h"
#include "game/feature/RewardGiver.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/Placements.h"
#include "game/persistence/PlayersRecord.h"
#include "game/platform/StoreLauncher.h"
#include "game/ui/InputFields.h"

namespace accounts {
class Account;
}
namespace economy {
class VisualInventoryTransactionFactory;
}
namespace rewards {
class DefaultGiftRewardFlowFactory;
}
namespace views {
class AnimatedButton;
}

namespace features::review {

struct CONFIG("ReviewConfig") ReviewConfig {
    KEY("Enabled") bool Enabled = true;
    KEY("AskForReviewEveryNthLevel") int LevelInterval = 0;  // 0: never
    KEY("CoinsRewardAmount") int CoinsRewardAmount = 0;
};

struct PersistentData {
    KEY("ReviewManagerShouldAskAgain") bool ShouldAskAgain = true;
    KEY("ReviewManagerLastLevelShown") int LastLevelShown = 0;
    KEY("ReviewManagerWasRewarded") bool WasRewarded = false;
    KEY("ReviewManagerLetter") std::string Letter;  // until the service has it
    KEY("ReviewManagerLetterId") std::string LetterId;
};

class COMPONENT() ReviewView : public views::UIView {
public:
    FIELD() Handle<Object> checkBoxOn;
    BUTTON(FiveStarsClicked) Event<> FiveStars;
    BUTTON(LessThanFiveStarsClicked) Event<> FourOrLess;
    BUTTON(Dismiss) Event<> Dismissed;
    HANDLER void DontAskAgainChanged(ui::UIEvent) { checkBoxOn->SetActive(!checkBoxOn->IsActive()); }
};
class COMPONENT() AskForFeedbackView : public views::UIView {
public:
    BUTTON(NowClicked) Event<> Now;
    BUTTON(NotNowClicked) Event<> NotNow;
    BUTTON(NeverClicked) Event<> Never;
};
class COMPONENT() ReviewThankYouView : public views::UIView {
public:
    BUTTON(Close) Event<> Closed;
};
class COMPONENT() FeedbackView : public views::UIView {
public:
    FIELD() Handle<ui::InputFieldsForm> form;    // with one field, "Message"
    FIELD() Handle<views::AnimatedButton> send;  // gray until he has written something
    BUTTON(OnConfirmed) Event<> Confirmed;
    BUTTON(OnClosed) Event<> Closed;
    std::string Message() const;  // without white space around it

protected:
    void Update() override;
};

struct Review : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        levelplay::MainLevelsManager& levels;
        liveops::Placements& placements;
        platform::StoreLauncher& store;
        VisualInventoryTransactionFactory& transactions;
        rewards::DefaultGiftRewardFlowFactory& rewardFlows;
        backend::Backend& backend;
        composition::ApplicationLifeCycleEvents& life;
        accounts::Account& account;
    } needs;
    const ConfigGetter<ReviewConfig> config = needs.configuration.GetConfiguration<ReviewConfig>();
    const persistence::PlayersRecord<PersistentData> stored{needs.settings, needs.storage, "AskForReview", ""};
    liveops::NoBreakPopUp popUp{needs.placements, "ReviewManager", liveops::Turn::Question,
                                [this](auto& views) { return Run(&views); }};

    Fiber sending;  // what he has written, again at each start until it has arrived
    On booted{needs.life.BootCompleted, [this] { sending.Start(SendLetter()); }},
        returned{needs.life.ApplicationWillEnterForeground, [this] {
                     if (sending.IsTerminated()) sending.Start(SendLetter());
                 }};

private:
    Routine<> Run(views::IViewPresentation* views);
    Routine<> Thank();
    Routine<> SendLetter() const;
    Routine<> AskForFeedback(views::IViewPresentation* views, bool dontAskAgain);
    void SetShouldAskAgain(bool should) const;
};

}  // namespace features::review
