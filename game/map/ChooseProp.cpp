/*
 * Lets the player choose how a prop looks. ChoosePropController hears presses and taps, leads
 * camera and daylight, and runs one ChoosePropFlow at a time; the flow shows the view and listens
 * to it. Pointing at a card raises SelectionChanged, upon which the flow shows that look on the
 * map without saving it. Close, which each ending goes through, either saves the look or puts back
 * the one in previousId. What lasts for a while, such as camera control or the darkness, is given
 * back by OnExit, so that it also happens when a routine is terminated.
 */
#include "game/map/ChooseProp.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Dates.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/map/Figures.h"
#include "game/map/Lighting.h"
#include "game/map/MapCamera.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/ui/UICamera.h"

namespace map {

using engine::Resources;
using engine::Template;

// Once a task has built it, if any does, in a place that is open, and with more than one look.
static bool HasChoice(const MapProp& prop, const PropsModel& props) {
    auto* area = prop.GetObject().FindAbove<MapArea>();
    // A prop that belongs to no area counts as being in an open one, and a free prop needs no
    // building.
    return (!area || area->isOpen) && (prop.isFree || prop.IsBuilt()) &&
           prop.GetAllSelectableVariations(props).size() > 1;
}

// For sorting the cards: looks without a theme come first (-2), then themes that the order doesn't
// know (-1), then the known ones by their place from 0.
int ChoosePropSettings::RankOf(const std::string& theme) const {
    if (theme.empty()) return -2;
    const auto place = std::ranges::find(ThemeSortOrder, theme);
    return place == ThemeSortOrder.end() ? -1 : static_cast<int>(place - ThemeSortOrder.begin());
}

// ---- Views ----

void ChoosePropVariationButton::SetSelected(bool isSelected) {
    if (selectedPivot) selectedPivot->SetActive(isSelected);
    if (deselectedPivot) deselectedPivot->SetActive(!isSelected);
}

// Takes the list by value, as it is sorted here.
void ChoosePropView::Refresh(const MapProp& prop, std::vector<MapPropVariation*> variations) {
    for (auto& card : cards)
        if (card.button) card.button->GetObject().Destroy();
    // Ends the listening to the old buttons too, since each card holds its own.
    cards.clear();
    if (question) question->SetText(L::Get(prop.question.empty() ? "Which one?" : prop.question));
    // Stable, so that looks of one theme stay in the order in which they came.
    std::ranges::stable_sort(variations, {}, [](auto* one) { return ChoosePropSettings::Get().RankOf(one->theme); });
    const int count = static_cast<int>(variations.size());
    const bool scrolls = scrollContainer && count > maxItemsInFixedContainer;
    if (scrollContainer) {
        scrollContainer->GetObject().SetActive(scrolls);
        if (scrolls) scrollContainer->BeginAdding();
    }
    // Shrinks the row to fit but never enlarges it: with a width of 600 and a spacing of 200, four
    // cards get 600 / 800 = 0.75, while two would get 1.5 and stay at 1.
    fixedContainer->GetTransform().SetLocalScale(
        Vec3(std::min(1.f, fixedContainer->Size().x / (spacing * static_cast<float>(count)))));
    for (int i = 0; i < count; ++i) {
        auto* variation = variations[i];
        // In the scrolling case the copy starts without a parent, because AddToContent takes it in
        // below.
        Object& copy = buttonTemplate->GetObject().Copy(scrolls ? nullptr : &fixedContainer->GetObject());
        copy.name = std::to_string(i + 1);
        auto& button = *copy.Get<ChoosePropVariationButton>();
        button.Variation = variation;
        if (button.icon) button.icon->SetTexture(variation->LoadIcon());
        const auto badge = std::ranges::find(ThemeIcons, variation->theme, &ThemeIcon::theme);
        if (button.themedIcon) button.themedIcon->GetObject().SetActive(badge != ThemeIcons.end());
        if (button.themedIcon && badge != ThemeIcons.end()) button.themedIcon->SetSprite(badge->SpriteName);
        if (scrolls) {
            scrollContainer->AddToContent(*ui::GetElement(copy));
        } else {
            // Centres the row on 0: three cards at a spacing of 200 stand at -200, 0 and 200.
            copy.transform.SetLocalPosition(
                {spacing * (static_cast<float>(i) - static_cast<float>(count - 1) / 2), 0, 0});
        }
        copy.SetActive(true);
        // The handle notices if the look has gone by the time of the tap. Taps do nothing until
        // the flow sets ManualSelectionEnabled.
        cards.push_back({button, On(copy.Get<ui::UIButton>()->Clicked, [this, variation = Handle(variation)] {
                             if (ManualSelectionEnabled && variation) SelectVariation(*variation);
                         })});
    }
    if (scrolls) scrollContainer->EndAdding();
    // Before the scrolling, which finds its card by the mark set here.
    MarkSelected(prop.CurrentVariationId());
    ScrollToSelection();
}

void ChoosePropView::ScrollToSelection() {
    if (!scrollContainer || !scrollContainer->GetObject().IsActive()) return;
    // Jumps to the first card that is marked; if none is, the content stays where it was.
    for (auto& card : cards)
        if (card.button->selectedPivot->IsActive())
            return scrollContainer->JumpToTarget(-Vec2(card.button->GetTransform().LocalPosition()));
}

void ChoosePropView::MarkSelected(int id) {
    for (auto& card : cards)
        if (card.button) card.button->SetSelected(card.button->Variation && card.button->Variation->id == id);
}

void ChoosePropView::SelectVariation(MapPropVariation& variation) {
    // Taken before the event, so that marking doesn't need the look any more after the listeners
    // have run.
    const int id = variation.id;
    SelectionChanged.Raise(variation);
    MarkSelected(id);
}

void ChoosePropView::SetConfirmButtonActive(bool active) {
    if (confirmButton) confirmButton->SetActive(active);
}

void ActivateChoosePropIndicatorView::ShowIndicator(const Vec3& position) {
    ring->SetActive(true);
    // Moves the ring across the screen only; its own depth is kept.
    ring->transform.SetPosition({position.x, position.y, ring->transform.Position().z});
    SetProgress(0);
}

void ActivateChoosePropIndicatorView::SetProgress(float progress) {
    // Rounds to the nearest dot: with 8 dots, 0.3 is 2.4 and lights 2. The progress is expected
    // between 0 and 1.
    const auto lit = static_cast<size_t>(std::lround(progress * static_cast<float>(dots.size())));
    for (size_t i = 0; i < dots.size(); ++i)
        if (dots[i]) dots[i]->SetActive(i < lit);
}

// ---- One choice ----

Bystanders::~Bystanders() {
    // Whatever Update has last decided, nobody stays marked once the choice is over.
    for (auto* one : map.AreasService.IterateComponents<Map3DModel>()) one->isInTheWay = false;
}

// Run calls this in each frame, since the people walk and the view moves. Each is decided anew, so
// whoever steps aside is free again.
void Bystanders::Update(const MapProp& chosen) {
    constexpr float cards = 0.4f, room = 30;  // part of the screen; around the thing
    const Vec2 size(130, 190);                // of a person
    const Rect view = map.Camera.View(), seen = SeenAt(chosen.GetObject());
    for (auto* one : map.AreasService.IterateComponents<Map3DModel>()) {
        const Vec2 foot(ClientGameSetup::Get().FromWorld(one->GetTransform().Position()));
        // A person's box stands on the foot, centred across. If the thing is seen from x = 100 to
        // 200, those with a foot between 5 and 295 overlap it: 65 for half a person and 30 for the
        // room. Whoever stands higher on the screen than its top is behind it and may stay.
        const bool isBefore = foot.x + size.x / 2 > seen.x - room && foot.x - size.x / 2 < seen.Right() + room &&
                              foot.y + size.y > seen.y - room && foot.y < seen.Top();
        // Those in the lowest 0.4 of the view would stand behind the cards.
        one->isInTheWay = isBefore || foot.y < view.y + cards * view.height;
    }
}

ChoosePropFlow::ChoosePropFlow(Map& map, PropsModel& props, views::IViewPresentation& views, ChoosePropRequest request)
    : map(map),
      props(props),
      views(views),
      request(std::move(request)),
      highlight(ChoosePropSettings::Get().BlinkStrength, ChoosePropSettings::Get().BlinkSpeed) {}

// Looks of the main theme need no unlocking, the others do. Needs a selected prop.
bool ChoosePropFlow::MayKeep(const MapPropVariation& variation) const {
    return variation.IsMainTheme() || props.IsVariationUnlocked(IdOf(*selected), variation.id);
}

// Turns to another prop, or to none. The one before first gets back the look it had when it was
// selected, so a preview doesn't outlive the selection.
void ChoosePropFlow::SetSelectedProp(MapProp* prop) {
    if (selected) {
        // Two ways to end the highlight, depending on whether another prop is highlighted right
        // after this.
        prop ? highlight.Restore() : highlight.Leave();
        selection.Terminate();
        selected->SetCurrentVariation(previousId);
    }
    selected = prop;
    pointedAt = nullptr;
    if (prop) {
        // Read before anything is previewed, as this is what a refusal brings back.
        previousId = prop->CurrentVariationId();
        if (view) {
            view->Refresh(*prop, prop->GetAllSelectableVariations(props, request.accepts));
            // Until he has pointed at a look: none may pay for the ruin that he sees.
            view->SetConfirmButtonActive(false);
        }
        highlight.Show(*prop);
        prop->ChooseFlowStarted.Raise(*prop);
    }
    // Raised for none as well, so listeners have to expect null.
    SelectedPropChanged.Raise(prop);
}

// The map shows again what is kept. If his other phone has chosen, that stays; else he goes on with what he has pointed at.
void ChoosePropFlow::ChosenElsewhere() {
    // Close sets isClosed before it saves, so the flow doesn't take its own saving for a choice
    // made elsewhere.
    if (isClosed || !selected) return;
    const int kept = selected->CurrentVariationId();
    // If previousId was 2 and the map now shows 5, another choice was saved: 5 becomes what a
    // refusal returns to, and the preview is dropped. If it is still 2, the look he has pointed at
    // is put on again.
    if (std::exchange(previousId, kept) != kept) pointedAt = nullptr;
    if (pointedAt) selected->SetCurrentVariation(pointedAt.Get());
    highlight.Show(*selected);
    if (view) view->MarkSelected(selected->CurrentVariationId());
}

// Goes through the view, so that it has the same effects as a tap on the card. An unknown id is
// ignored.
void ChoosePropFlow::SelectVariation(int id) {
    auto* variation = selected ? selected->GetVariation(id) : nullptr;
    if (!view || !variation) return;
    view->SelectVariation(*variation);
    view->ScrollToSelection();
}

void ChoosePropFlow::Preview(MapPropVariation& variation) {
    if (isClosed || !selected) return;
    // Highlight and animation work on the look that is shown, so both end before it is changed and
    // start again on the new one.
    highlight.Restore();
    selection.Terminate();
    selected->SetCurrentVariation(&variation);
    pointedAt = variation;
    highlight.Show(*selected);
    selection.Run(selected->PlaySelectionAnimation(), true);
    // He may look at what is still locked, but not confirm it.
    view->SetConfirmButtonActive(MayKeep(variation));
    if (request.variationChanged) request.variationChanged(variation);
}

void ChoosePropFlow::Close(bool confirms) {
    // Button, tap, termination and the end of Run can all lead here; only the first of them
    // counts.
    if (std::exchange(isClosed, true)) return;
    // Raised while the prop still shows what he pointed at, before that is saved or taken back.
    OnPropSelected.Raise({selected, request.isForced, confirms, request.contextId});
    auto* shown = selected ? selected->CurrentVariation() : nullptr;
    if (confirms && shown && MayKeep(*shown)) {
        // The prop stays selected here, whereas the other branch clears it. By that Run knows
        // whether there is something to build.
        props.SetPropSkin(IdOf(*selected), shown->id);
    } else {
        SetSelectedProp(nullptr);
    }
    if (view && !view->IsClosing()) views.CloseAndDestroyView(*view);
}

// Another prop with a choice is chosen from; a tap elsewhere says no, if he may.
void ChoosePropFlow::Tapped(MapClickable* clickable) {
    auto* prop = clickable ? clickable->Prop() : nullptr;
    // A tap on the prop he is choosing for changes nothing.
    if (isClosed || (prop == selected.Get() && prop)) return;
    // A prop without a choice falls through both branches: the tap neither turns to it nor closes.
    if (prop && HasChoice(*prop, props)) {
        SetSelectedProp(prop);
    } else if (!prop && !request.isForced) {
        Close(false);
    }
}

Routine<> ChoosePropFlow::Run() {
    // If the routine is terminated from outside, this counts as a refusal, and the preview doesn't
    // stay on the map.
    OnTerminate cut{[this] { Close(false); }};
    view = Create<ChoosePropView>("VistelMap/ChoosePropView");
    changed = On(view->SelectionChanged, [this](MapPropVariation& variation) { Preview(variation); });
    confirmed = On(view->Confirmed, [this] { Close(true); });
    cancelled = On(view->Cancelled, [this] { Close(false); });
    tapped = On(map.ClickableManager.Clicked, [this](const Vec3&, MapClickable* clickable) { Tapped(clickable); });
    chosenElsewhere = On(props.PropStateChanged, [this] { ChosenElsewhere(); });
    if (view->cancelButton) view->cancelButton->SetActive(!request.isForced);
    if (view->confirmButton && request.isForced) {  // alone it stands in the middle
        auto& place = view->confirmButton->transform;
        place.SetLocalPosition({0, place.LocalPosition().y, place.LocalPosition().z});
    }
    views.ShowView(*view);
    // After the view is there and listened to, because this fills in the cards.
    SetSelectedProp(request.prop.Get());
    if (!selected || !selected->CurrentVariation()) LookMissing.Raise(request.propId);
    if (selected) selection.Run(selected->PlaySelectionAnimation(), true);
    // Waits for all who want to do something first; only then do the cards answer to taps.
    co_await FlowStarted.InvokeAll(*this);
    if (view) view->ManualSelectionEnabled = true;

    // Also ends if the prop vanishes from the map, as the handle is then empty.
    for (; !isClosed && selected; co_await Frame{}) bystanders->Update(*selected);
    // The people come back before the building is shown, not after it.
    bystanders.reset();
    tapped.End();
    selection.Terminate();
    highlight.Leave();
    // Empty after a refusal, so then nothing is animated.
    if (selected && (request.isForced || SproutworkSetup::Get().animateAllPropChanges)) {
        const Handle<MapProp> built = selected;
        if (request.waitForAnimation) {
            co_await built->WaitForBuildAnimation();
        } else {
            // Handed to the pool, so that it goes on while this routine ends.
            FiberCtrl::Pool.Run(built->WaitForBuildAnimation(), true);
        }
    }
    // Does nothing after an ordinary ending; closes the view if the prop has vanished meanwhile.
    Close(false);
    while (views.IsAnimatingViews()) co_await Frame{};
}

// ---- Who may choose ----

ChoosePropController::ChoosePropController(Map& map, IMapUI& ui, PropsModel& props, views::IViewPresentation& views,
                                           content::IVistelAssetLoader& assets)
    : map(map),
      ui(ui),
      props(props),
      views(views),
      assets(assets),
      down(map.ClickableManager.Down,
           [this](const Vec3& place, MapClickable* clickable) {
               // Only the start of a press; Pressed decides whether it becomes a choice. Not while
               // one is going on, since Start would begin a second.
               if (auto* prop = clickable->Prop(); prop && !isChoosing) press.Start(Pressed(prop, place));
           }),
      clicked(map.ClickableManager.Clicked, [this](const Vec3&, MapClickable* clickable) {
          auto* prop = clickable ? clickable->Prop() : nullptr;
          // A free prop that isn't built yet is chosen by a mere tap, without holding. The member
          // is named with this->, as the constructor's parameter of the same name hides it.
          if (prop && !isChoosing && prop->isFree && !prop->IsBuilt() && HasChoice(*prop, this->props))
              press.Start(Choose(prop));
      }) {}

// Holding has two stages: a short one in which nothing is shown, so that a tap doesn't make the
// ring flash up, and then one in which the dots fill.
Routine<> ChoosePropController::Pressed(Handle<MapProp> prop, Vec3 place) {
    constexpr float atRest = 0.2f, whilePanning = 0.55f;
    if (!HasChoice(*prop, props) || !ui.UICamera()) co_return;
    // While the map is still being panned it takes longer, since the finger more likely means to
    // push the map.
    if (!co_await HoldStill(map.CameraController.IsPanning() ? whilePanning : atRest)) co_return;
    {
        auto& view = Resources::Load<Template>("VistelMap/ActivateChoosePropIndicatorView")
                         ->Create<ActivateChoosePropIndicatorView>();
        // The view may be destroyed while the finger is held, so the later steps ask the handle.
        const Handle<ActivateChoosePropIndicatorView> shown = view;
        views.ShowView(view);
        // Belongs to the inner block, so the ring is already closing when Choose begins, and also
        // if the finger lets go.
        OnExit close{[&] {
            if (shown && !shown->IsClosing()) views.CloseAndDestroyView(*shown);
        }};
        // Map and interface have different cameras. The place goes through the viewport, which
        // both share, and from there into the world of the interface's camera.
        Vec3 seen = map.Camera.CachedCamera()->WorldToViewport(place);
        seen.y += view.ChoosePropIndicatorYCorrection;
        auto* camera = ui::UICamera::FindCameraForLayer(view.GetObject().layer);
        if (camera) view.ShowIndicator(camera->GetCamera().ViewportToWorld(seen));
        const bool isHeld = co_await HoldStill(view.SpinnerDuration, [=](float part) {
            if (shown) shown->SetProgress(part);
        });
        // The prop may have gone while the finger was held.
        if (!isHeld || !prop) co_return;
    }
    co_await Choose(prop);
}

Routine<> ChoosePropController::Choose(Handle<MapProp> prop) {
    // The three switches belong together: no second choice, the camera is led, and taps on the map
    // no longer reach the ordinary listeners.
    auto begin = [this](bool begins) {
        isChoosing = map.Camera.IsLed = begins;
        map.ClickableManager.TellsListeners = !begins;
    };
    // Both are noted before anything moves the camera, as this is where he returns to.
    const Vec3 before = map.Camera.Position();
    const float size = map.Camera.OrthographicSize();
    // By night all flowers are blue; he chooses by day. Whoever sleeps over it finds the morning.
    const float night = MapLighting::Darkness();
    // Asked anew each time it is needed: the darkness of the beginning while the day is the same,
    // otherwise 0.
    const auto darkness = [=, day = foundation::GetDayID()] { return foundation::GetDayID() == day ? night : 0; };
    constexpr float dawn = 0.4f;  // seconds
    if (night > 0) light.Start(FadeDarkness(0, dawn));
    bool isOver = false;
    OnExit end{[&] {
        if (!isOver) {  // called away: he finds the map as he had left it
            // First the fade has to stop, or it would go on changing the darkness that is set
            // next.
            light.Terminate();
            MapLighting::SetDarkness(darkness());
            map.Camera.SetOrthographicSize(size);
            map.Camera.SetPosition(before);
        }
        begin(false);
    }};
    // Comes after the OnExit above, so that there is no moment in which being terminated would
    // leave the switches on.
    begin(true);
    co_await ui.HideUI();
    // Who has looked elsewhere meanwhile sees what he changes.
    const auto comeBack = [this](const MapPropVariation& look) {
        auto* chosen = look.GetObject().FindAbove<MapProp>();
        const Rect seen = chosen ? SeenAt(chosen->GetObject()) : Rect(), view = map.Camera.View();
        // All of it, or of what is longer than the screen as much as there can be.
        const auto isSeen = [](float low, float high, float from, float to) {
            // With a view from 0 to 100, a thing from 20 to 80 is seen whole, and one from -10 to
            // 120 fills it; both count. One from 50 to 130 doesn't, and the camera moves.
            return (low >= from && high <= to) || (low <= from && high >= to);
        };
        if (chosen &&
            !(isSeen(seen.x, seen.Right(), view.x, view.Right()) && isSeen(seen.y, seen.Top(), view.y, view.Top())))
            zoom.Start(ZoomTo(*chosen));
    };
    co_await ChooseProp({.prop = prop, .propId = IdOf(*prop), .variationChanged = comeBack});
    // From here on the ordinary return follows, with its movements; the abrupt one above is left
    // out.
    isOver = true;
    // If a new day has begun, this is 0 and it stays light.
    if (darkness() > 0) light.Start(FadeDarkness(darkness(), dawn));
    if (CameraSettings.ReturnCameraToDefault) zoom.Start(ReturnTo(before, size));
    co_await ui.ShowUI();
}

// True if the finger stays, alone, and the map below it too. While a story plays nobody hears that he lets go.
Routine<bool> ChoosePropController::HoldStill(float seconds, std::function<void(float)> onProgress) {
    constexpr float mostMoved = 20;
    bool isOver = false;
    // Listens just as long as this routine lives.
    On up{map.ClickableManager.Up, [&] { isOver = true; }};
    const Vec3 start = map.Camera.Position();
    for (float time = 0; time < seconds; time += engine::Clock::FrameTime()) {
        isOver |= engine::Input::Touches().size() > 1;  // the other one may mean a button
        // More than 20 from where the camera began counts as pushing the map. It is measured from
        // the start, so slow drifting adds up as well.
        if (isOver || !map.ClickableManager.Enabled || glm::distance(map.Camera.Position(), start) > mostMoved)
            co_return false;
        if (onProgress) onProgress(time / seconds);
        co_await Frame{};
    }
    // The loop ends short of the full time, so the last dot is lit here.
    if (onProgress) onProgress(1);
    // Asked once more, as the finger may have let go during the last frame.
    co_return !isOver;
}

// For a prop that isn't on the map: takes the first pickable look from the PropsDatabase, which
// BakeMaps writes. It isn't saved, since the player hasn't chosen it. If the database or the prop
// is unknown, nothing changes.
void ChoosePropController::SetToFallback(const std::string& propId) {
    const auto database = assets.LoadAsset<PropsDatabase>();
    auto* info = database ? database->GetProp(propId) : nullptr;
    if (auto* variation = info ? info->GetFirstPickableVariation() : nullptr)
        props.SetPropSkinNoSave(propId, variation->id);
}

Routine<> ChoosePropController::ZoomTo(MapProp& prop) {
    auto& settings = ChoosePropSettings::Get();
    // A touch ends the movement, so that the camera doesn't pull against the finger. It ends
    // whatever runs in zoom, so this routine has to be started there.
    On touched{map.InputArea.TouchDown, [this] { zoom.Terminate(); }};
    // A prop of which nothing is seen has no rectangle to go to.
    if (const Rect seen = SeenAt(prop.GetObject()); seen.width > 0)
        co_await map.Camera.AnimateToRect(seen, settings.ZoomToPropDuration, settings.ZoomToPropCurve,
                                          settings.MoveToPropCurve);
}

Routine<> ChoosePropController::ReturnTo(Vec3 place, float size) {
    auto& settings = ChoosePropSettings::Get();
    auto& camera = map.Camera;
    On touched{map.InputArea.TouchDown, [this] { zoom.Terminate(); }};
    co_await camera.AnimateFromBounds(camera.Position(), place, camera.OrthographicSize(), size,
                                      settings.ZoomOutFromPropDuration, settings.ZoomOutFromPropCurve,
                                      settings.MoveOutFromPropCurve);
}

// Also for callers other than Choose, such as tasks, which force the choice; that is why it sets
// and gives back its own switches.
Routine<> ChoosePropController::ChooseProp(ChoosePropRequest request) {
    if (!request.prop) {
        if (!request.propId.empty()) SetToFallback(request.propId);
        co_return;
    }
    // Puts back what was there before rather than false: called from Choose it was already true
    // and has to remain so.
    OnExit over{[this, before = std::exchange(isChoosing, true)] { isChoosing = before; }};
    if (request.propId.empty()) request.propId = IdOf(*request.prop);
    // Asked before the flow runs, because the prop may be built by its end.
    const bool isNew = request.isForced && !request.prop->IsBuilt();
    const int before = props.GetPropSkin(request.propId);
    auto& fingers = map.CameraController;
    // Keeps the values as they were, for someone else may have switched them off already.
    OnExit free{[&fingers, pans = fingers.IsPanningEnabled, zooms = fingers.IsZoomingEnabled] {
        fingers.IsPanningEnabled = pans;
        fingers.IsZoomingEnabled = zooms;
    }};
    if (!CameraSettings.AllowPanAndZoom) fingers.IsPanningEnabled = fingers.IsZoomingEnabled = false;
    ChoosePropStarted.Raise(*request.prop);
    ChoosePropFlow flow(map, props, views, request);
    On zoomed;
    if (!request.isForced)  // a task says itself where to look
        zoomed = On(flow.SelectedPropChanged, [&](MapProp* prop) {
            if (prop) zoom.Start(ZoomTo(*prop));
        });
    On told{flow.OnPropSelected, [this](const PropSelectedInfo& info) { OnPropSelected.Raise(info); }};
    // Ends the movement towards the prop also if this is terminated. Choose starts the way back
    // only after that.
    OnExit stop{[this] { zoom.Terminate(); }};
    // Before Run, so that others can still listen to the flow's events from the beginning.
    OnChoosePropFlowCreated.Raise(flow);
    co_await flow.Run();
    // He may have turned to another prop meanwhile, or so far away that the place of this one had to go; what the task has paid
    // for is built all the same.
    if (!isNew || (request.prop && request.prop->IsBuilt())) co_return;
    auto* first = request.prop ? request.prop->FirstPickableVariation() : nullptr;
    // The prop is still there but unbuilt: it gets its first pickable look, saved and shown at
    // once.
    if (first) {
        props.SetPropSkin(request.propId, first->id);
        request.prop->SetCurrentVariation(first);
    } else if (props.GetPropSkin(request.propId) == before) {
        SetToFallback(request.propId);
    }
}

void ChoosePropSystemComposer::ReportMissingLook(const std::string& propId) const {
    // Without an id there is nothing to ask for, and -1 is reported.
    const int chosen = propId.empty() ? -1 : needs.props.GetPropSkin(propId);
    Log::Warning("ChooseProp", "'{}' shows no look of its own (chosen: {})", propId, chosen);
    needs.analytics.LogEvent(analytics::ClientErrorEvent{.errorName = "NullPropCurrentVariation",
                                                         .data0 = propId.empty() ? "MissingID" : propId,
                                                         .data1 = std::to_string(chosen)});
}

void ChoosePropSystemComposer::Report(const PropSelectedInfo& choice) {
    if (!choice.Prop || IdOf(*choice.Prop).empty()) return;
    const auto* variation = choice.Prop->CurrentVariation();
    // Climbs to the topmost object, from which the name of the area is taken.
    Object* area = &choice.Prop->GetObject();
    while (area->Parent()) area = area->Parent();
    PropChosenEvent event;
    event.MapPropId = IdOf(*choice.Prop);
    // Both names are joined without a gap: "Bench" with the look "Red" is reported as "BenchRed",
    // and without a look as "Bench".
    event.PropVariation = choice.Prop->GetObject().name + (variation ? variation->Name() : "");
    event.FirstPick = choice.FirstPick;
    event.ConfirmedChoice = choice.ConfirmedChoice;
    event.ContextId = choice.ContextId;
    event.AreaName = NameOfArea(*area);
    needs.analytics.LogEvent(event);
}

}  // namespace map
