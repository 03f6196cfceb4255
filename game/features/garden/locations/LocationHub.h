#pragma once

// The list of places that the player can travel to, behind a button on the map: where he is, and where else he may go. A
// place of a later day of the story is teased first, and opens with its day or one of its tasks.
//
// LocationHub/LocationHubDescriptions names the places. The doors on the map (game/map/Locations.h) lead there too.

#include "game/analytics/Events.h"
#include "game/feature/MapButton.h"
#include "game/foundation/Configuration.h"
#include "game/home/ContentUpdate.h"
#include "game/map/Locations.h"
#include "game/persistence/PlayersRecord.h"
#include "game/story/StartChapter.h"
#include "game/story/Storylines.h"
#include "game/views/Presentation.h"

namespace features::locations {

struct CONFIG("LocationHub") LocationHubConfig {
    KEY("DisableLocationsTab") bool DisableLocationsTab = false;
};
struct EVENT("locationsTabClicked", "LocationHub") LocationsTabClickedEvent : analytics::BasicEvent {};

struct LocationDescription {
    FIELD() std::string mapId;
    FIELD() std::string name;  // in English
    FIELD() std::string description;
    FIELD() std::string picture;            // a texture's path, read only when it is shown
    FIELD() int chapterToTeaseAt = 0;       // before that nobody knows of it
    FIELD() int chapterToUnlockAt = 0;      // until then it is locked,
    FIELD() std::string taskToUnlockAfter;  // and in that chapter until this is done
    enum class State { Hidden, Locked, Open };
    State StateIn(const story::StorylineProgression& main) const;
};

class ASSET() LocationHubDescriptions : public engine::DataAsset {
public:
    FIELD() std::vector<LocationDescription> locationDescriptions;  // in the order in which they are listed
    FIELD() LocationDescription defaultDescription;                 // of a map that is not among them
    const LocationDescription& Find(std::string_view mapId) const;
};

// How often the player has seen a place in the list: it is new twice.
struct LocationHubButtonData {
    KEY("TimesSeenButton") std::map<std::string, int> TimesSeenButton;
};

struct LocationHubEntry {
    const LocationDescription* location;
    bool isLocked = false, shouldShowNewButton = false;
};

class COMPONENT() LocationHubButton : public engine::Component {
public:
    FIELD() Handle<ui::UITextureQuad> picture;
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> infoLabel;
    FIELD() Handle<ui::UIButton> unlockedPivot;
    FIELD() Handle<ui::UIButton> lockedPivot;
    FIELD() Handle<Object> newBadge;
};

class COMPONENT() LocationHubView : public views::UIView {
public:
    FIELD() Handle<ui::UIElement> dialog;  // as high as its places
    FIELD() Handle<ui::UITextureQuad> descriptionImage;
    FIELD() Handle<ui::UILabel> currentLocationNameLabel;
    FIELD() Handle<ui::UILabel> currentLocationDescriptionLabel;
    FIELD() Handle<LocationHubButton> buttonTemplate;

    std::string Chosen;  // a map's id, once he has; where he is already, he has lost his way
    HANDLER void HomeClicked();
    void Initialize(std::string mapId, const LocationDescription& current,
                    const std::vector<LocationHubEntry>& entries);
    void ViewWillAppear() override;  // its places pop up one after the other

private:
    std::string here;
    std::vector<Handle<LocationHubButton>> buttons;
    std::vector<On> clicked;
};

struct LocationHub : composition::SystemComposer {
    struct Needs {
        ButtonAreaRegistration& buttons;
        ConfigurationService& configuration;
        map::MainMapLocationSwitch& locations;
        map::Map& map;
        story::StorylineProgressionCollection& storylines;
        story::StartChapter& start;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        home::ContentUpdate& content;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    } needs;
    ConfigGetter<LocationHubConfig> config = needs.configuration.GetConfiguration<LocationHubConfig>();
    persistence::PlayersRecord<LocationHubButtonData> seen{needs.settings, needs.storage, "LocationHub",
                                                           "TimesSeenButton"};
    // Whoever else has a say in it adds a condition; a place is listed only if all hold.
    std::vector<std::function<bool(const LocationDescription& place)>> Conditions;
    MapButton button{
        needs.buttons,
        {.area = ButtonAreaCategory::MapBottom,
         .look = "LocationHub/LocationHubButton",
         .isThere = [this] { return !GetEntries().empty(); },
         .clicked = [this] { return Show(); },
         .hasNews = [this] { return std::ranges::any_of(GetEntries(), &LocationHubEntry::shouldShowNewButton); },
         .badge = {.redSign = [this] { return needs.content.ShouldPromptToUpdateManifest(); }}}};

    std::vector<LocationHubEntry> GetEntries() const;  // where he may go, or will be able to
    Routine<> Show();
};

}  // namespace features::locations
