#pragma once

// Whether a pop-up has its turn on the map at all. The service's lists may leave it out: then nothing should wait for it.

#include <string_view>

namespace liveops {

class Placements;

bool ComesUpOnMap(const Placements& placements, std::string_view popUp);

}  // namespace liveops
