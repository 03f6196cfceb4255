#pragma once

// The board's ground: a world of entities, each a bag of components, and systems that act on all entities that have
// certain components.
//
//     class BOARDCOMPONENT(60) Health : public Component<Health> { … };          // what a piece has
//     class KillSystem : public SystemOf<Health> { void Update(float) … };  // what happens to all that have it
//
//     Entity& piece = world.CreateEntity();
//     piece.AddComponent<Health>()->SetHitpoints(3);    // readable at once
//     world.Update(0);                                  // now it joins KillSystem, and KillSystem runs
//
// Who belongs to which system changes only at the start of a world update: until then, added, removed and switched
// components wait in the world's queue, in the order in which they were asked for. Systems run in the order in which
// they were added. Both orders decide what happens on the board.
//
// Entities and components stay readable after they have left the world, until World::FreeRemoved: the picture on screen
// lags behind the rules and still asks them for colour and place.

#include "engine/base/Event.h"
#include "engine/types/Marks.h"
#include "engine/types/Type.h"
#include "game/foundation/Names.h"

namespace match3 {

class Entity;
class World;
class System;

class IComponent {
public:
    IComponent() = default;
    IComponent(const IComponent&) {}
    IComponent& operator=(const IComponent&) { return *this; }  // values are copied, the owner never
    virtual ~IComponent() = default;

    // Copies the values of a component of the same class. Owner and subscribers stay.
    virtual void CloneInternal(const IComponent& source) = 0;
    virtual int TypeIndex() const = 0;

    Entity* entity = nullptr;  // the owner

private:
    friend struct ComponentHelper;
    virtual void SetTypeIndex(int index) = 0;
};

// The number given in a class's BOARDCOMPONENT mark. Lower numbers join and leave systems first.
template <class T> inline int ComponentIndex = -1;

// Base of every component class. A class that can't be copied as a whole, or must not be, has its own Clone.
template <class T> class Component : public IComponent {
public:
    void CloneInternal(const IComponent& source) final { static_cast<T&>(*this).Clone(dynamic_cast<const T&>(source)); }
    void Clone(const T& source) { static_cast<T&>(*this) = source; }
    int TypeIndex() const final { return ComponentIndex<T>; }

private:
    void SetTypeIndex(int index) final { ComponentIndex<T> = index; }
};

// The template id of the piece that the entity was built from.
class BOARDCOMPONENT(1) Identifiable : public Component<Identifiable> {
public:
    std::string Id;
};

// All component classes of the program, found by their mark.
struct ComponentHelper {
    static constexpr int Capacity = 96;  // above the highest number

    static const Type& TypeAt(int index);
    static int FindIndex(std::string_view name);  // without namespace; -1 for a name that is no component
    static std::unique_ptr<IComponent> CreateComponent(int index);

    static void Load();  // before the first entity: every world, entity and system does it
};

using ComponentMask = std::bitset<ComponentHelper::Capacity>;

class Entity {
public:
    explicit Entity(World* world = nullptr);  // without a world: a record of component values that joins no system
    Entity(const Entity&) = delete;
    Entity& operator=(const Entity&) = delete;
    ~Entity();

    template <class T> T* GetComponent() const { return static_cast<T*>(components[ComponentIndex<T>]); }
    template <class T> bool HasComponent() const { return components[ComponentIndex<T>] != nullptr; }
    IComponent* GetComponent(int index) const { return components[index]; }
    // The filled slots, in the order of their numbers.
    std::vector<IComponent*> GetComponents() const;

    // Takes the place of one of the same class.
    template <class T> T* AddComponent() { return static_cast<T*>(AddComponent(std::make_unique<T>())); }
    IComponent* AddComponent(int index) { return AddComponent(ComponentHelper::CreateComponent(index)); }
    IComponent* AddComponent(std::unique_ptr<IComponent> component);

    template <class T> void RemoveComponent() { RemoveComponent(ComponentIndex<T>); }
    void RemoveComponent(int index);

    // A component that is switched off stays readable, but the entity leaves the systems that ask for it.
    template <class T> void SetComponentEnabled(bool enabled) { SetComponentEnabled(ComponentIndex<T>, enabled); }
    void SetComponentEnabled(int index, bool enabled);
    template <class T> bool IsComponentEnabled() const { return enabled[ComponentIndex<T>]; }

    // Copies values where both have the component.
    void Clone(const Entity& source);
    // The same, after adding what this entity lacks.
    void CloneAllComponents(const Entity& source);

