#pragma once

// The other players. Nobody runs them: whatever player n has at some time is worked out from his number, so that a
// million of them cost nothing and are the same for everybody who meets them. Teams and tournaments are made of them.

#include "game/backend/Accounts.h"

namespace service {

class OtherPlayer {
public:
    explicit OtherPlayer(uint32_t number) : number(number) {}

    std::string Name() const;
    std::string Country() const;
    int Portrait(int count) const { return static_cast<int>(Draw(3) % static_cast<uint32_t>(count)); }
    uint32_t Team() const { return number / membersOfTeam; }
    static std::string NameOfTeam(uint32_t team);

    // Levels and points only grow, by as much as he likes to play: many a little, few a lot.
    int Level(int64_t now) const;                                                // the highest that he has reached
    int Points(uint32_t event, int64_t start, int64_t now, int mostADay) const;  // in an event that began at `start`
    std::string Words(int64_t now) const;  // what he has said last to his team; others each hour, often nothing

    static constexpr uint32_t membersOfTeam = 30;

private:
    uint32_t Draw(uint32_t what) const;
    double Eagerness() const;  // 0 to 1
    const uint32_t number;
};

}  // namespace service
