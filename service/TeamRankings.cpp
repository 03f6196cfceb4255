#include "engine/base/Text.h"
#include "engine/base/Unicode.h"
#include "game/foundation/Texts.h"
#include "service/Others.h"
#include "service/Players.h"
#include "service/TeamLife.h"
#include "service/Teams.h"

namespace service {

using namespace backend;
using engine::Row;

// ---- Names as they are searched ----

// What a phone's keyboard adds to a word doesn't count: a capital letter, in whichever alphabet, or a blank after it.
// Turkish has two letters i, and only one of them has a dot as a capital: all four are the same here.
static std::u16string AsSearched(std::string_view name) {
    constexpr std::u16string_view written = u"´`–", plain = u"''-";
    std::u16string letters;
    for (const char16_t sign : engine::ToUtf16(foundation::Trim(name))) {
        const size_t at = written.find(sign);
        const char16_t letter = at == written.npos ? PlainSign(sign) : plain[at];
        if (letter == ' ' && letters.ends_with(' ')) continue;
        letters += letter == u'ı' ? u'i' : engine::ToLower(letter);
    }
    return letters;
}

// As somebody writes it whose keyboard has no accents.
static std::u16string WithoutAccents(std::u16string_view letters) {
    constexpr std::u16string_view written =
        u"àáâãäåçèéêëìíîïñòóôõöøùúûüýÿāăąćĉċčďđēĕėęěĝğġģĥĩīĭįĵķĺļľłńņňōŏőŕŗřśŝşšţťũūŭůűųŵŷźżž";
    constexpr std::u16string_view plain =
        u"aaaaaaceeeeiiiinoooooouuuuyyaaaccccddeeeeegggghiiiijkllllnnnooorrrssssttuuuuuuwyzzz";
    static_assert(written.size() == plain.size());
    std::u16string all;
    for (const char16_t letter : letters) {
        const size_t at = written.find(letter);
        if (letter == u'ß')
            all += u"ss";
        else
            all += at == written.npos ? letter : plain[at];
    }
    return all;
}

// ---- Rankings ----

void Teams::Rank(const std::string& id, int64_t now) {
    const auto team = Find(id);
    if (!team) return;
    TeamDTO told = Describe(*team, now, true);
    auto members = std::exchange(told.Members, {});
    std::erase_if(members, [&](auto& member) {  // made up today, perhaps
        return !OtherPlayer::OfProfile(member.Id) &&
               !HadPlayedForADay(service.records, OwnerOfProfile(service.records, member.Id), now);
    });
    std::u16string name = AsSearched(told.Name);
    name += u'\n' + WithoutAccents(name);
    ranking.push_back({std::move(told), std::move(members), now, std::move(name)});
}

// Those who have given up keep their places, and so may one who makes players up.
void Teams::KeepRoom() {
    constexpr int fewest = 10;
    const auto hasRoom = [](auto& one) {  // for anybody, and for good
        return one.team.Type != TeamType::closed && one.team.MembersCount < mostTeamMembers &&
               one.team.RequiredLevel == 0 && OtherPlayer::OfProfile(one.team.Owner);
    };
    if (!ranking.empty() && std::ranges::count_if(ranking, hasRoom) < fewest) life->FillOneMore();
}

// Of all teams there are. Each is looked at anew once a minute, or when somebody who plays has changed it; but of hundreds only
// some at a time, since all others wait meanwhile.
const std::vector<Teams::Ranked>& Teams::Ranking(int64_t now) {
    constexpr size_t mostAtOnce = 64;
    const auto isOld = [now](int64_t time) { return now < time || now >= time + 60; };
    if (isOld(rankedAt)) {
        rankedAt = now;
        // Only a few live on each time: a day of all teams at once would take a second or two.
        std::vector<std::string> longUnseen;
        file.Each("SELECT id FROM team ORDER BY lived LIMIT 3",
                  [&](const Row& row) { longUnseen.push_back(row.Text(0)); });
        for (auto& team : longUnseen) life->GoOn(team, now);
        KeepRoom();
    }
    std::set<std::string> due = std::exchange(changed, {});
    if (ranking.empty()) file.Each("SELECT id FROM team", [&](const Row& row) { due.insert(row.Text(0)); });
    std::vector<std::pair<int64_t, std::string>> old;
    for (auto& one : ranking)
        if (isOld(one.time)) old.emplace_back(one.time, one.team.Id);
    std::ranges::sort(old);
    for (auto& [time, team] : old | std::views::take(mostAtOnce)) due.insert(team);
    if (due.empty()) return ranking;
    std::erase_if(ranking, [&](auto& one) { return due.contains(one.team.Id); });
    for (auto& team : due) Rank(team, now);
    std::ranges::stable_sort(ranking, std::greater(), [](auto& one) { return one.team.Score; });
    return ranking;
}

// ---- What games ask ----

// Apart from its name.
static bool Fits(const TeamDTO& team, const TeamSearchFilterDTO& wanted) {
    if (wanted.Country && team.Country != *wanted.Country) return false;
    if (wanted.MaxRequiredLevel && team.RequiredLevel > *wanted.MaxRequiredLevel) return false;
    if (wanted.Full && (team.MembersCount >= mostTeamMembers) != *wanted.Full) return false;
    return !wanted.Type || (*wanted.Type == "closed") == (team.Type == TeamType::closed);
}

// Of thousands some are told, and only these are copied: all others wait meanwhile.
void Teams::AddRankings() {
    static constexpr int most = 100;
    service.On(SearchTeam, [this](Asked& asked, const SearchTeamParameters& wanted) {
        const std::u16string name = AsSearched(engine::FirstCharacters(wanted.Filters.Name.value_or(""), most));
        std::vector<const TeamDTO*> found;
        for (auto& one : Ranking(asked.now))
            if (one.name.contains(name) && Fits(one.team, wanted.Filters)) found.push_back(&one.team);
        // His neighbours first; but whoever founds one team after the other there hides none elsewhere.
        const std::string country = service.records.Get<Device>(asked.device).Record.CountryCode;
        const int told = std::clamp(wanted.MaxResults.value_or(most), 0, most), half = (told + 1) / 2;
        const auto abroad = std::ranges::stable_partition(found, [&](auto* team) { return team->Country == country; });
        if (abroad.begin() - found.begin() > half) std::rotate(found.begin() + half, abroad.begin(), abroad.end());
        if (!name.empty())  // the one that he means may have many of nearly its name beside it
            std::ranges::stable_partition(found, [&](auto* team) { return AsSearched(team->Name) == name; });
        TeamsResult result;
        for (auto* team : found | std::views::take(told)) result.Teams.push_back(*team);
        return result;
    });
    auto isIn = [](const std::string& country, const TeamLeaderboardParameters& wanted) {
        return wanted.Country.value_or("").empty() || country == *wanted.Country;
    };
    service.On(GetTeamLeaderboard, [this, isIn](Asked& asked, const TeamLeaderboardParameters& wanted) {
        TeamsResult result;
        for (auto& one : Ranking(asked.now))
            if (isIn(one.team.Country, wanted) && result.Teams.size() < most) result.Teams.push_back(one.team);
        return result;
    });
    service.On(GetTeamUserLeaderboard, [this, isIn](Asked& asked, const TeamLeaderboardParameters& wanted) {
        // The best score first, of equals those who really play, and then in the order of the teams.
        std::vector<std::tuple<int, bool, size_t, const TeamUserDTO*, const TeamDTO*>> all;
        for (auto& one : Ranking(asked.now))
            for (auto& member : one.members)
                if (isIn(member.Country, wanted))
                    all.emplace_back(-member.Score, OtherPlayer::OfProfile(member.Id).has_value(), all.size(), &member,
                                     &one.team);
        const auto end = all.begin() + std::min<ptrdiff_t>(std::ssize(all), most);
        std::ranges::partial_sort(all, end);
        GetTeamUserLeaderboardResult result;
        for (auto& [score, isOther, order, member, team] : std::ranges::subrange(all.begin(), end))
            result.Profiles.push_back({*member, *team});
        return result;
    });
}

}  // namespace service
