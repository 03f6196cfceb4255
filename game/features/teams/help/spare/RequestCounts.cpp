#include "game/features/teams/help/spare/RequestCounts.h"

#include "engine/base/Collections.h"
#include "game/features/teams/help/Help.h"
#include "game/features/teams/help/spare/LevelHelp.h"

namespace features::teams {

// None of a kind that the service hides: the chat doesn't show it either.
template <class T> static std::vector<T> Seen(const Chat& chat, ChatMessageType kind, const std::vector<T>& requests) {
    return chat.IsHidden(kind) ? std::vector<T>() : requests;
}
static auto Boosters(const Chat& chat) { return Seen(chat, ChatMessageType::BoosterRequest, chat.BoosterRequests()); }
static auto Lives(const Chat& chat) { return Seen(chat, ChatMessageType::LifeRequest, chat.LifeRequests()); }
static auto Levels(const Chat& chat) { return Seen(chat, ChatMessageType::LevelHelpRequest, chat.LevelRequests()); }

// Those who have helped are named in different ways.
static bool HasHelped(const std::string& me, const std::vector<backend::ReceivedItemsDTO>& helpers) {
    return Contains(helpers, me, &backend::ReceivedItemsDTO::Sender);
}
template <class T> static int Count(const std::vector<T>& requests, const std::string& me, bool own, auto fits) {
    return static_cast<int>(std::ranges::count_if(requests, [&](const T& request) {
        return (request.Profile && request.Profile->Id == me) == own && fits(request);
    }));
}

bool RequestCounts::IsBoostersRequestComplete() const {
    for (auto& request : Boosters(chat))
        if (request.Profile && request.Profile->Id == mine.ProfileId())
            return Plea::From(request).Amount == static_cast<int>(request.ReceivedItems.size());
    return false;
}

int RequestCounts::BoostersToClaim() const {
    return Count(Boosters(chat), mine.ProfileId(), true,
                 [](auto& request) { return Plea::From(request).CanBeClaimed(); });
}
int RequestCounts::LivesToClaim() const {
    return Count(Lives(chat), mine.ProfileId(), true, [](auto& request) { return !request.ReceivedLives.empty(); });
}
int RequestCounts::LivesToGive() const {
    const std::string& me = mine.ProfileId();
    return Count(Lives(chat), me, false, [&](auto& request) { return !HasHelped(me, request.ReceivedLives); });
}
int RequestCounts::BoostersToGive() const {
    const std::string& me = mine.ProfileId();
    return Count(Boosters(chat), me, false, [&](auto& request) { return !HasHelped(me, request.ReceivedItems); });
}
int RequestCounts::LevelsToTry() const {
    const std::string& me = mine.ProfileId();
    return Count(Levels(chat), me, false, [&](auto& request) {
        return !IsPassed(request) &&
               std::ranges::none_of(request.Helpers, [&](auto& one) { return one.Profile && one.Profile->Id == me; });
    });
}

}  // namespace features::teams
