#include "game/levelplay/Levels.h"

#include "engine/assets/Resources.h"

namespace levelplay {

std::string ToString(match3::LevelDifficulty difficulty) {
    return std::string(engine::TypeOf<match3::LevelDifficulty>.NameOf(static_cast<int>(difficulty)));
}

Handle<match3::Level> LevelProxy::GetLevelAsset() const {
    return engine::Resources::Load<match3::Level>(fmt::format("Levels/{:03}", HumanNumber()));
}

match3::LevelDifficulty LevelProxy::Difficulty() const {
    auto level = GetLevelAsset();
    return level ? level->difficulty : match3::LevelDifficulty::Unspecified;
}

}  // namespace levelplay
