#pragma once

#include "engine/base/Handle.h"

namespace engine {

// What is loaded once and shared: a texture, a template, a sound, a font, a data asset. Held by Handle.
class Asset : public Tracked {
public:
    std::string name;  // the file's name without folder and extension; data, since many are looked up by it
};

class DataAsset : public Asset {
public:
    virtual void AfterLoad() {}  // all fields have been read; may derive or clamp values
};

}  // namespace engine
