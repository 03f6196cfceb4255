#pragma once

// Teams: who is in them, what they say, and how they help each other, in tables of their own. Members are named by their
// profiles (Profiles.h); most of them nobody plays (TeamLife.h).
//
// Whoever asks may do only what is his: each endpoint finds out anew whether he is in the team, and whether it is his.
//
//   Teams.cpp         founding and leading one, coming and going
//   TeamRankings.cpp  searches, and who is the best
//   TeamChat.cpp      what is said and asked for
//   TeamGifts.cpp     what one gives to all others
//   TeamLevels.cpp    help with a level

#include "game/backend/Teams.h"
#include "service/Profiles.h"

namespace service {

struct Team {
    std::string id;
    int64_t number = 0;  // its members whom nobody plays follow from it
    std::string name, description, banner, owner, country;
    bool isClosed = false;
    int requiredLevel = 0;
    int64_t livedUntil = 0;  // what its members have done since is not worked out yet
};

struct TeamMember {
    std::string profile;
    int helps = 0;  // this week
    int64_t seen = 0, since = 0;
};

// Somebody asks to be let in, or is invited: then there is an inviter.
struct Knock {
    std::string team, profile, inviter;
    int64_t time = 0;
    int64_t senderSince = 0;  // when who has sent it began to play
    std::string id = {};
};

// Somebody asks for help: for lives if there are no tiers.
struct Plea {
    std::string id, team, profile;
    int amount = 0;
    std::string items;  // boosters, joined by commas
    std::vector<backend::RequestTierBoosterDTO> tiers;
    int64_t time = 0;
};

class TeamLife;

class Teams {
public:
    explicit Teams(Service& service);
    ~Teams();

    std::optional<Team> Find(const std::string& id) const;
    std::optional<Team> TeamOf(const std::string& profile) const;
    std::vector<TeamMember> MembersOf(const std::string& team) const;
    int CountMembers(const std::string& team) const;
    bool HasPlayers(const std::string& team) const;  // and not only members whom nobody plays

    std::string Found(const std::string& owner, const backend::TeamSettingsDTO& settings, const std::string& country,
                      int64_t now);
    void Enter(const std::string& team, const std::string& profile, int64_t now);  // refuses if it is full
    // Also those come in by it whom nobody sees come: whoever is in a team asks at no other.
    void AddMember(const std::string& team, const std::string& profile, int64_t since, int64_t seen);
    // An owner leaves his team to who has the best claim to it; the last one leaves none behind.
    void Leave(const std::string& profile, int64_t now);
    void ReplaceLostOwner(const std::string& team, int64_t now);  // who plays, but hasn't been there for weeks
    void Remove(const std::string& profile, int64_t now);         // he can't come back for a week
    bool IsShutOut(const std::string& profile, const std::string& team, int64_t now) const;
    void Forget(const std::string& profile);  // and all that he has said
    void Keep(Knock knock);
    void ForgetOldRequests(const std::string& team, int64_t now);  // to be let in: he may ask again
    // He is there, and meets what his friends have done, such as sending lives; or who has let him in.
    void CatchUp(const std::string& profile, int64_t now);

    void Say(const std::string& team, const std::string& sender, std::string_view type, std::string_view text,
             double time);
    void NoteSeen(const std::string& profile, int64_t now);                 // whoever talks and helps is there
    std::vector<Plea> PleasOf(const std::string& team, int64_t now) const;  // that are open then, the oldest first
    // And his own for boosters that friends have earned him: he may come back after days.
    std::vector<Plea> PleasFor(const std::string& viewer, const std::string& team, int64_t now) const;
    std::string Ask(const std::string& team, const std::string& profile, int amount, const std::string& items,
                    const std::vector<backend::RequestTierBoosterDTO>& tiers, int64_t now);
    void ForgetOldPleas(const std::string& team, int64_t now);  // and gifts
    int CountHelps(const std::string& plea) const;
    // Only those that count, but always the viewer's own.
    std::vector<backend::ReceivedItemsDTO> HelpsFor(const Plea& plea, const std::string& viewer, int64_t now) const;
    void Help(const Plea& plea, const std::string& sender, int64_t now);  // refuses a second time

    std::string GiveToAll(const std::string& team, const std::string& sender, const std::string& source, int64_t now);
    // What it was for; none for who has had it, who gave it, and who came later.
    std::optional<std::string> TakeGift(const std::string& gift, const std::string& profile, int64_t now);
    bool HasTaken(const std::string& gift, const std::string& profile) const;

