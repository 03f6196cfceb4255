#pragma once

#include "game/foundation/Assets.h"

namespace foundationtest {

class ASSET("Tests/Setup") HintSetup : public engine::DataAsset {
public:
    FIELD() int hints = 1;
};
class ASSET() OtherSetup : public engine::DataAsset {};

}  // namespace foundationtest
