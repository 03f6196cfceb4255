#pragma once

// The player chooses how a prop looks: he holds it for a moment, or a task asks him.
//
//     co_await map.GetChoosePropController()->ChooseProp({.prop = fountain, .isForced = true, .contextId = taskId});
//
// What he points at is shown on the prop at once; only what he confirms is kept.

#include "game/content/ContentManifest.h"
#include "game/foundation/Assets.h"
#include "game/foundation/FiberRunner.h"
#include "game/foundation/HookList.h"
#include "game/map/Map.h"
#include "game/map/PropHighlight.h"
#include "game/ui/ListPanels.h"
#include "game/views/Presentation.h"

namespace map {

struct PropSelectedInfo {
    Handle<MapProp> Prop;
    bool FirstPick = false;  // a task asked for it
    bool ConfirmedChoice = false;
    std::string ContextId;  // whose choice it is, such as the task's id
};

struct ChoosePropRequest {
    Handle<MapProp> prop;  // if it is not there, the one of this id gets the first look that fits:
    std::string propId;
    bool isForced = false;  // he can't say no
    std::string contextId;
    MapProp::Predicate accepts;                                     // further variations to offer
    std::function<void(const MapPropVariation&)> variationChanged;  // he points at another one
    bool waitForAnimation = true;
};

struct ChoosePropCameraSettings {
    bool AllowPanAndZoom = true;        // by the player, meanwhile
    bool ReturnCameraToDefault = true;  // to where it was before he held a thing
};

class IChoosePropController {
public:
    virtual ~IChoosePropController() = default;
    ChoosePropCameraSettings CameraSettings;
    Event<MapProp&> ChoosePropStarted;
    Event<const PropSelectedInfo&> OnPropSelected;
    virtual Routine<> ChooseProp(ChoosePropRequest request) = 0;
    // From the moment at which he holds a thing, without a task that asks him.
    virtual bool IsPlayerChoosing() const = 0;
};

class ASSET("VistelMap/ChoosePropSettings") ChoosePropSettings : public engine::DataAsset {
public:
    static ChoosePropSettings& Get() { return SingletonAsset<ChoosePropSettings>::Instance(); }
    FIELD() float BlinkStrength = 0.1f;
    FIELD() float BlinkSpeed = 1;
    FIELD() float ZoomToPropDuration = 0.6f;
    FIELD() engine::Curve MoveToPropCurve;
    FIELD() engine::Curve ZoomToPropCurve;
    FIELD() float ZoomOutFromPropDuration = 0.6f;  // back to where he was
    FIELD() engine::Curve MoveOutFromPropCurve;
    FIELD() engine::Curve ZoomOutFromPropCurve;
    FIELD() std::vector<std::string> ThemeSortOrder;  // of the cards; the main theme comes first, then any other
    int RankOf(const std::string& theme) const;
};

// ---- What the player sees ----

class COMPONENT() ChoosePropVariationButton : public Component {
public:
    FIELD() Handle<ui::UITextureQuad> icon;
    FIELD() Handle<Object> selectedPivot;
    FIELD() Handle<Object> deselectedPivot;
    FIELD() Handle<ui::UISprite> themedIcon;  // the badge of its theme, if that has one
    Handle<MapPropVariation> Variation;
    void SetSelected(bool selected);
};

struct ThemeIcon {
    FIELD() std::string theme;
    FIELD() std::string SpriteName;
};
class COMPONENT() ChoosePropView : public views::UIView {
public:
    FIELD() std::vector<ThemeIcon> ThemeIcons;
    FIELD() Handle<ChoosePropVariationButton> buttonTemplate;
    FIELD() Handle<ui::UIElement> fixedContainer;
    FIELD() Handle<ui::UIListPanel> scrollContainer;  // for more than fit
    FIELD() int maxItemsInFixedContainer = 5;
    FIELD() float spacing = 200;
    FIELD() Handle<ui::UILabel> question;
    FIELD() Handle<Object> confirmButton;
    FIELD() Handle<Object> cancelButton;

    BUTTON(ConfirmClicked) Event<> Confirmed;
    BUTTON(CancelClicked) Event<> Cancelled;
    Event<MapPropVariation&> SelectionChanged;
    bool ManualSelectionEnabled = false;

    void Refresh(const MapProp& prop, std::vector<MapPropVariation*> variations);
    void MarkSelected(int id);
    void SelectVariation(MapPropVariation& variation);  // as if he had tapped it
    void ScrollToSelection();
    void SetConfirmButtonActive(bool active);

private:
    struct Card {
        Handle<ChoosePropVariationButton> button;
        On clicked;
    };
    std::vector<Card> cards;
};

// A ring that closes round the finger: hold on, and you can choose.
class COMPONENT() ActivateChoosePropIndicatorView : public views::UIView {
public:
    FIELD() Handle<Object> ring;
    FIELD() std::vector<Handle<Object>> dots;  // they light up one after the other
    FIELD() float SpinnerDuration = 0.5f;
    FIELD() float ChoosePropIndicatorYCorrection = 0;  // above the finger, in parts of the screen
    void ShowIndicator(const Vec3& position);
    void SetProgress(float progress);
};

// ---- The flow ----

// Tells people and animals before what is being chosen, or behind its cards, that they are in the way.
class Bystanders {
public:
    explicit Bystanders(Map& map) : map(map) {}
    ~Bystanders();
    void Update(const MapProp& chosen);  // each frame

private:
    Map& map;
};

class ChoosePropFlow {
public:
    ChoosePropFlow(Map& map, PropsModel& props, views::IViewPresentation& views, ChoosePropRequest request);

