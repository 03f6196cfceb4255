#pragma once

// Gives the components of templates their services. Components ask for nothing; a long-lived handler, made while the
// game is composed, is told of every component of its class:
//
//     OnComponent<LivesLabel> labels{Timing::Created, [this](auto& label) { label.Initialize(lives); }};

#include "engine/scene/Component.h"
#include "game/foundation/Names.h"

namespace composition {

using engine::Component;

enum class InitializationTiming { Created = 0, Start = 1, EnableDisable = 2 };
using Timing = InitializationTiming;

Event<Component&>& ComponentsBegin(Timing timing);  // of all components of the scene
Event<Component&>& ComponentsEnd(Timing timing);

template <class T> class OnComponent {
public:
    using Handler = std::function<void(T&)>;
    OnComponent(Timing timing, Handler initialize, Handler tearDown = {}) {
        started = On(ComponentsBegin(timing), [initialize = std::move(initialize)](Component& component) {
            if (auto* wanted = dynamic_cast<T*>(&component)) initialize(*wanted);
        });
        if (tearDown)
            ended = On(ComponentsEnd(timing), [tearDown = std::move(tearDown)](Component& component) {
                if (auto* wanted = dynamic_cast<T*>(&component)) tearDown(*wanted);
            });
    }
    OnComponent(OnComponent&&) = default;

private:
    On started, ended;
};

}  // namespace composition
