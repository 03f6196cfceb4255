/*
 * Asks the providers in the order they registered and pushes the flow of the first one that is
 * ready; that flow's presence in the stack is what keeps a second level from starting.
 */
#include "game/levelplay/LevelFlows.h"

namespace levelplay {

ILevelFlowProvider* LevelFlows::Next() const {
    const auto found = std::ranges::find_if(providers, [](auto* provider) { return provider->HasLevelFlow(); });
    return found == providers.end() ? nullptr : *found;
}

std::string LevelFlows::GetNextLevelFlowType() const {
    auto* provider = Next();
    return provider ? provider->GetLevelFlowType() : std::string();
}

bool LevelFlows::StartNextLevelFlow() {
    if (IsPlaying()) return false;  // before the flow is made: making one is announced
    auto* provider = Next();
    if (provider) flowStack.Push(provider->GetLevelFlow());
    return provider != nullptr;
}

// A flow handed over during play is dropped, and the caller is not told.
void LevelFlows::StartLevelFlow(std::shared_ptr<ILevelFlow> flow) {
    if (!IsPlaying()) flowStack.Push(std::move(flow));
}

}  // namespace levelplay