    // It leaves its systems and the world with the next update.
    void Remove();
    bool IsRemoved() const { return isRemoved; }

    World* GetWorld() const { return world; }
    const std::string& Id() const;  // of its Identifiable; empty without one

    Event<Entity&> Removed;       // at once, and once
    Event<Entity&> Deserialized;  // after element JSON has been applied

private:
    friend class World;
    friend class System;

    World* world;
    bool isRemoved = false;
    ComponentMask enabled;
    std::array<IComponent*, ComponentHelper::Capacity> components{};
    std::vector<std::unique_ptr<IComponent>> owned;           // all it ever had
    std::vector<std::pair<const System*, On>> subscriptions;  // of the systems that it is in
};

class System {
public:
    System() = default;
    System(const System&) = delete;
    virtual ~System() = default;

    // The members, in the order in which they joined.
    const std::vector<Entity*>& Entities() const { return entities; }
    World& GetWorld() const { return *world; }

protected:
    virtual void Initialize() {}  // before the first update
    virtual void EntityAdded(Entity&) {}
    virtual void EntityRemoved(Entity&) {}  // it is still a member, and its components are readable
    virtual void Update(float) {}
    virtual void WorldCleared() {}
    virtual void Destroy() {}

    // Subscribes for as long as the entity is a member. For EntityAdded.
    template <class... Arguments, class F> void Listen(Entity& entity, Event<Arguments...>& event, F handler) {
        entity.subscriptions.emplace_back(this, On(event, std::move(handler)));
    }

    ComponentMask required;  // none: the system has no members
    std::vector<Entity*> entities;

private:
    friend class World;
    World* world = nullptr;
    bool isInitialized = false;
};

// A system whose members are all entities that have these components, each of them enabled.
template <class... Components> class SystemOf : public System {
protected:
    SystemOf() {
        ComponentHelper::Load();
        (required.set(ComponentIndex<Components>), ...);
    }
};

class World {
public:
    World();
    World(const World&) = delete;
    ~World();

    Entity& CreateEntity();
    const std::vector<Entity*>& Entities() const { return entities; }  // in the order of creation

    // Entities that are already there are not offered to it.
    template <class T> T& AddSystem(std::unique_ptr<T> system) {
        T& added = *system;
        Add(std::move(system));
        return added;
    }
    template <class T, class... Arguments> T& AddSystem(Arguments&&... arguments) {
        return AddSystem(std::make_unique<T>(std::forward<Arguments>(arguments)...));
    }
    // The first that is a T, or none.
    template <class T> T* GetSystem() const {
        for (auto& system : systems)
            if (auto* found = dynamic_cast<T*>(system.get())) return found;
        return nullptr;
    }
    // The same where the board can't do without it.
    template <class T> T& Find() const {
        if (T* found = GetSystem<T>()) return *found;
        throw std::logic_error(std::string("The world lacks the system ") + typeid(T).name());
    }
    template <class T> void MoveSystemToEnd() {
        for (size_t i = 0; i < systems.size(); ++i)
            if (dynamic_cast<T*>(systems[i].get()))
                std::rotate(systems.begin() + i, systems.begin() + i + 1, systems.end());
        SortOut();
    }
    const std::vector<std::unique_ptr<System>>& Systems() const { return systems; }

    void InitializeSystems();
    void Update(float dt);
    void RunActions();  // what Update starts with

    // Runs at the start of the next update, after all that was asked for earlier.
    void ScheduleAction(std::function<void()> action);
    bool HasActions() const { return !actions.empty(); }

    void Clear();    // removes all entities
    void Destroy();  // and all systems
    // Frees what has left the world. Nobody may hold such an entity any more.
    void FreeRemoved();

    Event<> Cleared;

private:
    friend class Entity;

    struct Action {
        enum Kind { Enable, Disable, RemoveComponent, RemoveEntity, Call } kind;
        int index = 0;
        Entity* entity = nullptr;
        IComponent* component = nullptr;
    };

    void Add(std::unique_ptr<System> system);
    void SortOut();
    void Run(const Action& action);
    void SetEnabled(Entity& entity, int index, bool enabled);

    std::vector<Entity*> entities;
    std::vector<std::unique_ptr<Entity>> owned;  // those that have left included
    std::vector<std::unique_ptr<System>> systems;
    std::array<std::vector<System*>, ComponentHelper::Capacity> requiring;  // systems that ask for a component
    std::vector<Action> actions;
    std::vector<std::function<void()>> calls;
};

}  // namespace match3
