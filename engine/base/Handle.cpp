/*
 * Creates the slot that a thing shares with its handles; whichever of them goes last deletes it.
 */
#include "engine/base/Handle.h"

namespace engine {

Tracked::Tracked() : slot(new Slot{this}) {}

Tracked::~Tracked() {
    Forget();
    slot->isOwned = false;
    if (slot->handles == 0) delete slot;
}

void Tracked::Forget() { slot->object = nullptr; }

void FailWithoutTarget(std::string_view function) {
    // Cuts Name out of a text that ends in "[T = Name]"; the marker is 5 characters long.
    const size_t type = function.find("[T = ") + 5;
    throw std::logic_error(fmt::format("A handle to {} was used, but there is none or it has gone",
                                       function.substr(type, function.size() - type - 1)));
}

}  // namespace engine
