#include "game/features/teams/window/spare/TeamSettings.h"

#include "game/backend/Teams.h"

namespace features::teams {

Routine<Json> PatchSettings(TeamCalls& calls, Json set, Json unset) {
    auto reply = co_await calls.Ask(backend::PatchTeamSettings, {std::move(set), std::move(unset)}, {},
                                    TeamCalls::Wait::Silently);
    co_return std::move(reply.result.Settings);
}

}  // namespace features::teams
