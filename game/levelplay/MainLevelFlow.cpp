#include "game/levelplay/MainLevelFlow.h"

#include "engine/base/Log.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/LeaveViews.h"

namespace levelplay {

std::string MainLevelPlayFlowContext::GetLevelDescriptionForEndUser() const {
    switch (level.Difficulty()) {
        case match3::LevelDifficulty::SuperHard:
            return L::Format("Super Hard Level {0}", level.HumanNumber());
        case match3::LevelDifficulty::Hard:
            return L::Format("Hard Level {0}", level.HumanNumber());
        default:
            return L::Format("Level {0}", level.HumanNumber());
    }
}

Routine<PostLevelPlayedAction> MainLevelPlayFlowContext::ShowVictoryScreenAndChooseAction(LevelAttempt& attempt) {
    co_await sequences.ShowLevelCompleted(attempt);
    co_return PostLevelPlayedAction::Exit;
}

namespace {

class MainLevelFlow : public IMainLevelFlow {
public:
    MainLevelFlow(std::shared_ptr<CorePlayFlow> play, MainLevelsManager& levels,
                  const LevelCompletedSequenceFactory& wins, views::IViewPresentation& views,
                  const MainLevelFlowProvider& provider)
        : play(std::move(play)), levels(levels), wins(wins), views(views), provider(provider) {}

    Routine<> Run() override {
        const bool hadAll = levels.AllLevelsCompleted();
        std::string failure;
        try {
            co_await play->Run();
        } catch (const std::exception&) {
            failure = engine::CurrentExceptionText();
        }
        if (failure.empty()) {
            if (hadAll || !levels.AllLevelsCompleted()) co_return;
            while (wins.IsFlying()) co_await Frame{};  // his last star is seen
            co_return co_await ShowAllLevelsCompleted(views)->WaitForClose();
        }
        Log::Error("LevelPlay", "Level {} can't be played: {}", play->LevelProxy.Index() + 1, failure);
        provider.CantBePlayed.Raise(play->LevelProxy, failure);
        co_await ShowLevelCantBePlayed(views);
    }

private:
    const std::shared_ptr<CorePlayFlow> play;
    MainLevelsManager& levels;
    const LevelCompletedSequenceFactory& wins;
    views::IViewPresentation& views;
    const MainLevelFlowProvider& provider;
};

}  // namespace

std::shared_ptr<ILevelFlow> MainLevelFlowProvider::MakeFlow(LevelProxy level) {
    return MakeFlow(level, std::make_shared<MainLevelPlayFlowContext>(level, levels, sequences));
}

std::shared_ptr<ILevelFlow> MainLevelFlowProvider::MakeFlow(LevelProxy level,
                                                            std::shared_ptr<IPlayFlowContext> context) {
    return std::make_shared<MainLevelFlow>(playFlows.CreateCorePlayFlow(level, std::move(context)), levels, sequences,
                                           views, *this);
}

}  // namespace levelplay
