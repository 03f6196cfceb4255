#include "game/economy/NewPlayer.h"

namespace economy {

void PatchUpUserSettings(Json& privateSettings) {
    auto* props = privateSettings.Find("props");
    for (const char* map : {"sk", "ti"})
        if (auto* entries = props ? props->Find(map) : nullptr; entries && entries->IsObject()) entries->Erase("");
}

}  // namespace economy
