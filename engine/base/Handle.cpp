#include "engine/base/Handle.h"

namespace engine {

Tracked::Tracked() : slot(new Slot{this}) {}

Tracked::~Tracked() {
    Forget();
    slot->isOwned = false;
    if (slot->handles == 0) delete slot;
}

void Tracked::Forget() { slot->object = nullptr; }

}  // namespace engine
