/*
 * Shows its object fully while the darkness is in the range, ends included, else not at all.
 */
#include "game/map/spare/DayNightToggle.h"

namespace map {

float MapDayNightToggle::Alpha() const {
    // The two ends may come in either order.
    const auto [from, to] = std::minmax(onRangeStart, onRangeEnd);
    const float darkness = MapLighting::Darkness();
    return from <= darkness && darkness <= to ? 1 : 0;
}

}  // namespace map
