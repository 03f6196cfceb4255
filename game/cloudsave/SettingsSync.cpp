#include "game/cloudsave/SettingsSync.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/JsonDifference.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"
#include "game/platform/DeviceUtils.h"

namespace cloudsave {

using backend::ReturnCode;
using backend::UserSettingsPatchParameters;
using platform::VersionName;

static const Category category = "UserSettings";

// ---- Versions of the game ----

Compatibility::Compatibility(ILocalStorage& storage, composition::ILifeCycle& life, accounts::Account& account,
                             std::string ownVersion)
    : stored(storage, "UserSettings", "CompatibilityStore"),
      ownVersion(std::move(ownVersion)),
      required(stored.Load().MinCompatibleVersion) {
    // At once: his newer progress comes with the start's own synchronization.
    if (IsBlocked() && VersionName(this->ownVersion).IsGreaterThanOrEquals(VersionName(required))) Require("");
    booted = On(life.BootCompleted, [this] {
        if (IsBlocked()) Tell(required);
    });
    loggedOut = On(account.UserChanged, [this](const accounts::CloudUser* user) {
        if (!user) Require("");
    });
}

CompatibilityStatus Compatibility::GetCompatibilityStatus() const { return {!IsBlocked(), required}; }

void Compatibility::Refused(const std::string& minCompatibleVersion) {
    if (IsBlocked()) return;
    Tell(minCompatibleVersion);
    Require(minCompatibleVersion);
}

void Compatibility::Require(std::string version) {
    required = std::move(version);
    stored.Save({required});
    CompatibilityStatusUpdated.Raise(GetCompatibilityStatus());
}

void Compatibility::Tell(const std::string& version) {
    ShouldShowIncompatibleView = true;
    MinRequiredVersion = version;
}

// ---- The two copies ----

static std::string NameOf(ReturnCode code) { return std::string(TypeOf<ReturnCode>.NameOf(static_cast<int>(code))); }

static CloudUserSettings Received(const backend::UserSettingsDTO& copy) {
    return {copy.Id.value_or(""), copy.UserId.value_or(""), copy.Version, copy.PrivateSettings, copy.PublicSettings};
}

static void Apply(const UserSettingsPatchParameters& patch, CloudUserSettings& to) {
    Json document = Json::Object{{"privateSettings", std::move(to.Private)}, {"publicSettings", std::move(to.Public)}};
    HashtableDifference::Apply(document, patch.Set, patch.Unset);
    to.Private = std::move(document["privateSettings"]);
    to.Public = std::move(document["publicSettings"]);
}

// The number of the last patch of each device that a copy has taken. The service may go back to an older copy of its world, and
// another device may change that before this one comes: then the versions don't tell which copy has come from which.
static constexpr const char* patches = "patches";

static bool HasAllOf(const CloudUserSettings& copy, const CloudUserSettings& other) {
    const Json& here = copy.Private[patches];
    return std::ranges::all_of(other.Private[patches].Entries(),
                               [&](auto& sent) { return here[sent.first].Int() >= sent.second.Int(); });
}

// A copy as this version of the game would write it. What only a newer one knows is left out: this device has no part in it,
// so it neither removes that now, nor takes it for its own when it is updated.
static CloudUserSettings AsKnownHere(CloudUserSettings copy) {
    for (auto* table : {&copy.Private, &copy.Public}) {
        Json known = Json::Object{};
        for (auto& [name, value] : table->Entries())
            if (!value.IsObject() || name == patches) known[name] = value;
        for (auto* type : Type::Marked("Record")) {
            const auto name = type->Find("Record")->Text();
            const Json* there = table->Find(name);
            if (!there || !there->IsObject()) continue;
            try {
                auto read = type->Create();
                JsonSerializer::ApplyObject(*type, read.get(), *there);
                known[name] = JsonSerializer::EncodeValue(*type, read.get());
            } catch (const std::exception&) {
                known[name] = *there;
            }
        }
        *table = std::move(known);
    }
    return copy;
}

// It was kept by an older version, which knew less.
static bool IsFromOlderGame(const CloudUserSettings& copy) {
    const CloudUserSettings known = AsKnownHere(copy);
    return HashtableDifference::AnyDifference(copy.Private, known.Private) ||
           HashtableDifference::AnyDifference(copy.Public, known.Public) ||
           std::ranges::any_of(Type::Marked("Record"), [&](auto* type) {
               const auto name = type->Find("Record")->Text();
               return !copy.Private.Has(name) && !copy.Public.Has(name);
           });
}

// Whoever is refused because of his log-in, or of this version of the game, still doesn't know what became of an earlier try.
static bool IsSettled(const backend::ReplyStatus& reply) {
    return reply.WasAnswered() && reply.code != ReturnCode::AuthenticationFailed &&
           reply.code != ReturnCode::Incompatible;
}

UserSettingsCloudSynchronizer::UserSettingsCloudSynchronizer(
    backend::Backend& backend, persistence::UserSettings& settings, ILocalStorage& storage,
    Compatibility& compatibility, IUserSettingsProvider& provider, accounts::Account& account,
    cloud::CloudSynchronizer& synchronizer, composition::ILifeCycle& life, analytics::IAnalytics& analytics)
    : backend(backend),
      settings(settings),
      storage(storage),
      compatibility(compatibility),
      provider(provider),
      account(account),
      analytics(analytics),
      userStore(storage, "UserSettings", "Store"),
      unanswered(settings, storage, "UserSettings", "UnansweredPatch"),
      unansweredCreation(storage, "UserSettings", "UnansweredCreation"),
      attachedUser(userStore.Load().AttachedUserId),
      attachedAccount(userStore.Load().Account) {
    returned = On(life.ApplicationWillEnterForeground, [this] { hasDownloadedThisSession = false; });
    loggedIn = On(account.LoggedIn, [this] {
        if (alone.IsTerminated()) alone.Start(SynchronizeAlone());
    });
    userChanged = On(account.UserChanged, [this](const accounts::CloudUser*) { unansweredCreation.Delete(); });
    leaving = account.Leaving.Register([this] { return SendBeforeLogout(); });
    synchronizer.Register({.name = "UserSettingsSynchronizer",
                           .auth = backend::Auth::User,
                           .frequency = cloud::SynchronizationFrequency::Resume,
                           .synchronize = [this] { return InPass(); }});
}

Routine<bool> UserSettingsCloudSynchronizer::Synchronize() {
    if (isUnderWay) {
        while (isUnderWay) co_await Frame{};
        co_return false;
    }
    isUnderWay = true;
    OnExit done{[this] { isUnderWay = false; }};
    const bool haveMet = co_await Run();
    const bool isNews = std::exchange(hasMerged, false);  // also if the way back up failed
    if (haveMet || isNews) settings.SettingsSynced.Raise();
    co_return haveMet;
}

Routine<bool> UserSettingsCloudSynchronizer::SynchronizeAnew() {
    while (isUnderWay) co_await Frame{};
    hasDownloadedThisSession = false;
    co_return co_await Synchronize();
}

Routine<cloud::CloudDelivery> UserSettingsCloudSynchronizer::InPass() {
    co_await Synchronize();
    co_return nullptr;
}
Routine<> UserSettingsCloudSynchronizer::SynchronizeAlone() { co_await Synchronize(); }

Routine<bool> UserSettingsCloudSynchronizer::Run() {
    if (compatibility.IsBlocked()) {
        Log::Warning(category, "Syncing is blocked");
        co_return false;
    }
    co_await Frame{};
    if (!HasOwnCopy()) co_return co_await FirstTimeDownload();
    if (unanswered.Exists() && !co_await Resolve()) co_return false;
    // After an update, what is new here may have been played on another device: first it comes from there.
    const bool isUpdated = !hasDownloadedThisSession && IsFromOlderGame(*settings.CloudCopy());
    if (isUpdated && !co_await DownloadForThisSession()) co_return false;
    if (HasChanges()) co_return co_await SendChanges();
    if (!hasDownloadedThisSession) co_return co_await DownloadForThisSession();
    co_return isUpdated;
}

// Else he would not find on his other phone what he has just earned. Without a line it waits here.
Routine<> UserSettingsCloudSynchronizer::SendBeforeLogout() {
    constexpr double patience = 10;
    if (IsAnothers()) co_return;
    const auto send = [](this auto, UserSettingsCloudSynchronizer& sync) -> Routine<> {
        while (sync.isUnderWay) co_await Frame{};
        co_await sync.Synchronize();
    };
    co_await FiberHelper::RunWhile(send(*this),
                                   [end = engine::Clock::Time() + patience] { return engine::Clock::Time() < end; });
}

bool UserSettingsCloudSynchronizer::IsAnothers() const {
    const auto* user = account.GetCloudUser();
    return user && !attachedUser.empty() && user->CloudId != attachedUser;
}

// Somebody else's copy is no base for this player's changes. It stays, though: its owner may come back.
bool UserSettingsCloudSynchronizer::HasOwnCopy() const { return settings.CloudCopy() && !IsAnothers(); }

// ---- Up ----

UserSettingsPatchParameters UserSettingsCloudSynchronizer::Changes() const {
    const CloudUserSettings& copy = *settings.CloudCopy();
    UserSettingsPatchParameters patch{copy.Version, Json::Object{}, Json::Object{}, engine::NewUuid()};
    Json privateSettings, publicSettings;
    settings.UserSettingsToHashTable(privateSettings, publicSettings);
    const Json& sent = copy.Private[patches];
    if (!sent.IsNull()) privateSettings[patches] = sent;
    HashtableDifference::CollectDiffPaths(copy.Private, privateSettings, "privateSettings.", patch.Set, patch.Unset);
    HashtableDifference::CollectDiffPaths(copy.Public, publicSettings, "publicSettings.", patch.Set, patch.Unset);
    if (patch.Set.Entries().empty() && patch.Unset.Entries().empty()) return patch;
    const std::string device = engine::ToHex(engine::Sha256(backend.deviceUid)).substr(0, 16);
    // After that it must not use a number again that another device has seen with something else: so it is the time.
    patch.Set[fmt::format("privateSettings.{}.{}", patches, device)] =
        std::max(sent[device].Int() + 1, engine::Clock::UtcMilliseconds());
    return patch;
}

bool UserSettingsCloudSynchronizer::HasChanges() const {
    const auto changes = Changes();
    return !changes.Set.Entries().empty() || !changes.Unset.Entries().empty();
}

Routine<UserSettingsCloudSynchronizer::Reply> UserSettingsCloudSynchronizer::Send(UserSettingsPatchParameters patch) {
    // Before anybody can have taken it, this device remembers that it was sent, and holds what it says.
    unanswered.Save({attachedUser, patch});
    settings.SaveLocalSettingsForAllTypes();
    storage.Flush();
    auto reply = co_await backend.Call(backend::UserSettingsPatch, std::move(patch));
    if (IsSettled(reply)) unanswered.Delete();
    if (reply.code == ReturnCode::Incompatible) compatibility.Refused(reply.result.MinCompatibleVersion.value_or(""));
    co_return reply;
}

Routine<bool> UserSettingsCloudSynchronizer::SendChanges() {
    for (int attempt = 0; attempt < 2; ++attempt) {
        const UserSettingsPatchParameters changes = Changes();
        Log::Info(category, [&] { return "PATCH SET: " + changes.Set.WriteIndented(); });
        Log::Info(category, [&] { return "PATCH UNSET: " + changes.Unset.WriteIndented(); });
        auto reply = co_await Send(changes);
        if (reply.WasSuccessful() && reply.result.UserSettings) {
            Log::Info(category, "Received latest version of cloud settings.");
            CloudUserSettings theirs = Received(*reply.result.UserSettings), meant = *settings.CloudCopy();
            Apply(changes, meant);
            if (!HasAllOf(meant, theirs) || !HasAllOf(theirs, meant)) {  // another copy had the same version
                Merge(std::move(theirs), nullptr);
                continue;
            }
            settings.SetCloudCopy(AsKnownHere(std::move(theirs)));
            Attach(settings.CloudCopy()->UserId);
            co_return true;
        }
        if (reply.code == ReturnCode::NotFound) {  // the service has gone back to a time before the account had a copy
            settings.SetCloudCopy({});
            co_return co_await FirstTimeDownload();
        }
        if (reply.code != ReturnCode::NotLatestVersion || !reply.result.UserSettings) {
            Log::Info(category, "Failed patching cloud settings. Return code {}", NameOf(reply.code));
            co_return false;
        }
        Log::Info(category, "Did not have most recent version of cloud settings");
        Log::Info(category, "Local data too old. Merging new data and retrying patch.");
        MergeOvertaken(changes, reply.result);
    }
    co_return false;
}

// Another device was quicker. What of ours has been taken all the same is no news there: only its answer got lost.
void UserSettingsCloudSynchronizer::MergeOvertaken(const UserSettingsPatchParameters& ours,
                                                   const backend::UserSettingsResult& theirs) {
    CloudUserSettings last = *settings.CloudCopy();
    if (theirs.WasTaken) Apply(ours, last);
    Merge(Received(*theirs.UserSettings), &last);
}

Routine<bool> UserSettingsCloudSynchronizer::Resolve() {
    const UnansweredPatch sent = unanswered.Load();
    if (sent.UserId != attachedUser) {
        unanswered.Delete();
        co_return true;
    }
    Log::Info(category, "The last patch was not answered and is sent again");
    auto reply = co_await Send(sent.Patch);
    if (unanswered.Exists()) co_return false;
    if (!reply.result.UserSettings) co_return true;  // it was refused: its changes are still ours
    if (reply.WasSuccessful())
        settings.SetCloudCopy(AsKnownHere(Received(*reply.result.UserSettings)));
    else
        MergeOvertaken(sent.Patch, reply.result);
    co_return true;
}

// ---- Down ----

void UserSettingsCloudSynchronizer::Merge(CloudUserSettings theirs, const CloudUserSettings* last) {
    Attach(theirs.UserId);
    // The service has gone back to a copy of its own: what is missing there was not taken from him.
    if (last && theirs.Version < last->Version && HasAllOf(*last, theirs)) {
        settings.SetCloudCopy(AsKnownHere(std::move(theirs)));  // nothing is new there
        return;
    }
    if (last && !HasAllOf(theirs, *last)) last = nullptr;  // nor what another device hadn't heard of
    settings.MergeFromCloud(std::move(theirs), last);
    settings.SetCloudCopy(AsKnownHere(*settings.CloudCopy()));
    hasMerged = true;
}

std::string UserSettingsCloudSynchronizer::AccountHere() const {
    const auto* user = account.GetCloudUser();
    return user ? user->AccountType + "/" + user->ExternalId : "";
}

void UserSettingsCloudSynchronizer::Attach(const std::string& userId) {
    const std::string name = AccountHere();
    const bool isKnown = attachedUser == userId && attachedAccount == name;
    attachedUser = userId;
    attachedAccount = name;
    if (!isKnown) userStore.Save({userId, name});
}

static Routine<backend::Reply<backend::UserSettingsResult>> Download(backend::Backend& backend) {
    auto reply = co_await backend.Call(backend::UserSettingsGet);
    if (!reply.WasSuccessful())
        Log::Info(category, "Failed downloading cloud data. Return code {}, Error info: {}", NameOf(reply.code),
                  reply.errorInfo);
    else if (!reply.result.UserSettings)
        Log::Info(category, "No data in cloud, creating...");
    co_return reply;
}

Routine<bool> UserSettingsCloudSynchronizer::FirstTimeDownload() {
    bool isCreating = unansweredCreation.Exists();
    const bool isFirst = attachedUser.empty() && !isCreating;  // else the account may have come from here
    Log::Info(category, "No cached cloud data, downloading first time data...");
    auto reply = isCreating ? co_await Create() : co_await Download(backend);
    if (!isCreating && reply.WasSuccessful() && !reply.result.UserSettings) {
        Log::Info(category, "Data for this user does not yet exist in the cloud, creating data in cloud");
        isCreating = true;
        reply = co_await Create();
    }
    if (reply.code == ReturnCode::Incompatible) compatibility.Refused(reply.result.MinCompatibleVersion.value_or(""));
    const bool wasOtherQuicker = isCreating && reply.code == ReturnCode::NotLatestVersion;
    if ((!reply.WasSuccessful() && !wasOtherQuicker) || !reply.result.UserSettings) co_return false;
    CloudUserSettings theirs = Received(*reply.result.UserSettings);
    if (isCreating && !wasOtherQuicker) {
        Attach(theirs.UserId);
        settings.SetCloudCopy(AsKnownHere(std::move(theirs)));
        co_return false;  // there was nothing to meet
    }
    hasDownloadedThisSession = true;
    // A service that has gone back to a time before he signed in knows him by another id since. So it does if he has deleted his
    // account on another phone: then what is here comes to what he has begun there.
    const bool isSameAccount = !attachedAccount.empty() && attachedAccount == AccountHere();
    const bool isHe = attachedUser.empty() || attachedUser == theirs.UserId || isSameAccount;
    if (!isHe) co_return co_await SwitchUser(std::move(theirs));
    if (isFirst) MeetsFirst.Raise(theirs);
    Merge(std::move(theirs), nullptr);
    if (HasChanges()) co_await SendChanges();  // what was only here is safe now
    co_return true;
}

// A creation that was not answered is asked again word for word.
Routine<UserSettingsCloudSynchronizer::Reply> UserSettingsCloudSynchronizer::Create() {
    backend::UserSettingsParameters wanted = unansweredCreation.Load();
    if (!unansweredCreation.Exists()) {
        settings.UserSettingsToHashTable(wanted.UserSettings.PrivateSettings, wanted.UserSettings.PublicSettings);
        unansweredCreation.Save(wanted);
    }
    settings.SaveLocalSettingsForAllTypes();
    storage.Flush();
    auto reply = co_await backend.Call(backend::UserSettingsCreate, std::move(wanted));
    if (IsSettled(reply)) unansweredCreation.Delete();
    if (reply.WasSuccessful())
        Log::Info(category, "Successfully created user settings in the cloud.");
    else
        Log::Info(category, "Failed creating user settings in the cloud. Return code {}, Error Info: {}",
                  NameOf(reply.code), reply.errorInfo);
    co_return reply;
}

Routine<bool> UserSettingsCloudSynchronizer::DownloadForThisSession() {
    Log::Info(category, "Downloading cloud data for this session...");
    auto reply = co_await Download(backend);
    if (reply.code == ReturnCode::Incompatible) compatibility.Refused(reply.result.MinCompatibleVersion.value_or(""));
    if (!reply.WasSuccessful()) co_return false;
    if (!reply.result.UserSettings) {  // the service has gone back to a time before the account had a copy
        settings.SetCloudCopy({});
        co_return co_await FirstTimeDownload();
    }
    hasDownloadedThisSession = true;
    const CloudUserSettings last = *settings.CloudCopy();
    Merge(Received(*reply.result.UserSettings), &last);
    co_return true;
}

// The device has one player's progress, and another has logged in.
Routine<bool> UserSettingsCloudSynchronizer::SwitchUser(CloudUserSettings theirs) {
    Json privateSettings, publicSettings;
    settings.UserSettingsToHashTable(privateSettings, publicSettings);
    const auto pick = co_await provider.ChooseUserSettingsForUserSwitch(std::move(privateSettings), theirs.Private);
    if (pick == LoginPickResult::Cancel) {
        co_await account.DoLogout({.SilentLogout = true, .LogoutEverywhere = false});
        analytics.LogEvent(LoginCancelSwitchUserEvent{.NewUserId = theirs.UserId});
        co_return false;
    }
    const std::string userId = theirs.UserId;
    settings.ReplaceByCloud(std::move(theirs));
    Attach(userId);
    analytics.LogEvent(LoginSwitchUserEvent{.NewUserId = userId});
    co_await provider.ShowApplicationQuitView();
    // Everything in the game stands on the other progress; it begins anew.
    FiberCtrl::Pool.Run(
        [](this auto) -> Routine<> {
            co_await FiberHelper::WaitForRealtime(1);
            engine::Application::Quit();
        }(),
        false);
    co_return true;
}

}  // namespace cloudsave
