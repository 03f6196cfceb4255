#include "game/features/garden/locations/LocationHub.h"

#include "engine/assets/Resources.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Localization.h"
#include "game/map/MapCamera.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/Buttons.h"

namespace features::locations {

LocationDescription::State LocationDescription::StateIn(const story::StorylineProgression& main) const {
    const int chapter = main.CurrentChapter();
    if (chapter < chapterToTeaseAt) return State::Hidden;
    const bool isOpen =
        chapter > chapterToUnlockAt ||
        (chapter == chapterToUnlockAt && (taskToUnlockAfter.empty() || main.IsTaskCompleted(taskToUnlockAfter)));
    return isOpen ? State::Open : State::Locked;
}

const LocationDescription& LocationHubDescriptions::Find(std::string_view mapId) const {
    auto found = std::ranges::find(locationDescriptions, mapId, &LocationDescription::mapId);
    return found == locationDescriptions.end() ? defaultDescription : *found;
}

// ---- The view ----

static Handle<engine::Texture> PictureOf(const LocationDescription& location) {
    return engine::Resources::Load<engine::Texture>(location.picture);
}

void LocationHubView::Initialize(std::string mapId, const LocationDescription& current,
                                 const std::vector<LocationHubEntry>& entries) {
    constexpr float step = 150, margin = 46;  // from one place to the next; below the last
    here = std::move(mapId);
    if (!current.name.empty()) {  // else the view's own words stay
        currentLocationNameLabel->SetText(L::Get(current.name));
        currentLocationDescriptionLabel->SetText(L::Get(current.description));
        descriptionImage->SetTexture(PictureOf(current));
    }
    const float height = step * static_cast<float>(entries.size());
    dialog->SetSizeAndDoLayout(dialog->Size() + Vec2(0, height));
    Object& pattern = buttonTemplate->GetObject();
    const Vec3 first(0, height - dialog->Size().y / 2 - step / 2 + margin, -1);
    for (size_t i = 0; i < entries.size(); ++i) {
        const auto& location = *entries[i].location;
        auto& row = *engine::Template::CopyTree(pattern, pattern.Parent(), {}).Get<LocationHubButton>();
        row.GetObject().transform.SetLocalPosition(first - Vec3(0, step * static_cast<float>(i), 0));
        row.picture->SetTexture(PictureOf(location));
        row.title->SetText(L::Get(location.name));
        row.infoLabel->SetText(entries[i].isLocked ? L::Format("Unlocks at Chapter {0}", location.chapterToUnlockAt)
                                                   : L::Get(location.description));
        row.lockedPivot->GetObject().SetActive(entries[i].isLocked);
        row.unlockedPivot->GetObject().SetActive(!entries[i].isLocked);
        row.newBadge->SetActive(entries[i].shouldShowNewButton);
        row.GetObject().SetActive(true);
        buttons.emplace_back(row);
        clicked.emplace_back(row.unlockedPivot->Clicked, [this, id = location.mapId](ui::UIButton&) {
            Chosen = id;
            CloseClicked();
        });
        clicked.emplace_back(row.lockedPivot->Clicked, [this] { CloseClicked(); });
    }
}

void LocationHubView::HomeClicked() {
    Chosen = here;
    CloseClicked();
}

void LocationHubView::ViewWillAppear() {
    float delay = 0.2f;  // as long as the dialog takes
    for (auto& button : buttons) {
        button->GetObject().Get<views::WobbleAnimation>()->PlayAppearAnim(delay);
        delay += 0.1f;
    }
}

// ---- The hub ----

std::vector<LocationHubEntry> LocationHub::GetEntries() const {
    constexpr int timesNew = 2;
    std::vector<LocationHubEntry> entries;
    const auto places = engine::Resources::Load<LocationHubDescriptions>("LocationHub/LocationHubDescriptions");
    if (config->DisableLocationsTab || !places ||
        !needs.storylines.DoesStorylineExist(story::StorylineDatabase::Main) || needs.start.ShouldHidePlaces())
        return entries;
    const auto& main = needs.storylines.GetMainStorylineProgression();
    const auto times = seen.Load().TimesSeenButton;
    for (auto& place : places->locationDescriptions) {
        const auto state = place.StateIn(main);
        if (state == LocationDescription::State::Hidden || place.mapId == needs.locations.GetCurrentMapId() ||
            needs.start.ShouldHidePlace(place.mapId) ||
            !std::ranges::all_of(Conditions, [&](auto& holds) { return holds(place); }))
            continue;
        const auto count = times.find(place.mapId);
        entries.push_back(
            {&place, state == LocationDescription::State::Locked,
             place.mapId != map::MapsSetup::DefaultMapID && (count == times.end() || count->second < timesNew)});
    }
    return entries;
}

Routine<> LocationHub::Show() {
    needs.analytics.LogEvent(LocationsTabClickedEvent{});
    if (co_await needs.content.TellIfNews())  // the map comes anew after that, perhaps with more places
        while (!needs.content.telling.IsTerminated()) co_await Frame{};
    const auto entries = GetEntries();
    auto& made = Create<LocationHubView>("LocationHub/LocationHubView");
    const Handle<LocationHubView> view = made;
    const auto places = engine::Resources::Load<LocationHubDescriptions>("LocationHub/LocationHubDescriptions");
    const auto& here = needs.locations.GetCurrentMapId();
    made.Initialize(here, places->Find(here), entries);
    auto data = seen.Load();
    for (auto& entry : entries)
        if (entry.shouldShowNewButton) ++data.TimesSeenButton[entry.location->mapId];
    seen.Save(data);
    std::string chosen;
    On closed{made.OnClosed, [&] { chosen = view->Chosen; }};
    co_await needs.views.ShowViewAndWait(made);
    if (chosen != needs.locations.GetCurrentMapId()) {
        if (!chosen.empty()) needs.locations.SwitchLocation(chosen);
        co_return;
    }
    // A finger would hold the map back, and let it jump there once it is lifted.
    needs.map.CameraController.SetEnabled(false);
    OnExit arrived{[this] {
        if (needs.map.InteractionEnabled()) needs.map.CameraController.SetEnabled(true);
    }};
    co_await needs.map.Camera.GoToStart();
}

}  // namespace features::locations
