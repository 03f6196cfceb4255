#pragma once

// An inner template that is loaded only when it is needed.

#include "game/ui/Instantiator.h"
#include "game/views/View.h"

namespace views {

using namespace ui;

class COMPONENT() UIResourceInstantiator : public UIInstantiator {
public:
    FIELD() std::string resourcePath;
    void CreateInstance() override;

private:
    std::string lastLoadedResourcePath;
};

}  // namespace views
