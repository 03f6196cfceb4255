#pragma once

// Lives gate level play: an attempt that was played and failed costs one.

#include "game/foundation/Names.h"

namespace economy {

class ILivesManager {
public:
    virtual ~ILivesManager() = default;
    virtual int GetLivesCount() const = 0;
    virtual bool IsOutOfLives() const = 0;
    virtual bool HasUnlimitedLives() const = 0;
    virtual int GetTimeLeftForInfiniteLives() const = 0;  // seconds
    virtual void UseLifeIfNotUnlimited(std::string analyticsTag) = 0;
};

}  // namespace economy
