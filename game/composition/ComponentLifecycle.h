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

}  // namespace composition
