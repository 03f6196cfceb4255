#include "game/map/AreaLoading.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "game/map/Pictures.h"

namespace map {

void AreaLoadingUI::SetLoadingProgress(float to) {
    progress = to;
    constexpr float leastShown = 0.01f;
    const bool isWaiting = progress <= leastShown || engine::Phone::Get().Reachability() == 0;
    waitingPivot->SetActive(isWaiting);
    loadingPivot->SetActive(!isWaiting);
    if (!isWaiting) progressFill->SetFillAmount(progress);
}

void AreaLoadingUI::Update() {
    constexpr float moment = 0.4f;  // seconds
    age += engine::Clock::FrameTime();
    all->SetActive(age > moment);
    SetLoadingProgress(progress);  // the connection comes and goes
}

engine::Template* AreaLoadingDatabase::Find(std::string_view areaName) const {
    for (auto& [areaId, loadingTemplate] : loadingInfos)
        if (areaName.find(areaId) != areaName.npos) return loadingTemplate.Get();
    return nullptr;
}

void AreaLoadingSystem::Show(MapAreaScene& area) {
    const auto database = engine::Resources::Load<AreaLoadingDatabase>("AreaLoading/AreaLoadingDatabase");
    auto* look = database ? database->Find(area.Info.areaName) : nullptr;
    if (!look || indicators.contains(&area)) return;
    auto& ui = look->Create<AreaLoadingUI>();
    ui.GetObject().SetLayerBelow(Map::Layer);
    PlaceInFront(ui.GetObject(), area.Info.seenAt.Center(), area.Info.seenAt.width);
    indicators[&area] = {ui, On(area.LoadingProgressChanged, [ui = Handle(ui)](float progress) {
                             if (ui) ui->SetLoadingProgress(progress);
                         })};
}

void AreaLoadingSystem::Remove(MapAreaScene& area) {
    auto indicator = indicators.extract(&area);
    if (indicator && indicator.mapped().ui) indicator.mapped().ui->GetObject().Destroy();
}

}  // namespace map
