#pragma once

// The board as it is seen. Every piece of the rules has a twin in a second world, which is stepped each frame. The twin
// knows where it is drawn (Transform2d) and with which object (Renderable); one cell is 100 units wide, so the piece at
// (2, 3) stands at (200, 300) below the board's root.
//
//     class COMPONENT() Wobble : public VisualSystem {…};          // on the board: sees both worlds
//     class COMPONENT() VisualHealth : public VisualComponent<Health> {…};   // on a piece's object: follows its health

#include "engine/base/Asset.h"
#include "engine/scene/Object.h"
#include "game/match3/Board.h"
#include "game/match3/visual/EventRunner.h"

namespace match3 {

inline constexpr float cellSize = 100;
inline Vec2 LogicToVisual(Point point) { return Vec2(point.x, point.y) * cellSize; }
inline Point VisualToLogic(Vec2 position) {
    const Vec2 cell = glm::floor(position / cellSize + 0.5f);
    return {static_cast<int>(cell.x), static_cast<int>(cell.y)};
}

// From a piece to its twin, and back. Gone from both as soon as the rules have removed the piece.
class BOARDCOMPONENT(77) EntityReference : public Component<EntityReference> {
public:
    Entity* Reference = nullptr;
    void Clone(const EntityReference&) {}

    static Entity* Of(const Entity& entity) {
        auto* reference = entity.GetComponent<EntityReference>();
        return reference ? reference->Reference : nullptr;
    }
};

class BOARDCOMPONENT(79) Transform2d : public Component<Transform2d> {
public:
    Vec2 Position{0, 0};
    Vec2 Offset{0, 0};  // by which a push has moved it
    Vec2 Scale{1, 1};
    float Depth = 0;  // z; smaller is nearer (DepthOrder.h)
};

class BOARDCOMPONENT(78) Renderable : public Component<Renderable> {
public:
    std::string TemplateId;
    Handle<Object> SceneObject;
    bool Visible = false;
    bool ComesFromAbove = false;        // a spawner has made it: nothing on the board did
    std::weak_ptr<const void> Awaited;  // it stays on the screen while this is there: something flies to it

    // What decides who is drawn above whom.
    bool InFront = false, InBack = false;
    int Layer = 0;  // within the cell
    int HorizontalOrder = 0, SortingOrder = 0;
    bool OnlyUseSortingOrder = false;

    void SetSceneObject(Handle<Object> object) {
        SceneObject = object;
        SceneObjectChanged.Raise(*this);
    }
    void Clone(const Renderable&) {}
    Event<Renderable&> SceneObjectChanged;
};

template <class... Components> ComponentMask MaskOf() {
    ComponentHelper::Load();
    ComponentMask mask;
    (mask.set(ComponentIndex<Components>), ...);
    return mask;
}

// Something that the board shows about all pieces that have certain components. It stands below the board's root and
// sees the pieces of the rules and their twins; the order of these objects is that of their steps.
class VisualSystem : public engine::Component {
public:
    ~VisualSystem() override;
    void Connect(World& logic, World& visual, EventRunner& runner);

    // Sorted out by the sides' components, as for any system. Without any, a side has no entities.
    const std::vector<Entity*>& LogicEntities() const;
    const std::vector<Entity*>& VisualEntities() const;

protected:
    VisualSystem(ComponentMask logicTypes, ComponentMask visualTypes)
        : logicTypes(logicTypes), visualTypes(visualTypes) {}

    // In the rules' world: inside a tap, at logic time.
    virtual void LogicInitialize() {}
    virtual void LogicEntityAdded(Entity&) {}
    virtual void LogicEntityRemoved(Entity&) {}
    virtual void LogicStep() {}
    virtual void LogicWorldCleared() {}
    // Each frame.
    virtual void VisualEntityAdded(Entity&) {}
    virtual void VisualEntityRemoved(Entity&) {}
    virtual void VisualStep(float) {}

    // For as long as the piece belongs to the system. For LogicEntityAdded.
    template <class... A, class F> void Listen(Entity& piece, Event<A...>& event, F handler);

