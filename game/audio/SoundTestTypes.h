#pragma once

#include "game/audio/Music.h"
#include "game/audio/SoundService.h"

namespace testtypes {

class COMPONENT() AlbumSound : public audio::SoundComponent {};
class COMPONENT() ShopSound : public audio::SoundComponent {};

class SilentScreen : public foundation::IFullScreenOwner {
public:
    foundation::Routine<> ScreenAcquired() override { return {}; }
    void ScreenLost() override {}
    void ScreenReady() override {}
};
class MapScreen : public SilentScreen {};
class LevelScreen : public SilentScreen {};

}  // namespace testtypes
