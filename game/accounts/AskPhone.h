#pragma once

// Asks a sign-in that the phone has. It answers some frames later, under the method's name:
//
//     const Json answer = co_await AskPhone(phone, "credentialState", userId);

#include "engine/device/Plugin.h"
#include "game/foundation/Routine.h"

namespace accounts {

template <class... A> Routine<Json> AskPhone(engine::Plugin& phone, std::string method, A... arguments) {
    std::optional<Json> answer;
    On told{phone.Told, [&](const std::string& what, const Json& data) {
                if (what == method) answer = data;
            }};
    phone.Call(method, arguments...);
    while (!answer) co_await Frame{};
    co_return std::move(*answer);
}

}  // namespace accounts
