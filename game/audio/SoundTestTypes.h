#pragma once

#include "game/audio/SoundService.h"

namespace testtypes {

class COMPONENT() AlbumSound : public audio::SoundComponent {};
class COMPONENT() ShopSound : public audio::SoundComponent {};

}  // namespace testtypes
