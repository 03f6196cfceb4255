#include "game/foundation/FeatureGuard.h"

#include "engine/base/Log.h"
#include "game/foundation/Logging.h"

namespace foundation {

Event<const FeatureGuard&> FeatureGuard::SwitchedOff;

// They outlive all that refers to them.
static auto& Guards() {
    static auto& guards = *new std::map<std::string, std::unique_ptr<FeatureGuard>, std::less<>>;
    return guards;
}

FeatureGuard* FeatureGuard::Of(std::string_view module) {
    if (!module.starts_with("game/features/")) return nullptr;
    auto found = Guards().find(module);
    if (found == Guards().end())
        found = Guards().emplace(module, std::unique_ptr<FeatureGuard>(new FeatureGuard(module))).first;
    return found->second.get();
}

void FeatureGuard::StartAnew() {
    engine::Guard::OfModule = [](std::string_view module) -> engine::Guard* { return Of(module); };
    for (auto& [_, guard] : Guards()) guard->isOff = false;
}

std::vector<std::string> FeatureGuard::AllOff() {
    std::vector<std::string> folders;
    for (auto& [folder, guard] : Guards())
        if (guard->isOff) folders.push_back(folder);
    return folders;
}

bool FeatureGuard::Failed() {
    if (ThrowsOn) return false;
    const std::string problem = engine::CurrentExceptionText();
    if (std::exchange(isOff, true)) {
        Log::Debug("Features", "{} has failed again: {}", folder, problem);
    } else {
        Log::Error("Features", "{} has failed and is off until the next start: {}", folder, problem);
        SwitchedOff.Raise(*this);
    }
    return true;
}

}  // namespace foundation
