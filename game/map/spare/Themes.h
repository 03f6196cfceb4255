#pragma once

// Which themes the looks of a thing belong to. An empty name is the main theme.

#include "game/map/Props.h"

namespace map {

inline std::string_view DescribeTheme(std::string_view theme) { return theme.empty() ? "Main" : theme; }
MapPropVariation* GetFirstPropVariationMatchingTheme(const MapProp& prop, std::string_view theme);
inline bool ContainsTheme(const MapProp& prop, std::string_view theme) {
    return GetFirstPropVariationMatchingTheme(prop, theme);
}
bool ContainsAllThemes(const MapProp& prop, const std::vector<std::string>& themes);
bool IsVariationPickable(const MapProp& prop, int id);
int GetNextVariationId(const MapProp& prop);  // that none of its looks has

}  // namespace map
