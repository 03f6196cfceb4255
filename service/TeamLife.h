#pragma once

// What the members of a team do whom nobody plays: they talk, ask for lives and give them, answer, join, and let people in. It
// is worked out when somebody looks: first what they would have done since the last look, by the team's number and the clock
// alone; and then what they do because of him, a few seconds later.
//
//     life.GoOn(team, now);                         // before anything of a team is told
//     life.Heard(team, sender, "Good morning!", now);                              // somebody will answer
//
// Their words lie in assets/resources/Talk, in the language of the team's country if the topic has it.

#include "service/Teams.h"

namespace service {

class TeamLife {
public:
    explicit TeamLife(Teams& teams);

    void GoOn(const std::string& team, int64_t now);

    // ---- What somebody has done ----
    void Joined(const std::string& team, const std::string& who, int64_t now);
    void Left(const std::string& team, const std::string& who, int64_t now);
    void Knocked(const Team& team, const std::string& who, int64_t now);
    void ForgetKnocks(const std::string& team);  // that nobody waits for any more
    void Heard(const std::string& team, const std::string& who, const std::string& words, int64_t now);
    void Asked(const std::string& team, const std::string& plea, int64_t now, int pause = 1);  // longer than usual
    void Helped(const Plea& plea, const std::string& who, int64_t now);
    void Gave(const std::string& team, const std::string& gift, int64_t now);  // to all others
    void Invited(const std::string& team, const std::string& who, int64_t now);
    void Founded(const std::string& team, int64_t now);
    void Invite(const backend::ProfileDTO& profile, int64_t now);  // whoever is in no team, now and then

    void FillOneMore();
    // Of all languages that a topic has, the country's own, or else English.
    static const std::vector<Json>& LinesFor(const Json& topic, const std::string& country);

private:
    struct Deed {
        int64_t id, time;
        std::string what, who, about;
    };
    void Fill(int first, int end);  // with these teams, by their number
    void Plan(const std::string& team, int64_t time, std::string_view what, std::string_view who,
              std::string_view about);
    void PlanForSome(const std::string& team, std::string_view what, const std::string& about, int64_t now, int pause);
    void PlanMinute(const Team& team, const std::vector<std::string>& others, int64_t minute, int64_t from, int64_t to);
    void Do(const std::string& team, const Deed& deed);
    bool IsWelcome(const Team& team, const Deed& deed) const;
    void Join(const Team& team, const Deed& deed);
    void Consider(const Team& team, const Deed& deed);
    void Speak(const Team& team, const std::string& who, std::string_view topic, const std::string& about,
               int64_t time);
    std::vector<std::string> OthersOf(const std::string& team) const;
    std::string OneOf(const std::string& team, uint32_t draw, const std::string& butNot = {}) const;

    Teams& teams;
    const Json talk;  // topic -> language -> what can be said
};

}  // namespace service
