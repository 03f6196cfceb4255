#pragma once

// What an editor proposes for a setting (Schema.h), where a record that leaves it out has something else:
//
//     KEY("MaxSlots") PROPOSED(-1) int MaxSlots = 0;

#include "engine/types/Marks.h"

#define PROPOSED(value) MARK("Proposed", value)
