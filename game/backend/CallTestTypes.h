#pragma once

#include "game/backend/Endpoint.h"

namespace backend {

struct GreetParameters {
    KEY("name") std::string Name;
    KEY("times") std::optional<int> Times;
};
struct GreetResult {
    KEY("greeting") std::string Greeting = "nobody";
    KEY("count") int Count = 0;
};
inline constexpr Endpoint<GreetParameters, GreetResult> Greet{"/game/v1/greet"};

}  // namespace backend
