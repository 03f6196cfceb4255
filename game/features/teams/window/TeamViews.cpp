/*
 * Writes the data of teams and members into the labels and sprites of a row or card. A template
 * may lack a part, so handles are tested before they are used; the sprite of a member's row itself
 * has to be there.
 */
#include "game/features/teams/window/TeamViews.h"

#include "engine/base/Durations.h"
#include "game/accounts/PlainText.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace features::teams {

// A rank from 1 to 3 shows its number and a medal, 4 just the number, and 0 or less gives "--"
// without a medal.
static void ShowRank(const Handle<UILabel>& label, const Handle<UISprite>& medal, int rank) {
    constexpr int medals = 3;
    if (label) label->SetText(rank > 0 ? std::to_string(rank) : "--");
    if (!medal) return;
    medal->GetObject().SetActive(rank > 0 && rank <= medals);
    if (medal->GetObject().IsActive()) medal->SetSprite(fmt::format("Rank{}", rank));
}

static void Set(const Handle<UILabel>& label, const std::string& text) {
    if (label) label->SetText(text);
}

void TeamEntry::Show(const TeamAssets& assets, const TeamDTO& team, int rank) {
    constexpr int mostCharacters = 120;
    if (emblem) ShowEmblem(assets, *emblem, team.Banner);
    if (nameLabel) accounts::ShowName(*nameLabel, team.Name);
    Set(wordsLabel, accounts::LineToShow(team.Description, mostCharacters));
    Set(membersLabel, MembersText(team.MembersCount));
    Set(scoreLabel, L::FormatNumber(team.Score));
    Set(helpsLabel, L::FormatNumber(team.Helps));
    // Levels are counted from zero in the data, so a requirement of 9 reads as 10.
    Set(levelLabel, std::to_string(team.RequiredLevel + 1));
    Set(typeLabel, L::Get(team.Type == backend::TeamType::closed ? "Closed" : "Open"));
    ShowRank(rankLabel, medal, rank);
}

std::string MemberEntry::SeenText(int64_t secondsAgo) const {
    // Whole days, rounded down: 47 hours give 1 and read as yesterday, 7 days are still this week,
    // and 8 days are this month.
    const int64_t days = secondsAgo / oneDay;
    return L::Get(days < 1    ? todayText
                  : days < 2  ? yesterdayText
                  : days < 8  ? thisWeekText
                  : days < 31 ? thisMonthText
                              : overAMonthText);
}

void MemberEntry::Show(const TeamUserDTO& member, const std::string& owner, int rank, const MyTeam& mine) {
    if (face) face->Show(AvatarOf(member));
    if (nameLabel) accounts::ShowName(*nameLabel, member.UserName);
    Set(seenLabel, L::Format(seenMessage, SeenText(mine.SecondsSince(member.LastActiveAt))));
    Set(levelLabel, std::to_string(LevelOf(member)));
    Set(helpsLabel, L::FormatNumber(member.Helps));
    Set(scoreLabel, L::FormatNumber(member.Score));
    for (auto& merit : merits) merit->SetActive(!member.Id.empty());
    // Without the test for an empty owner, a member who has no ID would get the crown in a team
    // whose owner isn't known.
    if (crown) crown->SetActive(!owner.empty() && member.Id == owner);
    ShowRank(rankLabel, medal, rank);
    GetObject().Get<UISprite>()->SetSprite(member.Id == mine.ProfileId() ? "ListRowActive" : "ListRow");
}

}  // namespace features::teams
