#pragma once

// Asks the player now and then whether he wants mail, with a gift for the first yes. In the settings he can say so at any
// time, and again if his address was wrong, but nothing is promised there.

#include "game/backend/Backend.h"
#include "game/backend/Gifts.h"
#include "game/economy/GameItems.h"
#include "game/feature/MapButton.h"
#include "game/feature/RewardGiver.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/Placements.h"
#include "game/platform/DeviceUtils.h"
#include "game/rewards/RewardShow.h"
#include "game/story/Gifts.h"
#include "game/ui/InputFields.h"
#include "game/views/Buttons.h"

namespace ui {
class UIVerticalLayout;
}

namespace features::email_subscription {

struct CONFIG("EmailSubscription") REQUIREALL EmailSubscriptionConfig {
    DESCRIPTION("Is feature enabled")
    KEY("FeatureEnabled") bool FeatureEnabled = true;
    DESCRIPTION("The e-mail list to subscribe to, such as \"general\"")
    KEY("EmailListName") std::string ListName;
    DESCRIPTION("Level progress required for popups")
    KEY("PromptLevel") int PromptAtLevel = 20;
    // Only who has seen all levels, or all of the story.
    DESCRIPTION("Only prompt EOC users")
    KEY("RequireEOCBeforePrompt") bool RequireEOCBeforePrompt = false;
    DESCRIPTION("Interval Popups repeat")
    KEY("PromptRepeat") int RepeatPromptEveryNLevels = 20;  // 0: never again
    DESCRIPTION("Should give reward for subscribing")
    KEY("GiveSubscriptionReward") bool GiveSubscriptionReward = true;
    DESCRIPTION("Reward for first subscription")
    KEY("Reward") GameItemsPackage SubscriptionReward;
};

struct RECORD("EmailSubscription", true) EmailSubscriptionPersistableState {
    KEY("hs") bool HasSubscribed = false;
    KEY("dsa") bool UserChosenDontAskAgain = false;
    KEY("lvl") int LastLevelUserPrompted = -1;
    void MergeFromOther(const EmailSubscriptionPersistableState& newest,
                        const EmailSubscriptionPersistableState* last) {
        for (auto* other : {&newest, last}) {
            if (!other) continue;
            HasSubscribed |= other->HasSubscribed;
            UserChosenDontAskAgain |= other->UserChosenDontAskAgain;
            LastLevelUserPrompted = std::max(LastLevelUserPrompted, other->LastLevelUserPrompted);
        }
    }
};

class COMPONENT() EmailSubscriptionView : public views::UIView {
public:
    FIELD() Handle<ui::UIVerticalLayout> lines;
    FIELD() Handle<Object> dontAskAgainPivot;  // not for who has come by himself
    FIELD() Handle<views::AnimatedButton> dontAskAgainToggle;
    FIELD() Handle<Object> spinner;
    FIELD() Handle<Object> submitButton;
    FIELD() Handle<RewardGrid> presentPivot;  // what there is for it
    FIELD() Handle<ui::InputFieldsForm> form;
    FIELD() Handle<ui::UILabel> words;  // what he gets
    FIELD() Handle<ui::UILabel> error;
    BUTTON(InvokeCloseClicked) Event<> CloseClicked;
    BUTTON(InvokeConfirmClicked) Event<> ConfirmClicked;

    std::string Address() const { return form->GetValues().at("email"); }
    void ShowLoadingSpinner(bool isShown) {
        spinner->SetActive(isShown);
        submitButton->SetActive(!isShown);
    }
};

bool IsValidAddress(const std::string& address);

struct EmailSubscription : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        ConfigurationService& configuration;
        levelplay::MainLevelsManager& levels;
        story::StorylineProgressionCollection& storylines;
        story::StoryRewards& storyGifts;
        InventoryService& inventory;
        VisualInventoryTransactionFactory& transactions;
        rewards::DefaultGiftRewardFlowFactory& rewardFlows;
        liveops::Placements& placements;
        platform::InternetConnectionStatus& connection;
        backend::Backend& backend;
        liveops::ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
    } needs;
    const ConfigGetter<EmailSubscriptionConfig> config =
        needs.configuration.GetConfiguration<EmailSubscriptionConfig>();
    const persistence::Saved<EmailSubscriptionPersistableState> state{needs.settings};
    liveops::NoBreakPopUp popUp{needs.placements, "EmailSubscription", liveops::Turn::Someday,
                                [this](auto& views) { return Prompt(views); }};
    MapButton inSettings{needs.buttons,
                         {.look = "EmailSubscription/EmailSubscriptionButton",
                          .isThere = [this] { return config->FeatureEnabled; },  // also for another address
                          .clicked = [this] { return Ask(needs.views, false); }}};

    bool ShouldPromptUser() const;

private:
    bool HasSeenAll() const;
    Routine<> Prompt(views::IViewPresentation& views);
    Routine<> Ask(views::IViewPresentation& views, bool isPrompt);
    Routine<std::optional<bool>> Subscribe(std::string address);
    std::string FormattedListName() const;
};

}  // namespace features::email_subscription
