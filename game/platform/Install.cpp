#include "game/platform/Install.h"

#include "game/foundation/Dates.h"
#include "game/foundation/LocalStorage.h"

namespace platform {

InstallId::InstallId(ILocalStorage& storage)
    : stored(storage, "installId", "persistedInstallId"), record(stored.Load()) {}

void InstallId::Set(const std::string& installId) {
    record.Value = installId;
    stored.Save(record);
    ValueSet.Raise();
}

void InstallId::Delete() {
    stored.Delete();
    record = stored.Load();
}

static constexpr const char* format = "yyyy-MM-dd HH:mm:ss";

InstallTime::InstallTime(ILocalStorage& storage) : stored(storage.Signed("", "InstallTimeTrackingFirstInstallTime")) {
    if (ParseDateTimeCultureSafe(stored->Load(), format)) return;
    DateTime first = DateTime::UtcNow();
    for (const char* former : {"FeatureManagerFirstInstallTime", "AdProviderManagerFirstInstallTime"})
        if (auto time = ParseDateTimeCultureSafe(storage.Signed("", former)->Load(), format))
            first = std::min(first, *time);
    stored->Save(first.Format(format));
}

int InstallTime::GetSecondsSinceFirstInstall() const {
    const auto first = ParseDateTimeCultureSafe(stored->Load(), format);
    return first ? static_cast<int>(DateTime::UtcNow() - *first) : 0;
}

}  // namespace platform
