#include "game/settings/Settings.h"

#include "engine/assets/Resources.h"
#include "engine/device/Phone.h"
#include "engine/device/Simulators.h"
#include "engine/scene/Template.h"
#include "game/backend/Backend.h"
#include "game/foundation/Constants.h"
#include "game/levelplay/Levels.h"
#include "game/ui/Label.h"

namespace settings {

SettingsSwitch::SettingsSwitch(liveops::ButtonAreaModel& areas, const char* look, std::function<bool()> isOn,
                               std::function<void(bool)> set) {
    areas.RegisterButton(liveops::ButtonAreaCategory::None, engine::Resources::Load<Template>(look),
                         {.Created =
                              [this, isOn](liveops::ButtonAreaButton& made) {
                                  shown = dynamic_cast<ToggleButton*>(&made);
                                  if (shown) shown->IsOn = isOn;
                                  Refresh();
                              },
                          .Clicked =
                              [this, isOn, set] {
                                  set(!isOn());
                                  Refresh();  // it may have been refused
                              }});
}

void OfferedLines::Started() {
    for (auto* area : GetObject().FindAllBelow<liveops::ButtonArea>())
        area->GetObject().SetActive(!area->GetObject().Children().empty());
    GetObject().Get<ui::UIVerticalLayout>()->ShrinkPanel();
}

// ---- The screen ----

void SettingsView::Initialize(const SettingsViewData& data) {
    constexpr const char* separator = "    ";
    versionLabel->SetText(data.Version);
    configAndVersionCombinedLabel->SetText(data.VersionText + separator + data.ConfigText);
    databaseAndManifestCombinedLabel->SetText(data.DatabaseText + separator + data.ManifestText);
    deviceIdLabel->SetText(data.DeviceId);
    if (legalPages) legalPages->SetActive(!Constants::LEGAL_PAGES_URL.empty());
}

void SettingsView::ShowDetails() {
    versionLabel->GetObject().SetActive(false);
    details->SetActive(true);
}

void SettingsView::OpenLegalPage(std::string_view page) { engine::OpenAddress(Constants::LegalPage(page)); }

SettingsViewData SettingsFlowFactory::Data() const {
    const auto& phone = engine::Phone::Get();
    return {.Version = fmt::format("Version {}", phone.versionName),
            .VersionText = fmt::format("Version {}-{}", phone.versionName, phone.versionCode),
            .ConfigText = fmt::format("Config v{}", configuration.GetVersion()),
            .DatabaseText =
                fmt::format("LevelDatabase {}", levelplay::LevelDatabaseCollection::Get("Main").DatabaseRevision()),
            .DeviceId = "Device ID " + backend.deviceUid,
            .ManifestText = ContentRevision ? "ContentManifest " + ContentRevision() : ""};
}

namespace {

struct SettingsFlow : IFlow {
    explicit SettingsFlow(views::IViewPresentation& views, SettingsFlowFactory& factory)
        : views(views), factory(factory) {}
    Routine<> Run() override {
        auto& view = Create<SettingsView>("Settings/SettingsView");
        view.Initialize(factory.Data());
        On forced{factory.ForcedClose, [shown = Handle<SettingsView>(view)] {
                      if (shown) shown->CloseClicked();
                  }};
        co_await views.ShowViewAndWait(view);
    }
    views::IViewPresentation& views;
    SettingsFlowFactory& factory;
};

}  // namespace

std::shared_ptr<IFlow> SettingsFlowFactory::CreateFlow() { return std::make_shared<SettingsFlow>(views, *this); }

SettingsButton::SettingsButton(liveops::ButtonAreaModel& areas, FlowStack& flows, SettingsFlowFactory& factory,
                               liveops::NotificationBadges& badges, SettingsNews& news)
    : badge(badges, {.redNumber = [&news] { return news.Count(); }}),
      changed(news.Changed, [this] { badge.Remind(); }) {
    areas.RegisterButton(liveops::ButtonAreaCategory::Settings,
                         engine::Resources::Load<Template>("Settings/SettingsButton"),
                         {.Created = [this](liveops::ButtonAreaButton& made) { badge.ShowOn(made.GetObject()); },
                          .Clicked =
                              [&flows, &factory] {
                                  if (!flows.IsFlowInStack<SettingsFlow>()) flows.Push(factory.CreateFlow());
                              }});
}

}  // namespace settings
