/*
 * Fetches the settings asset and searches its view table by type name.
 */
#include "game/ui/Settings.h"

#include "engine/assets/Resources.h"
#include "engine/base/Log.h"

namespace ui {

Handle<UIProjectSettings> UIProjectSettings::Get() {
    static Handle<UIProjectSettings> instance;
    // A failed load is tried again at the next call, while the error is logged only once.
    if (!instance) instance = engine::Resources::Load<UIProjectSettings>(RESOURCE_PATH);
    static bool told = false;
    if (!instance && !std::exchange(told, true)) engine::LogError("No BrindleUI Settings found.");
    return instance;
}

const ViewInfo* UIProjectSettings::FindInfoWithType(std::string_view fullTypeName) const {
    for (auto& [_, info] : ViewInfoByName)
        if (info.FullTypeName == fullTypeName) return &info;
    return nullptr;
}

}  // namespace ui
