#pragma once

// The other players. Nobody runs them: whatever player n has at some time is worked out from his number, so that a
// million of them cost nothing and are the same for everybody who meets them. Teams and contests are made of them.

#include "game/backend/Accounts.h"

namespace service {

class OtherPlayer {
public:
    explicit OtherPlayer(uint32_t number) : number(number) {}
    static std::optional<OtherPlayer> OfProfile(std::string_view id);  // none if somebody plays him

    std::string ProfileId() const { return fmt::format("other-{}", number); }
    std::string Name() const;  // nobody else has it
    std::string Country() const;
    std::string Portrait() const { return fmt::format("Face{:02}", 1 + Draw(3) % 24); }
    backend::ProfileDTO Profile(int64_t now) const;

    // Levels and points only grow, by as much as he likes to play: many a little, few a lot.
    int Level(int64_t now) const;  // how many he has won, up to the last one there is
    int Points(uint32_t event, int64_t start, int64_t now, int mostADay) const;  // in an event that began at `start`
    int Helps(int64_t since, int64_t now) const;                                 // that he gives to his team
    bool IsOnline(int64_t now) const;

    const uint32_t number;

private:
    uint32_t Draw(uint32_t what) const;
    double Eagerness() const;  // 0 to 1
};

int NumberOfLevels();  // in this build

}  // namespace service
