#include "game/features/contact/support/SavedGarden.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/attribution/ExternalAnalytics.h"
#include "game/backend/SupportGifts.h"
#include "game/features/shop/store/PurchaseTracking.h"
#include "game/foundation/Localization.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"

namespace features::support {

using enum BackupRestoreStatus::StatusFlag;

static bool IsWanted(const UserSupport& support) { return support.restoring.Load().Status == Wanted; }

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
    co_await views::Ask<bool>(needs.views, view, {{view.Confirmed, true}});
}

// In words for who reads English: 5/7/2026 is a day of May for some, and of July for others.
static std::string DayOf(const engine::DateTime& date) {
    const auto language = L::CurrentLanguageCode();
    if (language == foundation::LanguageCode::JA) return date.Format("yyyy/MM/dd");
    const bool isEnglish = TypeOf<foundation::LanguageCode>.NameOf(static_cast<int>(language)).starts_with("EN");
    return isEnglish ? date.Format("dddd, dd MMMM yyyy") : L::FormatDateTimeAsShortDate(date);
}

Routine<> SavedGarden::Show() {
    if (IsWanted(needs.support)) co_return co_await Take();  // he has chosen before
    const auto* pending = needs.support.PendingBackup();
    if (!pending) co_return;
    const Message message = *pending;
    auto date = engine::DateTime::ParseAny(message.Backup->LastModified);
    if (date) date = date->AddSeconds(engine::Clock::UtcOffsetSeconds());  // the day by his own clock
    auto& view = Create<BackupDialogueView>("UserSupport/BackupDialogueView");
    view.current->Render(Summary(Now()));
    view.backedUp->Render(Summary(message.Backup->Data));
    view.backupDateLabel->SetText(L::Get("Backed up: ") + (date ? DayOf(*date) : ""));
    if (!co_await views::Ask<bool>(needs.views, view, {{view.Apply, true}, {view.ViewClosed, false}})) co_return;
    if (message.Backup->Data.empty()) {
        submitting.Start([](this auto, UserSupport& support, std::string id) -> Routine<> {
            co_await support.SettleBackup(id, false);
        }(needs.support, message.Id));
        co_await Tell(L::Get("Restoring backup failed!"), "");
        co_return;
    }
    needs.analytics.LogEvent(
        BackupAppliedEvent{{.MessageId = message.Id, .LastModified = message.Backup->LastModified}});
    needs.support.restoring.Save(
        {Wanted, message.Id, message.Backup->LastModified, message.Backup->Data, message.Backup->Bought});
    co_await Take();
}

// If nobody answers, the service may have given it to this phone all the same: then it comes after the next start.
Routine<> SavedGarden::Take() {
    views::SpinnerViewController spinner(needs.views);
    spinner.ShowView(L::Get("Please wait..."));
    const auto settled = co_await needs.support.SettleBackup(needs.support.restoring.Load().MessageId, true);
    spinner.CloseView();
    if (settled == Settled::Here) co_return co_await Restore();
    if (settled == Settled::Elsewhere) needs.support.restoring.Delete();
    co_await Tell(L::Get("Restoring backup failed!"), settled == Settled::NotYet ? NotPossible() : "");
}

// All of it goes to the disk in one piece: a game that is killed here has either progress, and knows the other.
Routine<> SavedGarden::Restore() {
    co_await Tell(L::Get("Restoring!"), L::Get("The application will now close. Please relaunch the application"));
    const auto wanted = needs.support.restoring.Load();
    const std::string now = Now();
    const bool isRestored = Change(wanted.Data, [&](const std::string& order) {
        return wanted.Bought && !Contains(*wanted.Bought, order);  // else its gifts come with the letter
    });
    if (isRestored) {
        before.Save({now, wanted.MessageId, wanted.LastModified});
    } else {
        needs.analytics.LogEvent(analytics::ClientErrorEvent{.errorName = "UserSupport.ApplyBackupFailed"});
    }
    needs.support.restoring.Save({isRestored ? Success : Failed, wanted.MessageId, wanted.LastModified});
    needs.settings.SaveLocalSettings();
    engine::Application::Quit();
}

Routine<> SavedGarden::SubmitStatus() {
    const auto last = needs.support.restoring.Load();
    if (last.Status == Default || last.MessageId.empty()) co_return;
    const bool isWanted = last.Status == Wanted, isApplied = isWanted || last.Status == Success;
    if (!isWanted)
        needs.analytics.LogEvent(BackupStatusRequestSentEvent{
            {.MessageId = last.MessageId, .LastModified = last.LastModified}, isApplied ? "Success" : "Failed"});
    const auto settled = co_await needs.support.SettleBackup(last.MessageId, isApplied);
    if (settled == Settled::NotYet) co_return;
    isWaiting = isWanted && settled == Settled::Here;
    if (isWaiting) co_return;
    needs.support.restoring.Delete();
    needs.support.ClaimGifts(false);
}

// Until the service knows which progress he has, no gift can come. One that he only wants waits for the next start.
void SavedGarden::SubmitAgain() {
    if (submitting.IsTerminated() && !IsWanted(needs.support)) submitting.Start(SubmitStatus());
}

// He may have taken a garden that is older than he thought.
Routine<> SavedGarden::AskWhetherAllIsWell(views::IViewPresentation& views) {
    if (!before.Exists()) co_return;
    auto& view = Create<BackupDismissConfirmationView>("UserSupport/BackupDismissConfirmationView");
    enum class Answer { None, Well, Back };
    const auto answer =
        co_await views::Ask<Answer>(views, view, {{view.Confirmed, Answer::Well}, {view.Dismissed, Answer::Back}});
    if (answer == Answer::None) co_return;
    if (answer == Answer::Back) {
        co_await Tell(L::Get("Restoring!"), L::Get("The application will now close. Please relaunch the application"));
        if (GoBack()) before.Delete();
        engine::Application::Quit();
        co_return;
    }
    before.Delete();
}

// All but these records, which are the player's and not the garden's: what he takes hears of them as another phone would.
template <class... His> static bool RestoreAllBut(SavedGarden::Needs& needs, const std::string& progress) {
    const std::tuple his{*needs.settings.GetSettings<His>()...};
    if (!needs.restorer.TryRestore(progress)) return false;
    (needs.settings.GetSettings<His>()->MergeFromOther(std::get<His>(his), nullptr), ...);
    return true;
}

// What he has paid for stays his, whichever progress he takes.
bool SavedGarden::Change(const std::string& progress, const std::function<bool(const std::string& order)>& withGifts) {
    const auto known = needs.settings.GetSettingsFromRawData<store::PersistableState>(progress).Bought;
    if (!RestoreAllBut<store::PersistableState, store::PurchaseTrackingPersistableState,
                       attribution::ExternalAnalyticsState>(needs, progress))
        return false;
    for (auto& one : std::vector(needs.store.user->Bought)) {
        if (Contains(known, one.Order, &store::BoughtThings::Order)) continue;
        if (!withGifts(one.Order))
            std::erase_if(one.Items, [](auto& item) { return backend::Backup::IsGift(item.ItemType); });
        std::erase_if(one.Items, [](auto& item) { return backend::IsTime(item.ItemId); });
        needs.items.GiveItems(one.Items, {.AnalyticsTag = "UserSupport", .TransactionDataId = one.Order});
    }
    return true;
}

// The presents that came with the other one come again.
bool SavedGarden::GoBack() {
    const auto last = before.Load();
    if (!Change(last.Settings, [](auto&) { return true; })) return false;
    needs.support.restoring.Save({Failed, last.MessageId, last.LastModified});
    return true;
}

}  // namespace features::support
