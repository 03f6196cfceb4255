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

class Backups {
public:
    explicit Backups(engine::Database& file);
    void Save(const std::string& player, int64_t now, const std::string& packed);
    std::vector<ProgressCopy> Of(const std::string& player) const;  // the latest first
    void Move(const std::string& from, const std::string& to);      // he has logged in
    void Delete(const std::string& player);

private:
    engine::Database& file;
};

}  // namespace service
