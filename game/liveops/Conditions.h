#pragma once

// Questions in their order; the first whose answer is no ends the asking.
//
//     Conditions mayInvite{{{"LevelPlayed", [this] { return game.LevelPlayed(); }},
//                           {"InvitationNotShown", [this] { return !game.Data().InvitationShown; }}}};
//     if (!mayInvite) co_return;
//     Log::Debug("BattleRoyale", "No invitation: {}", mayInvite.Missing());

#include "game/foundation/Names.h"

namespace liveops {

struct Condition {
    std::string name;
    std::function<bool()> holds;
};

class Conditions {
public:
    explicit Conditions(std::vector<Condition> conditions) : conditions(std::move(conditions)) {}

    std::string Missing() const {  // the name of the first that doesn't hold; none if all do
        for (auto& condition : conditions)
            if (!condition.holds()) return condition.name;
        return {};
    }
    explicit operator bool() const {
        return std::ranges::all_of(conditions, [](auto& one) { return one.holds(); });
    }

private:
    std::vector<Condition> conditions;
};

}  // namespace liveops
