#pragma once

// Services for code that nobody hands them to, such as buttons of templates.
//
//     ManagerRepository::Get<IFlowStack>().Push(flow);

#include "engine/base/Collections.h"
#include "engine/types/Type.h"
#include "game/composition/LifeCycle.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/FlowStack.h"

namespace composition {

class IManager {
public:
    virtual ~IManager() = default;
    virtual void ManagersConstructed() = 0;  // all are registered
};

// The latest one answers for the whole program.
class ManagerRepository {
public:
    ManagerRepository() { latest = this; }
    ~ManagerRepository() {
        if (latest == this) latest = nullptr;
    }
    ManagerRepository(const ManagerRepository&) = delete;

    template <class T> T& Register(T& manager) {
        IManager* listener = nullptr;
        if constexpr (std::is_polymorphic_v<T>) listener = dynamic_cast<IManager*>(&manager);
        Add({&TypeOf<T>, &manager, listener});
        return manager;
    }
    void Register(const Type& type, void* manager) {
        Add({&type, manager, static_cast<IManager*>(type.Cast(manager, TypeOf<IManager>))});
    }
    bool Has(const Type& type) const { return Find(type); }
    void SetupManagers() {
        for (auto& manager : managers)
            if (manager.listener) manager.listener->ManagersConstructed();
    }

    template <class T> static bool Contains() { return latest && latest->Find(TypeOf<T>); }
    template <class T> static T& Get() {
        if (!Contains<T>()) throw std::logic_error(fmt::format("No manager {} is registered", TypeOf<T>.FullName()));
        return *static_cast<T*>(latest->Find(TypeOf<T>));
    }

private:
    struct Manager {
        const Type* type;
        void* object;
        IManager* listener;
    };
    void Add(Manager manager) {
        if (Has(*manager.type))
            throw std::logic_error(fmt::format("{} is registered already", manager.type->FullName()));
        // One that is registered under several types is told once.
        if (engine::Contains(managers, manager.listener, &Manager::listener)) manager.listener = nullptr;
        managers.push_back(manager);
    }
    void* Find(const Type& type) const {
        auto found = std::ranges::find(managers, &type, &Manager::type);
        return found != managers.end() ? found->object : nullptr;
    }
    std::vector<Manager> managers;
    static inline ManagerRepository* latest = nullptr;
};

struct RegisterManagers : SystemComposer {
    struct Needs {
        ManagerRepository& repository;
        FlowStack& flowStack;
        IApplicationLifeCycleEvents& life;
    } needs;
    Step registrations{[this] {
        needs.repository.Register(needs.flowStack);
        needs.repository.Register(needs.life);
    }};
};

}  // namespace composition
