#include "game/match3/Entity.h"

namespace match3 {

namespace {

struct Components {
    std::array<const Type*, ComponentHelper::Capacity> types{};
    std::array<ptrdiff_t, ComponentHelper::Capacity> offsets{};  // of the IComponent within an object
    std::unordered_map<std::string_view, int> indexes;
};

Components& Known() {
    static Components components;
    return components;
}

}  // namespace

void ComponentHelper::Load() {
    static const bool loaded = [] {
        auto& known = Known();
        for (const Type* type : Type::Marked("BoardComponent")) {
            const auto index = type->Find("BoardComponent")->Number(0, -1);
            if (index < 0 || index >= Capacity || known.types[index]) {
                throw std::logic_error(fmt::format("{} needs a component number of its own", type->FullName()));
            }
            const auto object = type->Create();
            auto* component = static_cast<IComponent*>(type->Cast(object.get(), TypeOf<IComponent>));
            component->SetTypeIndex(static_cast<int>(index));
            known.offsets[index] = reinterpret_cast<char*>(component) - static_cast<char*>(object.get());
            known.types[index] = type;
            known.indexes.emplace(type->Name(), static_cast<int>(index));
        }
        return true;
    }();
    static_cast<void>(loaded);
}

const Type& ComponentHelper::TypeAt(int index) { return *Known().types[index]; }

int ComponentHelper::FindIndex(std::string_view name) {
    Load();
    auto found = Known().indexes.find(name);
    return found == Known().indexes.end() ? -1 : found->second;
}

std::unique_ptr<IComponent> ComponentHelper::CreateComponent(int index) {
    auto* object = static_cast<char*>(Known().types[index]->New());
    return std::unique_ptr<IComponent>(reinterpret_cast<IComponent*>(object + Known().offsets[index]));
}

Entity::Entity(World* world) : world(world) { ComponentHelper::Load(); }
Entity::~Entity() = default;

const std::string& Entity::Id() const {
    static const std::string none;
    auto* identifiable = GetComponent<Identifiable>();
    return identifiable ? identifiable->Id : none;
}

IComponent* Entity::AddComponent(std::unique_ptr<IComponent> component) {
    const IComponent& added = *component;
    const int index = added.TypeIndex();
    if (index < 0) throw std::logic_error(std::string(typeid(added).name()) + " needs a BOARDCOMPONENT number");
    component->entity = this;
    components[index] = component.get();
    owned.push_back(std::move(component));
    SetComponentEnabled(index, true);
    return components[index];
}

void Entity::RemoveComponent(int index) {
    if (world) {
        world->actions.push_back({World::Action::RemoveComponent, index, this, components[index]});
    } else {
        components[index] = nullptr;
    }
}

void Entity::SetComponentEnabled(int index, bool value) {
    if (world) {
        world->actions.push_back({value ? World::Action::Enable : World::Action::Disable, index, this});
    } else {
        enabled.set(index, value);
    }
}

std::vector<IComponent*> Entity::GetComponents() const {
    std::vector<IComponent*> filled;
    filled.reserve(owned.size());
    for (IComponent* component : components)
        if (component) filled.push_back(component);
    return filled;
}

void Entity::Clone(const Entity& source) {
    for (IComponent* component : source.GetComponents()) {
        if (IComponent* own = components[component->TypeIndex()]) own->CloneInternal(*component);
    }
}

void Entity::CloneAllComponents(const Entity& source) {
    for (IComponent* component : source.GetComponents()) {
        const int index = component->TypeIndex();
        IComponent* own = components[index] ? components[index] : AddComponent(index);
        own->CloneInternal(*component);
    }
}

void Entity::Remove() {
    if (std::exchange(isRemoved, true)) return;
    if (world) world->actions.push_back({World::Action::RemoveEntity, 0, this});
    Removed.Raise(*this);
}

World::World() { ComponentHelper::Load(); }

World::~World() { Destroy(); }

Entity& World::CreateEntity() {
    owned.push_back(std::make_unique<Entity>(this));
    entities.push_back(owned.back().get());
    return *entities.back();
}

void World::Add(std::unique_ptr<System> system) {
    system->world = this;
    systems.push_back(std::move(system));
    SortOut();
}

void World::SortOut() {
    for (int index = 0; index < ComponentHelper::Capacity; ++index) {
        requiring[index].clear();
        for (auto& system : systems)
            if (system->required[index]) requiring[index].push_back(system.get());
    }
}

void World::InitializeSystems() {
    for (size_t i = 0; i < systems.size(); ++i) {
        if (systems[i]->isInitialized) continue;
        systems[i]->Initialize();
        systems[i]->isInitialized = true;
    }
}

void World::Update(float dt) {
    InitializeSystems();
    RunActions();
    for (size_t i = 0; i < systems.size(); ++i) systems[i]->Update(dt);
}

void World::ScheduleAction(std::function<void()> action) {
    actions.push_back({Action::Call, static_cast<int>(calls.size())});
    calls.push_back(std::move(action));
}

void World::RunActions() {
    // What actions ask for runs in the same pass, after all that was asked for before.
    for (size_t i = 0; i < actions.size(); ++i) Run(Action(actions[i]));
    actions.clear();
    calls.clear();
}

void World::Run(const Action& action) {
    switch (action.kind) {
        case Action::Enable:
            SetEnabled(*action.entity, action.index, true);
            break;
        case Action::Disable:
            SetEnabled(*action.entity, action.index, false);
            break;
        case Action::RemoveComponent: {
            SetEnabled(*action.entity, action.index, false);
            // One that has been added since stays, and its own enabling still waits.
            IComponent*& slot = action.entity->components[action.index];
            if (slot == action.component) slot = nullptr;
            break;
        }
        case Action::RemoveEntity:
            // Systems may still read everything while it leaves them.
            for (int index = 0; index < ComponentHelper::Capacity; ++index) SetEnabled(*action.entity, index, false);
            action.entity->components.fill(nullptr);
            std::erase(entities, action.entity);
            break;
        case Action::Call:
            std::exchange(calls[action.index], nullptr)();
            break;
    }
}

void World::SetEnabled(Entity& entity, int index, bool value) {
    if (entity.enabled[index] == value || (value && !entity.components[index])) return;
    if (value) entity.enabled.set(index);
    for (System* system : requiring[index]) {
        if ((entity.enabled & system->required) != system->required) continue;
        if (value) {
            system->entities.push_back(&entity);
            system->EntityAdded(entity);
        } else {
            system->EntityRemoved(entity);
            std::erase_if(entity.subscriptions, [&](auto& subscription) { return subscription.first == system; });
            system->entities.erase(std::ranges::find(system->entities, &entity));
        }
    }
    if (!value) entity.enabled.reset(index);
}

void World::Clear() {
    for (size_t i = 0; i < entities.size(); ++i) entities[i]->Remove();
    RunActions();
    for (auto& system : systems) system->WorldCleared();
    Cleared.Raise();
}

void World::Destroy() {
    Clear();
    for (auto& system : systems) system->Destroy();
    systems.clear();
    SortOut();
}

void World::FreeRemoved() {
    std::erase_if(owned, [](auto& entity) { return entity->IsRemoved(); });
}

}  // namespace match3
