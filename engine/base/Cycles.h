#pragma once

// What goes round and round for hours, such as a clip that repeats, has to count its time anew now and then. Else the time
// grows so large that a frame is too short to change it.
//
//     time -= PassedCycles(time, length);

namespace engine {

// How long all whole cycles took; 0 in the first hour, and for what has no length, such as a pose.
inline float PassedCycles(float time, float cycle) {
    constexpr float anHour = 3600;
    return cycle > 0 && std::abs(time) > anHour ? cycle * std::floor(time / cycle) : 0;
}

}  // namespace engine
