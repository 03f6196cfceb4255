/*
 * Runs timed contests from two tables, contest for the lists and contestant for those in them, and
 * answers the game's calls about them. A join finds or opens a list, writes the player's row and
 * then passes his score to Submit, as a later call does; Submit holds it against the clock and the
 * list's pace. Describe turns a row and its list into an answer and adds rivals, whose points are
 * computed anew each time from the list's number and the clock. So a change to that arithmetic
 * changes the rivals in running contests too. A list keeps its own copy of dates and pace, but
 * whether its contest still exists is asked of the schedule each time.
 */
#include "service/Contests.h"

#include "engine/base/Durations.h"
#include "game/foundation/Random.h"
#include "service/Others.h"
#include "service/Players.h"
#include "service/Profiles.h"

namespace service {

using namespace backend;
using engine::Row;

// Only rows of contestant count here. The 49 rivals come on top, so a list shows 55 entries at
// most.
static constexpr int mostPlayers = 6;  // whom somebody plays

Contests::Contests(Service& service) : service(service), file(service.file) {
    // AUTOINCREMENT keeps a number from being given twice, and the rivals are drawn from it. The
    // pace is kept as JSON text.
    file.Do(
        "CREATE TABLE IF NOT EXISTS contest (number INTEGER PRIMARY KEY AUTOINCREMENT, feature TEXT, type TEXT, "
        "tier INTEGER, starts INTEGER, opened INTEGER, ends INTEGER, pace TEXT)");
    // CREATE TABLE leaves an existing table as it is, and SQLite has no IF NOT EXISTS for a
    // column, so it is looked for first. Lists from before get 0, which stands for players past
    // their first week.
    if (!file.Find("SELECT name FROM pragma_table_info('contest') WHERE name = 'ofNewcomers'"))
        file.Do("ALTER TABLE contest ADD COLUMN ofNewcomers INTEGER DEFAULT 0");
    file.Do("CREATE INDEX IF NOT EXISTS contestFeature ON contest (feature, tier)");
    // The key allows one entry for each profile in a contest, so whoever has joined must be found
    // before another INSERT.
    file.Do(
        "CREATE TABLE IF NOT EXISTS contestant (feature TEXT, profile TEXT, list INTEGER, points INTEGER, "
        "joined INTEGER, changed INTEGER, wasPresented INTEGER, PRIMARY KEY (feature, profile)) WITHOUT ROWID");
    file.Do("CREATE INDEX IF NOT EXISTS contestantList ON contestant (list)");
    // The primary key begins with the feature, so it doesn't help where only the profile is given,
    // as in Forget.
    file.Do("CREATE INDEX IF NOT EXISTS contestantProfile ON contestant (profile)");
    AddEndpoints();
}

// His place in a list becomes free again, since Open counts the rows that are there.
void Contests::Forget(const std::string& profile) { file.Do("DELETE FROM contestant WHERE profile = ?", profile); }

// ---- Lists ----

std::optional<Contests::List> Contests::FindList(int64_t number) const {
    std::optional<List> found;
    file.Each(
        "SELECT feature, type, tier, starts, opened, ends, pace FROM contest WHERE number = ?",
        [&](const Row& row) {
            // The numbers follow the order of the SELECT. A pace that cannot be decoded becomes
            // the default one.
            found = {.number = number,
                     .feature = row.Text(0),
                     .type = row.Text(1),
                     .tier = static_cast<int>(row.Int(2)),
                     .starts = row.Int(3),
                     .opened = row.Int(4),
                     .ends = row.Int(5),
                     .pace = JsonSerializer::Decode<ContestPace>(row.Text(6)).value_or(ContestPace())};
        },
        number);
    return found;
}

// Reserves no place: the caller has to insert the contestant himself.
Contests::List Contests::Open(const std::string& feature, int tier, int newcomersDay, int64_t now) {
    // A list is dated six hours back, so that its rivals have points already, and takes players
    // for six hours. One made at hour 48 has opened = 42; at hour 53 the bound is 41 and it still
    // fits, at hour 54 it is 42 and no longer does. Near the start, opened cannot lie before the
    // contest, so a list made at hour 0 takes players until hour 12.
    constexpr int64_t openFor = 6 * 3600, headStart = 6 * 3600;
    const auto contest = service.schedule->Get().FindContest(feature);
    if (!contest) throw Refusal(ReturnCode::NotFound, "There is no such tournament");
    if (now < contest->starts || now >= contest->ends)
        throw Refusal(ReturnCode::NotAllowedOperation, tournament_refusals::notRunning);
    // Tier and newcomers' day must match exactly, and the newest list that fits is taken.
    if (const auto open = file.Find(
            "SELECT number FROM contest WHERE feature = ? AND tier = ? AND ofNewcomers = ? AND opened > ? AND "
            "(SELECT count(*) FROM contestant WHERE list = number) < ? ORDER BY number DESC",
            feature, tier, newcomersDay, now - headStart - openFor, mostPlayers))
        return *FindList(std::stoll(*open));
    // Dates and pace are copied, so a later change to them in the schedule doesn't move a list
    // that is already open.
    file.Do(
        "INSERT INTO contest (feature, type, tier, ofNewcomers, starts, opened, ends, pace) "
        "VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
        feature, contest->type, tier, newcomersDay, contest->starts, std::max(contest->starts, now - headStart),
        contest->ends, JsonSerializer::Encode(contest->pace));
    // This must follow the INSERT directly. It gives the list's number, because an INTEGER PRIMARY
    // KEY is the rowid.
    return *FindList(std::stoll(*file.Find("SELECT last_insert_rowid()")));
}

// Also one that was taken back from the schedule.
bool Contests::IsOver(const List& list, int64_t now) {
    // The end itself is already over, just as Open refuses from that second on.
    return now >= list.ends || !service.schedule->Get().FindContest(list.feature);
}

// ---- Rivals ----

// Who he is, out of some thousands that one meets again.
std::string ContestList::Rival(uint32_t place) const {
    constexpr uint32_t known = 6007, step = 1231;  // a prime: nobody comes twice
    // The list's number gives the first one, and each place lies 1231 further round the circle of
    // 6007. From 100 it goes to 1331, 2562, 3793, 5024 and then 6255 - 6007 = 248.
    return OtherPlayer((NoiseRNG::Value(7, static_cast<uint32_t>(number)) % known + place * step) % known).ProfileId();
}

// He plays in some of the three-hour stretches of the contest, more in one and less in another. So his score is a part
// of what he will have won in the end, in steps as large as a level brings.
int ContestList::PointsOfRival(uint32_t place, int64_t now) const {
    constexpr int64_t stretch = 3 * 3600;
    constexpr double oneTierUp = 0.2;
    // Everything random comes from place and list, so the same question has the same answer, also
    // after a restart. The draws have numbers of their own: 0 for the rank, from 1000 for the
    // stretches, from 100,000 for the levels.
    const uint32_t seed = NoiseRNG::Value(place, static_cast<uint32_t>(number));
    const auto draw = [&](uint32_t what) { return NoiseRNG::Value(what, seed) / 4294967295.0; };

    // Each place has its own 49th of the range, so weak and strong are spread evenly in every
    // list. Strength goes from 0.1 through 1 in the middle to 1.6, and both formulas give 1 at
    // 0.5.
    const double among = (place + draw(0)) / rivals;  // 0 is the last one, 1 the first
    const double strength = among < 0.5 ? 0.1 + 1.8 * among : 1 + 1.2 * (among - 0.5);
    const double left = static_cast<double>(ends - opened) / oneDay;  // a best run needs less time than a whole sum
    // For a best run, this is the geometric mean of the time left and the whole contest: with one
    // day left of seven, the square root of 7, about 2.6 days.
    const double days = pace.IsBest ? std::sqrt(left * static_cast<double>(ends - starts) / oneDay) : left;
    // With 100 a day, 20 a level and seven days, the middle rival of tier 0 comes to 35 levels.
    // Tier 2 makes it 1.4 times as many. The max keeps a pace of 0 from dividing by zero.
    const double levels = days * pace.UsualADay / std::max(pace.UsualOfLevel, 1) * strength * (1 + oneTierUp * tier);
    // Adds up the stretches begun so far, the last one only in part: four hours after the opening,
    // it is the first one whole and a third of the second. Squaring the luck makes most stretches
    // quiet and a few busy. The sum never falls as time goes on.
    const auto playedUntil = [&](int64_t time) {
        double much = 0;
        for (int64_t i = 0; opened + i * stretch < time; ++i) {
            const double luck = draw(static_cast<uint32_t>(1000 + i));
            const double part = static_cast<double>(time - opened - i * stretch) / stretch;
            much += luck * luck * std::min(part, 1.);
        }
        return much;
    };
    // The share of all he will play, 1 at the end, so callers must not ask for a time after it.
    // The list must have opened before it ends, which Open sees to. A best run rises early: a
    // quarter of the play gives half of the levels.
    const double played = playedUntil(now) / playedUntil(ends), won = pace.IsBest ? std::sqrt(played) : played;
    double points = 0;
    // Only whole levels count, each worth 0.5 to 1.5 times the usual. The worth hangs on the
    // level's index, so one that has been counted stays the same and points never go down.
    for (int i = 0; i < static_cast<int>(levels * won); ++i)
        points += pace.UsualOfLevel * (0.5 + draw(static_cast<uint32_t>(100'000 + i)));
    return static_cast<int>(points);
}

// ---- Entries ----

static constexpr std::string_view columns =
    "SELECT list, profile, points, joined, changed, wasPresented FROM contestant ";

std::optional<Contests::Entry> Contests::FindEntry(const std::string& feature, const std::string& profile) const {
    std::optional<Entry> found;
    file.Each(
        std::string(columns) + "WHERE feature = ? AND profile = ?",
        [&](const Row& row) {
            found = {row.Int(0), row.Text(1), static_cast<int>(row.Int(2)), row.Int(3), row.Int(4), row.Int(5) != 0};
        },
        feature, profile);
    return found;
}

Contests::Entry Contests::Wanted(const std::string& feature, const std::string& profile) const {
    if (auto entry = FindEntry(feature, profile)) return *entry;
    throw Refusal(ReturnCode::InvalidOrMissingDataInBody, tournament_refusals::noEntry);
}

// The service sees points and not levels, but nobody wins one in less than half a minute, and nobody plays all day.
void Contests::Submit(const std::string& feature, const Entry& entry, const Json& score, int64_t now) {
    constexpr int64_t shortestLevel = 30;
    // An entry relies on its list still being there; nothing here deletes from contest.
    const List list = *FindList(entry.list);
    if (IsOver(list, now)) throw Refusal(ReturnCode::NotAllowedOperation, tournament_refusals::hasEnded);
    const int64_t mostTimesTheUsual = list.pace.IsBest ? 60 : 20;  // one good run may be worth many usual days
    const int64_t points = score[tournamentPoints].Int(), passed = now - list.starts;
    // Two limits, and the lower one holds: a level every 30 seconds, and so many usual days for
    // each day begun. Time counts from the start of the contest, not from joining. With 100 a day
    // and 50 at most a level, an hour allows 50 * 121 = 6050 by the first and 2000 by the second,
    // so 2000.
    const int64_t most = std::min(list.pace.MostOfLevel * (1 + passed / shortestLevel),
                                  std::max<int64_t>(list.pace.MostOfLevel, mostTimesTheUsual * list.pace.UsualADay) *
                                      (1 + passed / engine::oneDay));
    if (points < 0 || points > most) throw Refusal(ReturnCode::ValidationError, "Nobody can have won so much yet");
    // An equal or lower score is no error but writes nothing, so changed tells when the score last
    // rose.
    if (points > entry.points)
        file.Do("UPDATE contestant SET points = ?, changed = ? WHERE feature = ? AND profile = ?", points, now, feature,
                entry.profile);
}

// Fills what the results for status and present have in common; EndAt or PresentResult is left to
// the caller.
template <class Result> Result Contests::Describe(const Entry& entry, int64_t now) const {
    const List list = *FindList(entry.list);
    // The rivals stand still once the contest has ended, however late somebody asks.
    const int64_t then = std::min(now, list.ends);
    const auto score = [](int points) { return Json(Json::Object{{tournamentPoints, points}}); };
    Result result;
    result.FeatureId = list.feature;
    result.Entry = GenericTournamentProfilePlayerEntryDTO{};
    auto& own = *result.Entry;
    own.Type = list.type;
    own.FeatureId = list.feature;
    own.TournamentTier = list.tier;
    own.TournamentId = list.number;
    own.CreatedAt = DateTime::FromUnix(static_cast<double>(entry.joined));
    own.UpdatedAt = DateTime::FromUnix(static_cast<double>(entry.changed));
    own.Presented = entry.wasPresented;
    own.Profile = entry.profile;
    own.Id = fmt::format("{}-{}", list.number, entry.profile);
    own.Score = score(entry.points);

    auto& all = result.Competitors.emplace();
    // Whoever has no profile is left out of both arrays, so entry and profile stay at the same
    // index.
    const auto add = [&](const std::string& id, int points) {
        const auto profile = FindProfile(service.records, id, now);
        if (!profile) return;
        all.Entries.push_back({.Id = fmt::format("{}-{}", list.number, id), .Profile = id, .Score = score(points)});
        all.Profiles.push_back(*profile);
    };
    // The player himself is among these too. Nothing is sorted by points.
    file.Each(
        "SELECT profile, points FROM contestant WHERE list = ?",
        [&](const Row& row) { add(row.Text(0), static_cast<int>(row.Int(1))); }, list.number);
    for (uint32_t place = 0; place < List::rivals; ++place) add(list.Rival(place), list.PointsOfRival(place, then));
    return result;
}

// ---- Endpoints ----

// 1 on his first day, 0 after the first week. Each day's newcomers meet only each other: whoever makes players up to fill another
// one's list needs as much time as that one has played. He is what he plays as, and not his phone or his account: an old one of
// these could make a thousand others old.
static int DayOfNewcomer(const Records& records, const Asked& asked) {
    constexpr int64_t aWeek = 7;
    const int64_t began = records.Get<Profile>(PlaceOfProfile(records, asked)).FirstSeen;
    // Both are cut to whole days first, so midnight counts and not 24 hours: begun at 23:00 and
    // asked at 1:00 is already day 2. The seventh day gives 7, the next one 0.
    const int64_t days = asked.now / engine::oneDay - began / engine::oneDay;
    return days < aWeek ? static_cast<int>(days) + 1 : 0;
}

// The handlers hold this object's address, so it must stay where it is for as long as the service
// may call them.
void Contests::AddEndpoints() {
    using Status = GenericTournamentProfileStatusResult;
    using Present = GenericTournamentProfilePresentResult;
    const auto status = [this](const Entry& entry, int64_t now) {
        auto result = Describe<Status>(entry, now);
        result.EndAt = static_cast<int>(FindList(entry.list)->ends);
        return result;
    };
    service.On(GenericTournamentProfileJoin,
               [this, status](Asked& asked, const GenericTournamentJoinParameters& wanted) {
                   const std::string profile = OwnProfile(service, asked).Id;
                   // Whoever joins again keeps his first list and tier, whatever tier he names
                   // now.
                   if (!FindEntry(wanted.FeatureId, profile)) {
                       constexpr int highest = 20;
                       // The tier comes from the game and makes rivals stronger: at 20, they win
                       // five times as many levels.
                       const int tier = std::clamp(static_cast<int>(wanted.Joinparams["tier"].Int()), 0, highest);
                       // Open runs before the INSERT, so its refusal leaves no entry behind.
                       file.Do("INSERT INTO contestant VALUES (?, ?, ?, 0, ?, ?, 0)", wanted.FeatureId, profile,
                               Open(wanted.FeatureId, tier, DayOfNewcomer(service.records, asked), asked.now).number,
                               asked.now, asked.now);
                   }
                   Submit(wanted.FeatureId, Wanted(wanted.FeatureId, profile), wanted.Score, asked.now);
                   // Read again, since Submit changes the row and not the entry it was given.
                   return status(Wanted(wanted.FeatureId, profile), asked.now);
               });
    service.On(GenericTournamentProfileSubmit, [this](Asked& asked, const GenericTournamentSubmitParameters& wanted) {
        Submit(wanted.FeatureId, Wanted(wanted.FeatureId, OwnProfile(service, asked).Id), wanted.Score, asked.now);
        return NullResult();
    });
    service.On(GenericTournamentProfileStatus,
               [this, status](Asked& asked, const GenericTournamentIdParameters& wanted) {
                   return status(Wanted(wanted.FeatureId, OwnProfile(service, asked).Id), asked.now);
               });
    // The reward hangs on it: it is told once, and again only to who did not hear it.
    service.On(GenericTournamentProfilePresent, IfLost::UntilHeard,
               [this](Asked& asked, const GenericTournamentIdParameters& wanted) {
                   using enum PresentResponseResult;
                   auto entry = FindEntry(wanted.FeatureId, OwnProfile(service, asked).Id);
                   // Only this copy is changed. It makes the answer Presented once more, and the
                   // row is then set to 1 again.
                   if (entry && asked.wasDone) entry->wasPresented = false;  // an earlier version has kept no answer
                   if (!entry) {
                       Present none;
                       none.FeatureId = wanted.FeatureId;
                       none.PresentResult = NoValidEntry;
                       return none;
                   }
                   // Describe comes before the UPDATE, so Presented in the entry tells how it was
                   // before this call.
                   auto result = Describe<Present>(*entry, asked.now);
                   result.PresentResult = !IsOver(*FindList(entry->list), asked.now) ? TournamentActive
                                          : entry->wasPresented                      ? PreviouslyPresented
                                                                                     : Presented;
                   // Asking while the contest is still on marks nothing, so it doesn't use up the
                   // reward.
                   if (result.PresentResult == Presented)
                       file.Do("UPDATE contestant SET wasPresented = 1 WHERE feature = ? AND profile = ?",
                               wanted.FeatureId, entry->profile);
                   return result;
               });
    service.On(GenericTournamentProfileGetPastUnclaimed,
               [this, status](Asked& asked, const GenericTournamentGetPastUnclaimedParameters& wanted) {
                   const std::string profile = OwnProfile(service, asked).Id;
                   // One at a time, the latest to end first; once it has been presented, the next
                   // call finds the one before. Only the list's own end counts here, so a contest
                   // taken out of the schedule early appears when that has passed.
                   const auto feature = file.Find(
                       "SELECT contest.feature FROM contestant JOIN contest ON number = list WHERE profile = ? AND "
                       "type = ? AND ends <= ? AND NOT wasPresented ORDER BY ends DESC",
                       profile, wanted.Kind, asked.now);
                   return feature ? status(Wanted(*feature, profile), asked.now) : Status();
               });
}

}  // namespace service
