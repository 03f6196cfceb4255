#include "game/foundation/JsonDifference.h"
#include "service/Players.h"
#include "service/Service.h"

namespace service {

using namespace backend;

void AddProgress(Service& service) {
    service.On(UserSettingsGet, [&](Asked& asked, const NullParameters&) {
        const auto progress = service.records.Find<Progress>(asked.user);
        return UserSettingsResult{progress ? std::optional(progress->Record) : std::nullopt};
    });

    service.On(UserSettingsCreate, [&](Asked& asked, const UserSettingsParameters& wanted) {
        // Another device may have been quicker; its progress is merged, never replaced.
        if (const auto known = service.records.Find<Progress>(asked.user)) {
            asked.code = ReturnCode::NotLatestVersion;
            return UserSettingsResult{known->Record};
        }
        Progress progress{wanted.UserSettings};
        progress.Record.Id = progress.Record.UserId = asked.user;
        progress.Record.Version = 1;
        service.records.Save(asked.user, progress);
        return UserSettingsResult{progress.Record};
    });

    service.On(UserSettingsPatch, [&](Asked& asked, const UserSettingsPatchParameters& wanted) {
        auto progress = service.records.Find<Progress>(asked.user);
        if (!progress) throw Refusal(ReturnCode::NotFound, "There is nothing to change yet");
        if (wanted.Version != progress->Record.Version) {
            asked.code = ReturnCode::NotLatestVersion;
            return UserSettingsResult{progress->Record};
        }
        Json document = Json::Object{{"privateSettings", std::move(progress->Record.PrivateSettings)},
                                     {"publicSettings", std::move(progress->Record.PublicSettings)}};
        for (auto& [path, value] : wanted.Set.Entries()) HashtableDifference::SetPath(document, path, &value);
        for (auto& [path, _] : wanted.Unset.Entries()) HashtableDifference::SetPath(document, path, nullptr);
        progress->Record.PrivateSettings = document["privateSettings"];
        progress->Record.PublicSettings = document["publicSettings"];
        ++progress->Record.Version;
        service.records.Save(asked.user, *progress);
        return UserSettingsResult{progress->Record};
    });
}

}  // namespace service
