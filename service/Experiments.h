#pragma once

// Which variant of the game a player gets. Each experiment has a file in assets/resources/Schedule/experiments.list:
//
//     {"definition": "AnimatedLoadingScreens", "version": 1, "groups": [
//         {"name": "as before", "control": true}, {"name": "animated", "config": {}}]}
//
// A player's group is drawn once and for all, each with the same chance; he also stays in it when he logs in. `parameters`
// is what the game puts into the definition's fingerprint for a configuration of its own: Record-key-Int32- for each entry.

#include "game/backend/LiveContent.h"

namespace service {

struct Experiment {
    KEY("definition") std::string Definition;
    KEY("version") int Version = 1;
    KEY("parameters") std::string Parameters;
    KEY("groups") std::vector<backend::AbTestGroupDTO> Groups;

    std::string Fingerprint() const;
};

// Those that this game can play, each with the group of this player.
std::vector<backend::AbTestDTO> DrawGroups(const std::map<std::string, Experiment>& experiments,
                                           const std::vector<std::string>& fingerprints, const std::string& player);

}  // namespace service
