#pragma once

// An older progress that the team sends back. The player sees both side by side and chooses. Taking it closes the game; the one
// that he had is kept until he has said that all is well.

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

// How it went: the service hears of it after the next start, again and again until it has.
struct BackupRestoreStatus {
    enum class StatusFlag { Default, Success, Failed };
    KEY("status") StatusFlag Status = StatusFlag::Default;
    KEY("messageId") std::string MessageId;
    KEY("lastModified") std::string LastModified;
};
struct ProgressBefore {
    KEY("settings") std::string Settings;
    KEY("messageId") std::string MessageId;  // the letter that brought the other one
    KEY("lastModified") std::string LastModified;
};

struct EVENT() BackupAnalyticsEventBase : analytics::BasicEvent {
    std::string MessageId, LastModified;
};
struct EVENT("userSupportBackupApplied") BackupAppliedEvent : BackupAnalyticsEventBase {};
struct EVENT("userSupportBackupDismissed") BackupDismissedEvent : BackupAnalyticsEventBase {};
struct EVENT("userSupportBackupStatusRequestSent") BackupStatusRequestSentEvent : BackupAnalyticsEventBase {
    std::string Status;
};

struct SavedGarden : composition::SystemComposer {
    struct Needs {
        UserSupport& support;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        Placements& placements;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        composition::ApplicationLifeCycleEvents& life;
    } needs;

    Routine<> Show();  // the latest that waits; nothing if there is none

    const DeviceRecord<BackupRestoreStatus> status{needs.storage, "UserSupport", "BackupRestoreStatus"};
    const DeviceRecord<ProgressBefore> before{needs.storage, "UserSupport", "ProgressBefore"};
    Fiber submitting;
    On booted{needs.life.BootCompleted, [this] { submitting.Start(SubmitStatus()); }};
    NoBreakPopUp wellDone{needs.placements, "UserSupportRestored", Turn::Account,
                          [this](auto& views) { return AskWhetherAllIsWell(views); }};

private:
    BackupSummary Summary(const std::string& settings) const;
    std::string Now() const;  // all of the player's records
    Routine<> Tell(std::string title, std::string message);
    Routine<bool> IsStillOffered(std::string message);
    Routine<> Restore(Message message);
    Routine<> SubmitStatus();
    Routine<> AskWhetherAllIsWell(views::IViewPresentation& views);
};

}  // namespace features::support
