#pragma once

// Textures on their way to the graphics device. Most come there when they are first drawn. Large ones come beforehand, so that
// no frame has to wait (Texture::KeepOnlyOpacity): on another thread if there is a second context, else in pieces. What has
// not been drawn for a while leaves (PictureFile.h).

#include <GLES3/gl3.h>

#include "engine/base/Threads.h"
#include "engine/graphics/Graphics.h"

#ifndef GL_BGRA_EXT
#define GL_BGRA_EXT 0x80E1
#endif

namespace engine {

class GlTextures {
public:
    explicit GlTextures(std::function<void(bool)> useSecond);  // see MakeGlDevice
    ~GlTextures();
    GlTextures(const GlTextures&) = delete;

    GLuint Prepare(Texture& texture);  // its id, once all that has changed is there
    void BeginFrame();                 // some come, some leave
    bool Has(const Texture& texture) const { return texture.deviceGeneration == generation; }

private:
    void LetUnseenGo();
    void BringOneBeside();
    void BringPieces();
    void Update(Texture& texture, int mostRows);

    const std::function<void(bool)> useSecond;
    const int generation;
    std::shared_ptr<Background> bringing;
    Handle<Texture> brought;
    GLuint broughtId = 0;
    int broughtLevel = 0;
    double touchedAt = 0;
    bool canGiveBack = false;  // memory to the system
};

}  // namespace engine
