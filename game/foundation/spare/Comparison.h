#pragma once

// Whether two records or lists, as JSON, say the same. "Abc" and "aBC" do. What holds nothing equals nothing, and a list
// equals a longer one that begins like it.

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "game/foundation/Names.h"

namespace foundation {

using engine::Json;

inline bool AreObjectsEqual(const Json& one, const Json& other) {
    if (one.IsNull()) return false;
    if (one.IsText() && other.IsText()) return engine::ToLower(one.Text()) == engine::ToLower(other.Text());
    if (one.IsArray() && other.IsArray())
        return one.Items().size() <= other.Items().size() &&
               std::ranges::equal(one.Items(), other.Items() | std::views::take(one.Items().size()), AreObjectsEqual);
    if (one.IsObject() && other.IsObject())
        return std::ranges::all_of(one.Entries(),
                                   [&](auto& entry) { return AreObjectsEqual(entry.second, other[entry.first]); });
    return one == other;
}

}  // namespace foundation
