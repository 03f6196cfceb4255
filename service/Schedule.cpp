/*
 * Turns the written schedule into features with turns, tells a phone which of them are coming, on
 * or over, and keeps the schedule in force while its file is edited. Each entry has one of four
 * forms: days of the week, dates of every year, fixed dates, or times since the player's first
 * start. Turns are counted from 0, and an id can be led back to its turn, so no turns need to be
 * stored. ScheduleInForce lays the world's changes over the packaged files and swaps the schedule
 * only once the new one has been built without an error. What was changed or taken out stays known
 * for ten minutes to phones that run it.
 */
#include "service/Schedule.h"

#include <filesystem>

#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "engine/base/Files.h"
#include "game/foundation/Logging.h"
#include "service/Service.h"

namespace service {

using backend::FeatureDTO;
using engine::DateTime;

// Adds up all parts: "1d 12h" is 86400 + 43200 = 129600 seconds, and "1.5h" is 5400. Empty text is
// refused rather than read as 0.
double ReadDuration(std::string_view text) {
    double seconds = 0;
    bool isRead = false;
    for (const char *at = text.data(), *end = at + text.size(); at < end; ++at) {
        if (*at == ' ') continue;
        double count = 0;
        const auto [behind, problem] = std::from_chars(at, end, count);
        constexpr std::string_view units = "smhdw";
        // The unit must follow its number directly, so "20" and "3 h" are both refused.
        const size_t unit = behind < end ? units.find(*behind) : units.npos;
        if (problem != std::errc() || unit == units.npos || count < 0)
            throw std::invalid_argument(fmt::format("'{}' is no time such as 2d, 3h, 20m or 45s", text));
        // The factors stand in the order of the letters in units; change both together.
        seconds += count * std::array{1, 60, 3600, 86400, 7 * 86400}[unit];
        isRead = true;
        // Now at the unit letter, which the loop's own step passes.
        at = behind;
    }
    if (!isRead) throw std::invalid_argument("A time is missing, such as 2d, 3h, 20m or 45s");
    return seconds;
}

void CheckNames(const Json& written, const engine::Type& record, const std::string& where) {
    // The permitted names come from the "Key" of each member of the type, so a new field is
    // accepted here without a further list. Only this level is looked at; nested objects need a
    // call of their own.
    std::vector<std::string_view> known;
    for (auto* member : record.Members())
        if (auto* key = member->Find("Key")) known.push_back(key->Text());
    for (auto& [name, _] : written.Entries())
        if (!Contains(known, name))
            throw std::invalid_argument(
                fmt::format("{}: there is no \"{}\", but {}", where, name, fmt::join(known, ", ")));
}

// Runs on the merged schedule, so the packaged features are held to the same rules as the world's
// changes.
static void Check(const std::string& name, const Json& feature) {
    CheckNames(feature, TypeOf<ScheduledFeature>, name);
    const Json& contest = feature["contest"];
    if (contest.IsNull()) return;
    CheckNames(contest, TypeOf<ContestPace>, name);
    for (const char* number : {"usualADay", "usualOfLevel", "mostOfLevel"})
        if (contest[number].Int() <= 0)
            throw std::invalid_argument(fmt::format("{}: a contest needs a number for \"{}\"", name, number));
}

// ---- Moments ----

constexpr int64_t day = 86'400, week = 7 * day;

static int64_t ToUnix(const DateTime& date) { return static_cast<int64_t>(date.ToUnix()); }

// The same date, so many years later.
static int64_t AddYears(int64_t time, int64_t years) {
    // Goes by the calendar and not by 365 days, so leap years don't shift it: 24 December 1970 and
    // 56 years give 24 December 2026. The time of day is dropped.
    const auto date = DateTime::FromUnix(static_cast<double>(time)).GetParts();
    return ToUnix(DateTime(date.year + static_cast<int>(years), date.month, date.day));
}

// What the time means depends on the form. "Mon" is the fifth in the list, so 4 days or 345600
// seconds after a Thursday midnight; "12-24" is that day in 1970; "2026-03-01" is the moment
// itself; "3d" is 259200 seconds after a player's first start. Text that fits none of the first
// three has to be a duration, or ReadDuration throws.
Schedule::Moment Schedule::ReadMoment(const std::string& text) {
    constexpr std::array weekdays{"Thu", "Fri", "Sat", "Sun", "Mon", "Tue", "Wed"};  // 1970 began on a Thursday
    if (const auto found = std::ranges::find(weekdays, text); found != weekdays.end())
        return {Form::Week, (found - weekdays.begin()) * day};
    if (const auto date = DateTime::Parse(text, "yyyy-MM-dd")) return {Form::Date, ToUnix(*date)};
    if (const auto date = DateTime::Parse("1970-" + text, "yyyy-MM-dd")) return {Form::Year, ToUnix(*date)};
    return {Form::FirstStart, static_cast<int64_t>(ReadDuration(text))};
}

// ---- A feature and its turns ----

Schedule::Entry::Entry(std::string givenName, ScheduledFeature given)
    : name(std::move(givenName)), feature(std::move(given)) {
    // The reasons carry no name; the constructor of Schedule puts it in front.
    const auto refuse = [](const char* why) { throw std::invalid_argument(why); };
    // A time that isn't given counts as 0, and 0 in "every" means that there is a single turn.
    const auto seconds = [](const std::optional<std::string>& time) { return time ? ReadDuration(*time) : 0; };
    const Moment first = ReadMoment(feature.Start), last = ReadMoment(feature.End);
    form = first.form;
    start = first.time;
    end = last.time;
    every = static_cast<int64_t>(seconds(feature.Every));
    minDuration = static_cast<int>(seconds(feature.MinDuration));
    maxDuration = static_cast<int>(seconds(feature.MaxDuration));
    if (feature.Type.empty()) refuse("a feature needs a type");
    if (feature.Contest && form == Form::FirstStart) refuse("a contest needs dates, the same for all players");
    if (last.form != form) refuse("\"start\" and \"end\" are of two forms");
    if (form == Form::Week || form == Form::Year) {
        if (every) refuse("it comes again by itself, without \"every\"");
        // For yearly features this number only says that they come again and limits their length.
        // Their true dates come from AddYears.
        every = form == Form::Week ? week : 365 * day;
        // An end that isn't after the start belongs to the next round. "Mon" to "Thu" is 345600 to
        // 0, so the end becomes 604800; "12-24" to "01-06" ends in 1971. "Mon" to "Mon" is a full
        // week.
        if (end <= start) end = form == Form::Week ? end + week : AddYears(end, 1);
    }
    if (end <= start) refuse("it ends before it begins");
    // Turns may touch but not overlap, because LatestTurn knows only one turn at a time.
    if (every && every < end - start) refuse("it must be over before its next turn");
}

// "first" is the player's first start and counts only for the form that hangs on it. A start of 3d
// with every 7d puts turn 2 at 3 + 14 = 17 days after it.
int64_t Schedule::Entry::At(int64_t time, int64_t turn, int64_t first) const {
    if (form == Form::Year) return AddYears(time, turn);
    return (form == Form::FirstStart ? first : 0) + time + turn * every;
}

// The last turn that has begun, even if it is over by now; callers compare its end themselves.
// Before the first turn it is -1.
int64_t Schedule::Entry::LatestTurn(int64_t first, int64_t now) const {
    if (now < Begin(0, first)) return -1;
    if (every == 0) return 0;
    if (form != Form::Year) return (now - Begin(0, first)) / every;
    // Yearly turns are years since 1970, so 2026 is turn 56. On 3 January 2027 a feature that
    // starts on 12-24 hasn't begun its turn 57, so the answer is 56, the one from last December.
    const int64_t year = DateTime::FromUnix(static_cast<double>(now)).GetParts().year - 1970;
    return Begin(year, first) <= now ? year : year - 1;
}

// Turns that hang on the first start have other dates for each player, so they are numbered. The
// rest are named by their first day, which is the same for everybody.
std::string Schedule::Entry::IdOf(int64_t turn) const {
    if (form == Form::FirstStart) return fmt::format("{}-{}", name, turn);
    return fmt::format("{}-{}", name, DateTime::FromUnix(static_cast<double>(Begin(turn, 0))).Format("yyyy-MM-dd"));
}

std::optional<int64_t> Schedule::Entry::TurnOf(const std::string& id) const {
    if (!id.starts_with(name + "-")) return std::nullopt;
    const std::string_view text = std::string_view(id).substr(name.size() + 1);
    int64_t turn = -1;
    if (form == Form::FirstStart)
        std::from_chars(text.data(), text.data() + text.size(), turn);
    else if (const auto date = DateTime::Parse(text, "yyyy-MM-dd"))
        turn = LatestTurn(0, ToUnix(*date));
    // Writing the id again and comparing catches all that was read too generously: "fair-02" reads
    // as turn 2, but its id is "fair-2", and a date on which no turn begins leads to a turn with
    // another id.
    return turn >= 0 && IdOf(turn) == id ? std::optional(turn) : std::nullopt;
}

// The next 24 December from that moment on, for a "Date" of "12-24". All else stays as it is, with its lines.
static Json WithYears(Json meta, int64_t from) {
    // Lists are taken apart and filled again in the same order, with each item treated likewise.
    for (auto& item : meta.TakeItems()) meta.Append(WithYears(std::move(item), from));
    for (auto& [key, value] : meta.Entries()) {
        const int year = DateTime::FromUnix(static_cast<double>(from)).GetParts().year;
        // A "Date" that doesn't parse as month and day is handled like any other value.
        auto date =
            key == "Date" ? DateTime::Parse(fmt::format("{:04}-{}", year, value.Text()), "yyyy-MM-dd") : std::nullopt;
        // For a turn from 2026-12-24 on, "01-02" would first be 2026-01-02, which lies before it,
        // so it becomes 2027-01-02. A day equal to the start stays in its year.
        if (date && ToUnix(*date) < from) date = DateTime(year + 1, date->GetParts().month, date->GetParts().day);
        // Only replaces values of keys that exist; adding keys while walking over them would be
        // another matter.
        meta[key] = date ? Json(date->Format("yyyy-MM-dd")) : WithYears(value, from);
    }
    return meta;
}

// Comes without its Meta, which List adds where it is wanted. A version of 0 for want of one is
// replaced there too.
FeatureDTO Schedule::Entry::Feature(int64_t turn, int64_t first) const {
    return {.Id = IdOf(turn),
            .Type = feature.Type,
            .Name = name,
            .StartAt = Begin(turn, first),
            .EndAt = End(turn, first),
            .MaxDuration = maxDuration,
            .MinDuration = minDuration,
            .MetaVersion = feature.MetaVersion.value_or(0)};
}

Json Schedule::Entry::MetaOf(int64_t turn, int64_t first) const {
    return form == Form::Year ? WithYears(feature.Meta, Begin(turn, first)) : feature.Meta;
}

// ---- All of them ----

Schedule::Schedule(const Json& files, const std::vector<TakenOut>& takenOut) {
    // Puts the name before whatever is wrong, so that the message says which feature to look at.
    const auto add = [this](const std::string& name, const Json& file) -> Entry& {
        try {
            return entries.emplace_back(name, JsonSerializer::FromJson<ScheduledFeature>(file));
        } catch (const std::exception& error) {
            throw std::invalid_argument(fmt::format("{}: {}", name, error.what()));
        }
    };
    // Those in force go in before those taken out. Find returns the first match, so a changed
    // feature wins over its former self where both have the same id.
    for (auto& [name, file] : files.Entries()) add(name, file);
    for (auto& one : takenOut) add(one.Name, one.File).outUntil = one.Until;
}

const Schedule::Entry* Schedule::Find(const std::string& type, const std::string& id) const {
    const auto found = std::ranges::find_if(
        entries, [&](auto& entry) { return entry.feature.Type == type && entry.TurnOf(id).has_value(); });
    return found == entries.end() ? nullptr : &*found;
}

std::set<std::string> Schedule::Types() const {
    std::set<std::string> types;
    for (auto& entry : entries) types.insert(entry.feature.Type);
    return types;
}

// No first start is needed: the constructor of Entry refuses contests that hang on one, so 0 does
// for all.
std::optional<Schedule::Contest> Schedule::FindContest(const std::string& id) const {
    for (auto& entry : entries)
        if (const auto turn = entry.feature.Contest ? entry.TurnOf(id) : std::nullopt)
            return Contest{entry.feature.Type, entry.Begin(*turn, 0), entry.End(*turn, 0), *entry.feature.Contest};
    return std::nullopt;
}

// Finds another feature of the same type that is still on when this one starts. With one from 1
// March to 1 April, a later one that starts on 15 March finds it. Only the first turns are
// compared, not their repetitions.
std::optional<std::string> Schedule::FindEarlier(const std::string& name) const {
    constexpr int64_t forGood = 365 * day;
    const auto later = std::ranges::find(entries, name, &Entry::name);
    if (later == entries.end()) return std::nullopt;
    const auto found = std::ranges::find_if(entries, [&](auto& one) {
        if (&one == &*later || one.feature.Type != later->feature.Type) return false;
        // On a date, players are at any of their days.
        return one.form == later->form ? one.start <= later->start && later->start < one.end
                                       : one.end - one.start > forGood;
    });
    return found == entries.end() ? std::nullopt : std::optional(found->name);
}

// Of those of the same type and form that started earlier, the one that ends last decides. If it
// ends on 25 March and this one starts on the 20th, the answer is none, even if another was over
// on the 10th.
std::optional<std::string> Schedule::FindEndedBefore(const std::string& name) const {
    const auto later = std::ranges::find(entries, name, &Entry::name);
    const Entry* last = nullptr;
    for (auto& one : entries)
        if (later != entries.end() && one.feature.Type == later->feature.Type && one.form == later->form &&
            one.start < later->start && (!last || one.end > last->end))
            last = &one;
    return last && last->end < later->start ? std::optional(last->name) : std::nullopt;
}

std::map<std::string, int64_t> Schedule::TakenOutWhileOn(int64_t now, const std::set<std::string>& types) const {
    std::map<std::string, int64_t> all;
    for (auto& entry : entries) {
        const bool isEachPlayers = entry.form == Form::FirstStart;  // who may be at any of his days
        // Turn 0 does for a player's own days, since it only has to give an id for the lookup
        // below.
        const int64_t turn = isEachPlayers ? 0 : entry.LatestTurn(0, now);
        const bool isOn = isEachPlayers || (turn >= 0 && now < entry.End(turn, 0));
        if (entry.outUntil && isOn && types.contains(entry.feature.Type) &&
            Find(entry.feature.Type, entry.IdOf(turn)) == &entry)
            all.emplace(entry.name, *entry.outUntil);  // the latest comes first
    }
    return all;
}

backend::FeaturesGetResultV2 Schedule::List(int64_t first, int64_t now,
                                            const backend::FeaturesGetParametersV2& asked) const {
    backend::FeaturesGetResultV2 list;
    for (const Entry& entry : entries) {
        const auto accepted = asked.AcceptedVersions.find(entry.feature.Type);
        // Is -1 for what hasn't begun yet, which the line for the turns raises to 0.
        const int64_t latest = entry.LatestTurn(first, now);
        std::set<int64_t> turns;
        // The turn that is on or was last, and the next one: latest 2 gives 2 and 3, and -1 gives
        // just 0. What was taken out offers no turns by itself; it is listed only for phones that
        // name one of its ids.
        if (!entry.outUntil) turns = {std::max<int64_t>(latest, 0), entry.every ? latest + 1 : 0};
        // What a phone still runs must stay known to it, also long after its end.
        for (auto* ids : {&asked.Running, &asked.Ended})
            for (auto& id : *ids)
                if (const auto turn = entry.TurnOf(id); turn && Find(entry.feature.Type, id) == &entry)
                    turns.insert(*turn);
        // A turn the phone has ended is never offered again. If its time is over too, the phone
        // hears that it may forget the id; until then it has to go on sending it. A turn that is
        // over stays only if the phone still runs it.
        std::erase_if(turns, [&](int64_t turn) {
            const std::string id = entry.IdOf(turn);
            const bool isOver = entry.End(turn, first) <= now, hasEnded = Contains(asked.Ended, id);
            if (hasEnded && isOver) list.Ended.push_back(id);  // nobody needs to remember it any more
            return hasEnded || (isOver && !Contains(asked.Running, id));
        });
        // The data is long, and a phone keeps what it has. An honest one runs one turn that is over, or none.
        constexpr size_t mostWithData = 3;
        // The set is sorted, so counting down gives the data to the latest turns: of five, the
        // first two go without and the last three have it.
        size_t left = turns.size();
        for (const int64_t turn : turns) {
            FeatureDTO feature = entry.Feature(turn, first);
            if (left-- <= mostWithData) feature.Meta = entry.MetaOf(turn, first);
            const bool isOver = feature.EndAt <= now;
            // The phone named no version for this type, so it is told apart from the others,
            // whatever its time.
            if (accepted == asked.AcceptedVersions.end()) {
                list.Unsupported.push_back(std::move(feature));
                continue;
            }
            // A feature without a version of its own takes the one that the phone accepts.
            if (!entry.feature.MetaVersion) feature.MetaVersion = accepted->second;
            auto& where = isOver ? list.Unavailable : feature.StartAt > now ? list.Upcoming : list.Available;
            where.push_back(std::move(feature));
        }
    }
    return list;
}

// ---- In force ----

Json WithChanges(Json files, const Json& changes) {
    if (!changes.IsObject()) throw std::invalid_argument("the world's schedule is no object");
    for (auto& [name, feature] : changes.Entries()) {
        // Taking out what isn't there is refused, so a misspelt name doesn't pass unnoticed.
        if (feature.IsNull() && !files.Has(name))
            throw std::invalid_argument(fmt::format("there is no {} that could be taken out", name));
        // Null takes a feature out; anything else replaces it as a whole, so a change has to give
        // all its fields and not just the new ones.
        if (feature.IsNull())
            files.Erase(name);
        else
            files[name] = feature;
    }
    for (auto& [name, feature] : files.Entries()) Check(name, feature);
    return files;
}

// Only the last part of the path is replaced: a contentFolder of "world/content" gives
// "world/schedule.json".
ScheduleInForce::ScheduleInForce(Service& service)
    : ScheduleInForce(service.records, service.clock,
                      std::filesystem::path(service.contentFolder).replace_filename("schedule.json")) {}

// Starts with the last good schedule from the records, so there is one in force before the file
// has been read, and also if the file turns out to be faulty. The schedule is built from "last",
// which therefore has to stay declared before it.
ScheduleInForce::ScheduleInForce(Records& records, const WorldClock& clock, std::string file)
    : records(records),
      clock(clock),
      file(std::move(file)),
      packaged(PackagedFiles("Schedule/schedule")),
      last(records.Get<LastGoodSchedule>("")),
      schedule(last.Files, last.Out) {}

// Meant to be called whenever the schedule is needed: it looks at the file each time, but builds
// anew only if something has changed. The reference leads to a member that a later call may
// replace.
const Schedule& ScheduleInForce::Look() {
    constexpr int64_t toReplaceIt = 10;
    const auto now = static_cast<int64_t>(clock.Now());
    // Whatever was taken out is dropped once its time is up, and the schedule is built again
    // without it.
    if (std::erase_if(last.Out, [&](auto& one) { return one.Until <= now; }) > 0)
        schedule = Schedule(last.Files, last.Out);
    engine::FileProblem problem{};
    auto changes = engine::Files::Read(file, &problem);
    // Only a missing file or folder counts as gone. Any other problem means that the file is there
    // but can't be read.
    const bool isGone = problem == engine::FileProblem::Missing || problem == engine::FileProblem::FolderMissing;
    if (!isGone) seenAt = now;
    // A file that is being replaced may be missing for a moment. Last seen at 100, it changes
    // nothing at 105; from 110 on it counts as removed.
    if (isGone && now < seenAt + toReplaceIt) return schedule;
    if (!changes) changes = isGone ? "{}" : "";  // such as one that belongs to somebody else
    // The text is remembered before it is read, so a faulty one is reported once and not at every
    // call.
    if (const bool isFirst = !seen; changes != seen) Read(seen.emplace(std::move(*changes)), isFirst, now);
    try {
        // If saving fails, isKept stays false and the next call tries again. The schedule is in
        // force meanwhile.
        if (!isKept) records.Save("", last);
        isKept = true;
    } catch (const engine::DatabaseError&) {  // a full disk, perhaps: it is in force, and kept once there is room
    }
    return schedule;
}

// For the log: a feature "fair" that was changed and a "race" set to null give "with fair, and
// without race".
static std::string Describe(const Json& changes) {
    std::string with, without;
    for (auto& [name, feature] : changes.Entries()) {
        std::string& names = feature.IsNull() ? without : with;
        names += (names.empty() ? "" : ", ") + name;
    }
    if (with.empty() && without.empty()) return "as it comes with the game";
    if (without.empty()) return "with " + with;
    return (with.empty() ? "" : "with " + with + ", and ") + "without " + without;
}

// Everything is worked out in local values first. Whatever throws before the schedule is assigned
// leaves the old one and its record as they were.
void ScheduleInForce::Read(const std::string& changes, bool isFirst, int64_t now) {
    constexpr int64_t toPutItBack = 600;  // and not longer: it may be out because it does harm
    try {
        if (!packaged.IsObject()) throw std::invalid_argument("the game's own schedule is missing");
        const Json changed = Json::Parse(changes, file);
        const Json files = WithChanges(packaged, changed);
        // Types are known from the packaged schedule alone. Another type is only warned of, and
        // the feature comes into force all the same.
        const std::set<std::string> known = Schedule(packaged).Types();
        for (auto& [name, feature] : files.Entries())
            if (const std::string& type = feature["type"].Text(); !known.contains(type))
                Log::Warning("Service", "{}: nothing that comes with the game has the type \"{}\"", name, type);
        auto takenOut = last.Out;
        // What is back just as it was is no longer out, or it would be listed twice.
        std::erase_if(takenOut, [&](auto& one) { return files[one.Name] == one.File; });
        // Compares with the last good files, so a changed feature counts as taken out in its old
        // form. Taken out at 1000, it is kept until 1600. It goes to the front, so the latest
        // comes before older ones of the same name.
        for (auto& [name, feature] : last.Files.Entries())
            if (files[name] != feature) takenOut.insert(takenOut.begin(), {name, feature, now + toPutItBack});
        // Built before "last" is replaced: if an entry is refused here, both still belong
        // together.
        schedule = Schedule(files, takenOut);
        last = {files, std::move(takenOut)};
        // Makes Look save the new state right after this.
        isKept = false;
        const bool isChanged = !changed.Entries().empty();
        // A start without any changes is the usual case and isn't worth a line in the log.
        if (!isFirst || isChanged)
            Log::Info("Service", "The schedule is in force {}{}", Describe(changed),
                      isChanged ? ". Whether phones can read it, build/dev/checker knows" : "");
        for (auto& [name, until] : schedule.TakenOutWhileOn(now, known))
            Log::Warning("Service", "{} is out while it is on: from {} UTC on it is over for good for who takes part",
                         name, DateTime::FromUnix(static_cast<double>(until)).Format("yyyy-MM-dd HH:mm:ss"));
    } catch (const std::exception& error) {
        Log::Error("Service", "The last good schedule stays in force: {}", error.what());
    }
}

}  // namespace service
