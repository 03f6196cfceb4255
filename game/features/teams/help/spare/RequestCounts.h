#pragma once

// How many requests for help wait in the chat, for who shows a number of them. Nobody does yet.
//
//     badge->SetText(std::to_string(RequestCounts{chat, mine}.LivesToGive()));

#include "game/features/teams/chat/Chat.h"

namespace features::teams {

struct RequestCounts {
    const Chat& chat;
    const MyTeam& mine;

    bool IsBoostersRequestComplete() const;  // the player's own, the oldest
    int BoostersToClaim() const;             // requests of his that have reached their first tier
    int LivesToClaim() const;                // that somebody has answered
    int LivesToGive() const;                 // of others whom he hasn't helped
    int BoostersToGive() const;
    int LevelsToTry() const;  // that nobody has passed yet
};

}  // namespace features::teams
