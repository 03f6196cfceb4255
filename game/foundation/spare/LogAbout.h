#pragma once

// A line in the log that says which object of the scene it is about:
//
//     LogAbout(GetObject(), Log::Warning, "Map", [&] { return fmt::format("no look is called '{}'", look); });

#include "engine/scene/Object.h"
#include "game/foundation/Logging.h"

namespace foundation {

template <Log::Level level, class F>
void LogAbout(const engine::Object& object, Log::Writer<level> write, const Category& category, F messageFunc) {
    write(category, [&] { return fmt::format("{} ({})", messageFunc(), object.Path()); });
}

}  // namespace foundation
