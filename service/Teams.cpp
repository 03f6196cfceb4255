/*
 * Keeps teams in SQLite tables and answers the requests about them: founding, changing, joining,
 * leaving, asking to be let in and inviting. A handler finds the caller's profile, checks what he
 * may do with Owned or MayEnter, writes the rows, and tells TeamLife what has happened. Whoever
 * comes in passes through Enter, and whoever goes passes through Leave, which also finds a new
 * owner or deletes an empty team. Requests and invitations share the table knock, where an empty
 * inviter marks a request. Handlers let a team live on with GoOn or CatchUp before they let
 * somebody in or show him his own team.
 */
#include "service/Teams.h"

#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "engine/base/Text.h"
#include "game/backend/Appearance.h"
#include "game/foundation/Texts.h"
#include "service/Others.h"
#include "service/TeamLife.h"

namespace service {

using namespace backend;
using namespace backend::team_refusals;
using engine::Row;

// ---- Tables ----

static constexpr const char* tables[] = {
    "CREATE TABLE IF NOT EXISTS team (id TEXT PRIMARY KEY, number INTEGER, name TEXT, description TEXT, banner TEXT, "
    "isClosed INTEGER, level INTEGER, owner TEXT, country TEXT, settings TEXT, lived INTEGER)",
    "CREATE TABLE IF NOT EXISTS member (profile TEXT PRIMARY KEY, team TEXT, since INTEGER, seen INTEGER)",
    "CREATE INDEX IF NOT EXISTS memberTeam ON member (team)",
    "CREATE TABLE IF NOT EXISTS entry (profile TEXT, time INTEGER)",  // into a team
    "CREATE INDEX IF NOT EXISTS entryProfile ON entry (profile, time)",
    "CREATE TABLE IF NOT EXISTS removal (team TEXT, profile TEXT, time INTEGER, PRIMARY KEY (team, profile)) WITHOUT "
    "ROWID",
    "CREATE INDEX IF NOT EXISTS removalProfile ON removal (profile)",
    // Somebody asks to be let in, or is invited.
    "CREATE TABLE IF NOT EXISTS knock (id TEXT PRIMARY KEY, team TEXT, profile TEXT, inviter TEXT, time INTEGER)",
    "CREATE INDEX IF NOT EXISTS knockTeam ON knock (team)",
    "CREATE INDEX IF NOT EXISTS knockProfile ON knock (profile)",
    "CREATE INDEX IF NOT EXISTS knockInviter ON knock (inviter)",
    // By which of these a member has come in.
    "CREATE TABLE IF NOT EXISTS admitted (profile TEXT PRIMARY KEY, knock TEXT) WITHOUT ROWID",
    "CREATE TABLE IF NOT EXISTS declined (profile TEXT PRIMARY KEY, time INTEGER) WITHOUT ROWID",  // an invitation
    "CREATE TABLE IF NOT EXISTS message (id INTEGER PRIMARY KEY AUTOINCREMENT, team TEXT, time REAL, sender TEXT, "
    "type TEXT, text TEXT)",
    "CREATE INDEX IF NOT EXISTS messageTeam ON message (team, id)",
    "CREATE INDEX IF NOT EXISTS messageSender ON message (sender, time)",
    // Asked for: lives if there are no tiers.
    "CREATE TABLE IF NOT EXISTS plea (id TEXT PRIMARY KEY, team TEXT, profile TEXT, amount INTEGER, items TEXT, "
    "tiers TEXT, time INTEGER, isOpen INTEGER)",
    "CREATE INDEX IF NOT EXISTS pleaTeam ON plea (team, isOpen)",
    "CREATE INDEX IF NOT EXISTS pleaProfile ON plea (profile, time)",
    "CREATE TABLE IF NOT EXISTS help (plea TEXT, sender TEXT, time INTEGER, PRIMARY KEY (plea, sender)) WITHOUT ROWID",
    "CREATE INDEX IF NOT EXISTS helpSender ON help (sender, time)",
    // From one to all others, and who has had it.
    "CREATE TABLE IF NOT EXISTS gift (id TEXT PRIMARY KEY, team TEXT, profile TEXT, source TEXT, time INTEGER)",
    "CREATE INDEX IF NOT EXISTS giftTeam ON gift (team, time)",
    "CREATE INDEX IF NOT EXISTS giftProfile ON gift (profile, time)",
    "CREATE TABLE IF NOT EXISTS taken (gift TEXT, profile TEXT, PRIMARY KEY (gift, profile)) WITHOUT ROWID",
    "CREATE INDEX IF NOT EXISTS takenProfile ON taken (profile)",
    // Help with a level, and who has tried it.
    "CREATE TABLE IF NOT EXISTS hardLevel (id TEXT PRIMARY KEY, team TEXT, profile TEXT, levels TEXT, level INTEGER, "
    "attempts INTEGER, time INTEGER, isClaimed INTEGER)",
    "CREATE INDEX IF NOT EXISTS hardLevelTeam ON hardLevel (team, isClaimed)",
    "CREATE INDEX IF NOT EXISTS hardLevelProfile ON hardLevel (profile)",
    "CREATE TABLE IF NOT EXISTS attempt (hardLevel TEXT, profile TEXT, hasPassed INTEGER, time INTEGER, PRIMARY KEY "
    "(hardLevel, profile)) WITHOUT ROWID"};

// The tables come first, then life, then the endpoints, whose handlers use both. These handlers
// hold this object by its address, so it must stay where it is for as long as they can be called.
Teams::Teams(Service& service) : file(service.file), service(service) {
    for (auto* table : tables) file.Do(table);
    // The CREATE above names no senderSince and leaves a table that exists as it is, so the column
    // is added here. SQLite has no IF NOT EXISTS for a column, and a second ALTER would fail; so
    // the table's columns are looked through first. Rows that are there already get 0, which
    // counts as having played for more than a day.
    if (!file.Find("SELECT name FROM pragma_table_info('knock') WHERE name = 'senderSince'"))
        file.Do("ALTER TABLE knock ADD COLUMN senderSince INTEGER DEFAULT 0");
    life = std::make_unique<TeamLife>(*this);
    AddEndpoints();
    AddMembership();
    AddJoinRequests();
    AddInviting();
    AddInvitations();
    AddInboxCount();
    AddRankings();
    AddChat();
    AddHelp();
    AddBoosterHelp();
    AddGifts();
    AddLevelHelp();
}
// Stands here and not in the header because a unique_ptr can delete a TeamLife only where the
// whole class is known.
Teams::~Teams() = default;

// ReadTeam reads these columns by their place, so both must change together. The settings are left
// out, as they may be long: SettingsOf fetches them when they are asked for. The space at the end
// lets a WHERE follow directly.
static constexpr std::string_view columns =
    "SELECT id, number, name, description, banner, isClosed, level, owner, country, lived FROM team ";

// The fields stand in the order in which Team declares them, as C++ demands here, not in that of
// the columns. So the places jump: isClosed is column 5, though it comes after owner and country,
// 7 and 8.
static Team ReadTeam(const Row& row) {
    return {.id = row.Text(0),
            .number = row.Int(1),
            .name = row.Text(2),
            .description = row.Text(3),
            .banner = row.Text(4),
            .owner = row.Text(7),
            .country = row.Text(8),
            .isClosed = row.Int(5) != 0,
            .requiredLevel = static_cast<int>(row.Int(6)),
            .livedUntil = row.Int(9)};
}

// The id is the primary key, so the callback runs at most once; when it doesn't run, the result
// stays empty.
std::optional<Team> Teams::Find(const std::string& id) const {
    std::optional<Team> found;
    file.Each(std::string(columns) + "WHERE id = ?", [&](const Row& row) { found = ReadTeam(row); }, id);
    return found;
}

// A profile has at most one row in member, so there is one team or none. The result is a copy:
// after Leave, Enter or GoOn it still tells how the team was before.
std::optional<Team> Teams::TeamOf(const std::string& profile) const {
    const auto id = file.Find("SELECT team FROM member WHERE profile = ?", profile);
    return id ? Find(*id) : std::nullopt;
}

// The last Monday at midnight, UTC. The fifth of January 1970 was a Monday, four days after time
// 0. For now = 1000000, 654400 seconds have gone by since then, which is one week and 49600
// seconds; taking these off gives 950400, the start of the twelfth.
static int64_t WeekOf(int64_t now) {
    constexpr int64_t day = 86400, monday = 4 * day;  // the first of 1970
    return now - (now - monday) % (7 * day);
}

// What others do is worked out only where somebody looks; but they help their team as much everywhere.
std::vector<TeamMember> Teams::MembersOf(const std::string& team) const {
    // Helps are counted from Monday on, so they start again at nothing each week, and with them
    // their part in the scores of members and teams.
    const int64_t now = static_cast<int64_t>(service.clock.Now()), week = WeekOf(now);
    std::vector<TeamMember> members;
    // Whoever has been in the team longest comes first, and the profile settles ties. Leave and
    // ReplaceLostOwner rely on this order: among members with equal claims they take the first.
    file.Each(
        "SELECT profile, seen, since, (SELECT count(*) FROM help WHERE sender = profile AND time >= ?) FROM member "
        "WHERE team = ? ORDER BY since, profile",
        [&](const Row& row) {
            const auto other = OtherPlayer::OfProfile(row.Text(0));
            const int counted = static_cast<int>(row.Int(3));
            // For one of the others the larger number counts: the helps written down in the table,
            // or those worked out for this week. They aren't added up, so a help that is in both
            // counts once.
            members.push_back(
                {row.Text(0), other ? std::max(counted, other->Helps(week, now)) : counted, row.Int(1), row.Int(2)});
        },
        week, team);
    return members;
}

// A count gives a row even for a team that has no members or doesn't exist, so there is a number
// to read, and it is 0 then.
int Teams::CountMembers(const std::string& team) const {
    return std::stoi(*file.Find("SELECT count(*) FROM member WHERE team = ?", team));
}

// Profiles that begin with "other-" don't count as players. One row is enough to know, so the
// search stops at the first.
bool Teams::HasPlayers(const std::string& team) const {
    return file.Find("SELECT profile FROM member WHERE team = ? AND profile NOT LIKE 'other-%' LIMIT 1", team)
        .has_value();
}

Json Teams::Configured(const std::string& module) const {
    return service.records.Get<ChangedConfiguration>("").Module(module, packaged);
}

// ---- Who may ----

Team Teams::Own(const std::string& profile) const {
    // Own, Owned and Wanted throw a Refusal instead of giving back nothing, so handlers can use
    // the team without a further check. Own is for what each member may do, Owned for what is left
    // to the owner, Wanted for a team named by its id.
    auto team = TeamOf(profile);
    if (!team) throw Refusal(ReturnCode::NotAllowedOperation, "Profile is not part of a team");
    return std::move(*team);
}

Team Teams::Owned(const std::string& profile) const {
    Team team = Own(profile);
    if (team.owner != profile) throw Refusal(ReturnCode::NotAllowedOperation, "Only its owner can do this");
    return team;
}

Team Teams::Wanted(const std::string& id) const {
    auto team = Find(id);
    if (!team) throw Refusal(ReturnCode::NotFound, "There is no such team");
    return std::move(*team);
}

// Throws the first reason that stands in the way and gives back nothing if there is none. It
// writes nothing, so it may be asked before anything else is done. As it refuses whoever is in a
// team, he must have left that before this can succeed.
void Teams::MayEnter(const ProfileDTO& profile, const Team& team, int64_t now) const {
    constexpr int mostADay = 10;
    if (IsShutOut(profile.Id, team.id, now)) throw Refusal(ReturnCode::NotAllowedOperation, removedBefore);
    if (CountMembers(team.id) >= mostTeamMembers) throw Refusal(ReturnCode::NotAllowedOperation, full);
    if (LevelOf(profile) < team.requiredLevel) throw Refusal(ReturnCode::NotAllowedOperation, levelTooLow);
    // Entries stay when he leaves, so coming and going in turn counts too, and so does founding a
    // team, which also passes through Enter. With ten in the last 24 hours the eleventh is
    // refused, until the oldest is a day old.
    const auto today = file.Find("SELECT count(*) FROM entry WHERE profile = ? AND time > ?", profile.Id, now - oneDay);
    if (std::stoi(*today) >= mostADay) throw Refusal(ReturnCode::NotAllowedOperation, tooManyTeams);
    // At the end: so he learns what else is in the way before he leaves his own.
    if (TeamOf(profile.Id)) throw Refusal(ReturnCode::NotAllowedOperation, inTeam);
}

// Builds a piece of SQL, not a value: who, team and since are pasted in as they are. So they must
// be names of columns or placeholders, never text that came with a request. The member's columns
// carry their table's name, as a query around this may have its own profile and team.
static std::string IsNoMember(std::string_view who, std::string_view team, const std::string& since) {
    return fmt::format(
        "({0} NOT LIKE 'other-%' AND NOT EXISTS (SELECT 1 FROM member WHERE member.profile = {0} AND member.team = "
        "{1}{2}))",
        who, team, since);
}
// True in a query where who isn't in the team now. One of the others is never gone by this rule,
// whatever the table says.
std::string Teams::IsGone(std::string_view who, std::string_view team) { return IsNoMember(who, team, ""); }
// True where who had not been in the team for a whole day at that time, which includes whoever
// isn't in it at all. Who came at 100000 is new at 150000, since 150000 - 86400 is 63600; from
// 186400 on he is not.
std::string Teams::IsNew(std::string_view who, std::string_view team, std::string_view time) {
    return IsNoMember(who, team, fmt::format(" AND since <= {} - 86400", time));
}

// ---- Coming and going ----

std::string Teams::Found(const std::string& owner, const TeamSettingsDTO& settings, const std::string& country,
                         int64_t now) {
    const std::string id = service.NewId();
    // The first team gets 0: max of no rows is null, which becomes -1, and one is added. It is one
    // more than the highest there is now, so when the team with the highest number is deleted, the
    // next one founded gets that number again.
    const int64_t number = std::stoll(*file.Find("SELECT ifnull(max(number), -1) + 1 FROM team"));
    // The values have no names and must follow the order of the columns in the table. The settings
    // start as an empty object, so SettingsOf can parse them from the start, and the team has
    // lived until now.
    file.Do("INSERT INTO team VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, '{}', ?)", id, number, settings.Name,
            settings.Description, settings.Banner, settings.Type == "closed", settings.RequiredLevel, owner, country,
            now);
    Enter(id, owner, now);
    changed.insert(id);
    return id;
}

// The profile is the key of member, so this fails for somebody who still is in a team. All his
// requests and invitations go, also those for other teams, as they are settled by his coming in.
void Teams::AddMember(const std::string& team, const std::string& profile, int64_t since, int64_t seen) {
    file.Do("INSERT INTO member VALUES (?, ?, ?, ?)", profile, team, since, seen);
    file.Do("DELETE FROM knock WHERE profile = ?", profile);
}

// Counts the members itself, even where MayEnter has done so: in between, the team may have lived
// on and filled up. The number is taken before he is added, hence the one more below.
void Teams::Enter(const std::string& team, const std::string& profile, int64_t now) {
    const int others = CountMembers(team);
    if (others >= mostTeamMembers) throw Refusal(ReturnCode::NotAllowedOperation, full);
    service.records.NoteChange("Member", profile);
    AddMember(team, profile, now, now);
    file.Do("INSERT INTO entry VALUES (?, ?)", profile, now);
    Say(team, profile, "system", "profile-added", static_cast<double>(now));
    const bool isFull = others + 1 == mostTeamMembers;                     // nobody is to find it any more
    if (isFull || !OtherPlayer::OfProfile(profile)) changed.insert(team);  // who plays looks for himself there
}

// While the team has lived on, its owner may have done so already.
void Teams::LetIn(const std::string& team, const std::string& profile, int64_t now) {
    // Without this a second Enter would try to add a row for a profile that has one, or would
    // refuse him because the team is full, perhaps with himself.
    if (const auto his = TeamOf(profile); his && his->id == team) return;
    Enter(team, profile, now);
    life->Joined(team, profile, now);
}

// Remembers the request or invitation by which he came in. Its row in knock is gone by then, so
// this is how HasAdmitted can tell an answer that is sent twice from one that never was valid. A
// later admission takes the place of the former.
void Teams::Admit(const std::string& team, const std::string& profile, const std::string& knock, int64_t now) {
    LetIn(team, profile, now);
    file.Do("INSERT OR REPLACE INTO admitted VALUES (?, ?)", profile, knock);
}

// True only while he still is a member of this team: the row in admitted may outlive his stay, but
// the join with member then finds nothing.
bool Teams::HasAdmitted(const std::string& team, const std::string& knock) const {
    return file.Find("SELECT knock FROM member JOIN admitted USING (profile) WHERE team = ? AND knock = ?", team, knock)
        .has_value();
}

static constexpr int64_t lately = 14 * oneDay;

// Or plays, and doesn't look at his team.
int64_t Teams::LastThere(const TeamMember& member, int64_t now) const {
    const auto profile = FindProfile(service.records, member.profile, now);
    const auto active = engine::DateTime::ParseAny(profile ? profile->LastActiveAt : "");
    return std::max(member.seen, active ? static_cast<int64_t>(active->ToUnix()) : 0);
}

// Does nothing for somebody without a team, so it may be called twice. The team is read before his
// row is deleted, as afterwards nothing tells which one it was; the owner in it is still the
// former one, and is compared with him below.
void Teams::Leave(const std::string& profile, int64_t now) {
    const auto team = TeamOf(profile);
    if (!team) return;
    service.records.NoteChange("Member", profile);
    file.Do("DELETE FROM member WHERE profile = ?", profile);
    // His pleas and hard levels are closed, not deleted, so the rows in help and attempt that
    // point to them still have something to point to.
    file.Do("UPDATE plea SET isOpen = 0 WHERE profile = ?", profile);
    file.Do("UPDATE hardLevel SET isClaimed = 1 WHERE profile = ?", profile);
    file.Do("DELETE FROM knock WHERE inviter = ?", profile);  // he no longer speaks for this team
    Say(team->id, profile, "system", "profile-removed", static_cast<double>(now));
    life->Left(team->id, profile, now);
    if (!OtherPlayer::OfProfile(profile)) changed.insert(team->id);
    // Read only now, when he is no longer among them; else he could be handed the team that he
    // leaves, and an empty team would never be noticed.
    const auto members = MembersOf(team->id);
    if (members.empty()) {
        // These tables name the team in a column of their own. Its row in team goes last, after
        // all that refers to it.
        for (const char* table : {"message", "plea", "knock", "gift", "removal", "hardLevel", "deed"})
            file.Do(fmt::format("DELETE FROM {} WHERE team = ?", table), team->id);
        file.Do("DELETE FROM team WHERE id = ?", team->id);
    } else if (team->owner == profile) {
        // The greatest claim wins, by the order in which Claim lists its values, and among equals
        // whoever came first. Somebody always gets the team here, even if nobody in it has played
        // for long; ReplaceLostOwner is stricter.
        const auto claim = [&](auto& member) { return ClaimOf(member, now); };
        HandOver(team->id, std::ranges::max_element(members, {}, claim)->profile, now);
    }
}

// Who has just come may be a stranger who looks for teams to take.
Teams::Claim Teams::ClaimOf(const TeamMember& member, int64_t now) const {
    constexpr int64_t notLongAgo = 60 * oneDay;
    if (OtherPlayer::OfProfile(member.profile)) return Claim::NobodyPlays;
    if (member.since > now - lately) return Claim::IsNew;
    const int64_t away = now - LastThere(member, now);
    return away <= lately ? Claim::IsFriend : away <= notLongAgo ? Claim::WasFriend : Claim::HasGivenUp;
}

// She has lost her phone, or has given up the game: a friend goes on. Else the team waits for her.
void Teams::ReplaceLostOwner(const std::string& id, int64_t now) {
    constexpr int64_t patience = 21 * oneDay;
    const Team team = Wanted(id);
    const auto members = MembersOf(id);
    const auto owner = std::ranges::find(members, team.owner, &TeamMember::profile);
    // Nothing changes while she has been there within 21 days. An owner who is one of the others
    // keeps the team too.
    if (owner == members.end() || OtherPlayer::OfProfile(team.owner) || LastThere(*owner, now) > now - patience) return;
    // Only a friend will do, one seen in the last 14 days; the first found has been in the team
    // longest. It can't be the owner herself, who has been away for at least 21 days here.
    const auto heir =
        std::ranges::find_if(members, [&](auto& member) { return ClaimOf(member, now) == Claim::IsFriend; });
    // Without a friend the team stays hers, and the next call looks again.
    if (heir != members.end()) HandOver(id, heir->profile, now);
}

// Whoever has asked to be let in need not ask again.
void Teams::HandOver(const std::string& team, const std::string& heir, int64_t now) {
    service.records.NoteChange("Team", team);
    file.Do("UPDATE team SET owner = ? WHERE id = ?", heir, team);
    // All names are gathered before life hears of the first, so the query is no longer running if
    // Knocked changes the table.
    std::vector<std::string> waiting;
    file.Each(
        "SELECT profile FROM knock WHERE team = ? AND inviter = ''",
        [&](const Row& row) { waiting.push_back(row.Text(0)); }, team);
    // Read again after the update, so that life is told of the team with its new owner.
    const Team led = Wanted(team);
    for (auto& who : waiting) life->Knocked(led, who, now);
}

// Remove deletes what is this old or older, and IsShutOut looks for what is younger, so no row
// falls between the two.
static constexpr int64_t shutOut = 7 * oneDay;

// For whoever is sent away; who goes by himself passes through Leave alone and may come back at
// once. The team is noted before he leaves it. Old removals of this team are cleared on the way,
// and a second removal of the same profile starts his seven days anew.
void Teams::Remove(const std::string& profile, int64_t now) {
    const auto team = TeamOf(profile);
    if (!team) return;
    Leave(profile, now);
    file.Do("DELETE FROM removal WHERE team = ? AND time <= ?", team->id, now - shutOut);
    file.Do("INSERT OR REPLACE INTO removal VALUES (?, ?, ?)", team->id, profile, now);
}

bool Teams::IsShutOut(const std::string& profile, const std::string& team, int64_t now) const {
    return file
        .Find("SELECT time FROM removal WHERE team = ? AND profile = ? AND time > ?", team, profile, now - shutOut)
        .has_value();
}

// Brings his team up to the present, or, if he has none, up to three of the teams he has asked,
// those that have lived on least first. Afterwards he may be in a team, so callers must read his
// team again.
void Teams::CatchUp(const std::string& profile, int64_t now) {
    NoteSeen(profile, now);  // first, or else a day that ends now takes his team from him
    if (const auto team = TeamOf(profile)) return life->GoOn(team->id, now);
    std::vector<std::string> asked;  // a few each time: he may have asked everywhere
    file.Each(
        "SELECT team.id FROM knock JOIN team ON team.id = knock.team WHERE profile = ? AND inviter = '' ORDER BY lived "
        "LIMIT 3",
        [&](const Row& row) { asked.push_back(row.Text(0)); }, profile);
    for (auto& team : asked) life->GoOn(team, now);
}

// Leaving comes first, as it needs his row in member to hand the team on or delete it, and it
// still has a message said about him. The messages are deleted after that, so one kept under his
// name goes as well. Then follow the rows that name him, as the one who asked, was invited or has
// invited.
void Teams::Forget(const std::string& profile) {
    Leave(profile, static_cast<int64_t>(service.clock.Now()));
    file.Do("DELETE FROM message WHERE sender = ?", profile);
    file.Do("DELETE FROM plea WHERE profile = ?", profile);
    file.Do("DELETE FROM gift WHERE profile = ?", profile);
    file.Do("DELETE FROM knock WHERE profile = ? OR inviter = ?", profile, profile);
    for (const char* table : {"entry", "removal", "declined", "admitted"})
        file.Do(fmt::format("DELETE FROM {} WHERE profile = ?", table), profile);
}

// ---- What others see ----

TeamUserDTO Teams::Describe(const TeamMember& member, int64_t now) const {
    TeamUserDTO user;
    if (const auto profile = FindProfile(service.records, member.profile, now))
        static_cast<ProfileDTO&>(user) = *profile;
    // The times are compared as text, which gives the later one as long as both are written in the
    // same form, largest unit first.
    user.LastActiveAt = std::max(user.LastActiveAt, TimeText(static_cast<double>(member.seen)));
    user.Helps = member.helps;
    user.Score = 10 * LevelOf(user) + member.helps;  // ten for each level, one for each help
    return user;
}

// Adds up the team from its members, who are read even when they aren't to be listed, as the
// count, score and helps come from them. Settings aren't filled in here; DescribeAll does that.
TeamDTO Teams::Describe(const Team& team, int64_t now, bool withMembers) const {
    TeamDTO told{.Type = team.isClosed ? TeamType::closed : TeamType::open,
                 .Id = team.id,
                 .Name = team.name,
                 .Description = team.description,
                 .Banner = team.banner,
                 .RequiredLevel = team.requiredLevel,
                 .Owner = team.owner,
                 .Country = team.country};
    for (auto& member : MembersOf(team.id)) {
        TeamUserDTO user = Describe(member, now);
        ++told.MembersCount;
        // Whoever brings many phones is not the best at once.
        if (member.since <= now - oneDay || member.profile == team.owner) told.Score += user.Score;
        told.Helps += user.Helps;
        told.LastActiveAt = std::max(told.LastActiveAt, user.LastActiveAt);
        // Moves the member away, so it has to be the last use of him.
        if (withMembers) told.Members.push_back(std::move(user));
    }
    return told;
}

Json Teams::SettingsOf(const std::string& team) const {
    // A team that isn't found gives an empty object, not a failure.
    return Json::Parse(file.Find("SELECT settings FROM team WHERE id = ?", team).value_or("{}"));
}

GetTeamResult Teams::DescribeAll(const Team& team, int64_t now) const {
    TeamDTO told = Describe(team, now, true);
    told.Settings = SettingsOf(team.id);
    return {std::move(told)};
}

// ---- Founding and leading one ----

// Many phones write by themselves the apostrophe of "Ann’s", and Japanese ones wide signs.
char16_t PlainSign(char16_t sign) {
    // The two strings belong together sign by sign, so they must keep the same length and order.
    // The second sign, ’, is found at 1 and becomes the plain apostrophe that stands at 1 in the
    // other.
    constexpr std::u16string_view written = u"‘’　！＆", plain = u"'' !&";
    const size_t at = written.find(sign);
    return at == written.npos ? sign : plain[at];
}

static bool IsNameLetter(char16_t written) {
    const char16_t letter = PlainSign(written);
    // Below 128 letters, digits and a few signs are allowed. The test for 128 also keeps isalnum
    // to numbers that it is defined for.
    if (letter < 128)
        return std::isalnum(static_cast<int>(letter)) || std::string_view(" '-&.!").contains(static_cast<char>(letter));
    // Leaves out the signs from 0x2000 on, such as dashes, arrows and invisible marks, but takes
    // kana, Chinese characters and Korean syllables. Emoji beyond 0xFFFF arrive as two halves from
    // 0xD800 on, so they are refused.
    return (letter >= 0xC0 && letter < 0x2000) || letter == u'々' || (letter >= 0x3040 && letter < 0xD7B0);
}

// A team keeps the name that it has, whatever the rules have become: its owner can't change that.
static void Check(TeamSettingsDTO& wanted, const Json& rules, const std::string& nameBefore = {}) {
    // Three if the rules name no length, and never less than one, so an empty name is refused
    // whatever they say.
    const int64_t shortestName = std::max<int64_t>(rules["Minimum Team Name Length"].Int(3), 1);
    constexpr size_t longestName = 24, longestDescription = 120, longestBanner = 40;
    wanted.Name = foundation::Trim(wanted.Name);
    wanted.Description = engine::FirstCharacters(foundation::Trim(wanted.Description), longestDescription);
    const auto letters = engine::ToUtf16(wanted.Name);
    // With a minimum of three, nobody can found a team called "Jo"; but a team that has this name
    // can still change its banner. When one is founded, nameBefore is empty and the name is always
    // checked.
    const bool isNew = nameBefore.empty() || wanted.Name != nameBefore;
    // The length is counted in UTF-16 units, so a Japanese letter counts as one, not as its three
    // bytes. The minimum has a sign and the size has none, hence cmp_less.
    if (isNew && (std::cmp_less(letters.size(), shortestName) || letters.size() > longestName ||
                  !std::ranges::all_of(letters, IsNameLetter) || HasNothingToSee(wanted.Name)))
        throw Refusal(ReturnCode::InvalidOrMissingDataInBody, "This can't be a name");
    if (isNew && SeemsToBeTheTeam(wanted.Name)) throw Refusal(ReturnCode::ValidationError, "This name is forbidden");
    if (wanted.Banner.empty() || wanted.Banner.size() > longestBanner)
        throw Refusal(ReturnCode::ValidationError, "Which banner?");
    wanted.RequiredLevel = std::clamp(wanted.RequiredLevel, 0, NumberOfLevels());
}

void Teams::AddEndpoints() {
    service.On(CreateTeam, [this](Asked& asked, const CreateTeamParameters& wanted) {
        const ProfileDTO me = OwnProfile(service, asked);
        if (const auto his = TeamOf(me.Id)) {
            // The stored name has been trimmed by Check, so the one sent is trimmed before the two
            // are compared. Else a space at its end would turn a repeated request into a refusal.
            const bool isIt = his->owner == me.Id && his->name == foundation::Trim(wanted.Team.Name);
            if (isIt) return CreateTeamResult{CreatedDTO{his->id}};  // he hasn't heard of it
            throw Refusal(ReturnCode::NotAllowedOperation, inTeam);
        }
        TeamSettingsDTO settings = wanted.Team;
        Check(settings, Configured("Teams"));
        const std::string team = Found(me.Id, settings, me.Country, asked.now);
        life->Founded(team, asked.now);
        return CreateTeamResult{CreatedDTO{team}};
    });
    service.On(UpdateTeam, [this](Asked& asked, const CreateTeamParameters& wanted) {
        const Team team = Owned(OwnProfile(service, asked).Id);
        TeamSettingsDTO settings = wanted.Team;
        // Takes the present name along, so that it passes unchecked if it stays.
        Check(settings, Configured("Teams"), team.name);
        service.records.NoteChange("Team", team.id);
        file.Do("UPDATE team SET name = ?, description = ?, banner = ?, isClosed = ?, level = ? WHERE id = ?",
                settings.Name, settings.Description, settings.Banner, settings.Type == "closed", settings.RequiredLevel,
                team.id);
        changed.insert(team.id);
        return NullResult();
    });
    service.On(PatchTeamSettings, [this](Asked& asked, const PatchTeamSettingsParameters& wanted) {
        constexpr size_t mostBytes = 10'000;
        const Team team = Owned(OwnProfile(service, asked).Id);
        Json settings = SettingsOf(team.id);
        // First what is set, then what is unset: a name that is in both ends up removed. Names in
        // neither keep their values.
        for (auto& [name, value] : wanted.Set.Entries()) settings[name] = value;
        for (auto& [name, _] : wanted.Unset.Entries()) settings.Erase(name);
        const std::string text = settings.Write();
        // Measures the whole text after the change, not just what was sent, so many small patches
        // can't grow beyond the limit. It throws before the update, and the old settings stay.
        if (text.size() > mostBytes) throw Refusal(ReturnCode::ValidationError, "These are too many settings");
        service.records.NoteChange("Team", team.id);
        file.Do("UPDATE team SET settings = ? WHERE id = ?", text, team.id);
        return PatchTeamSettingsResult{settings};
    });
    // Refuses a profile that is in no team, in another one, or is the owner herself: she can
    // neither send herself away nor hand the team to herself. The handlers keep copies, as this
    // one ends with AddEndpoints.
    auto memberOf = [this](const Team& team, const std::string& profile) {
        const auto theirs = TeamOf(profile);
        if (!theirs || theirs->id != team.id || profile == team.owner)
            throw Refusal(ReturnCode::NotAllowedOperation, "This is no other member");
    };
    service.On(RemoveTeamMember, [this, memberOf](Asked& asked, const RemoveTeamMemberParameters& wanted) {
        const Team team = Owned(OwnProfile(service, asked).Id);
        const auto his = TeamOf(wanted.ProfileId);
        const bool isGone = !his || his->id != team.id;
        // A removal within the last seven days shows that this was done already, so the repeated
        // request succeeds. A profile that is gone for another reason goes on to memberOf and is
        // refused there.
        if (isGone && IsShutOut(wanted.ProfileId, team.id, asked.now)) return NullResult();  // she hasn't heard of it
        memberOf(team, wanted.ProfileId);
        Remove(wanted.ProfileId, asked.now);
        return NullResult();
    });
    service.On(ChangeTeamOwner, [this, memberOf](Asked& asked, const ChangeTeamOwnerParameters& wanted) {
        const Team team = Owned(OwnProfile(service, asked).Id);
        memberOf(team, wanted.NewOwnerId);
        HandOver(team.id, wanted.NewOwnerId, asked.now);
        return NullResult();
    });
}

void Teams::AddMembership() {
    service.On(GetTeam, [this](Asked& asked, const GetTeamParameters& wanted) {
        const bool isOwn = !wanted.TeamId;
        const std::string me = isOwn ? OwnProfile(service, asked).Id : "";
        // Without a TeamId the caller's own team is meant. If he has none, the teams he has asked
        // live on first, as one of them may have let him in meanwhile; only then is the answer
        // empty.
        auto team = isOwn ? TeamOf(me) : Find(*wanted.TeamId);
        if (isOwn && !team) {
            CatchUp(me, asked.now);
            team = TeamOf(me);
        }
        if (!team) return GetTeamResult();
        // Who asks for the id alone gets it without the members being read and described.
        if (wanted.Fields == std::vector<std::string>{"_id"}) return GetTeamResult{TeamDTO{.Id = team->id}};
        // Another team stays as it was in the list that its card was opened from.
        if (isOwn) CatchUp(me, asked.now);
        // Read once more, as the team may have changed while it was catching up.
        return DescribeAll(Wanted(team->id), asked.now);
    });
    service.On(GetTeamByMember, [this](Asked& asked, const GetTeamByMemberParameters& wanted) {
        const auto team = TeamOf(wanted.ProfileId);
        return team ? DescribeAll(*team, asked.now) : GetTeamResult();
    });
    service.On(JoinTeam, [this](Asked& asked, const TeamIdParameters& wanted) {
        const ProfileDTO me = OwnProfile(service, asked);
        const Team team = Wanted(wanted.TeamId);
        if (const auto his = TeamOf(me.Id); his && his->id == team.id) return NullResult();  // he hasn't heard of it
        if (team.isClosed) throw Refusal(ReturnCode::NotAllowedOperation, "The owner must let him in");
        MayEnter(me, team, asked.now);
        // Comes after the checks, so a refused request doesn't move the team on. What changes in
        // it now is met by LetIn, which sees whether he is in already, and by Enter, which counts
        // again.
        life->GoOn(team.id, asked.now);
        LetIn(team.id, me.Id, asked.now);
        return NullResult();
    });
    service.On(LeaveTeam, [this](Asked& asked, const NullParameters&) {
        Leave(OwnProfile(service, asked).Id, asked.now);  // who is in none may not have heard that he has left
        return NullResult();
    });
    service.On(AskToJoinTeam, [this](Asked& asked, const TeamIdParameters& wanted) {
        const ProfileDTO me = OwnProfile(service, asked);
        const Team team = Wanted(wanted.TeamId);
        MayEnter(me, team, asked.now);
        // Before the search below, so that a request older than thirty days doesn't keep him from
        // asking anew.
        ForgetOldRequests(team.id, asked.now);
        if (file.Find("SELECT id FROM knock WHERE team = ? AND profile = ? AND inviter = ''", team.id, me.Id))
            throw Refusal(ReturnCode::NotAllowedOperation, askedBefore);
        service.records.NoteChange("Member", me.Id);
        // The empty inviter makes this a request. The last value tells since when its sender has
        // played, by which Keep and Newest sort it into one of two groups.
        Keep({team.id, me.Id, "", asked.now, PlaysSince(service.records, PlaceOfProfile(service.records, asked))});
        life->Knocked(team, me.Id, asked.now);
        return NullResult();
    });
}

// ---- Being let in, and being invited ----

static constexpr int64_t aMonth = 30 * oneDay;  // some never look

// Stores a request or an invitation under a new id; the id in the given Knock isn't used. Only
// requests are limited here, while CreateInviteToTeam limits the invitations before it calls this.
void Teams::Keep(Knock knock) {
    file.Do("INSERT INTO knock (id, team, profile, inviter, time, senderSince) VALUES (?, ?, ?, ?, ?, ?)",
            service.NewId(), knock.team, knock.profile, knock.inviter, knock.time, knock.senderSince);
    if (!knock.inviter.empty()) return;
    // Phones that are made to ask push out only each other. Whoever falls out may ask again.
    constexpr int mostRequests = 500;
    // Requests fall into two groups: from those who had played for less than a day when they
    // asked, and from all others. Only the group of the new one is cut, to its newest 500. If its
    // sender began two hours before, the 501st of such requests pushes out the oldest of them, and
    // no older player's. LIMIT -1 means no limit; SQLite needs it before an OFFSET.
    file.Do(
        "DELETE FROM knock WHERE id IN (SELECT id FROM knock WHERE team = ?1 AND inviter = '' AND "
        "(senderSince > time - 86400) = (?2 > ?3 - 86400) ORDER BY time DESC LIMIT -1 OFFSET ?4)",
        knock.team, knock.senderSince, knock.time, mostRequests);
    // After the delete, so that life finds only the requests that are left.
    life->ForgetKnocks(knock.team);
}

// Only requests to this team: invitations have an inviter and are cleared when he invites again.
void Teams::ForgetOldRequests(const std::string& team, int64_t now) {
    file.Do("DELETE FROM knock WHERE team = ? AND inviter = '' AND time <= ?", team, now - aMonth);
}

// As many from those who had played for a day as from all others: phones that are made to ask hide no friend. The next ones
// come when these are answered.
std::vector<Knock> Teams::Newest(std::string_view condition, const std::string& whose, int most) const {
    std::vector<Knock> newest;
    file.Each(
        fmt::format(
            "SELECT team, profile, inviter, time, senderSince, id FROM (SELECT *, row_number() OVER (PARTITION BY "
            "senderSince > time - 86400 ORDER BY time DESC) AS place FROM knock WHERE {}) WHERE place <= ? "
            "ORDER BY time",
            condition),
        [&](const Row& row) {
            newest.push_back({row.Text(0), row.Text(1), row.Text(2), row.Int(3), row.Int(4), row.Text(5)});
        },
        whose, most / 2);
    return newest;
}
std::vector<Knock> Teams::RequestsTo(const std::string& team) const {
    return Newest("team = ? AND inviter = ''", team, 50);
}
std::vector<Knock> Teams::InvitationsOf(const std::string& profile) const {
    return Newest("profile = ? AND inviter != ''", profile, 20);
}

void Teams::AddJoinRequests() {
    service.On(GetJoinTeamRequests, [this](Asked& asked, const NullParameters&) {
        GetJoinTeamRequestsResult result;
        const std::string me = OwnProfile(service, asked).Id;
        const auto team = TeamOf(me);
        // Who may not answer requests gets an empty list, not a refusal, so any player's phone can
        // ask.
        if (!team || team->owner != me) return result;
        auto requests = RequestsTo(team->id);
        // Players come before the others, and within both the oldest stays first, since the
        // partition is stable.
        std::ranges::stable_partition(requests, [](auto& one) { return !OtherPlayer::OfProfile(one.profile); });
        for (auto& request : requests)
            result.JoinRequests.push_back({request.id, TimeText(static_cast<double>(request.time)),
                                           FindProfile(service.records, request.profile, asked.now)});
        return result;
    });
    // Takes a request off the table and tells who made it. The team is part of the search, so an
    // owner can't answer a request to another team by its id. Accepting and rejecting both pass
    // through here, so each request is answered once.
    auto takeKnock = [this](const Team& team, const std::string& id) {
        const auto who = file.Find("SELECT profile FROM knock WHERE id = ? AND team = ? AND inviter = ''", id, team.id);
        if (!who) throw Refusal(ReturnCode::NotFound, "There is no such request");
        file.Do("DELETE FROM knock WHERE id = ?", id);
        return *who;
    };
    service.On(AcceptTeamJoinRequest,
               [this, takeKnock](Asked& asked, const RespondToTeamJoinRequestParameters& wanted) {
                   const Team team = Owned(OwnProfile(service, asked).Id);
                   // Must come before takeKnock, which would no longer find the row when the same
                   // answer is sent again.
                   if (HasAdmitted(team.id, wanted.RequestId)) return NullResult();  // she hasn't heard of it
                   const std::string who = takeKnock(team, wanted.RequestId);
                   if (TeamOf(who)) throw Refusal(ReturnCode::NotAllowedOperation, inTeam);
                   // Level and former removals aren't looked at again, as MayEnter did that when
                   // he asked. Whether there is room is checked by Enter.
                   Admit(team.id, who, wanted.RequestId, asked.now);
                   return NullResult();
               });
    service.On(RejectTeamJoinRequest,
               [this, takeKnock](Asked& asked, const RespondToTeamJoinRequestParameters& wanted) {
                   takeKnock(Owned(OwnProfile(service, asked).Id), wanted.RequestId);
                   return NullResult();
               });
}

void Teams::AddInviting() {
    service.On(CreateInviteToTeam, [this](Asked& asked, const CreateTeamInviteParameters& wanted) {
        const std::string me = OwnProfile(service, asked).Id;
        // Any member may invite, not just the owner. The invited one may be in another team, as
        // accepting takes him out of it; whether there is room is seen only then.
        const Team team = Own(me);
        const auto friendly = FindProfile(service.records, wanted.InvitedProfileId, asked.now);
        if (!friendly) throw Refusal(ReturnCode::NotFound, "Nobody has this profile");
        if (IsShutOut(friendly->Id, team.id, asked.now)) throw Refusal(ReturnCode::NotAllowedOperation, removedBefore);
        if (LevelOf(*friendly) < team.requiredLevel) throw Refusal(ReturnCode::NotAllowedOperation, levelTooLow);
        if (const auto his = TeamOf(friendly->Id); his && his->id == team.id)
            throw Refusal(ReturnCode::NotAllowedOperation, inTeam);
        // One open invitation to a team is enough, whoever of its members sent it. A second one is
        // answered as if it had been sent, and before the count below, so that a repeated request
        // isn't refused for too many.
        if (file.Find("SELECT id FROM knock WHERE team = ? AND profile = ? AND inviter != ''", team.id, friendly->Id))
            return NullResult();
        constexpr int mostOpen = 50;
        // His own old invitations go before the rest are counted, so those that were never
        // answered block him for thirty days at most.
        file.Do("DELETE FROM knock WHERE team = ? AND inviter = ? AND time <= ?", team.id, me, asked.now - aMonth);
        const auto open = file.Find("SELECT count(*) FROM knock WHERE team = ? AND inviter = ?", team.id, me);
        if (std::stoi(*open) >= mostOpen) throw Refusal(ReturnCode::NotAllowedOperation, invitedMany);
        service.records.NoteChange("Invitation", friendly->Id);
        Keep({team.id, friendly->Id, me, asked.now,
              PlaysSince(service.records, PlaceOfProfile(service.records, asked))});
        life->Invited(team.id, friendly->Id, asked.now);
        return NullResult();
    });
}

void Teams::AddInvitations() {
    service.On(GetInvitesToTeam, [this](Asked& asked, const NullParameters&) {
        GetTeamInvitesResult result;
        const ProfileDTO me = OwnProfile(service, asked);
        // Before the list is read, so that an invitation made here is in it already.
        life->Invite(me, asked.now);
        for (auto& invitation : InvitationsOf(me.Id))
            if (const auto team = Find(invitation.team))
                result.Invites.push_back({invitation.id, TimeText(static_cast<double>(invitation.time)),
                                          FindProfile(service.records, invitation.inviter, asked.now),
                                          Describe(*team, asked.now, false)});
        return result;
    });
    // Like takeKnock, but for the one invited: the search includes his profile, so nobody can use
    // an invitation that was sent to somebody else.
    auto takeInvite = [this](const std::string& me, const std::string& id) {
        const auto team = file.Find("SELECT team FROM knock WHERE id = ? AND profile = ? AND inviter != ''", id, me);
        if (!team) throw Refusal(ReturnCode::NotFound, "There is no such invitation");
        file.Do("DELETE FROM knock WHERE id = ?", id);
        return *team;
    };
    // Whoever is invited is let in; if he is in another team, he leaves that.
    service.On(AcceptInviteToTeam, [this, takeInvite](Asked& asked, const RespondToTeamInviteParameters& wanted) {
        const ProfileDTO me = OwnProfile(service, asked);
        if (const auto his = TeamOf(me.Id); his && HasAdmitted(his->id, wanted.InviteId))
            return AcceptTeamInviteResult{"joined"};  // he hasn't heard of it
        const Team team = Wanted(takeInvite(me.Id, wanted.InviteId));
        // Asked while he still is in his own team, which he leaves in the next line.
        if (CountMembers(team.id) >= mostTeamMembers) throw Refusal(ReturnCode::NotAllowedOperation, full);
        Leave(me.Id, asked.now);
        // Only after Leave, since MayEnter refuses whoever is in a team.
        MayEnter(me, team, asked.now);
        life->GoOn(team.id, asked.now);
        Admit(team.id, me.Id, wanted.InviteId, asked.now);
        return AcceptTeamInviteResult{"joined"};
    });
    service.On(RejectInviteToTeam, [this, takeInvite](Asked& asked, const RespondToTeamInviteParameters& wanted) {
        const std::string me = OwnProfile(service, asked).Id;
        takeInvite(me, wanted.InviteId);
        // One row for each profile, so a later refusal replaces the time of the former.
        file.Do("INSERT OR REPLACE INTO declined VALUES (?, ?)", me, asked.now);
        return NullResult();
    });
}

void Teams::AddInboxCount() {
    service.On(GetInboxNewItemsCount, [this](Asked& asked, const TeamInboxGetNewCountParameters& wanted) {
        const ProfileDTO me = OwnProfile(service, asked);
        life->Invite(me, asked.now);
        const auto since = engine::DateTime::ParseAny(wanted.LastReceivedInboxTimestamp.value_or(""));
        // Without a readable time this is 0, and all that is listed counts as new.
        const int64_t time = since ? static_cast<int64_t>(since->ToUnix()) : 0;
        // Before his team is read, as he may come into one by this, or become the owner of his
        // own.
        CatchUp(me.Id, asked.now);
        const auto team = TeamOf(me.Id);
        const auto count = [time](const std::vector<Knock>& all) {
            return static_cast<int>(std::ranges::count_if(all, [&](auto& knock) { return knock.time > time; }));
        };
        // Counts within the same lists that the other endpoints show, so the numbers fit what he
        // will see: at most 20 invitations and 50 requests. Whoever doesn't own his team gets 0
        // requests.
        return TeamInboxGetNewCountResult{
            .Invites = count(InvitationsOf(me.Id)),
            .JoinRequests = team && team->owner == me.Id ? count(RequestsTo(team->id)) : 0};
    });
}

}  // namespace service
