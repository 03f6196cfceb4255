#pragma once

// Copies of players' progress, for the case that it gets lost: one for each player and day, for 30 days. Games send them by
// themselves (game/cloudsave/SettingsBackup.h); the desk offers them to the player (Support.h).

#include "game/foundation/JsonSerializer.h"

namespace engine {
class Database;
}

namespace service {

struct ProgressCopy {
    std::string Day;  // 2026-05-07
    int64_t Time = 0;
    std::string Data;  // what UserSettings::Restore takes

    int Level() const;  // that he would play next
    int Coins() const;
    // Paid for, by the number of each order. A later copy knows what an earlier one lacks.
    struct Order {
        int64_t Time = 0;
        std::vector<std::pair<std::string, int>> Items;
    };
    std::map<std::string, Order> Bought() const;
};

// As it lies in the world. To read it takes a while, so that is done before anything else waits.
struct PackedCopy {
    PackedCopy() = default;
    PackedCopy(const std::string& packed);         // throws a Refusal if it can't be read
    KEY("userSettings") std::string UserSettings;  // as base64
    KEY("level") int Level = 0;
};

class Backups {
public:
    explicit Backups(engine::Database& file);
    void AddLevels();  // to a world that knows none yet
    void Save(const std::string& player, int64_t now, const PackedCopy& copy);
    std::vector<ProgressCopy> Of(const std::string& player) const;  // the latest first
    // Whose latest copy has this level, and its day. Who had played for a day comes first.
    std::vector<std::pair<std::string, std::string>> AtLevel(int level) const;
    void Move(const std::string& from, const std::string& to);  // he has logged in
    void Delete(const std::string& player);

private:
    bool KnowsLevels() const;
    engine::Database& file;
};

}  // namespace service
