#pragma once

#include "engine/scene/Component.h"
#include "game/foundation/Assets.h"

namespace foundationtest {

class ASSET("Tests/Setup") HintSetup : public engine::DataAsset {
public:
    FIELD() int hints = 1;
};
class ASSET() OtherSetup : public engine::DataAsset {};

struct IShop {
    virtual ~IShop() = default;
    virtual int Coins() const = 0;
};
class COMPONENT() ShopDecoration : public engine::Component {};
class COMPONENT() ShopView : public engine::Component, public IShop {
public:
    FIELD() int coins = 0;
    int Coins() const override { return coins; }
};

}  // namespace foundationtest
