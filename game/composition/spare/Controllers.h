#pragma once

// A controller for each component of a class: made when the component comes, and gone before it goes.
//
//     Controllers<Lantern, LanternController> lanterns{
//         Timing::EnableDisable, [this](Lantern& one) { return std::make_unique<LanternController>(one, day); }};
//     lanterns.GetController(lantern).LightUp();

#include "game/composition/ComponentLifecycle.h"

namespace composition {

template <class T, class Controller> class Controllers {
public:
    using Factory = std::function<std::unique_ptr<Controller>(T&)>;
    Controllers(Timing timing, Factory create)
        : create(std::move(create)),
          components(timing, [this](T& one) { Register(one); }, [this](T& one) { Deregister(one); }) {}
    Controllers(const Controllers&) = delete;

    Event<Controller&> ControllerCreated;

    // Also for components that came before: each has one at most.
    void Register(T& component) {
        if (controllers.contains(&component)) return;
        auto made = create(component);
        Controller& controller = *controllers.emplace(&component, std::move(made)).first->second;
        latest = &component;
        ControllerCreated.Raise(controller);
    }
    void Deregister(T& component) { controllers.erase(&component); }

    Controller& GetController(T& component) const { return *controllers.at(&component); }  // throws if it has none
    Controller* LatestCreatedController() const {
        const auto found = controllers.find(latest);
        return found == controllers.end() ? nullptr : found->second.get();
    }

private:
    const Factory create;
    std::map<T*, std::unique_ptr<Controller>> controllers;
    T* latest = nullptr;
    OnComponent<T> components;
};

}  // namespace composition
