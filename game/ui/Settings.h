#pragma once

// What all screens share: the default atlas and fonts, and where the template of each view lies.

#include "engine/base/Asset.h"
#include "engine/scene/Template.h"
#include "game/ui/Element.h"

namespace ui {

class UIAtlas;
class UIFont;

struct ViewInfo {
    FIELD("TypeName") std::string FullTypeName;
    FIELD() std::string AssetPath;
};

class ASSET() UIProjectSettings : public engine::DataAsset {
public:
    static constexpr const char* RESOURCE_PATH = "BrindleUI Project Settings";
    static constexpr const char* DEFAULT_SHADER = "Unlit/Transparent Colored";

    FIELD() Handle<UIAtlas> defaultAtlas;
    FIELD() Handle<UIFont> defaultFont;
    // Nothing reads these three: each template says its own sizes, and names the second font where it wants it.
    FIELD() Vec2 defaultElementSize{100, 100};
    FIELD() Vec2 defaultViewSize{640, 960};
    FIELD() Handle<UIFont> secondaryFont;
    FIELD() Handle<engine::DataAsset> defaultLayerAnimation;  // how views come and go; none: they grow a little
    FIELD() std::map<std::string, ViewInfo> ViewInfoByName;

    const ViewInfo* FindInfoWithType(std::string_view fullTypeName) const;

    static Handle<UIProjectSettings> Get();  // loaded on first use, and kept
};

}  // namespace ui
