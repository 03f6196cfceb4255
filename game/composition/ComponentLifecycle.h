#pragma once

// Gives the components of templates their services. Components ask for nothing; a long-lived handler, made while the
// game is composed, is told of every component of its class:
//
//     OnComponent<LivesLabel> labels{Timing::Created, [this](auto& label) { label.Initialize(lives); }};

#include "engine/scene/Scene.h"
#include "game/foundation/Names.h"

namespace composition {

using engine::Component;

enum class InitializationTiming { Created = 0, Start = 1, EnableDisable = 2 };
using Timing = InitializationTiming;

template <class T> class OnComponent {
public:
    using Handler = std::function<void(T&)>;
    OnComponent(Timing timing, Handler initialize, Handler tearDown = {}) {
        using engine::Scene;
        auto& begins = timing == Timing::Created ? Scene::ComponentCreated
                       : timing == Timing::Start ? Scene::ComponentStarted
                                                 : Scene::ComponentEnabled;
        auto& ends = timing == Timing::EnableDisable ? Scene::ComponentDisabled : Scene::ComponentDestroyed;
        started = On(begins, [initialize = std::move(initialize)](Component& component) {
            if (auto* wanted = dynamic_cast<T*>(&component)) initialize(*wanted);
        });
        if (tearDown)
            ended = On(ends, [tearDown = std::move(tearDown)](Component& component) {
                if (auto* wanted = dynamic_cast<T*>(&component)) tearDown(*wanted);
            });
    }
    OnComponent(OnComponent&&) = default;

private:
    On started, ended;
};

// The same as a base class.
template <class T> class ComponentLifecycleHandler {
public:
    using InitializationTiming = composition::InitializationTiming;
    explicit ComponentLifecycleHandler(InitializationTiming timing)
        : handler(
              timing,
              [this](T& component) {
                  if (enabled) InitializeComponent(component);
              },
              [this](T& component) {
                  if (enabled) TeardownComponent(component);
              }) {}
    virtual ~ComponentLifecycleHandler() = default;
    virtual void InitializeComponent(T& component) = 0;
    virtual void TeardownComponent(T&) {}
    bool enabled = true;

private:
    OnComponent<T> handler;
};

// Makes a controller for each component and announces it.
template <class View, class Controller> class BaseControllerCreationHandler : public ComponentLifecycleHandler<View> {
public:
    BaseControllerCreationHandler() : ComponentLifecycleHandler<View>(InitializationTiming::Created) {}
    std::shared_ptr<Controller> LatestCreatedController;
    Event<Controller&> ControllerCreated;
    virtual std::shared_ptr<Controller> CreateController(View& view) = 0;
    void InitializeComponent(View& view) override {
        LatestCreatedController = CreateController(view);
        ControllerCreated.Raise(*LatestCreatedController);
    }
};

class IController {
public:
    virtual ~IController() = default;
    virtual void Setup() {}
    virtual void TearDown() {}
};

// The controllers of components that register themselves. Before the registry is set, registering does nothing.
template <class T> class ComponentRegistry {
public:
    using Factory = std::function<std::shared_ptr<IController>(T&)>;
    explicit ComponentRegistry(Factory factory) : factory(std::move(factory)) {}

    void Register(T& component) {
        if (controllers.contains(&component)) return;
        auto controller = factory(component);
        controller->Setup();
        controllers.emplace(&component, std::move(controller));
    }
    void Deregister(T& component) {
        auto found = controllers.find(&component);
        if (found == controllers.end()) return;
        found->second->TearDown();
        controllers.erase(&component);
    }
    std::shared_ptr<IController> GetController(T& component) const { return controllers.at(&component); }

private:
    Factory factory;
    std::unordered_map<T*, std::shared_ptr<IController>> controllers;
};

template <class T> struct StaticComponentRegistrator {
    static inline ComponentRegistry<T>* instance = nullptr;
    static void SetRuntimeInstance(ComponentRegistry<T>* registry) { instance = registry; }
    static void Register(T& component) {
        if (instance) instance->Register(component);
    }
    static void Deregister(T& component) {
        if (instance) instance->Deregister(component);
    }
    static std::shared_ptr<IController> GetController(T& component) {
        return instance ? instance->GetController(component) : nullptr;
    }
};

}  // namespace composition
