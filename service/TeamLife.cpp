/*
 * Acts for the team members whom nobody plays, by way of a queue in the table deed. GoOn covers
 * the time since a team was last looked at: PlanMinute queues deeds by chance, then those due are
 * taken out in order of time and given to Do, which may queue more. Hooks such as Joined, Heard
 * and Gave queue answers for some seconds later. Chance is drawn from ids and times, so the same
 * input gives the same choice. Fill founds the teams themselves, by a fixed numbering of teams and
 * their people.
 */
#include "service/TeamLife.h"

#include "engine/base/Collections.h"
#include "engine/base/Durations.h"
#include "engine/base/StableHash.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Random.h"
#include "service/Others.h"

namespace service {

using engine::Row;

// The text picks the seed and what the place in its noise. Callers take several choices from one
// draw by dividing it first, as in draw % 4 and draw / 31.
static uint32_t Draw(std::string_view about, int64_t what = 0) {
    return NoiseRNG::Value(static_cast<uint32_t>(what), static_cast<uint32_t>(engine::StableHash(about)));
}

static constexpr int teamsAtFirst = 60;
static constexpr uint32_t othersOfTeam = 30;  // each team has as many of its own, also if they are not all in it

// Team 2 has the others 60 to 89. A changed othersOfTeam would give the teams already founded
// other people for their numbers.
static std::string OtherOf(int64_t number, uint32_t place) {
    return OtherPlayer(static_cast<uint32_t>(number) * othersOfTeam + place).ProfileId();
}

TeamLife::TeamLife(Teams& teams) : teams(teams), talk(PackagedFiles("Talk/talk")) {
    // What somebody is about to do.
    teams.file.Do(
        "CREATE TABLE IF NOT EXISTS deed (id INTEGER PRIMARY KEY AUTOINCREMENT, team TEXT, time INTEGER, "
        "what TEXT, who TEXT, about TEXT)");
    teams.file.Do("CREATE INDEX IF NOT EXISTS deedTeam ON deed (team, time)");
    // Filling happens only while there is no team at all. Hence the transaction: a set left half
    // done would pass this check at the next start and stay incomplete.
    if (teams.file.Find("SELECT id FROM team LIMIT 1")) return;
    engine::Database::Transaction whole(teams.file);
    Fill(0, teamsAtFirst);
    whole.Commit();
}

// ---- A world with people in it ----

// Of a team's own others, those who have come so far.
static std::vector<std::string> OthersFrom(int64_t number, int level, int64_t now) {
    std::vector<std::string> others;
    for (uint32_t place = 0; place < othersOfTeam; ++place)
        if (std::string who = OtherOf(number, place); OtherPlayer::OfProfile(who)->Level(now) >= level)
            others.push_back(std::move(who));
    return others;
}

// What those of a team call it, and talk in. Most languages are called like their country.
static std::string LanguageOf(const std::string& country) {
    static const std::map<std::string, std::string> others{
        {"AR", "ES"}, {"AT", "DE"}, {"AU", "EN"}, {"BE", "NL"}, {"BR", "PT"}, {"CA", "EN"}, {"CH", "DE"},
        {"CL", "ES"}, {"CN", "ZH"}, {"CO", "ES"}, {"CZ", "CS"}, {"DK", "DA"}, {"EE", "ET"}, {"GB", "EN"},
        {"GR", "EL"}, {"IE", "EN"}, {"IL", "HE"}, {"IN", "EN"}, {"JP", "JA"}, {"KR", "KO"}, {"LI", "DE"},
        {"LU", "FR"}, {"MX", "ES"}, {"MY", "MS"}, {"PE", "ES"}, {"SE", "SV"}, {"SI", "SL"}, {"SV", "ES"},
        {"TW", "ZH"}, {"UA", "UK"}, {"US", "EN"}, {"VE", "ES"}, {"VN", "VI"}};
    // A country that isn't listed keeps its own code, as FR does; if a topic has nothing under it,
    // LinesFor turns to EN.
    const auto found = others.find(country);
    return found != others.end() ? found->second : country;
}

// The result is a part of topic, which has to outlive it.
const std::vector<Json>& TeamLife::LinesFor(const Json& topic, const std::string& country) {
    const auto& own = topic[LanguageOf(country)].Items();
    return own.empty() ? topic["EN"].Items() : own;
}

void TeamLife::FillOneMore() {
    // The fact holds how many numbers are used up, which is also the next one: without it 60 is
    // taken, 61 stored and team 60 filled. A number counts as used even if Fill founds nothing for
    // it, so the next call moves on.
    const int made = std::stoi(
        teams.file.Find("SELECT value FROM fact WHERE name = 'teams'").value_or(std::to_string(teamsAtFirst)));
    teams.file.Do("INSERT OR REPLACE INTO fact VALUES ('teams', ?)", made + 1);
    Fill(made, made + 1);
}

void TeamLife::Fill(int first, int end) {
    const Json& names = talk["Teams"];
    if (names["EN"].Items().empty()) return;  // a service that comes without the game's content
    const int64_t now = static_cast<int64_t>(teams.service.clock.Now());
    std::map<std::string, size_t> taken;  // of the names in each language
    // Starts at 0 even to found a single team, because the names given so far are counted again
    // rather than stored. What stands before the continue must therefore depend on the number
    // alone, or a later team would get a name out of turn.
    for (int number = 0; number < end; ++number) {
        const uint32_t draw = NoiseRNG::Value(1, static_cast<uint32_t>(number));
        const std::string country = OtherPlayer(static_cast<uint32_t>(number) * othersOfTeam).Country();
        std::string language = LanguageOf(country);
        // A language whose names are used up passes the team on to English, so only English names
        // can come a second time.
        if (taken[language] >= names[language].Items().size()) language = "EN";
        const size_t place = taken[language]++, known = names[language].Items().size();
        if (number < first) continue;
        const Json& name = names[language].Items()[place % known];
        // With 40 names known, place 40 is the first name again with " 2" after it, and place 85
        // the sixth with " 3".
        const std::string again = place < known ? "" : fmt::format(" {}", place / known + 1);
        const bool isClosed = draw % 5 == 0;
        // One team in three draws a level, of 0 to 3 fifths of all: with 1000 levels that is 0,
        // 200, 400 or 600.
        int level = draw % 3 == 0 ? static_cast<int>(draw / 7 % 4) * NumberOfLevels() / 5 : 0;
        auto members = OthersFrom(number, level, now);
        if (members.empty()) {  // nobody has come so far: it asks for less
            level = 0;
            members = OthersFrom(number, level, now);
        }
        // Nobody may be in two teams, and Founded also draws on the people of later numbers.
        std::erase_if(members, [&](auto& who) { return teams.TeamOf(who).has_value(); });
        if (members.empty()) continue;  // they have come to a player's team, and the next one has others
        // Keeps the first 18 to 28, or fewer if there aren't so many. The first of them becomes
        // the founder.
        members.resize(std::min<size_t>(members.size(), 18 + draw / 400 % 11));
        const std::string team = teams.Found(members[0],
                                             {.Name = name["name"].Text() + again,
                                              .Description = name["words"].Text(),
                                              .Type = isClosed ? "closed" : "open",
                                              .Banner = name["banner"].Text(),
                                              .RequiredLevel = level},
                                             country, now - 90 * oneDay);
        // Each enters a second after the one before, so that no two have the same time and their
        // order is definite.
        for (size_t i = 1; i < members.size(); ++i)
            teams.AddMember(team, members[i], now - 90 * oneDay + static_cast<int64_t>(i), 0);
        // Founding and entering are over by now; the team begins with no messages.
        teams.file.Do("DELETE FROM message WHERE team = ?", team);
    }
}

std::vector<std::string> TeamLife::OthersOf(const std::string& team) const {
    std::vector<std::string> others;
    for (auto& member : teams.MembersOf(team))
        if (OtherPlayer::OfProfile(member.profile)) others.push_back(member.profile);
    return others;
}

// Gives an empty string if nobody is left, for example if butNot is the only other. The draw is a
// place in the list of members, so the same draw may mean somebody else once that list has
// changed.
std::string TeamLife::OneOf(const std::string& team, uint32_t draw, const std::string& butNot) const {
    auto others = OthersOf(team);
    std::erase(others, butNot);
    return others.empty() ? "" : others[draw % others.size()];
}

// ---- What they do anyway ----

void TeamLife::Plan(const std::string& team, int64_t time, std::string_view what, std::string_view who,
                    std::string_view about) {
    // A deed waits here until GoOn comes with a later time. The id that the table gives it decides
    // between deeds of the same second.
    teams.file.Do("INSERT INTO deed (team, time, what, who, about) VALUES (?, ?, ?, ?, ?)", team, time, what, who,
                  about);
}

void TeamLife::PlanMinute(const Team& team, const std::vector<std::string>& others, int64_t minute, int64_t from,
                          int64_t to) {
    // Each minute has eight draws of its own. A kind of deed takes two, one for whether and when,
    // the next for who, so the kinds below are numbered 0, 2, 4 and 6.
    const auto draw = [&](int64_t what) { return Draw(team.id, minute * 8 + what); };
    constexpr size_t company = 10;  // fewer do less: nobody talks to himself all day
    // Three others give 10 / 3 = 3, so everything is three times as rare; from six on it is 1. The
    // list must not be empty, which GoOn sees to.
    const auto alone = static_cast<uint32_t>(std::max<size_t>(company / others.size(), 1));
    const auto plan = [&](int64_t what, uint32_t oncePerMinutes, std::string_view deed, std::string_view about) {
        // The draw modulo 60 is the second, and its higher part the chance: once in 12 minutes
        // becomes once in 36 with three others.
        const int64_t time = minute * 60 + draw(what) % 60;
        // A look may begin or end within a minute. If it begins at second 90, a deed at 75
        // belonged to the look before and one at 100 belongs to this one, so none is planned twice
        // or lost.
        if (draw(what) / 64 % (oncePerMinutes * alone) != 0 || time < from || time >= to) return;
        Plan(team.id, time, deed, others[draw(what + 1) % others.size()], about);
    };
    const int64_t hour = minute / 60 % 24;
    const bool isNight = hour < 6;
    // These are hours of the service's clock, the same for a team of any country: Morning until
    // 10, Evening from 20.
    plan(0, isNight ? 60 : 12, "say", hour < 10 ? "Morning" : hour > 19 ? "Evening" : "Garden");
    plan(2, isNight ? 90 : 20, "say", "Level");
    plan(4, 25, "ask", "lives");
    plan(6, 150, "ask", "boosters");
    // Each may buy a season's ticket on a day of his own, once in a month.
    constexpr int64_t minutesADay = 24 * 60;
    const int64_t day = minute / minutesADay;
    // The day picks a place among 30, so each place has its turn every 30 days. If the team has
    // fewer others than that, nobody buys on that day.
    const auto buyer = static_cast<size_t>(day % othersOfTeam);
    const uint32_t luck = Draw(team.id + " gift", day);
    // Half of the days have a gift, in one drawn minute. Its start is compared with from, so a
    // look that begins within this minute doesn't give it again.
    if (luck % 2 == 0 && luck / 2 % minutesADay == minute % minutesADay && buyer < others.size() && minute * 60 >= from)
        Plan(team.id, minute * 60, "give", others[buyer], "SeasonPassBought");
}

void TeamLife::GoOn(const std::string& id, int64_t now) {
    constexpr int64_t longest = oneDay;
    const auto team = teams.Find(id);
    // This also holds if the clock has gone back: nothing happens until it has passed the old
    // mark.
    if (!team || now <= team->livedUntil) return;
    // After a week without a look only the last day is planned. Deeds that were queued before are
    // still done, however old.
    const int64_t from = std::max(team->livedUntil, now - longest);
    if (const auto others = OthersOf(id); !others.empty())
        for (int64_t minute = from / 60; minute * 60 < now; ++minute) PlanMinute(*team, others, minute, from, now);
    // The next look begins here, so no minute is planned a second time.
    teams.file.Do("UPDATE team SET lived = ? WHERE id = ?", now, id);
    // One after the other: what one does may lead to the next.
    while (true) {
        std::optional<Deed> next;
        // Fetched singly because Do may queue something that comes before the rest: a join at
        // second 100 plans a greeting for 112, ahead of a deed at 150. What a deed leads to must
        // lie later than itself, or this loop wouldn't end.
        teams.file.Each(
            "SELECT id, time, what, who, about FROM deed WHERE team = ? AND time < ? ORDER BY time, id LIMIT 1",
            [&](const Row& row) { next = {row.Int(0), row.Int(1), row.Text(2), row.Text(3), row.Text(4)}; }, id, now);
        if (!next) break;
        // Removed before it is done, so it can't come up again, whatever Do does.
        teams.file.Do("DELETE FROM deed WHERE id = ?", next->id);
        Do(id, *next);
    }
    // The team was read before its mark was moved, so this compares the old look with the new one.
    // The cleaning below runs at the first look of each day.
    if (now / oneDay == team->livedUntil / oneDay) return;
    teams.ForgetOldPleas(id, now);
    teams.ForgetOldRequests(id, now);
    teams.ReplaceLostOwner(id, now);
}

// ---- What they do ----

static constexpr std::string_view boosters = "BoosterRocket_Unlimited,BoosterBomb_Unlimited,BoosterMagic_Unlimited";
// Kept in rising order, as Do asks for as many helps as the last one has.
static const std::vector<backend::RequestTierBoosterDTO> tiers{{3, 15}, {8, 30}, {16, 60}};

bool TeamLife::IsWelcome(const Team& team, const Deed& deed) const {
    return !teams.IsShutOut(deed.who, team.id, deed.time) &&
           OtherPlayer::OfProfile(deed.who)->Level(deed.time) >= team.requiredLevel;
}

// Or he asks to be let in: its owner may have closed or opened it since this was planned.
void TeamLife::Join(const Team& team, const Deed& deed) {
    constexpr int leavesForFriends = 15, leavesForOne = 2;
    // Where somebody who plays leads, the others stop coming 15 short of mostTeamMembers;
    // elsewhere 2 short.
    const int free = OtherPlayer::OfProfile(team.owner) ? leavesForOne : leavesForFriends;
    const bool hasRoom = teams.CountMembers(team.id) < backend::mostTeamMembers - free;
    if (teams.TeamOf(deed.who) || !IsWelcome(team, deed) || !hasRoom) return;
    if (team.isClosed) {
        // An empty inviter marks one who asks to be let in; an invitation bears the name of who
        // sent it. The queries on knock tell them apart by this.
        teams.Keep({team.id, deed.who, "", deed.time});
        Knocked(team, deed.who, deed.time);
        return;
    }
    teams.Enter(team.id, deed.who, deed.time);
    if (Draw(deed.who) % 2 == 0) Plan(team.id, deed.time + 12, "say", deed.who, "Hello");
    for (auto& plea : teams.PleasOf(team.id, deed.time)) Plan(team.id, deed.time + 20, "help", deed.who, plea.id);
}

// He was invited. Nobody leaves a team that he leads, nor a friend who plays.
void TeamLife::Consider(const Team& team, const Deed& deed) {
    // The invitation is used up first, whatever he decides below.
    teams.file.Do("DELETE FROM knock WHERE team = ? AND profile = ? AND inviter != ''", team.id, deed.who);
    const auto his = teams.TeamOf(deed.who);
    const bool isFree = !his || (his->id != team.id && his->owner != deed.who && !teams.HasPlayers(his->id));
    // Drawn from the team and him alone, without the time: one in three declines, and would
    // decline this team each time.
    if (!isFree || !IsWelcome(team, deed) || Draw(team.id + deed.who) % 3 == 0) return;
    constexpr int fewest = 16;  // stay with those who come new to it
    // He leaves only a team of 16 or more, so it keeps at least 15.
    if (teams.CountMembers(team.id) >= backend::mostTeamMembers || (his && teams.CountMembers(his->id) < fewest))
        return;
    teams.Leave(deed.who, deed.time);
    teams.Enter(team.id, deed.who, deed.time);
    Plan(team.id, deed.time + 12, "say", deed.who, "Hello");
}

void TeamLife::Do(const std::string& id, const Deed& deed) {
    const auto team = teams.Find(id);
    if (!team) return;
    // These come before the check of membership, since who joins or considers isn't in the team
    // yet. Any deed below is dropped if he has left since it was planned.
    if (deed.what == "join" || deed.what == "knock") return Join(*team, deed);
    if (deed.what == "consider") return Consider(*team, deed);
    if (const auto his = teams.TeamOf(deed.who); !his || his->id != id) return;  // he has left
    if (deed.what == "say") {
        // "Welcome:Lara" becomes the topic Welcome and the name Lara, and "Morning" a topic
        // without a name. Both ends are held within the text, as substr throws beyond it. Only the
        // first colon divides, so a name may contain one.
        const size_t end = std::min(deed.about.find(':'), deed.about.size());
        Speak(*team, deed.who, deed.about.substr(0, end), deed.about.substr(std::min(end + 1, deed.about.size())),
              deed.time);
    } else if (deed.what == "ask") {
        const bool forLives = deed.about == "lives";
        constexpr int leavesTime = 4;  // for who plays to be the one who helps
        // One open plea for each at a time, of either kind.
        if (Contains(teams.PleasOf(id, deed.time), deed.who, &Plea::profile)) return;
        const std::string plea =
            teams.Ask(id, deed.who, forLives ? 5 : tiers.back().Helps, forLives ? "" : std::string(boosters),
                      forLives ? std::vector<backend::RequestTierBoosterDTO>() : tiers, deed.time);
        Asked(id, plea, deed.time, leavesTime);
        // A plea for boosters is closed after two hours by the deed claim, even if not all have
        // helped.
        if (!forLives) Plan(id, deed.time + 2 * 3600, "claim", deed.who, plea);
    } else if (deed.what == "claim") {
        teams.file.Do("UPDATE plea SET isOpen = 0 WHERE id = ?", deed.about);
    } else if (deed.what == "help") {
        // Looked up again among the open pleas, since it may have been closed meanwhile. Nobody
        // helps himself, or the same plea twice.
        for (auto& plea : teams.PleasOf(id, deed.time))
            if (plea.id == deed.about && plea.profile != deed.who &&
                !teams.file.Find("SELECT time FROM help WHERE plea = ? AND sender = ?", plea.id, deed.who))
                teams.Help(plea, deed.who, deed.time);
    } else if (deed.what == "give") {
        Gave(id, teams.GiveToAll(id, deed.who, deed.about, deed.time), deed.time);
    } else if (deed.what == "take") {
        teams.TakeGift(deed.about, deed.who, deed.time);
    } else if (deed.what == "admit" && team->owner == deed.who) {
        // Between the knock and this deed he may have taken it back; then there is nothing to
        // decide.
        const auto asked =
            teams.file.Find("SELECT id FROM knock WHERE team = ? AND profile = ? AND inviter = ''", id, deed.about);
        if (!asked) return;
        if (teams.TeamOf(deed.about) || teams.CountMembers(id) >= backend::mostTeamMembers) {  // he can ask again
            teams.file.Do("DELETE FROM knock WHERE id = ?", *asked);
            return;
        }
        teams.Enter(id, deed.about, deed.time);
        Joined(id, deed.about, deed.time);
    }
}

// Nobody repeats what was said a while ago, as long as there is anything else to say; then it is what was said longest ago.
// Who has won all levels talks of the garden.
void TeamLife::Speak(const Team& team, const std::string& who, std::string_view topic, const std::string& about,
                     int64_t time) {
    const int level = OtherPlayer::OfProfile(who)->Level(time);
    if (topic == "Level" && level >= NumberOfLevels()) topic = "Garden";
    const auto& lines = LinesFor(talk[topic], team.country);
    if (lines.empty()) return;
    // A line has one gap, filled with the name that came with the topic, or else with the
    // speaker's own level.
    const std::string name = about.empty() ? std::to_string(level) : about;
    std::vector<std::string> said;  // the latest first
    teams.file.Each(
        "SELECT text FROM message WHERE team = ? ORDER BY id DESC LIMIT 60",
        [&](const Row& row) { said.push_back(row.Text(0)); }, team.id);
    // The lines are gone through from a drawn place, which decides between those that are equally
    // fresh.
    const size_t first = Draw(team.id, time);
    std::vector<std::string> choice;
    for (size_t i = 0; i < lines.size(); ++i) {
        std::string& line = choice.emplace_back(L::FillIn(lines[(first + i) % lines.size()].Text(), {name}));
        // "Welcome, Lara M.." loses its second full stop, and a name without one at its end is
        // left alone.
        if (const size_t end = line.find(name + "."); name.ends_with('.') && end != line.npos)
            line.erase(end + name.size(), 1);  // Lara M. has a full stop of her own
    }
    // A line counts by its place among the last 60 messages. One not found there gets the highest
    // value, beyond the end; of places 0 and 4 the line at 4 wins. Of equals max_element takes the
    // first, hence the drawn start above.
    const auto words =
        std::ranges::max_element(choice, {}, [&](auto& line) { return std::ranges::find(said, line) - said.begin(); });
    teams.Say(team.id, who, "text", *words, static_cast<double>(time));
}

// ---- What they do because of somebody ----

static std::string NameOf(const Teams& teams, const std::string& profile, int64_t now) {
    const auto known = FindProfile(teams.service.records, profile, now);
    return known ? known->UserName : "";
}

void TeamLife::Joined(const std::string& team, const std::string& who, int64_t now) {
    if (OtherPlayer::OfProfile(who)) return;
    // The first greets after 4 to 7 seconds and the second after 9 to 17, so they never swap.
    // Leaving out the first keeps one from greeting twice.
    const uint32_t draw = Draw(who, now);
    const std::string first = OneOf(team, draw), second = OneOf(team, draw / 31, first);
    const std::string welcome = "Welcome:" + NameOf(teams, who, now);
    Plan(team, now + 4 + draw % 4, "say", first, welcome);
    Plan(team, now + 9 + draw % 9, "say", second, welcome);
    Plan(team, now + 2, "ask", OneOf(team, draw / 7, first), "lives");
}

// Nobody goes on talking to him.
void TeamLife::Left(const std::string& team, const std::string& who, int64_t now) {
    const std::string name = NameOf(teams, who, now);
    // Deeds are found by their whole text, so topic and name must be joined here just as Joined,
    // Heard and Helped do it.
    for (const char* topic : {"Welcome:", "Reply:", "Answer:", "Thanks:"})
        teams.file.Do("DELETE FROM deed WHERE team = ? AND about = ?", team, topic + name);
}

void TeamLife::Knocked(const Team& team, const std::string& who, int64_t now) {
    // After 20 to 79 seconds. If somebody who plays leads the team, nothing is planned and the
    // decision is his.
    if (OtherPlayer::OfProfile(team.owner)) Plan(team.id, now + 20 + Draw(who, now) % 60, "admit", team.owner, who);
}

void TeamLife::ForgetKnocks(const std::string& team) {
    // The numbered ?1 lets the one value given serve both places.
    teams.file.Do(
        "DELETE FROM deed WHERE team = ?1 AND what = 'admit' AND "
        "about NOT IN (SELECT profile FROM knock WHERE team = ?1 AND inviter = '')",
        team);
}

void TeamLife::Heard(const std::string& team, const std::string& who, const std::string& words, int64_t now) {
    const uint32_t draw = Draw(words, now);
    const std::string first = OneOf(team, draw), name = NameOf(teams, who, now);
    const std::string reply = "Reply:" + name, answer = "Answer:" + name;
    // Who says it in several pieces is answered once, after the last.
    const bool hasAsked = words.contains('?') || words.contains("？") ||
                          teams.file.Find("SELECT id FROM deed WHERE team = ? AND about = ?", team, answer);
    // Must follow the search for a waiting answer above. "How are you?" and then "today" drops the
    // first plan and makes a new one, still as an answer, 6 to 19 seconds after the second
    // message.
    teams.file.Do("DELETE FROM deed WHERE team = ? AND about IN (?, ?)", team, reply, answer);
    Plan(team, now + 6 + draw % 14, "say", first, hasAsked ? answer : reply);
    if (draw % 3 == 0) Plan(team, now + 25 + draw % 60, "say", OneOf(team, draw / 31, first), "Garden");
}

// Some are there at once, others look in later.
void TeamLife::PlanForSome(const std::string& team, std::string_view what, const std::string& about, int64_t now,
                           int pause) {
    // In seconds, multiplied by pause: the first comes after 12 and the last after 90 minutes, or
    // with a pause of 4 after 48 seconds and 6 hours, plus up to 9 seconds.
    constexpr std::array<int64_t, 8> after{12, 40, 150, 420, 900, 1800, 3600, 5400};
    auto others = OthersOf(team);
    for (size_t i = 0; i < after.size() && !others.empty(); ++i) {
        const size_t place = Draw(about, static_cast<int64_t>(i)) % others.size();
        Plan(team, now + after[i] * pause + Draw(about, 100) % 10, what, others[place], about);
        // Taken out of the list, so nobody is drawn twice; a small team runs out before the eight
        // times do.
        others.erase(others.begin() + static_cast<ptrdiff_t>(place));
    }
}

void TeamLife::Asked(const std::string& team, const std::string& plea, int64_t now, int pause) {
    PlanForSome(team, "help", plea, now, pause);
}

void TeamLife::Gave(const std::string& team, const std::string& gift, int64_t now) {
    PlanForSome(team, "take", gift, now, 1);
}

void TeamLife::Helped(const Plea& plea, const std::string& who, int64_t now) {
    // Only one whom nobody plays gives thanks by himself, in half of the cases, 5 to 14 seconds
    // later.
    if (OtherPlayer::OfProfile(plea.profile) && Draw(plea.id, now) % 2 == 0)
        Plan(plea.team, now + 5 + Draw(plea.id) % 10, "say", plea.profile, "Thanks:" + NameOf(teams, who, now));
}

// Some come, later.
void TeamLife::Invited(const std::string& team, const std::string& who, int64_t now) {
    if (OtherPlayer::OfProfile(who)) Plan(team, now + 60 + Draw(who, now) % 1800, "consider", who, "");
}

// Others who have come as far as a new team asks for find it one by one; where the owner lets people in, they ask him.
void TeamLife::Founded(const std::string& id, int64_t now) {
    // Goes beyond the team's own 30 to those of the 19 numbers after it, as many of them may be in
    // a team or not far enough.
    constexpr uint32_t most = 20 * othersOfTeam;
    const auto team = teams.Find(id);
    int64_t time = now + 5;
    for (uint32_t place = 0, coming = 0; place < most && coming < 22; ++place) {
        const std::string who = OtherOf(team->number, place);
        if (teams.TeamOf(who) || OtherPlayer::OfProfile(who)->Level(now) < team->requiredLevel) continue;
        Plan(id, time, "join", who, "");
        // The pauses grow with the time already gone: they come after 5, 27, 60 and 110 seconds,
        // and so on.
        time += 20 + (time - now) / 2;
        ++coming;
    }
}

void TeamLife::Invite(const backend::ProfileDTO& profile, int64_t now) {
    constexpr int unlocked = 14, pause = 2 * oneDay;
    if (teams.TeamOf(profile.Id) || LevelOf(profile) < unlocked) return;
    // Nothing is sent while an invitation waits, nor within two days after he has entered a team
    // or declined one.
    if (teams.file.Find("SELECT id FROM knock WHERE profile = ? AND inviter != ''", profile.Id) ||
        teams.file.Find("SELECT time FROM entry WHERE profile = ? AND time > ?", profile.Id, now - pause) ||
        teams.file.Find("SELECT time FROM declined WHERE profile = ? AND time > ?", profile.Id, now - pause))
        return;
    // In the name of its owner: nobody else invites on behalf of who plays.
    const auto team = teams.Find(teams.file
                                     .Find("SELECT id FROM team WHERE NOT isClosed AND level <= ? AND owner LIKE "
                                           "'other-%' ORDER BY (number + ?) % 61 LIMIT 1",
                                           LevelOf(profile), now / pause)
                                     .value_or(""));
    // The remainder by 61 turns the order of teams by one every two days, so the first that fits
    // changes with time. Only that one is tried: if it is full or has shut him out, he gets no
    // invitation now.
    if (team && !teams.IsShutOut(profile.Id, team->id, now) && teams.CountMembers(team->id) < backend::mostTeamMembers)
        teams.Keep({team->id, profile.Id, team->owner, now});
}

}  // namespace service
