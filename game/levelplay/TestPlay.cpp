#include "game/levelplay/TestPlay.h"

#include <filesystem>

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "game/foundation/FiberHelper.h"
#include "game/levelplay/Characters.h"
#include "game/match3/Level.h"
#include "game/views/Presentation.h"

namespace levelplay {

std::unique_ptr<match3::Level> ReadLevelFile(const std::string& path) {
    const auto text = engine::Files::Read(path);
    if (!text) throw std::runtime_error(fmt::format("There is no level '{}'", path));
    auto level = match3::Level::FromJson(*text, path);
    const auto faults = level->Check(match3::EntityTemplateDatabase::FromResources());
    if (!faults.empty()) throw std::runtime_error(fmt::format("{}: {}", path, fmt::join(faults, "\n  ")));
    level->title = std::filesystem::path(path).stem().string();  // its makers know it by its file
    return level;
}

CharacterOnTrial::CharacterOnTrial(RpgModel& model) {
    const std::string file = (std::filesystem::temp_directory_path() / "Rpg_StateForLevelTesting").string();
    for (auto& one : model.Database().characters) model.Unlock(one.id);
    if (const auto last = engine::Files::Read(file)) model.SetCurrentCharacterId(*last);
    changed = On(model.ChangedCharacter, [file, &model] { engine::Files::Write(file, model.Current().id); });
}

// ---- The trial ----

static std::string fileOnTrial;
static bool isWantedAnew = false;

std::string BeginLevelAgain() {
    if (fileOnTrial.empty()) throw std::runtime_error("No level is on trial");
    ReadLevelFile(fileOnTrial);  // with faults he is told of them, and plays on
    isWantedAnew = true;
    return "The level begins again.";
}

static Routine<> PlayToItsEnd(PlayLevelImplementation& game, LevelEndResult& end) {
    end = co_await game.PlayUntilImmediateEndState();
    while (end.state == LevelEndState::Failed && !end.unableToContinue) {
        const KeepPlayingResult offer = co_await game.RunContinueFlow();
        if (!offer.shouldContinue) break;
        end = co_await game.PlayUntilImmediateEndState();
    }
}

Routine<> TestLevelBoot::Logic(std::string file, PlayLevelFactory& playLevels, views::IViewPresentation& views) {
    const auto context = std::make_shared<TestPlayFlowContext>();
    std::vector<std::unique_ptr<match3::Level>> levels;  // a board that is leaving still shows the one before
    fileOnTrial = file;
    OnExit over{[] { fileOnTrial.clear(); }};
    LevelEndResult end;
    do {
        try {
            levels.push_back(ReadLevelFile(file));
        } catch (const std::exception& fault) {
            if (levels.empty()) throw;
            engine::LogError("{}", fault.what());
        }
        isWantedAnew = false;
        LevelStarted.Raise(*levels.back());
        const auto game = playLevels.CreatePlayLevelImplementor(LevelProxy(*levels.back()), context);
        game->CreateViews();
        game->StartAttempt();
        end = {LevelEndState::Abandoned};
        co_await FiberHelper::RunWhile(PlayToItsEnd(*game, end), [] { return !isWantedAnew; });
        LevelPlayed.Raise(game->ConcludeAttemptAndGetStats());
        game->CleanUp();
        while (views.IsAnimatingViews()) co_await Frame{};
    } while (isWantedAnew || end.state == LevelEndState::Completed || end.state == LevelEndState::Failed);
}

}  // namespace levelplay
