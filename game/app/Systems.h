#pragma once

// Which systems make up the game: all SystemComposers that its headers define; a new one needs no line here. What one needs is
// built before it. Nothing else may depend on their order; one thing does: of two features that could be new on the same day,
// the one that is built first begins, and the other waits for tomorrow (game/feature/newtoday/NewToday.h).
// Bindings.cpp says what the container can't know: who gets what from whom. A feature that needs a rule of its own has it in
// its folder, as an IDIConfigurator (game/composition/Container.h).
// A program with fewer modules passes over the rows that it has no classes for. `garden --list-services` shows all of it.

#include "game/composition/Container.h"

namespace app {

using composition::DIContainer;

struct Binding {
    const char* consumer;  // * : whoever has no row of its own
    const char* wanted;
    const char* source;          // the class that offers it
    const char* parameter = "";  // only for the parameter of this name
};
extern const std::vector<Binding> bindings;  // later rows replace earlier ones

void ApplyAll(DIContainer& container);

std::string ListServices();

}  // namespace app
