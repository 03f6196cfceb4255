#pragma once

#include "game/composition/ComponentLifecycle.h"

namespace testtypes {

struct IBlinking {
    virtual ~IBlinking() = default;
};
class COMPONENT() Lamp : public engine::Component, public IBlinking {
public:
    std::string log;
};
class COMPONENT() Bulb : public Lamp {};
class COMPONENT() Switch : public engine::Component {};

}  // namespace testtypes
