#include "game/tutorials/spare/MessageTooltip.h"

namespace tutorials {

void MessageTooltip::FieldsChanged() {
    const std::array trunks{trunkTop, trunkBottom, trunkRight, trunkLeft};
    for (size_t i = 0; i < trunks.size(); ++i)
        if (trunks[i]) trunks[i]->SetActive(i == static_cast<size_t>(trunkPosition));
}

}  // namespace tutorials
