#pragma once

// A visit to the next of the main levels: what is played, and how it goes on after a win.

#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayFlow.h"

namespace levelplay {

class MainLevelPlayFlowContext : public IPlayFlowContext {
public:
    MainLevelPlayFlowContext(LevelProxy level, MainLevelsManager& levels, LevelCompletedSequenceFactory& sequences)
        : level(std::move(level)), levels(levels), sequences(sequences) {}

    std::string Identifier() const override { return "Main"; }
    bool ConsumesNormalLives() const override { return true; }
    bool AllowRetries() const override { return true; }
    bool SkipLevelStartView() const override { return false; }
    std::string GetLevelDescriptionForEndUser() const override;
    bool IsStillToPlay() const override { return levels.CurrentLevel() <= level.Index(); }
    Routine<PostLevelPlayedAction> ShowVictoryScreenAndChooseAction(LevelAttempt& attempt) override;

protected:
    const LevelProxy level;
    MainLevelsManager& levels;
    LevelCompletedSequenceFactory& sequences;
};

class IMainLevelFlow : public ILevelFlow {};

class MainLevelFlowProvider : public ILevelFlowProvider {
public:
    MainLevelFlowProvider(PlayFlowFactory& playFlows, MainLevelsManager& levels,
                          LevelCompletedSequenceFactory& sequences, views::IViewPresentation& views, LevelFlows& flows)
        : playFlows(playFlows), levels(levels), sequences(sequences), views(views) {
        flows.RegisterLevelFlowProvider(*this);
    }
    bool HasLevelFlow() const override { return !levels.AllLevelsCompleted(); }
    std::shared_ptr<ILevelFlow> GetLevelFlow() override { return MakeFlow(levels.GetNextLevelProxyToPlay()); }
    std::shared_ptr<ILevelFlow> MakeFlow(LevelProxy level);
    std::shared_ptr<ILevelFlow> MakeFlow(LevelProxy level, std::shared_ptr<IPlayFlowContext> context);
    std::string GetLevelFlowType() const override { return "Main"; }
    Event<const LevelProxy&, const std::string&> CantBePlayed;  // and why

private:
    PlayFlowFactory& playFlows;
    MainLevelsManager& levels;
    LevelCompletedSequenceFactory& sequences;
    views::IViewPresentation& views;
};

}  // namespace levelplay
