#pragma once

// Which systems make up the game: all SystemComposers that its headers define; a new one needs no line here. Two tables
// say what the container can't know: Bindings.cpp who gets what from whom, ResolveOrder.cpp which systems are built
// first, and so join the others' events first; the rest follows by module and place in its header. A row whose classes
// are not there yet is passed over. What a class needs before its maker exists has a stand-in (composition::StandIn).
// `garden --list-services` shows all of it.

#include "game/composition/Container.h"

namespace app {

using composition::DIContainer;

struct Binding {
    const char* consumer = "*";  // * : whoever has no row of its own
    const char* wanted = "";
    const char* source = "";     // the class that offers it; "none"; or a value in words, until its class is there
    const char* parameter = "";  // only for the parameter of this name
    void (*give)(DIContainer::Rules) = nullptr;  // a value
    const char* configurator = nullptr;          // a feature's own rules, at this place
};
extern const std::vector<Binding> bindings;

// The first batch comes before anything is on screen, the others each move the loading bar. All other systems follow.
extern const std::vector<std::vector<const char*>> resolveOrder;

bool Apply(const Binding& binding, DIContainer& container);  // false: not there yet
void ApplyAll(DIContainer& container);

std::string ListServices();

}  // namespace app
