#include "game/levelplay/TestPlay.h"

#include <filesystem>

#include "engine/base/Files.h"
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

Routine<> TestLevelBoot::Logic(match3::Level& level, PlayLevelFactory& playLevels, views::IViewPresentation& views) {
    const auto context = std::make_shared<TestPlayFlowContext>();
    LevelEndResult end;
    do {
        LevelStarted.Raise(level);
        const auto game = playLevels.CreatePlayLevelImplementor(LevelProxy(level), context);
        game->CreateViews();
        game->StartAttempt();
        end = co_await game->PlayUntilImmediateEndState();
        while (end.state == LevelEndState::Failed && !end.unableToContinue) {
            const KeepPlayingResult offer = co_await game->RunContinueFlow();
            if (!offer.shouldContinue) break;
            end = co_await game->PlayUntilImmediateEndState();
        }
        LevelPlayed.Raise(game->ConcludeAttemptAndGetStats());
        game->CleanUp();
        while (views.IsAnimatingViews()) co_await Frame{};
    } while (end.state == LevelEndState::Completed || end.state == LevelEndState::Failed);
}

}  // namespace levelplay
