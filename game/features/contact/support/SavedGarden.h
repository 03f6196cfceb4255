#pragma once

// An older progress that the team sends back. The player sees both side by side and chooses. The service gives it to one of his
// phones: on two, what differs from the one that he had would be added up. Taking it closes the game; the one that he had is
// kept until he has said that all is well.

#include "game/cloudsave/SettingsBackup.h"
#include "game/features/contact/support/Support.h"

namespace features::support {

struct BackupSummary {
    int MaxReachedLevel = 0, Coins = 0;
};

class COMPONENT() BackupDetailsRenderer : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> levelsValue, coinsValue;
    void Render(const BackupSummary& summary) const;
};
class COMPONENT() BackupDialogueView : public views::UIView {
public:
    FIELD() Handle<BackupDetailsRenderer> current, backedUp;
    FIELD() Handle<ui::UILabel> backupDateLabel;
    BUTTON(Applied) Event<> Apply;
    BUTTON(Dismissed) Event<> ViewClosed;
};
class COMPONENT() BackupRestoreResultView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> title, message;
    BUTTON(Confirm) Event<> Confirmed;
};
class COMPONENT() BackupDismissConfirmationView : public views::UIView {
public:
    BUTTON(DismissBackup) Event<> Confirmed;
    BUTTON(AbortDismissal) Event<> Dismissed;
};

struct ProgressBefore {
    KEY("settings") std::string Settings;
    KEY("messageId") std::string MessageId;  // the letter that brought the other one
    KEY("lastModified") std::string LastModified;
};

struct EVENT() BackupAnalyticsEventBase {
    std::string MessageId;     // The id of the message that carried the backup.
    std::string LastModified;  // The 'lastModified' property of the backup in the message.
};
struct EVENT("userSupportBackupApplied") BackupAppliedEvent : BackupAnalyticsEventBase {};
struct EVENT("userSupportBackupDismissed") BackupDismissedEvent : BackupAnalyticsEventBase {};
struct EVENT("userSupportBackupStatusRequestSent") BackupStatusRequestSentEvent : BackupAnalyticsEventBase {
    std::string Status;
};

struct SavedGarden : composition::SystemComposer {
    struct Needs {
        UserSupport& support;
        store::Store& store;
        GameItemsDistributor& items;
        persistence::UserSettings& settings;
        cloudsave::BackupRestorer& restorer;
        ILocalStorage& storage;
        Placements& placements;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        composition::ApplicationLifeCycleEvents& life;
    } needs;

    Routine<> Show();  // the latest that waits; nothing if there is none

    const PlayersRecord<ProgressBefore> before{needs.settings, needs.storage, "UserSupport", "ProgressBefore"};
    bool isWaiting = false;  // he has wanted it in an earlier run, and it is his
    Fiber submitting;
    On booted{needs.life.BootCompleted, [this] { submitting.Start(SubmitStatus()); }};
    On returned{needs.life.ApplicationWillEnterForeground, [this] { SubmitAgain(); }};
    NoBreakPopUp wellDone{needs.placements, "UserSupportRestored", Turn::Account,
                          [this](auto& views) { return isWaiting ? Restore() : AskWhetherAllIsWell(views); }};

private:
    BackupSummary Summary(const std::string& settings) const;
    std::string Now() const;  // all of the player's records
    Routine<> Tell(std::string title, std::string message);
    Routine<> Take();
    Routine<> Restore();
    Routine<> SubmitStatus();
    void SubmitAgain();
    Routine<> AskWhetherAllIsWell(views::IViewPresentation& views);
    bool GoBack();
    bool Change(const std::string& progress, const std::function<bool(const std::string& order)>& withGifts);
};

}  // namespace features::support
