#pragma once

// Mist lies where a place of the map will be, as long as that is on its way from the web, and shows how much has come.
//
// AreaLoading/AreaLoadingDatabase names a template for each place. It is drawn as large as the screen, and grows with the place.

#include "engine/scene/Template.h"
#include "game/map/Map.h"
#include "game/ui/Modifiers.h"

namespace map {

class COMPONENT() AreaLoadingUI : public engine::Component {
public:
    FIELD() Handle<Object> all;  // comes after a moment: most places are there before
    FIELD() Handle<Object> waitingPivot;
    FIELD() Handle<Object> loadingPivot;
    FIELD() Handle<ui::UIFillModifier> progressFill;

    void SetLoadingProgress(float progress);  // it waits if nothing comes

protected:
    void Created() override { SetLoadingProgress(0); }
    void Update() override;

private:
    float age = 0, progress = 0;
};

struct AreaLoadingInfo {
    FIELD() std::string areaId;  // a place's name, or a part of several names
    FIELD() Handle<engine::Template> loadingTemplate;
};
class ASSET() AreaLoadingDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<AreaLoadingInfo> loadingInfos;
    engine::Template* Find(std::string_view areaName) const;
};

struct AreaLoadingSystem : composition::SystemComposer {
    struct Needs {
        Map& map;
    } needs;
    struct Indicator {
        Handle<AreaLoadingUI> ui;
        On progress;
    };
    std::map<const MapAreaScene*, Indicator> indicators{};
    On started{needs.map.AreaSceneController.SceneLoadingStarted, [this](MapAreaScene& area) { Show(area); }};
    On ended{needs.map.AreaSceneController.SceneLoadingEnded, [this](MapAreaScene& area) { Remove(area); }};

    void Show(MapAreaScene& area);
    void Remove(MapAreaScene& area);
};

}  // namespace map
