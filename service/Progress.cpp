#include "engine/base/Collections.h"
#include "engine/base/Durations.h"
#include "game/foundation/JsonDifference.h"
#include "service/Limits.h"
#include "service/Players.h"
#include "service/Service.h"

namespace service {

using namespace backend;

// A player who has seen all has some 100 kB. No progress is larger than what can be created in one question: a phone brings
// its own to a service that has lost it.
static void Keep(Service& service, const Asked& asked, const Progress& progress) {
    constexpr int64_t aWeek = 7 * engine::oneDay, mostInLastRoom = 256;
    if (service.IsNearlyFull() && PlaysSince(service.records, asked.user) > asked.now - aWeek)  // thousands may be one
        throw Refusal(ReturnCode::UnexpectedError, "The disk has no room for whoever is new");
    const int64_t mostBytes = (service.HasRoom() ? MeasureOf(UserSettingsCreate.path).kilobytes : mostInLastRoom) << 10;
    for (auto* part : {&progress.Record.PrivateSettings, &progress.Record.PublicSettings})
        CheckSize(*part, MeasureOf(UserSettingsPatch.path));
    service.records.Save(asked.user, progress);
    if (service.records.Bytes<Progress>(asked.user) > mostBytes)
        throw Refusal(ReturnCode::ValidationError, "This is more than anybody can have reached");
    TakeAlong(service, asked, asked.user);
}

void AddProgress(Service& service) {
    service.On(UserSettingsGet, [&](Asked& asked, const NullParameters&) {
        const auto progress = service.records.Find<Progress>(asked.user);
        return UserSettingsResult{progress ? std::optional(progress->Record) : std::nullopt};
    });

    // Whoever hasn't heard of it goes on from what he has created, also if another device has changed that since.
    service.On(UserSettingsCreate, IfLost::UntilHeard, [&](Asked& asked, const UserSettingsParameters& wanted) {
        // Another device may have been quicker; its progress is merged, never replaced.
        if (const auto known = service.records.Find<Progress>(asked.user)) {
            asked.code = ReturnCode::NotLatestVersion;
            return UserSettingsResult{known->Record};
        }
        CheckRoom(service);
        Progress progress{wanted.UserSettings};
        progress.Record.Id = progress.Record.UserId = asked.user;
        progress.Record.Version = 1;
        Keep(service, asked, progress);
        return UserSettingsResult{progress.Record};
    });

    service.On(UserSettingsPatch, IfLost::MadeAnew, [&](Asked& asked, const UserSettingsPatchParameters& wanted) {
        auto progress = service.records.Find<Progress>(asked.user);
        if (!progress) throw Refusal(ReturnCode::NotFound, "There is nothing to change yet");
        if (asked.wasDone && progress->Record.Version == wanted.Version + 1)
            return UserSettingsResult{progress->Record};
        if (wanted.Version != progress->Record.Version) {
            asked.code = ReturnCode::NotLatestVersion;
            return UserSettingsResult{.UserSettings = progress->Record,
                                      .WasTaken = asked.wasDone || Contains(progress->Taken, wanted.Id)};
        }
        Json document = Json::Object{{"privateSettings", std::move(progress->Record.PrivateSettings)},
                                     {"publicSettings", std::move(progress->Record.PublicSettings)}};
        HashtableDifference::Apply(document, wanted.Set, wanted.Unset);
        progress->Record.PrivateSettings = document["privateSettings"];
        progress->Record.PublicSettings = document["publicSettings"];
        ++progress->Record.Version;
        constexpr size_t mostRemembered = 100;
        if (progress->Taken.size() == mostRemembered) progress->Taken.erase(progress->Taken.begin());
        if (!wanted.Id.empty()) progress->Taken.push_back(wanted.Id);
        Keep(service, asked, *progress);
        return UserSettingsResult{progress->Record};
    });
}

}  // namespace service
