/*
 * Searches the looks of a thing by theme or id, passing over empty entries. The first match in
 * their order wins.
 */
#include "game/map/spare/Themes.h"

namespace map {

MapPropVariation* GetFirstPropVariationMatchingTheme(const MapProp& prop, std::string_view theme) {
    for (auto& one : prop.Variations())
        if (one && one->theme == theme) return one.Get();
    return nullptr;
}

// True for an empty list of themes.
bool ContainsAllThemes(const MapProp& prop, const std::vector<std::string>& themes) {
    return std::ranges::all_of(themes, [&](auto& theme) { return ContainsTheme(prop, theme); });
}

bool IsVariationPickable(const MapProp& prop, int id) {
    return std::ranges::any_of(prop.Variations(), [&](auto& one) { return one && one->id == id && one->IsPickable(); });
}

// One above the highest, so gaps stay: 1 and 4 give 5, and no looks give 1.
int GetNextVariationId(const MapProp& prop) {
    int highest = 0;
    for (auto& one : prop.Variations())
        if (one) highest = std::max(highest, one->id);
    return highest + 1;
}

}  // namespace map