    engine::Database& file;
    Service& service;

    // Whoever sends one phone after the other into his team has little of it: only so many lines, presents and helps count
    // that come from those who have just come, or are gone again. Friends who come together and stay lose nothing by it.
    static constexpr int mostOfNewcomers = 5;
    // Conditions in SQL, true only for somebody who plays: he isn't in this team, or hasn't been in it for a day at this time.
    static std::string IsGone(std::string_view who, std::string_view team);
    static std::string IsNew(std::string_view who, std::string_view team, std::string_view time);

private:
    struct Ranked {
        backend::TeamDTO team;
        std::vector<backend::TeamUserDTO> members;
        int64_t time = 0;     // when it was so
        std::u16string name;  // as it is searched
    };
    void ForgetOldWords(const std::string& team, const std::string& sender, int64_t now);
    int64_t LastThere(const TeamMember& member, int64_t now) const;
    // To lead the team, from least to most; of equals who came first.
    enum class Claim { HasGivenUp, NobodyPlays, IsNew, WasFriend, IsFriend };
    Claim ClaimOf(const TeamMember& member, int64_t now) const;
    void HandOver(const std::string& team, const std::string& heir, int64_t now);
    void LetIn(const std::string& team, const std::string& profile, int64_t now);
    void Admit(const std::string& team, const std::string& profile, const std::string& knock, int64_t now);
    // By this request or invitation somebody has come in, and he is still there: whoever said yes may not have heard it.
    bool HasAdmitted(const std::string& team, const std::string& knock) const;
    // Those that he is told of, the oldest first.
    std::vector<Knock> RequestsTo(const std::string& team) const;
    std::vector<Knock> InvitationsOf(const std::string& profile) const;
    std::vector<Knock> Newest(std::string_view condition, const std::string& whose, int most) const;

    void AddEndpoints();
    void AddMembership();
    void AddJoinRequests();
    void AddInviting();
    void AddInvitations();
    void AddInboxCount();
    void AddRankings();
    void AddChat();
    void AddHelp();
    void AddBoosterHelp();
    void AddGifts();
    void AddLevelHelp();

    Team Own(const std::string& profile) const;    // refuses who is in none
    Team Owned(const std::string& profile) const;  // refuses who does not lead it
    Team Wanted(const std::string& id) const;      // refuses if there is none
    void MayEnter(const backend::ProfileDTO& profile, const Team& team, int64_t now) const;
    void MayAsk(const std::string& profile, bool forLives, int64_t now) const;  // refuses who has just done it
    // Refuses if it is not there, or his own.
    Plea OpenPlea(const std::string& id, bool forLives, const std::string& helper, int64_t now) const;
    void MayHelp(const std::string& profile, const Plea& plea, int64_t now) const;  // refuses after many newcomers
    Plea Answer(Asked& asked, const std::string& plea, bool forLives);              // with the help of who asks
    backend::TeamUserDTO Describe(const TeamMember& member, int64_t now) const;
    backend::TeamDTO Describe(const Team& team, int64_t now, bool withMembers) const;
    backend::GetTeamResult DescribeAll(const Team& team, int64_t now) const;  // also its free settings
    Json SettingsOf(const std::string& team) const;
    std::vector<backend::LevelHelpRequestDTO> LevelHelpOf(const std::string& team, Faces& faces) const;  // unclaimed
    std::vector<backend::TeamGiftDTO> GiftsFor(const std::string& profile, const std::string& team, int64_t now,
                                               Faces& faces) const;
    void Rank(const std::string& team, int64_t now);
    const std::vector<Ranked>& Ranking(int64_t now);
    void KeepRoom();                                   // in open teams, for who is new
    Json Configured(const std::string& module) const;  // as the games have it now
    int64_t GiftsLast() const;                         // until they are gone, also for who has not had them

    const Json packaged = PackagedFiles("Configuration/configuration");  // what comes with the game
    std::vector<Ranked> ranking;                                         // the best first
    std::set<std::string> changed;                                       // teams, since they were ranked
    int64_t rankedAt = 0;
    std::unique_ptr<TeamLife> life;
};

// Phones write some signs of a name in their own way.
char16_t PlainSign(char16_t sign);

}  // namespace service
