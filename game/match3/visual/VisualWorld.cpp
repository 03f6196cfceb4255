/*
 * Mirrors the rules' board on the screen: gives twins their scene objects, keeps those objects
 * aligned, and frames the board. A VisualSystem has a Side in each of two worlds, and the sides
 * forward the worlds' callbacks to it. RenderSystem takes an object from its idle store or a
 * template, binds the object's components to piece and twin, then copies the twin's transform to
 * it on each update. Removed pieces' objects go back to the store, which all boards share.
 */
#include "game/match3/visual/VisualWorld.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "game/match3/Gravity.h"

namespace match3 {

// The sides sit in the worlds and may outlive this system; with no owner, their callbacks do
// nothing.
VisualSystem::~VisualSystem() {
    if (logicSide) logicSide->owner = nullptr;
    if (visualSide) visualSide->owner = nullptr;
}

VisualSystem::Side::~Side() {
    if (!owner) return;
    Side*& known = isLogic ? owner->logicSide : owner->visualSide;
    // Connect may have stored another side since, and that pointer must survive this one's end.
    if (known == this) known = nullptr;
}

void VisualSystem::Connect(World& logic, World& visual, EventRunner& eventRunner) {
    logicWorld = &logic;
    runner = &eventRunner;
    logicSide = &logic.AddSystem<Side>(*this, true);
    visualSide = &visual.AddSystem<Side>(*this, false);
}

// Needs Connect first and a living world, as the side pointer is null otherwise.
const std::vector<Entity*>& VisualSystem::LogicEntities() const { return logicSide->Entities(); }
const std::vector<Entity*>& VisualSystem::VisualEntities() const { return visualSide->Entities(); }

void VisualSystem::Side::Initialize() {
    // Both worlds call this, so only the logic side passes it on and the hook isn't run twice.
    if (owner && isLogic) owner->LogicInitialize();
}
void VisualSystem::Side::EntityAdded(Entity& entity) {
    if (owner) isLogic ? owner->LogicEntityAdded(entity) : owner->VisualEntityAdded(entity);
}
void VisualSystem::Side::EntityRemoved(Entity& entity) {
    if (owner) isLogic ? owner->LogicEntityRemoved(entity) : owner->VisualEntityRemoved(entity);
}
void VisualSystem::Side::Update(float dt) {
    if (owner) isLogic ? owner->LogicStep() : owner->VisualStep(dt);
}
void VisualSystem::Side::WorldCleared() {
    if (owner && isLogic) owner->LogicWorldCleared();
}

void VisualComponentBase::Bind(EventRunner& eventRunner, Entity& twin, Entity& piece) {
    // Without this, a reused object would still react to the events of its former piece.
    subscriptions.clear();
    runner = &eventRunner;
    visualEntity = &twin;
    Create(piece);
}

// ---- Objects ----

Handle<Object> RenderSystem::Take(const std::string& id, Object& parent) {
    auto& free = idle[id];
    // The store outlives a board, so objects in it may have been destroyed meanwhile.
    std::erase(free, nullptr);
    if (free.empty()) {
        auto look = Resources::Load<Template>("Board/Pieces/" + id);
        if (!look) look = Resources::Load<Template>("Board/Pieces/Plain");
        return look ? &look->Create(&parent) : nullptr;
    }
    Handle<Object> object = free.back();
    free.pop_back();
    object->SetParent(&parent, Keep::Local);
    object->SetActive(true);
    return object;
}

void RenderSystem::CreateInstance(Entity& entity) {
    auto& renderable = *entity.GetComponent<Renderable>();
    if (renderable.SceneObject || !root) return;
    const Handle<Object> object = Take(renderable.TemplateId, *root);
    if (!object) return;
    object->transform.SetLocalRotation({1, 0, 0, 0});
    object->transform.SetLocalScale(1);
    object->SetLayerBelow(root->layer);
    Entity* piece = EntityReference::Of(entity);
    // Inactive parts are bound too, or they would keep pointing to the previous piece.
    for (auto* part : object->FindAllBelow<VisualComponentBase>(Inactive::Include))
        part->Bind(runner, entity, piece ? *piece : entity);
    // Comes after binding: listeners find the parts ready, but SceneObject is still null while
    // Create runs.
    renderable.SetSceneObject(object);
}

void RenderSystem::EntityAdded(Entity& entity) {
    // A piece of a level gets its place after it has been created. Falling ones are placed by gravity.
    if (Entity* piece = EntityReference::Of(entity); piece && !entity.HasComponent<Gravity>())
        if (auto* position = piece->GetComponent<BoardPosition>())
            entity.GetComponent<Transform2d>()->Position = LogicToVisual(position->Position());
    CreateInstance(entity);
    AlignEntity(entity);
}

void RenderSystem::EntityRemoved(Entity& entity) {
    auto& renderable = *entity.GetComponent<Renderable>();
    // When the whole board goes, its pieces go with it.
    if (const Handle<Object> object = renderable.SceneObject; object && root && root->IsActiveInHierarchy()) {
        // Detached from the root, the object can outlast this board and serve another.
        object->SetActive(false);
        object->SetParent(nullptr, Keep::Local);
        idle[renderable.TemplateId].push_back(object);
    }
    renderable.SetSceneObject(nullptr);
}

void RenderSystem::Update(float) {
    for (Entity* entity : entities) AlignEntity(*entity);
}

void RenderSystem::AlignEntity(Entity& entity) {
    auto& renderable = *entity.GetComponent<Renderable>();
    auto* transform = entity.GetComponent<Transform2d>();
    if (!renderable.SceneObject || !transform) return;
    Object& object = *renderable.SceneObject;
    object.transform.SetLocalPosition({transform->Position + transform->Offset, transform->Depth});
    object.transform.SetLocalScale({transform->Scale, 1});
    // Visible starts as false, so a new twin stays hidden until something sets it.
    object.SetActive(renderable.Visible);
}

// ---- Framing ----

void CameraSystem::Update(float) {
    // Without cells the flag stays set, and framing waits for the first one.
    if (!isDirty || entities.empty() || !root) return;
    isDirty = false;
    Point low = entities[0]->GetComponent<BoardPosition>()->Position();
    Point high = low;
    for (Entity* cell : entities) {
        const Point position = cell->GetComponent<BoardPosition>()->Position();
        low = low.Min(position);
        high = high.Max(position);
    }
    if (fixedRegion) std::tie(low, high) = *fixedRegion;
    // Both ends count: columns 0 to 8 are 9 cells, 900 units, so an area 1800 wide allows a scale
    // of 2.
    const Vec2 content = LogicToVisual(high - low + Point(1));
    const float scale = std::min(area.x / content.x, area.y / content.y);
    const Vec2 middle = (LogicToVisual(low) + LogicToVisual(high)) / 2.0f;
    root->transform.SetLocalScale({scale, scale, 1});
    const Vec3 place = centre - Vec3(middle * scale, 0);
    // The first framing jumps into place; later ones scroll if there is a callback. The scale
    // changes at once either way.
    if (std::exchange(wasFramed, true) && ScrollTo)
        ScrollTo(place);
    else
        root->transform.SetLocalPosition(place);
}

float AverageDeltaTime::CalculateAverage(float dt) {
    samples[count++ % samples.size()] = dt;
    // Until five samples exist, only the filled slots count: 0.01 and 0.03 give 0.02. The sixth
    // overwrites the oldest.
    const int kept = std::min<int>(count, samples.size());
    return std::accumulate(samples.begin(), samples.begin() + kept, 0.0f) / static_cast<float>(kept);
}

}  // namespace match3
