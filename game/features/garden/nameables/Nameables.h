#pragma once

// Things of the garden that the player gives a name. A task asks him, and from then on every text may say it:
//
//     SetName nameable=Boat title="What shall she be called?"
//     Juno happy: Captain on board the {Boat}!
//
// Until he has been asked it has the name of NameablesDatabase.

#include "engine/base/DateTime.h"
#include "game/analytics/Analytics.h"
#include "game/composition/ComponentLifecycle.h"
#include "game/feature/MapButton.h"
#include "game/foundation/Localization.h"
#include "game/map/Areas.h"
#include "game/map/PropsModel.h"
#include "game/persistence/Saved.h"
#include "game/story/Dialogs.h"
#include "game/ui/InputFields.h"
#include "game/ui/ListPanels.h"

namespace features::nameables {

using engine::DateTime;

struct Nameable {
    struct ReplacementPattern {
        FIELD() std::string input;
        FIELD() std::string replacement;
    };
    FIELD() std::string id;
    FIELD() std::string defaultName;    // in English
    FIELD() std::string prop;           // on the map; its picture is shown beside the name,
    FIELD() std::string icon;           // or this one, while its place is not there
    FIELD() std::optional<Vec2> board;  // where it wears the name itself, from its foot to the right and up
    // What its board shows otherwise, such as Ä as AE: one after the other.
    FIELD() std::vector<Nameable::ReplacementPattern> replacementPatterns;
    std::string DefaultName() const;
    std::string OnBoard(std::string name) const;
};
class ASSET("Nameables/NameablesDatabase") NameablesDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<Nameable> nameables;
    const Nameable* Find(std::string_view id) const;
};

struct NameablesPersistableStateEntry {
    KEY("n") std::string Name;
    KEY("t") DateTime Timestamp;
};
struct RECORD("nameables") NameablesPersistableState {
    KEY("entries") std::map<std::string, NameablesPersistableStateEntry> Entries;
    void MergeFromOther(const NameablesPersistableState& newest, const NameablesPersistableState* last);
};

struct EVENT("nameableNamed", "Nameables") NameableNamedEvent : analytics::BasicEvent {
    std::string NameableId;  // the nameable's id
    std::string NewName;     // the name now in force
    bool IsDefault = false;  // the name equals the nameable's translated default name
};

class NameablesModel {
public:
    NameablesModel(persistence::UserSettings& settings, analytics::Analytics& analytics)
        : state(settings), analytics(analytics) {}
    Event<const Nameable&> NameableNamed;
    void SetName(const Nameable& nameable, const std::string& name);
    std::string GetName(const Nameable& nameable) const;
    bool HasBeenNamed(const Nameable& nameable) const { return state->Entries.contains(nameable.id); }
    std::string Replace(const std::string& text) const;  // "{Boat}" by its name

private:
    persistence::Saved<NameablesPersistableState> state;
    analytics::Analytics& analytics;
};

// ---- What the player sees ----

class COMPONENT() NameForm : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UITextureQuad> picture;
    FIELD() Handle<ui::InputFieldsForm> form;  // with one field, "Name"
    FIELD() Handle<engine::Object> close;      // for who has named it before
    BUTTON(Confirm) Event<> ConfirmClicked;
    BUTTON(Close) Event<> CloseClicked;
    std::string TypedName() const;
};

class COMPONENT() NameableListItem : public engine::Component {
public:
    FIELD() Handle<ui::UITextureQuad> picture;
    FIELD() Handle<ui::UILabel> name;
    BUTTON(Press) Event<> Pressed;
};
class COMPONENT() EditNameablesView : public views::UIView {
public:
    FIELD() Handle<ui::UIListPanel> list;
    BUTTON(Close) Event<> CloseClicked;
};

class COMPONENT() MapActionSetName : public story::MapAction {
public:
    FIELD() std::string nameable;
    FIELD() std::string title;  // in English
    bool IsAllowedWhenSkipping() const override { return true; }
    bool ResetsSkipping() const override { return true; }
    std::vector<std::string> Texts() const override { return {title}; }
};

struct Nameables : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        analytics::Analytics& analytics;
        views::IViewPresentation& views;
        ButtonAreaRegistration& buttons;
        story::MapActionLogicRegistry& logics;
        story::DialogPlayer& dialogs;
        map::MapAreasService& areas;
        map::PropsModel& props;
        content::IVistelAssetLoader& assets;
        LocalizationRuntime& localization;
    } needs;
    PROVIDES NameablesModel model{needs.settings, needs.analytics};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::None,
                      .look = "Nameables/EditNameablesButton",
                      .isThere = [this] { return !GetThoseToName().empty(); },
                      .clicked = [this] { return Edit(); }}};
    std::shared_ptr<const NameablesModel*> texts;  // for as long as the system lives
    On synced;                                     // another phone may have given a name
    composition::Step begin{[this] { Begin(); }};
    composition::OnComponent<map::MapProp> arrived{composition::Timing::Start,
                                                   [this](auto& prop) { WriteNameOn(prop); }};
    On named{model.NameableNamed, [this](auto& nameable) {
                 if (auto* prop = needs.areas.GetMapComponent<map::MapProp>(nameable.prop)) WriteNameOn(*prop);
             }};

    // All that stand in the garden, also if he has not been asked: he may have skipped that.
    std::vector<const Nameable*> GetThoseToName() const;
    Routine<> Edit();  // gives another name

private:
    void Begin();
    Routine<> SetName(const MapActionSetName* action, const story::TaskRunContext* run);
    Routine<> Ask(const Nameable* nameable, std::string title, std::string present, bool isAnother = false);
    void ShowPicture(ui::UITextureQuad& picture, const Nameable& nameable) const;
    void WriteNameOn(map::MapProp& prop) const;
};

}  // namespace features::nameables
