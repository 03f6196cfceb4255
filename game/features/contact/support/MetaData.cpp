#include "game/features/contact/support/MetaData.h"

#include "engine/device/Phone.h"
#include "game/foundation/Texts.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/SystemInfo.h"

namespace features::support {

using platform::SystemInfo;

Json ClientMessageMetaDataProvider::CreateMetaData() const {
    Json meta = Json::Object{};
    AddDevice(meta);
    AddAccount(meta);
    Json privateSettings, publicSettings;
    needs.settings.UserSettingsToHashTable(privateSettings, publicSettings);
    meta["UserIsPaying"] = TrueOrFalse(needs.store.user->IsPayingUser);
    meta["userSettings"] =
        Json(Json::Object{{"privateSettings", privateSettings}, {"publicSettings", publicSettings}}).Write();
    meta["customData"] = CustomData().Write();
    return meta;
}

void ClientMessageMetaDataProvider::AddDevice(Json& meta) const {
    const auto& phone = engine::Phone::Get();
    meta["Version"] = fmt::format("{}-{}", SystemInfo::GetVersionName(), SystemInfo::GetVersionCode());
    meta["DeviceType"] = SystemInfo::GetDeviceType();
    meta["DeviceModel"] = phone.model;
    meta["DeviceManufacturer"] = SystemInfo::GetManufacturer();
    meta["DeviceOperatingSystem"] = phone.operatingSystem;
    meta["DeviceLanguage"] = SystemInfo::GetSystemLanguage();
    meta["DeviceCountry"] = SystemInfo::GetLocaleCountryCode();
    if (needs.installId.IsSet()) meta["InstallID"] = needs.installId.Get();
}

// Nothing by which somebody else could log in.
void ClientMessageMetaDataProvider::AddAccount(Json& meta) const {
    if (const auto user = needs.account.GetExternalUser(); user && needs.account.IsUserLoggedIn()) {
        meta["DisplayName"] = user->DisplayName;
        meta["ExternalAccountID"] = user->Id;
        meta["AccountType"] = user->AccountType;
        if (!user->Email.empty()) meta["Email"] = user->Email;
    }
    if (auto* device = needs.account.GetCloudDevice()) {
        meta["CorvaneDeviceID"] = device->CloudId;
        meta["PlayerId"] = device->PlayerId;
    }
    if (needs.account.HasValidCloudUser()) meta["CorvaneUserID"] = needs.account.GetCloudUser()->CloudId;
}

Json ClientMessageMetaDataProvider::CustomData() const {
    std::vector<std::string> pets, tasks;
    float progress = 0;
    if (needs.storylines.DoesStorylineExist(story::StorylineDatabase::Main)) {
        const auto& story = needs.storylines.GetMainStorylineProgression();
        progress = story.GetChapterProgressionNormalized();
        for (auto* task : story.GetActiveTasks()) tasks.push_back(task->Title);
    }
    if (auto* owned = needs.settings.GetSettings<pets::PetInventoryPersistableState>())
        for (auto& pet : owned->Pets) pets.push_back(pet.Id);
    return Json::Object{{"FarthestCompletedLevelHumanNumber", needs.levels.CurrentLevel()},
                        {"lastAttemptedLevelName", lastAttemptedLevelName->Load()},
                        {"pets", fmt::format("{}", fmt::join(pets, ", "))},
                        {"chapterProgressionNormalized", fmt::format("{:.2f}", progress)},
                        {"activeTasks", fmt::format("{}", fmt::join(tasks, ", "))},
                        {"deviceTier", engine::TypeOf<performance::TierType>.NameOf(
                                           static_cast<long long>(needs.tier.GetTier().CurrentTier))},
                        {"contentManifestRevision", needs.content.Get()}};
}

void ClientMessageMetaDataProvider::Watch(levelplay::CorePlayFlow& flow) {
    started = On(flow.LevelSessionStarted,
                 [this, level = flow.LevelProxy](auto&) { lastAttemptedLevelName->Save(level.LevelAssetName()); });
}

}  // namespace features::support
