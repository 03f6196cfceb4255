#include "game/features/contact/support/SavedGarden.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"

namespace features::support {

void BackupDetailsRenderer::Render(const BackupSummary& summary) const {
    levelsValue->SetText(L::FormatNumber(summary.MaxReachedLevel));
    coinsValue->SetText(L::FormatNumber(summary.Coins));
}

BackupSummary SavedGarden::Summary(const std::string& settings) const {
    return {needs.settings.GetSettingsFromRawData<levelplay::MainProgression>(settings).Progress + 1,
            needs.settings.GetSettingsFromRawData<InventoryPersistableState>(settings).Get(InventoryItem::Coin)};
}

std::string SavedGarden::Now() const {
    Json privateSettings, publicSettings;
    needs.settings.UserSettingsToHashTable(privateSettings, publicSettings);
    return Json(Json::Object{{"privateSettings", privateSettings}, {"publicSettings", publicSettings}}).Write();
}

Routine<> SavedGarden::Tell(std::string title, std::string message) {
    auto& view = Create<BackupRestoreResultView>("UserSupport/BackupRestoreResultView");
    view.title->SetText(title);
    view.message->SetText(message);
    co_await views::Ask<bool>(needs.views, view, views::Closes::InHandler, {{view.Confirmed, true}});
}

Routine<> SavedGarden::Show() {
    const auto* pending = needs.support.PendingBackup();
    if (!pending) co_return;
    const Message message = *pending;
    const auto date = engine::DateTime::ParseAny(message.Backup->LastModified);
    auto& view = Create<BackupDialogueView>("UserSupport/BackupDialogueView");
    view.current->Render(Summary(Now()));
    view.backedUp->Render(Summary(message.Backup->Data));
    view.backupDateLabel->SetText(L::Get("Backed up: ") + (date ? L::FormatDateTimeAsShortDate(*date) : ""));
    if (!co_await views::Ask<bool>(needs.views, view, views::Closes::InHandler,
                                   {{view.Apply, true}, {view.ViewClosed, false}}))
        co_return;
    if (message.Backup->Data.empty()) {
        submitting.Start([](this auto, UserSupport& support, std::string id) -> Routine<> {
            co_await support.SettleBackup(id, false);
        }(needs.support, message.Id));
        co_await Tell(L::Get("Restoring backup failed!"), "");
        co_return;
    }
    if (!co_await IsStillOffered(message.Id)) {
        co_await Tell(L::Get("Restoring backup failed!"), "");
        co_return;
    }
    needs.analytics.LogEvent(
        BackupAppliedEvent{{.MessageId = message.Id, .LastModified = message.Backup->LastModified}});
    co_await Tell(L::Get("Restoring!"), L::Get("The application will now close. Please relaunch the application"));
    co_await Restore(message);
}

// He may have taken it on his other phone: what he has earned since would be added up.
Routine<bool> SavedGarden::IsStillOffered(std::string message) {
    if (!co_await needs.support.Load()) co_return false;
    const auto* pending = needs.support.PendingBackup();
    co_return pending && pending->Id == message;
}

// All of it goes to the disk in one piece: a game that is killed here has either progress, and knows the other.
Routine<> SavedGarden::Restore(Message message) {
    const std::string now = Now();
    const bool isRestored = needs.settings.Restore(message.Backup->Data);
    if (isRestored) before.Save({now, message.Id, message.Backup->LastModified});
    if (!isRestored)
        needs.analytics.LogEvent(analytics::ClientErrorEvent{.errorName = "UserSupport.ApplyBackupFailed"});
    using enum BackupRestoreStatus::StatusFlag;
    status.Save({isRestored ? Success : Failed, message.Id, message.Backup->LastModified});
    needs.settings.SaveLocalSettings();
    // His other phone shall not offer it too. If nobody answers now, the service hears of it after the next start.
    constexpr double patience = 3;
    auto settled = Settled::NotYet;
    const auto tell = [](this auto, UserSupport& support, std::string id, bool isApplied, Settled& to) -> Routine<> {
        to = co_await support.SettleBackup(std::move(id), isApplied);
    };
    co_await FiberHelper::RunWhile(tell(needs.support, message.Id, isRestored, settled),
                                   [end = engine::Clock::Time() + patience] { return engine::Clock::Time() < end; });
    if (isRestored && settled == Settled::Elsewhere && needs.settings.Restore(now)) {
        before.Delete();
        status.Delete();
        co_await Tell(L::Get("Restoring backup failed!"), "");
    }
    engine::Application::Quit();
}

Routine<> SavedGarden::SubmitStatus() {
    const auto last = status.Load();
    if (last.Status == BackupRestoreStatus::StatusFlag::Default || last.MessageId.empty()) co_return;
    const bool isRestored = last.Status == BackupRestoreStatus::StatusFlag::Success;
    needs.analytics.LogEvent(BackupStatusRequestSentEvent{
        {.MessageId = last.MessageId, .LastModified = last.LastModified}, isRestored ? "Success" : "Failed"});
    if (co_await needs.support.SettleBackup(last.MessageId, isRestored) == Settled::NotYet) co_return;
    status.Delete();
    needs.support.ClaimGifts(false);
}

// He may have taken a garden that is older than he thought.
Routine<> SavedGarden::AskWhetherAllIsWell(views::IViewPresentation& views) {
    if (!before.Exists()) co_return;
    auto& view = Create<BackupDismissConfirmationView>("UserSupport/BackupDismissConfirmationView");
    enum class Answer { None, Well, Back };
    const auto answer = co_await views::Ask<Answer>(views, view, views::Closes::InHandler,
                                                    {{view.Confirmed, Answer::Well}, {view.Dismissed, Answer::Back}});
    if (answer == Answer::None) co_return;
    if (answer == Answer::Back) {
        co_await Tell(L::Get("Restoring!"), L::Get("The application will now close. Please relaunch the application"));
        const auto last = before.Load();
        if (needs.settings.Restore(last.Settings)) {
            before.Delete();
            // So the presents that came with the other one wait for him again.
            status.Save({BackupRestoreStatus::StatusFlag::Failed, last.MessageId, last.LastModified});
        }
        engine::Application::Quit();
        co_return;
    }
    before.Delete();
}

}  // namespace features::support
