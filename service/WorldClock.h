#pragma once

// The service's own time. Setting the machine's clock does not move it: it counts what has passed, and looks at the clock
// only if the machine was off meanwhile. It can travel, though.

#include "engine/database/Database.h"

namespace service {

class WorldClock {
public:
    explicit WorldClock(engine::Database& file);
    // How long nobody has asked this world anything, by the clock with which the machine has begun; 0 if it has been on since.
    static double DaysOfRest(engine::Database& file);
    double Now() const;  // seconds since 1970
    void Travel(double seconds);
    double Travelled() const { return travelled; }
    void Keep();

private:
    void KeepStart();
    engine::Database& file;
    double started = 0;  // the machine, in this world's time
    double travelled = 0;
};

std::string InLog(double time);  // 2026-01-01 12:00

// What was noted while the machine's clock was ahead, once its owner has said that it is right now. Else nobody could ask for
// lives until then, and an old copy of a progress would be the latest. Copies keep their distances.
void BringBack(engine::Database& file, int64_t now);

}  // namespace service
