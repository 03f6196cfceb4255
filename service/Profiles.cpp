/*
 * Keeps each profile under its owner, a user or a device, with a second record that leads from the
 * profile's id back to that owner. Whoever asks for himself is found by owner, everybody else by
 * id through that second record. So both records have to be written and deleted together, which
 * saving and deleting here do.
 */
#include "service/Profiles.h"

#include "engine/base/DateTime.h"
#include "service/Contests.h"
#include "service/Others.h"
#include "service/Teams.h"

namespace service {

using backend::ProfileDTO;
using backend::ReturnCode;

// As the data has it, without limits; LevelOf brings it into range.
static int64_t StatedLevel(const Json& publicData) { return publicData["userProgression"]["progress"].Int(); }

const std::string& PlaceOfProfile(const Records& records, const Asked& asked) {
    // The device's profile counts only while the user has none. If neither has one, the owner's
    // place is the answer.
    const bool isDevices = !records.Find<Profile>(OwnerOf(asked)) && records.Find<Profile>(asked.device);
    return isDevices ? asked.device : OwnerOf(asked);
}

ProfileDTO OwnProfile(Service& service, const Asked& asked) {
    const std::string& place = PlaceOfProfile(service.records, asked);
    const auto profile = service.records.Find<Profile>(place);
    if (!profile) throw Refusal(ReturnCode::ProfileMissing, "There is no profile yet");
    if (!service.records.Find<ProfileOwner>(profile->Record.Id))  // made before others could see it
        SaveProfile(service.records, place, *profile);
    return profile->Record;
}

std::optional<ProfileDTO> FindProfile(const Records& records, const std::string& id, int64_t now) {
    // These are told by their id alone, so no record is looked up for them.
    if (const auto other = OtherPlayer::OfProfile(id)) return other->Profile(now);
    auto profile = records.Find<Profile>(OwnerOfProfile(records, id));
    if (!profile) return std::nullopt;
    profile->Record.UserId.reset();
    profile->Record.DeviceId.clear();
    // Others see the limited level: a stated -3 is shown as 0. The data is touched only if the two
    // differ.
    if (Json& data = profile->Record.PublicData; LevelOf(profile->Record) != StatedLevel(data))
        data["userProgression"]["progress"] = LevelOf(profile->Record);
    return std::move(profile->Record);
}

// An honest face has 340 bytes. After a megabyte of them, whoever comes again comes by his name.
std::optional<ProfileDTO> Faces::Of(const std::string& id) {
    constexpr size_t mostBytes = 1 << 20;
    const auto [place, isNew] = known.try_emplace(id);
    Face& face = place->second;
    // Who isn't found is remembered too, with no profile and 0 bytes, so he isn't looked up again.
    if (isNew && (face.profile = FindProfile(records, id, now)))
        face.bytes = JsonSerializer::Encode(*face.profile).size();
    // Repeated faces count as well, since each adds to the answer.
    told += face.bytes;
    if (!face.profile || isNew || told <= mostBytes) return face.profile;
    return ProfileDTO{.Id = id, .UserName = face.profile->UserName};
}

void SaveProfile(Records& records, const std::string& owner, const Profile& profile) {
    records.Save(owner, profile);
    records.Save(profile.Record.Id, ProfileOwner{owner});
}

void DeleteProfile(Service& service, const std::string& owner) {
    const auto profile = service.records.Find<Profile>(owner);
    if (!profile) return;
    // Refers into the copy held here, so it outlasts the deletions below. The profile goes last:
    // if a step before it throws, another call still finds the id.
    const std::string& id = profile->Record.Id;
    service.teams->Forget(id);
    service.contests->Forget(id);
    service.records.Delete<ReceivedItems>(id);
    service.records.Delete<ProfileOwner>(id);
    service.records.Delete<Profile>(owner);
}

std::string OwnerOfProfile(const Records& records, const std::string& id) {
    return records.Get<ProfileOwner>(id).Owner;
}

int LevelOf(const ProfileDTO& profile) {
    // Limited as 64 bits and only then narrowed, so a huge number can't wrap around to a small or
    // negative level.
    return static_cast<int>(std::clamp<int64_t>(StatedLevel(profile.PublicData), 0, NumberOfLevels()));
}

std::string TimeText(double seconds) { return engine::DateTime::FromUnix(seconds).Format("yyyy-MM-ddTHH:mm:ssZ"); }

}  // namespace service
