#pragma once

// Which levels there are.

#include "game/match3/Level.h"

namespace levelplay {

using namespace foundation;

std::string ToString(match3::LevelDifficulty difficulty);  // "Hard" …

// A level's place in its collection. The level itself is loaded when it is asked for.
class LevelProxy {
public:
    LevelProxy() = default;
    LevelProxy(std::string database, int index) : database(std::move(database)), index(index) {}

    bool IsValid() const { return index >= 0; }
    const std::string& Database() const { return database; }  // "Main"
    int Index() const { return index; }
    int HumanNumber() const { return index + 1; }
    std::string DisplayName() const { return std::to_string(HumanNumber()); }
    Handle<match3::Level> GetLevelAsset() const;  // none if it can't be read
    match3::LevelDifficulty Difficulty() const;
    std::string LevelType() const { return "Default"; }
    friend bool operator==(const LevelProxy&, const LevelProxy&) = default;

private:
    std::string database;
    int index = -1;
};
using ILevelProxy = LevelProxy;

}  // namespace levelplay
