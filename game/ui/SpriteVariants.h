#pragma once

// Sprites that fill like a gauge, and quads that show a whole texture.

#include "game/ui/Sprite.h"

namespace ui {

class COMPONENT() UIFilledSprite : public UISprite {
public:
    enum class FillDirection { Horizontal = 0, Vertical = 1, Radial90 = 2, Radial180 = 3, Radial360 = 4 };
    FIELD() FillDirection fillDirection = FillDirection::Radial360;
    FIELD() float fillAmount = 1;
    FIELD() bool invert = false;
    void SetFillAmount(float amount);

protected:
    void OnFill(MeshData& mesh) override;
};

// A texture on one quad, whole or repeated.
class COMPONENT() UITextureQuad : public UIWidget {
public:
    enum class TileMode { None = 0, Tile = 1 };
    FIELD() Handle<Texture> texture;
    FIELD() TileMode Tiling = TileMode::None;
    FIELD() Vec2 repeatSize{1, 1};  // units that one repeat covers
    FIELD() Vec2 repeatOffset{0, 0};
    FIELD() bool KeepAspect = false;
    FIELD() bool MirrorX = false;
    FIELD() bool MirrorY = false;

    void SetTexture(Handle<Texture> value);
    void SetMaterial(Handle<Material> value);  // in place of its own
    Handle<Material> GetMaterial() override;
    void CorrectAspect(AspectCorrection correction) override;

protected:
    void OnFill(MeshData& mesh) override;
    Material own;

private:
    Handle<Material> given;
};

// The same by resource path. The texture leaves memory with the last who shows it.
class COMPONENT() UIResourceQuad : public UITextureQuad {
public:
    FIELD() std::string TextureResource;
    FIELD() std::string shader = own.shader;
    void SetTextureResource(std::string path);

protected:
    void Initialize() override;
    void Destroyed() override { Release(); }

private:
    void Release();
};

class COMPONENT() UIBytesQuad : public UIResourceQuad {
public:
    FIELD() bool Repeats = true;

protected:
    void Initialize() override;
};

}  // namespace ui
