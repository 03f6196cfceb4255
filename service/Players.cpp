/*
 * Answers what a device asks about itself, its user, his profile and his inbox, and keeps the
 * records behind that. A request comes from a device and perhaps a user; what belongs to the
 * player lies below one of the two, and LogIn and TakeAlong move it from the device to the user.
 * Device and User each hold a round number, and a login counts only while the two agree. Deletions
 * are also written to a file beside the records, from which DeleteUsersAgain repeats them if the
 * records are older than that file.
 */
#include "service/Players.h"

#include <fstream>

#include "engine/base/Collections.h"
#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "engine/base/Text.h"
#include "engine/base/Threads.h"
#include "game/backend/Appearance.h"
#include "service/Backups.h"
#include "service/Profiles.h"
#include "service/SignIn.h"
#include "service/Support.h"
#include "service/Teams.h"

namespace service {

using namespace backend;

// Returns a reference into `asked`, which has to outlive it.
const std::string& OwnerOf(const Asked& asked) { return asked.user.empty() ? asked.device : asked.user; }

// Raising a user's round logs out his devices without touching their records: with the user at 4,
// a device that still has 3 gets an empty answer here. So does a device whose user has been
// deleted.
std::string UserOn(const Records& records, const Device& device) {
    const auto user = records.Find<User>(device.User);
    return user && user->Round == device.Round ? device.User : "";
}

Beginning BeginningOf(const Records& records, const Asked& asked) {
    const Device device = records.Get<Device>(asked.device);
    // Player comes before LatestUser: the days follow the progress that is on the device, not the
    // latest login.
    const std::string& latest = device.Player.empty() ? device.LatestUser : device.Player;
    const std::string& player = asked.user.empty() ? latest : asked.user;
    const User user = records.Get<User>(player);
    // No user with a known beginning, so the device stands for itself.
    if (user.FirstSeen == 0) return {asked.device, device.FirstSeen};
    return {user.FirstDevice.empty() ? player : user.FirstDevice,
            user.DaysSince == 0 ? user.FirstSeen : user.DaysSince};
}

// An owner without any record comes out as 0, which HadPlayedForADay takes for long ago.
int64_t PlaysSince(const Records& records, const std::string& owner) {
    const auto user = records.Find<User>(owner);
    return user ? user->FirstSeen : records.Get<Device>(owner).FirstSeen;
}
bool HadPlayedForADay(const Records& records, const std::string& owner, int64_t time) {
    return PlaysSince(records, owner) <= time - engine::oneDay;
}

// The ids and the time of the first meeting are settled here; a later registration replaces only
// Info, PushEnabled and the country.
Device MeetDevice(Service& service, const Asked& asked) {
    if (auto known = service.records.Find<Device>(asked.device)) return *known;
    const std::string& installId = asked.context["installId"].Text();
    const Device device{.Record = {.Id = service.NewId(),
                                   .InstallId = installId.empty() ? service.NewId() : installId,
                                   .PlayerId = service.NewId(),
                                   .CountryCode = "GB"},
                        .FirstSeen = asked.now};
    service.records.Save(asked.device, device);
    return device;
}

// A service on the web would know it by the address.
static std::string CountryOf(std::string_view language) {
    constexpr std::pair<std::string_view, const char*> countries[] = {
        {"Chinese", "CN"}, {"Czech", "CZ"},     {"Danish", "DK"},  {"Dutch", "NL"},
        {"French", "FR"},  {"German", "DE"},    {"Italian", "IT"}, {"Japanese", "JP"},
        {"Korean", "KR"},  {"Norwegian", "NO"}, {"Polish", "PL"},  {"Portuguese", "PT"},
        {"Russian", "RU"}, {"Spanish", "ES"},   {"Swedish", "SE"}, {"Turkish", "TR"}};
    // Only the beginning has to fit, so "ChineseSimplified" gives CN. A language that isn't
    // listed, such as English, ends at GB.
    for (auto& [name, code] : countries)
        if (language.starts_with(name)) return code;
    return "GB";
}

static void AddDevices(Service& service) {
    service.On(CreateOrUpdateDevice, [&](Asked& asked, const CreateOrUpdateDeviceParameters& wanted) {
        // Both checks stand before MeetDevice, so a refused registration saves no device here.
        if (wanted.Device.Uid != asked.device)
            throw Refusal(ReturnCode::AuthenticatedDataNotAllowed, "A device can register only itself");
        constexpr size_t mostBytes = 4000;
        if (JsonSerializer::Encode(wanted.Device).size() > mostBytes)
            throw Refusal(ReturnCode::ValidationError, "No device is so hard to describe");
        Device device = MeetDevice(service, asked);
        device.Info = wanted.Device;
        device.Record.PushEnabled = wanted.Device.PushEnabled;
        device.Record.CountryCode = CountryOf(wanted.Device.SystemLanguage);
        service.records.Save(asked.device, device);
        return CreateOrUpdateDeviceResult{device.Record};
    });
}

// Who has logged in on this device with another account moves to this one, with all that he has. The former one still
// leads to him: the answer may get lost, and then he comes back with that.
static bool IsMove(Service& service, const Asked& asked, const Account& account, const UserInformationDTO& info) {
    // Without a user `current` is empty, and a missing MigrateFromExternalId counts as empty too.
    // The two would match, which is why asked.user is checked as well. An account that leads to
    // him already makes an ordinary login, not a move.
    const CloudUserDTO current = service.records.Get<User>(asked.user).Record;
    return info.MigrateFromExternalId.value_or("") == current.ExternalId && !asked.user.empty() &&
           account.User != asked.user;
}

// Of two the account's stays. But his newer phone may have made that by itself: it doesn't take him out of his team.
static void TakeProfileAlong(Service& service, const std::string& device, const std::string& user, bool hadNoAccount) {
    auto& records = service.records;
    const auto isInTeam = [&](const Profile& one) { return service.teams->TeamOf(one.Record.Id).has_value(); };
    auto own = records.Find<Profile>(device);
    const auto his = records.Find<Profile>(user);
    // The phone's profile wins only if no account's progress was there before, it is at least as
    // old as his, and it is in a team while his is not. Then his is deleted first, which makes the
    // place free.
    const bool isOlder = hadNoAccount && own && his && own->FirstSeen <= his->FirstSeen;
    if (isOlder && isInTeam(*own) && !isInTeam(*his)) DeleteProfile(service, user);
    // Looked up again, since the line above may have deleted his.
    if (!own || records.Find<Profile>(user)) return DeleteProfile(service, device);
    own->Record.UserId = user;
    SaveProfile(records, user, *own);
    // Only the record below the device goes. The profile lives on below the user, with the same
    // id.
    records.Delete<Profile>(device);
}

// Bought on the web, and not fetched yet.
static void MovePurchases(Records& records, const std::string& from, const std::string& to) {
    auto own = records.Find<Purchases>(from);
    if (!own) return;
    // What waits below `to` already stays, and the rest is added behind it. The two owners must
    // differ, or the last line would delete the sum.
    Purchases all = records.Get<Purchases>(to);
    std::ranges::move(own->Waiting, std::back_inserter(all.Waiting));
    records.Save(to, all);
    records.Delete<Purchases>(from);
}

void TakeAlong(Service& service, const Asked& asked, const std::string& user) {
    auto& records = service.records;
    const std::string& device = asked.device;
    Device known = records.Get<Device>(device);
    // The former Player tells TakeProfileAlong whether an account's progress has been on this
    // device, so it has to be kept before it is overwritten.
    const std::string before = std::exchange(known.Player, user);
    if (before != user) records.Save(device, known);
    TakeProfileAlong(service, device, user, before.empty());
    MovePurchases(records, device, user);
    Letters(service.file).Move(device, user);
    Backups(service.file).Move(device, user);
}

// It stays the same as long as he is logged in there, also when a new round begins: he may not hear that answer.
static const std::string& SecretOn(Service& service, Device& device, const User& user) {
    // UserOn compares with the saved user, so LogIn calls this before it saves him or changes
    // device.User and device.Round. With the saved round at 3 and the new one at 4, the device
    // still counts as logged in and keeps its secret. A login that has no secret of its own yet
    // gets one, and the user's shared secret becomes the former one.
    if (UserOn(service.records, device) != user.Record.Id)
        device.Secret = device.FormerSecret = {};
    else if (device.Secret.empty())
        device.FormerSecret = user.Record.AuthSecret;
    if (device.Secret.empty()) device.Secret = service.NewId();
    return device.Secret;
}

// Proves the account, finds or makes its user, begins a new round if needed, fills in the user,
// and then saves user, account and device. The refusals in it stand before the first save, so a
// login that they stop leaves no half-made user behind.
static CreateOrUpdateUserResult LogIn(Service& service, const Asked& asked,
                                      const CreateOrUpdateUserParameters& wanted) {
    const UserInformationDTO& info = wanted.User;
    constexpr size_t longestName = 200;
    if (info.ExternalId.empty()) throw Refusal(ReturnCode::InvalidOrMissingDataInBody, "Which account is this?");
    if (std::max(info.ExternalId.size(), info.AccountType.size()) > longestName)
        throw Refusal(ReturnCode::ValidationError, "No account is called so");
    const std::string name = info.AccountType + "/" + info.ExternalId;
    Account account = service.records.Get<Account>(name);
    const std::string token = engine::ToHex(engine::Sha256(info.AccessToken));
    const bool isFirst = account.Token.empty();
    const SignInKeys keys(service.Folder());
    // With keys for this type of account the provider's proof decides, and the stored digest
    // counts for nothing. Without them the first token is believed, and later the same one has to
    // come again.
    const bool isProven = keys.HasAnyFor(info.AccountType)
                              ? keys.Prove(info.AccountType, info.ExternalId, info.AccessToken, asked.now)
                              : isFirst || account.Token == token;
    // His phone renews the tokens of his accounts. A new one proves nothing elsewhere.
    const bool isHere = !asked.user.empty() && account.User == asked.user;
    if (info.AccessToken.empty() || (!isProven && !isHere))
        throw Refusal(ReturnCode::InvalidFacebookAccessToken, "Nothing proves that this account is his");
    // A renewed token that passed because of isHere isn't stored. So without keys it doesn't open
    // the account on a phone where he isn't logged in.
    if (isFirst) account.Token = token;
    const bool isMove = IsMove(service, asked, account, info);
    // A move can only give a user to an account that has none; two users are not merged.
    if (isMove && !account.User.empty())
        throw Refusal(ReturnCode::ExternalIDMigrationConflict, "Both accounts have a user");
    if (isMove) account.User = asked.user;
    if (account.User.empty()) {
        if (service.IsNearlyFull()) throw Refusal(ReturnCode::UnexpectedError, "The disk has no room for anybody new");
        account.User = service.NewId();
    }

    Device device = service.records.Get<Device>(asked.device);
    User user = service.records.Get<User>(account.User);
    constexpr size_t mostAccounts = 20;  // he is read and written with all of them at each login
    if (isMove && user.Accounts.size() >= mostAccounts)
        throw Refusal(ReturnCode::ExternalIDMigrationConflict, "He has many accounts already");
    // This device takes over the new round further down and stays logged in, while the others keep
    // the old number. The shared secrets are cleared so that they don't outlive the round.
    if (isMove || wanted.LogoutOtherDevices.value_or(false)) {
        ++user.Round;
        user.Record.AuthSecret.clear();
        device.FormerSecret.clear();
    }
    if (user.FirstSeen == 0) {
        // A phone first seen on day 10 gets its first user on day 12: his FirstSeen and DaysSince
        // are both day 10. When a second new user follows there on day 20, his FirstSeen is day
        // 20, but his DaysSince is day 10, taken from the first. This has to happen before
        // Record.Id is set, since isAnother looks for an empty one.
        user.DaysSince = BeginningOf(service.records, asked).time;
        // Whoever played there before is the first to sign in. All others begin today, or one phone would make thousands old.
        const bool isAnother = user.Record.Id.empty() && !device.LatestUser.empty();
        user.FirstSeen = isAnother ? asked.now : device.FirstSeen;
        user.FirstDevice = asked.device;
    }
    // SecretOn compares this id with the user on the device, so it must be filled in before that
    // call.
    user.Record.Id = account.User;
    user.Record.ExternalId = info.ExternalId;
    user.Record.DisplayName = engine::FirstCharacters(info.DisplayName, longestName);
    user.Record.AccountType = info.AccountType;
    user.Record.PushEnabled = info.PushEnabled.value_or(false);
    if (!Contains(user.Accounts, name)) user.Accounts.push_back(name);
    // A copy, since the device's own secret belongs in the answer but not in the user's record,
    // where it would be shared.
    CloudUserDTO told = user.Record;
    told.AuthSecret = SecretOn(service, device, user);
    service.records.Save(account.User, user);
    service.records.Save(name, account);
    device.User = device.LatestUser = account.User;
    device.Round = user.Round;
    service.records.Save(asked.device, device);
    // TakeAlong reads the device from the records and may save it with a new Player. So it comes
    // after the save above, and saving this function's copy later would undo its change.
    if (service.records.Bytes<Progress>(account.User) == 0) TakeAlong(service, asked, account.User);
    return {told};
}

// LatestUser, Round and Player stay, since MayDelete and BeginningOf still go by them.
static void LogOut(Service& service, const Asked& asked) {
    Device device = service.records.Get<Device>(asked.device);
    device.User.clear();
    device.LoggedOut = asked.now;
    service.records.Save(asked.device, device);
}

// He logs out first, so that nothing of the deleted one comes back; it is still he who asks for some minutes.
static bool MayDelete(const Service& service, const Asked& asked, const std::string& user) {
    constexpr int64_t someMinutes = 600;
    const Device device = service.records.Get<Device>(asked.device);
    // The check for an empty user matters: a device on which nobody has signed in has an empty
    // LatestUser, which would match. A device whose round has ended may not delete him either.
    if (user.empty() || device.LatestUser != user || device.Round != service.records.Get<User>(user).Round)
        return false;
    // With LoggedOut at 1000 he may still ask up to and including 1600.
    return device.User == user || (device.User.empty() && asked.now <= device.LoggedOut + someMinutes);
}

// Also used with the id of a phone that has no user: then the list of accounts is empty, and the
// rest goes by that id. The user's record is deleted last, since his accounts are found through
// it.
static void DeleteUser(Service& service, const std::string& id) {
    for (auto& account : service.records.Get<User>(id).Accounts) service.records.Delete<Account>(account);
    service.records.Delete<Progress>(id);
    service.LookForCopiesOfProgress();
    Letters(service.file).Delete(id, service.Folder());
    // Also pictures of letters that are forgotten: once nobody waits, since there may be many of others.
    engine::MainThread::Post([folder = FolderOfLetters(service.Folder()), his = KeyOfPictures(service, id) + "_*"] {
        // The folder and the pattern were worked out when this was posted, before the user's
        // record was deleted, and the lambda owns both. So it needs neither him nor the service
        // when it runs.
        for (auto& picture : engine::Files::List(folder, his)) engine::Files::Delete(folder + "/" + picture);
    });
    Backups(service.file).Delete(id);
    DeleteProfile(service, id);
    service.records.Delete<User>(id);
}

// An entry is the time, the user and the device, such as "1767225600 u1 phone1".
static std::string FileOfDeleted(const Service& service) { return service.Folder() + "/deleted-users"; }

// How far this world has followed that file. A copy of it knows less, so it goes on from there.
static void NoteDeletions(Service& service, int64_t bytes) {
    service.file.Do("INSERT OR REPLACE INTO fact VALUES ('deletions', ?)", bytes);
}

// On the copy's day he may have played without an account: then all lies below his phone, which has never signed in.
void DeleteUsersAgain(Service& service) {
    const int64_t length = std::max<int64_t>(engine::Files::Length(FileOfDeleted(service)), 0);
    // Both numbers count bytes. Records without this note begin at 0.
    const int64_t followed =
        std::stoll(service.file.Find("SELECT value FROM fact WHERE name = 'deletions'").value_or("0"));
    if (followed == length) return;
    std::ifstream lines(FileOfDeleted(service), std::ios::binary);
    // With 120 bytes followed and a length of 200, only the last 80 are read. A file shorter than
    // the note can't be the one that was followed, so it is read from its beginning.
    lines.seekg(followed < length ? followed : 0);
    int64_t time = 0;
    for (std::string line, id, phone; std::getline(lines, line);) {
        std::istringstream entry(line);
        // Blank lines and those without all three parts are skipped. The phone is whatever follows
        // the single space after the user, so it may contain spaces itself.
        if (!(entry >> time >> id) || entry.get() != ' ' || !std::getline(entry, phone)) continue;
        // An entry that is read a second time finds no user here, and nothing more happens to him.
        if (service.records.Find<User>(id)) {
            MovePurchases(service.records, id, phone);
            DeleteUser(service, id);
        }
        const auto guest = service.records.Find<Profile>(phone);
        // A profile that began at or after the deletion stays, and so does one on a phone where
        // somebody has signed in.
        if (guest && guest->FirstSeen < time && service.records.Get<Device>(phone).LatestUser.empty())
            DeleteUser(service, phone);
    }
    // Noted only after the last entry: if the work stops halfway, the next call begins at the old
    // place again.
    NoteDeletions(service, length);
}

static void AddUsers(Service& service) {
    service.On(CreateOrUpdateUser,
               [&](Asked& asked, const CreateOrUpdateUserParameters& wanted) { return LogIn(service, asked, wanted); });
    service.On(LogoutFromDeviceUser, [&](Asked& asked, const NullParameters&) {
        LogOut(service, asked);
        return NullResult();
    });
    service.On(UserDelete, [&](Asked& asked, const UserDeleteParameters& wanted) {
        if (!MayDelete(service, asked, wanted.UserId))
            throw Refusal(ReturnCode::AuthenticatedDataNotAllowed, "A user can be deleted only where he has logged in");
        auto& records = service.records;
        if (!records.Find<User>(wanted.UserId) && !records.Find<Profile>(asked.device))
            return NullResult();  // he is gone
        // Else the line might fit, and not the change: he would be deleted later, though he was told that it had failed.
        if (service.IsNearlyFull()) throw Refusal(ReturnCode::UnexpectedError, "The disk has no room to note this");
        const std::string file = FileOfDeleted(service);
        // The last line may have broken off with the machine's power.
        engine::Files::Append(file, fmt::format("\n{} {} {}\n", asked.now, wanted.UserId, asked.device));
        // The entry is in the file before anything is deleted. If the work breaks off before this
        // note is kept, the file is longer than noted, and DeleteUsersAgain carries out the
        // deletion.
        NoteDeletions(service, engine::Files::Length(file));
        MovePurchases(records, wanted.UserId, asked.device);  // what is on this phone stays his
        DeleteUser(service, wanted.UserId);
        // The phone may have a profile below its own id, which DeleteUser, called with the user's
        // id, leaves alone.
        DeleteProfile(service, asked.device);
        LogOut(service, asked);
        return NullResult();
    });
}

static Profile ProfileOf(const Service& service, const Asked& asked) {
    auto profile = service.records.Find<Profile>(PlaceOfProfile(service.records, asked));
    if (!profile) throw Refusal(ReturnCode::ProfileMissing, "There is no profile yet");
    return std::move(*profile);
}

static void AddProfiles(Service& service) {
    service.On(GetProfile,
               [&](Asked& asked, const NullParameters&) { return ProfileResult{ProfileOf(service, asked).Record}; });
    // What a request leaves out stays as it is.
    auto change = [&](Asked& asked, const CreateOrUpdateProfileParameters& wanted, Profile profile) {
        constexpr int longestName = 24;
        constexpr size_t mostPublicData = 600;  // an honest one has 100, and it comes with each of his words to others
        constexpr size_t mostOfAvatar = 2000;   // addresses of pictures may be long
        ProfileDTO& record = profile.Record;
        const std::string name = engine::FirstCharacters(wanted.UserName, longestName);
        // A name that he has already passes unchanged, even if it would be forbidden as a new one.
        // A forbidden new name is refused if the profile exists; otherwise the profile is made all
        // the same, and he is called "Player".
        const bool mayBeCalledSo =
            name.empty() || name == record.UserName || !(SeemsToBeTheTeam(name) || HasNothingToSee(name));
        if (!mayBeCalledSo && !record.Id.empty()) throw Refusal(ReturnCode::ValidationError, "This name is forbidden");
        // Only a value with a colon is checked as an address; one like "Face07" passes.
        if (wanted.Avatar && wanted.Avatar->Value.contains(':') && !IsPictureOfGoogle(wanted.Avatar->Value))
            throw Refusal(ReturnCode::ValidationError, "Nobody would look at a picture from there");
        // Both limits count the written JSON, with its keys and quotes, not the bare values.
        if (wanted.PublicData.Write().size() > mostPublicData ||
            (wanted.Avatar && JsonSerializer::ToJson(*wanted.Avatar).Write().size() > mostOfAvatar))
            throw Refusal(ReturnCode::ValidationError, "This is more than others need to know of him");
        // Reached only after the checks above. The id and FirstSeen are set once and stay through
        // later changes.
        if (record.Id.empty()) {
            record.Id = service.NewId();
            profile.FirstSeen = asked.now;
        }
        if (!name.empty()) record.UserName = mayBeCalledSo ? name : "Player";
        if (wanted.Avatar) record.Avatar = wanted.Avatar;
        if (!wanted.PublicData.IsNull()) record.PublicData = wanted.PublicData;
        const std::string& place = PlaceOfProfile(service.records, asked);
        if (place == asked.user) record.UserId = asked.user;
        const CloudDeviceDTO device = service.records.Get<Device>(asked.device).Record;
        record.DeviceId = device.Id;  // never the uid, which signs what the device asks: others read this
        // Derived from the language that the device registered with, not from this request.
        record.Country = device.CountryCode;
        record.LastActiveAt = TimeText(static_cast<double>(asked.now));
        SaveProfile(service.records, place, profile);
        return ProfileResult{record};
    };
    // `change` is copied into both handlers, since the local one is gone by the time they run.
    service.On(CreateProfile, [&, change](Asked& asked, const CreateOrUpdateProfileParameters& wanted) {
        // His name would stay with whoever plays there next.
        if (asked.user.empty() && !asked.context["userId"].Text().empty())
            throw Refusal(ReturnCode::NotAllowedOperation, "He was logged out, and has yet to hear of it");
        // Starts from the existing profile if there is one, so creating it twice changes it and
        // keeps its id. UpdateProfile uses ProfileOf instead, which refuses if there is none.
        return change(asked, wanted, service.records.Get<Profile>(PlaceOfProfile(service.records, asked)));
    });
    service.On(UpdateProfile, [&, change](Asked& asked, const CreateOrUpdateProfileParameters& wanted) {
        return change(asked, wanted, ProfileOf(service, asked));
    });
}

static void AddInbox(Service& service) {
    service.On(GetProfileInbox, [&](Asked& asked, const NullParameters&) {
        const auto profile = service.records.Find<Profile>(PlaceOfProfile(service.records, asked));
        if (!profile) return InboxGetResult();
        // Comes before the items are read, so that whatever it adds to them is in this answer
        // already.
        service.teams->CatchUp(profile->Record.Id, asked.now);
        return InboxGetResult{service.records.Get<ReceivedItems>(profile->Record.Id).Items};
    });
    service.On(UseProfileInboxItem, IfLost::UntilHeard, [&](Asked& asked, const InboxUseItemParameters& wanted) {
        const std::string me = OwnProfile(service, asked).Id;
        auto received = service.records.Get<ReceivedItems>(me);
        // Nothing erased means that the item isn't there any more, and so it can't be used twice.
        if (!std::erase_if(received.Items, [&](auto& item) { return item.Id == wanted.InboxItemId; }))
            throw Refusal(ReturnCode::NotAllowedOperation, "It was used before");
        service.records.Save(me, received);
        // Has to follow the save, or the note about the whole inbox would remain beside the one
        // for this item.
        service.records.changed.clear();  // not the whole inbox: the next one that he uses is another matter
        service.records.NoteChange("ReceivedItem", wanted.InboxItemId);
        return NullResult();
    });
}

// The handlers hold the service by reference, so it must outlive them.
void AddPlayers(Service& service) {
    AddDevices(service);
    AddUsers(service);
    AddProfiles(service);
    AddInbox(service);
}

}  // namespace service