    HookList<ChoosePropFlow&> FlowStarted;  // its view is there, but he can't choose yet
    Event<const std::string&> LookMissing;  // the thing of this id shows none of its own
    Event<MapProp*> SelectedPropChanged;
    Event<const PropSelectedInfo&> OnPropSelected;

    MapProp* SelectedProp() const { return selected.Get(); }
    void SetSelectedProp(MapProp* prop);  // the one before gets its old look back
    void SelectVariation(int id);
    Routine<> Run();

private:
    void Preview(MapPropVariation& variation);
    void Close(bool confirms);
    void Tapped(MapClickable* clickable);
    void ChosenElsewhere();
    bool MayKeep(const MapPropVariation& variation) const;

    Map& map;
    PropsModel& props;
    views::IViewPresentation& views;
    const ChoosePropRequest request;
    Handle<ChoosePropView> view;
    Handle<MapProp> selected;
    Handle<MapPropVariation> pointedAt;  // of its looks, and not yet confirmed
    int previousId = -1;
    bool isClosed = false;
    PropHighlight highlight;
    std::optional<Bystanders> bystanders{map};
    FiberRunner selection{FiberBucket::Update};
    On tapped, changed, confirmed, cancelled, chosenElsewhere;
};

class ChoosePropController final : public IChoosePropController {
public:
    ChoosePropController(Map& map, IMapUI& ui, PropsModel& props, views::IViewPresentation& views,
                         content::IVistelAssetLoader& assets);
    Event<ChoosePropFlow&> OnChoosePropFlowCreated;
    Routine<> ChooseProp(ChoosePropRequest request) override;
    bool IsPlayerChoosing() const override { return !press.IsTerminated(); }

private:
    Routine<> Pressed(Handle<MapProp> prop, Vec3 place);
    Routine<> Choose(Handle<MapProp> prop);
    Routine<bool> HoldStill(float seconds, std::function<void(float)> onProgress = {});
    Routine<> ZoomTo(MapProp& prop);
    Routine<> ReturnTo(Vec3 place, float size);
    void SetToFallback(const std::string& propId);

    Map& map;
    IMapUI& ui;
    PropsModel& props;
    views::IViewPresentation& views;
    content::IVistelAssetLoader& assets;
    bool isChoosing = false;
    Fiber light, zoom, press;  // in this order: what ends a choice stops the camera too
    On down, clicked;
};

// Makes the controller for each showing of the map.
class ChoosePropControllerFactory {
public:
    ChoosePropControllerFactory(PropsModel& props, views::IViewPresentation& views, content::IVistelAssetLoader& assets)
        : props(props), views(views), assets(assets) {}
    Event<ChoosePropController&> OnPropControllerCreated;
    std::unique_ptr<IChoosePropController> Build(Map& map, IMapUI& ui) const {
        auto made = std::make_unique<ChoosePropController>(map, ui, props, views, assets);
        OnPropControllerCreated.Raise(*made);
        return made;
    }

private:
    PropsModel& props;
    views::IViewPresentation& views;
    content::IVistelAssetLoader& assets;
};

// ---- What is told of it ----

struct EVENT("propChosen") DESCRIPTION(
    "Sent when user changes decorations or props in vistel games. It is sent when the user either clicks confirm or "
    "dismiss on the prop selection menu.") PropChosenEvent : content::BasicManifestEvent {
    DESCRIPTION("ID of the prop being customized.") std::string MapPropId;
    DESCRIPTION("Selected variation of the prop being customized.") std::string PropVariation;
    DESCRIPTION("FirstPick is true when prop is chosen as part of the story line.") bool FirstPick = false;
    DESCRIPTION("ConfirmedChoice is true when confirm clicked, false when dismissed.") bool ConfirmedChoice = false;
    DESCRIPTION("ContextId is equal to TaskId when prop is chosen as part of a story line. Empty when chosen freely.")
    std::optional<std::string> ContextId;
    DESCRIPTION("AreaName is the name of the area where the prop lives.") std::string AreaName;
};

struct ChoosePropSystemComposer : composition::SystemComposer {
    struct Needs {
        PropsModel& props;
        views::IViewPresentation& views;
        content::IVistelAssetLoader& assets;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES ChoosePropControllerFactory factory{needs.props, needs.views, needs.assets};

    void Report(const PropSelectedInfo& choice);
    void ReportMissingLook(const std::string& propId) const;
    On selected, opened, lookMissing;
    On created{factory.OnPropControllerCreated, [this](ChoosePropController& controller) {
                   selected = On(controller.OnPropSelected, [this](const PropSelectedInfo& one) { Report(one); });
                   opened = On(controller.OnChoosePropFlowCreated, [this](ChoosePropFlow& flow) {
                       lookMissing = On(flow.LookMissing, [this](auto& propId) { ReportMissingLook(propId); });
                   });
               }};
};

}  // namespace map
