/*
 * Gives one player a group in each experiment whose fingerprint is among those passed in. Nothing
 * is stored: the group follows from a digest of the experiment's name and the player, so it stays
 * the same as long as the name and the list of groups do.
 */
#include "service/Experiments.h"

#include "engine/base/Collections.h"
#include "engine/base/Digest.h"

namespace service {

using namespace backend;

std::string Experiment::Fingerprint() const {
    return engine::ToHex(engine::Sha256(std::to_string(Version) + Definition + Parameters));
}

std::vector<AbTestDTO> DrawGroups(const std::map<std::string, Experiment>& experiments,
                                  const std::vector<std::string>& fingerprints, const std::string& player) {
    std::vector<AbTestDTO> tests;
    for (auto& [name, experiment] : experiments) {
        const std::string fingerprint = experiment.Fingerprint();
        // Without groups, the remainder below would divide by zero.
        if (experiment.Groups.empty() || !Contains(fingerprints, fingerprint)) continue;
        const std::string digest = engine::Md5(name + player);
        // Two bytes give 0 to 65535. Bytes 1 and 2 make 1 * 256 + 2 = 258, and of two groups 258 %
        // 2 = 0 takes the first.
        const auto draw = static_cast<size_t>(static_cast<uint8_t>(digest[0]) << 8 | static_cast<uint8_t>(digest[1]));
        AbTestGroupDTO group = experiment.Groups[draw % experiment.Groups.size()];
        if (group.Id.empty()) group.Id = name + "/" + group.Name;
        tests.push_back({.Id = name,
                         .PublishId = name,
                         .DefinitionVersion = experiment.Version,
                         .DefinitionHash = fingerprint,
                         .DefinitionName = experiment.Definition,
                         .Group = std::move(group)});
    }
    return tests;
}

}  // namespace service
