#pragma once

// Stands in a template for what has yet to be made there. No template that is in use may hold it: the log names who does.

#include "engine/base/Log.h"
#include "engine/scene/Object.h"

namespace features::teams {

class COMPONENT() NotYetImplementedAsset : public engine::Component {
protected:
    void Started() override { engine::LogError("{} is not implemented yet", GetObject().name); }
};

}  // namespace features::teams
