#pragma once

// What the play button plays: the first provider that has a flow, main levels before all others.
//
//     On provider = …                        // made once, when the game is composed
//     levelFlows.RegisterLevelFlowProvider(mainLevels);
//     levelFlows.StartNextLevelFlow();       // does nothing while a level is being played

#include "game/foundation/FlowStack.h"

namespace levelplay {

class ILevelFlow : public IFlow {};

class ILevelFlowProvider {
public:
    virtual ~ILevelFlowProvider() = default;
    virtual bool HasLevelFlow() const = 0;
    virtual std::shared_ptr<ILevelFlow> GetLevelFlow() = 0;
    virtual std::string GetLevelFlowType() const = 0;  // "Main" …
};

class LevelFlows {
public:
    explicit LevelFlows(FlowStack& flowStack) : flowStack(flowStack) {}

    void RegisterLevelFlowProvider(ILevelFlowProvider& provider) { providers.push_back(&provider); }
    std::string GetNextLevelFlowType() const;  // empty: there is nothing to play
    bool StartNextLevelFlow();
    void StartLevelFlow(std::shared_ptr<ILevelFlow> flow);
    bool IsPlaying() const { return flowStack.IsFlowInStack<ILevelFlow>(); }  // also beneath the league, say

private:
    ILevelFlowProvider* Next() const;
    FlowStack& flowStack;
    std::vector<ILevelFlowProvider*> providers;
};

}  // namespace levelplay
