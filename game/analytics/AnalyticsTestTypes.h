#pragma once

#include "engine/base/DateTime.h"
#include "game/analytics/Events.h"

namespace analytics {

struct EVENT("coinsFound", "Test") CoinsFoundEvent : BasicEvent {
    int Amount = 0;
    std::optional<std::string> Where;
    int64_t Id = 0;
    DateTime When = DateTime::FromUnix(1.5);
};
struct EVENT("playerNamed", "Test") PERSONALDATA PlayerNamedEvent {
    std::string Name;
};
struct EVENT("WeatherGlobalState", "Test") WeatherFacts : GlobalState {
    int Rain = 0, Wind = 0;
    std::optional<int> Snow;
};

}  // namespace analytics
