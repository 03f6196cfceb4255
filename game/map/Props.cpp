#include "game/map/Props.h"

#include "engine/assets/Resources.h"
#include "game/foundation/Collections.h"
#include "game/foundation/FiberHelper.h"
#include "game/map/Pictures.h"
#include "game/map/PropAnimators.h"
#include "game/map/PropParts.h"
#include "game/map/PropsModel.h"

namespace map {

// ---- Variations ----

namespace {

// Below the prop, but not what belongs to a prop within it.
void Collect(Object& object, std::vector<Handle<MapPropVariation>>& found) {
    for (auto& child : object.Children()) {
        if (child->Get<MapProp>()) continue;
        if (auto* variation = child->Get<MapPropVariation>()) found.emplace_back(variation);
        Collect(*child, found);
    }
}

}  // namespace

Handle<engine::Texture> MapPropVariation::LoadIcon() const {
    auto* area = AreaWithPicturesOf(GetObject());
    return area && IsPickable() ? area->LoadPicture("Icons/" + icon) : nullptr;
}

const std::vector<Handle<MapPropVariation>>& MapProp::Variations() const {
    if (!variations) Collect(GetObject(), variations.emplace());
    return *variations;
}

MapPropVariation* MapProp::GetVariation(int id) const {
    for (auto& variation : Variations())
        if (variation && variation->id == id) return variation.Get();
    return nullptr;
}

MapPropVariation* MapProp::FirstPickableVariation() const {
    for (auto& variation : Variations())
        if (variation && variation->IsPickable()) return variation.Get();
    return nullptr;
}

std::vector<MapPropVariation*> MapProp::GetAllSelectableVariations(const PropsModel& model,
                                                                   const Predicate& predicate) const {
    std::vector<MapPropVariation*> selectable;
    const std::string id = IdOf(*this);
    for (auto& variation : Variations())
        if (variation && variation->IsPickable() &&
            (variation->IsMainTheme() || model.IsVariationUnlocked(id, variation->id) ||
             (predicate && predicate(*variation))))
            selectable.push_back(variation.Get());
    return selectable;
}

std::vector<Object*> MapProp::GetActiveSceneObjectsInVariation(const MapPropVariation& variation) const {
    std::vector<Object*> objects{&variation.GetObject()};
    for (auto& name : variation.objects)
        if (auto* object = GetObject().FindAnywhereBelow(name)) objects.push_back(object);
    return objects;
}

MapPropVariation* MapProp::CurrentVariation() const {
    if (current) return current.Get();
    std::set<Object*> all;
    for (auto& variation : Variations())
        if (variation)
            for (auto* object : GetActiveSceneObjectsInVariation(*variation)) all.insert(object);
    for (auto& variation : Variations()) {
        if (!variation) continue;
        const auto shown = GetActiveSceneObjectsInVariation(*variation);
        if (std::ranges::all_of(all, [&](auto* one) { return one->IsActive() == Contains(shown, one); })) {
            current = variation;
            return variation.Get();
        }
    }
    return nullptr;
}

bool MapProp::IsBuilt() const {
    auto* shown = CurrentVariation();
    return shown && shown->IsPickable();
}

int MapProp::CurrentVariationId() const {
    auto* variation = CurrentVariation();
    return variation ? variation->id : -1;
}

void MapProp::SetCurrentVariation(MapPropVariation* shown) {
    if (shown && isWithoutLook) ShowObject(true);
    // What was seen from the start has no part in the animations yet.
    if (shown == CurrentVariation() && (!shown || !animated.empty())) return;
    current = shown;
    animated.clear();
    if (shown) {
        const auto objects = GetActiveSceneObjectsInVariation(*shown);
        for (auto& variation : Variations())
            if (variation)
                for (auto* object : GetActiveSceneObjectsInVariation(*variation))
                    if (!Contains(objects, object)) object->SetActive(false);
        for (auto* object : objects) {
            object->SetActive(true);
            animated.emplace_back(object);
        }
        animated.emplace_back(GetObject());
    }
    VariationChanged.Raise(*this);
}

bool MapProp::SetCurrentVariation(int id) {
    auto* variation = GetVariation(id);
    if (variation) SetCurrentVariation(variation);
    return variation;
}

bool MapProp::UpdateToDefault() {
    SetCurrentVariation(DefaultVariation());
    return DefaultVariation();
}

void MapProp::ShowObject(bool hasLook) {
    isWithoutLook = !hasLook;
    GetObject().SetActive(hasLook);
}

void MapProp::Merge(MapProp& other) {
    std::vector<Handle<Object>> children;
    for (auto& child : other.GetObject().Children()) children.emplace_back(*child);
    for (auto& child : children) {
        if (!child) continue;
        if (!child->Get<MapPropPart>()) child->Add<MapPropPart>().owner = other;
        child->SetParent(&GetObject(), engine::Keep::World);
    }
    variations.reset();
    other.variations.reset();
    current = other.current = nullptr;  // looks of both may be seen now
    other.animated.clear();
}

// ---- Animations ----

namespace {

template <class T> std::vector<T*> AllOn(const std::vector<Handle<Object>>& objects) {
    std::vector<T*> all;
    for (auto& object : objects)
        if (object)
            for (auto* one : object->GetAll<T>()) all.push_back(one);
    return all;
}

}  // namespace

Routine<> MapProp::PlaySelectionAnimation() {
    std::vector<Routine<>> animations;
    for (auto* one : AllOn<IMapPropSelectionAnimatable>(animated)) animations.push_back(one->PlaySelectionAnimation());
    co_await LockZSortingAndAnimate(std::move(animations));
}

Routine<> MapProp::PlayTeardownAnimation() {
    std::vector<Routine<>> animations;
    for (auto* one : AllOn<IMapPropTeardownAnimatable>(animated)) animations.push_back(one->Teardown());
    co_await LockZSortingAndAnimate(std::move(animations));
}

Routine<> MapProp::WaitForBuildAnimation() {
    const Handle<MapProp> self = this;
    isPlayingBuildAnimation = true;
    OnExit done{[=] {
        if (self) self->isPlayingBuildAnimation = false;
    }};
    const auto builders = AllOn<IMapPropBuildAnimatable>(animated);
    std::vector<Routine<>> animations;
    for (auto* one : builders) animations.push_back(one->Build(false));
    for (auto* one : builders) one->BuildInitialize(false);
    auto* shown = CurrentVariation();  // each may have a place of its own
    if (auto effect = engine::Resources::Load<engine::Template>("Effects/PropBuilt"))
        FiberCtrl::Pool.Run(ShowEffectAt(shown ? shown->GetObject() : GetObject(), effect, 2), true);
    if (!animations.empty()) co_await LockZSortingAndAnimate(std::move(animations));
    if (self) self->VariationChanged.Raise(*self);
    co_await Frame{};
}

// Its pieces keep their order while the animations move them.
Routine<> MapProp::LockZSortingAndAnimate(std::vector<Routine<>> animations) {
    std::vector<Handle<MapProjectedImage>> pictures;
    for (auto* one : GetObject().FindAllBelow<MapProjectedImage>(engine::Inactive::Include)) pictures.emplace_back(one);
    for (auto& one : pictures) one->Lock();
    OnExit unlock{[&] {
        for (auto& one : pictures)
            if (one) one->Unlock();
    }};
    if (!animations.empty()) co_await FiberHelper::RunParallel(std::move(animations));
    co_await Frame{};
}

// ---- Modifiers ----

void MapPropModifier::Created() {
    if (!sourceMapProp) sourceMapProp = GetObject().Get<MapProp>();
    if (!sourceMapProp) return;
    auto run = [this] {
        if (auto* variation = sourceMapProp ? sourceMapProp->CurrentVariation() : nullptr) Run(*variation);
    };
    run();
    changed = On(sourceMapProp->VariationChanged, run);
}

void PropSurroundings::Run(const MapPropVariation& currentVariation) {
    const bool isShown = Contains(looks, currentVariation.id);
    for (auto& child : GetObject().Children()) child->SetActive(isShown);
}

}  // namespace map