    World& LogicWorld() const { return *logicWorld; }
    EventRunner& Runner() const { return *runner; }

private:
    class Side;
    const ComponentMask logicTypes, visualTypes;
    World* logicWorld = nullptr;
    EventRunner* runner = nullptr;
    Side* logicSide = nullptr;
    Side* visualSide = nullptr;
};

class VisualSystem::Side : public System {
public:
    Side(VisualSystem& owner, bool isLogic) : owner(&owner), isLogic(isLogic) {
        required = isLogic ? owner.logicTypes : owner.visualTypes;
    }
    ~Side() override;  // the worlds may go before the system
    using System::Listen;
    VisualSystem* owner;  // none once it has gone

private:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;
    void Update(float dt) override;
    void WorldCleared() override;
    const bool isLogic;
};

template <class... A, class F> void VisualSystem::Listen(Entity& piece, Event<A...>& event, F handler) {
    logicSide->Listen(piece, event, std::move(handler));
}

// Part of a piece's object. Objects are used again for other pieces: Create binds the component anew.
class VisualComponentBase : public engine::Component {
public:
    void Bind(EventRunner& runner, Entity& visualEntity, Entity& piece);

protected:
    virtual void Create(Entity& piece) = 0;

    // Handlers last until the next piece. React runs at once, inside the tap; Follow when playback has come there.
    template <class... A, class F> void React(Event<A...>& event, F handler) {
        subscriptions.push_back(On(event, std::move(handler)));
    }
    template <class... A, class F> void Follow(Event<A...>& event, F handler) {
        React(event, [this, handler = std::move(handler)] { Run(handler); });
    }
    void Run(std::function<void()> action, float runAhead = 0) { runner->Run(std::move(action), runAhead); }
    void Run(Routine<> code, float runAhead = 0) { runner->Run(std::move(code), runAhead); }

    // The board is being built for the first time: show things as they are, without effects.
    bool IsFirstFrame() const { return runner->LogicStep < 1; }
    Renderable* GetRenderable() const { return visualEntity->GetComponent<Renderable>(); }

    EventRunner* runner = nullptr;
    Entity* visualEntity = nullptr;

private:
    std::vector<On> subscriptions;
};

// Takes part only where the piece has all of these components.
template <class... Components> class VisualComponent : public VisualComponentBase {
protected:
    virtual void OnCreated(Components&... components) = 0;

private:
    void Create(Entity& piece) final {
        if ((piece.GetComponent<Components>() && ...)) OnCreated(*piece.GetComponent<Components>()...);
    }
};

// Gives each twin its object, and puts the object where the twin is. Objects are kept for the next piece of their kind.
class RenderSystem : public SystemOf<Transform2d, Renderable> {
public:
    RenderSystem(Object& root, EventRunner& runner) : root(&root), runner(runner) {}

    void CreateInstance(Entity& entity);
    static void AlignEntity(Entity& entity);

protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;
    void Update(float) override;

private:
    static Handle<Object> Take(const std::string& id, Object& parent);

    Handle<Object> root;
    EventRunner& runner;
    static inline std::unordered_map<std::string, std::vector<Handle<Object>>> idle;
};

// Scales and moves the board's root so that its cells fill the board area.
class CameraSystem : public SystemOf<BoardPosition, Cell> {
public:
    CameraSystem(Object& root, Vec2 area) : root(&root), area(area), centre(root.transform.LocalPosition()) {}

    void SetArea(Vec2 value) {  // and frames the board at once
        area = value;
        isDirty = true;
        wasFramed = false;
        Update(0);
    }
    // In place of what the cells cover.
    void SetMinMax(Point min, Point max) {
        fixedRegion = {min, max};
        isDirty = true;
    }
    std::function<void(Vec3 place)> ScrollTo;  // for a board whose cells change during play
    Vec3 LogicToWorld(Point point) const { return RootToWorld(LogicToVisual(point)); }
    Vec3 RootToWorld(Vec2 position) const { return root->transform.PointToWorld({position, 0}); }
    Vec2 WorldToRoot(const Vec3& position) const { return Vec2(root->transform.PointFromWorld(position)); }
    Object& Root() const { return *root; }

protected:
    void EntityAdded(Entity&) override { isDirty = true; }
    void EntityRemoved(Entity&) override { isDirty = true; }
    void WorldCleared() override { wasFramed = false; }
    void Update(float) override;

private:
    Handle<Object> root;
    Vec2 area;
    Vec3 centre;
    std::optional<std::pair<Point, Point>> fixedRegion;
    bool isDirty = true, wasFramed = false;
};

// Steady steps for what moves like a thing with weight.
class AverageDeltaTime {
public:
    float CalculateAverage(float dt);

private:
    std::array<float, 5> samples{};
    int count = 0;
};

}  // namespace match3
