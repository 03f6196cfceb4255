#include "game/ui/SpriteVariants.h"

#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "game/ui/Settings.h"
#include "game/ui/UIMath.h"

namespace ui {

void UIFilledSprite::SetFillAmount(float amount) {
    amount = Clamp01(amount);
    if (std::exchange(fillAmount, amount) != amount) MarkAsChanged();
}

namespace {

// The part of the unit square that a clock's hand has swept, as a fan around the middle. `turn` is the whole sweep and
// `start` where it begins. Angles run clockwise from the top, and are stretched with the square where the middle is at its
// side: a quarter of the sweep covers a quarter.
void AddSweep(MeshData& mesh, Vec2 center, float start, float turn, const std::function<void(Vec2)>& add) {
    const Vec2 reaches = glm::max(center, 1.f - center);
    auto edge = [&](float degrees) {  // where a ray from the middle leaves the square
        const Vec2 d = reaches * Vec2(std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees)));
        float reach = 10;
        if (std::abs(d.x) > 1e-5f) reach = std::min(reach, ((d.x > 0 ? 1 : 0) - center.x) / d.x);
        if (std::abs(d.y) > 1e-5f) reach = std::min(reach, ((d.y > 0 ? 1 : 0) - center.y) / d.y);
        return center + d * reach;
    };
    std::vector<float> angles{start};
    const Vec2 corners[] = {{1, 1}, {1, 0}, {0, 0}, {0, 1}};
    for (int round = 0; round < 2; ++round)
        for (Vec2 corner : corners) {
            const Vec2 d = (corner - center) / reaches;
            const float angle = glm::degrees(std::atan2(d.x, d.y)) + (d.x < 0 ? 360 : 0) + 360 * round;
            if (glm::length(d) > 0 && angle > start + 0.01f && angle < start + turn - 0.01f) angles.push_back(angle);
        }
    angles.push_back(start + turn);
    for (size_t i = 0; i + 1 < angles.size(); ++i) {
        const int first = static_cast<int>(mesh.verts.size());
        add(center);
        add(edge(angles[i]));
        add(edge(angles[i + 1]));
        auto& indices = mesh.GetIndices(0);
        indices.insert(indices.end(), {first, first + 1, first + 2});
    }
}

}  // namespace

void UIFilledSprite::OnFill(MeshData& mesh) {
    auto* sprite = Sprite();
    const float fill = Clamp01(fillAmount);  // a clip may go beyond
    if (!sprite || fill < 0.001f) return;
    const Rect uv = UsedAtlas()->TexCoords(sprite->outer);
    const Vec2 size = Size();
    auto add = [&](Vec2 p) {  // within the unit square, y upwards
        mesh.verts.emplace_back(p.x * size.x, (p.y - 1) * size.y, 0);
        mesh.uvs.emplace_back(uv.x + p.x * uv.width, uv.y + p.y * uv.height);
        mesh.colors.push_back(color);
    };
    auto addRect = [&](Vec2 low, Vec2 high) {
        for (Vec2 corner : {high, Vec2(high.x, low.y), low, Vec2(low.x, high.y)}) add(corner);
    };
    auto sweep = [&](Vec2 center, float from, float whole) {
        const float turn = whole * fill;
        if (fill > 0.999f) return addRect({0, 0}, {1, 1});
        AddSweep(mesh, center, invert ? from : from + whole - turn, turn, add);
    };
    switch (fillDirection) {
        case FillDirection::Horizontal:
            return invert ? addRect({1 - fill, 0}, {1, 1}) : addRect({0, 0}, {fill, 1});
        case FillDirection::Vertical:
            return invert ? addRect({0, 1 - fill}, {1, 1}) : addRect({0, 0}, {1, fill});
        case FillDirection::Radial90:
            return sweep({0, 0}, 0, 90);
        case FillDirection::Radial180:
            return sweep({0, 0.5f}, 0, 180);
        case FillDirection::Radial360:
            return sweep({0.5f, 0.5f}, 0, 360);
    }
}

void UITextureQuad::SetTexture(Handle<Texture> value) {
    if (auto former = std::exchange(given, nullptr)) own = *former;  // the same, but for the texture
    texture = value;
    MarkAsChanged();
}
void UITextureQuad::SetMaterial(Handle<Material> value) {
    given = value;
    MarkAsChanged();
}

Handle<Material> UITextureQuad::GetMaterial() {
    if (given) return given;
    own.texture = texture ? texture : Texture::White();
    return &own;
}

// What gives a quad its shape; the white that stands for a missing texture gives none.
static Handle<Texture> PictureOf(UITextureQuad& quad) {
    auto shown = quad.MainTexture();
    return shown == Texture::White() ? nullptr : shown;
}

void UITextureQuad::CorrectAspect(AspectCorrection correction) {
    if (auto shown = PictureOf(*this))
        SetSize(UIUtility::CorrectSizeToAspect(Size(), Aspect({shown->width, shown->height}), correction));
}

void UITextureQuad::OnFill(MeshData& mesh) {
    const Vec2 size = Size();
    if (Tiling == TileMode::Tile) {
        if (auto shown = MainTexture()) shown->repeats = true;
        const Vec2 repeats = size / glm::max(repeatSize, Vec2(1e-3f)), o = repeatOffset;
        mesh.AddCorners({Vec2(size.x, 0), Vec2(size.x, -size.y), Vec2(0, -size.y), Vec2(0, 0)},
                        {repeats + o, Vec2(repeats.x + o.x, o.y), o, Vec2(o.x, repeats.y + o.y)}, color);
        return;
    }
    Vec2 drawn = size, margin{0, 0};
    auto shown = PictureOf(*this);
    if (KeepAspect && shown) {
        drawn = UIUtility::CorrectSizeToAspect(size, Aspect({shown->width, shown->height}), AspectCorrection::Fit);
        margin = (size - drawn) / 2.f;
    }
    std::array<Vec2, 4> uvs{Vec2(1, 1), Vec2(1, 0), Vec2(0, 0), Vec2(0, 1)};
    if (MirrorX && MirrorY) {
        uvs = {Vec2(1, 1), Vec2(0, 1), Vec2(0, 0), Vec2(1, 0)};
    } else {
        for (Vec2& uv : uvs) uv = {MirrorX ? 1 - uv.x : uv.x, MirrorY ? 1 - uv.y : uv.y};
    }
    const float left = margin.x, right = margin.x + drawn.x, top = -margin.y, bottom = -margin.y - drawn.y;
    mesh.AddCorners({Vec2(right, top), Vec2(right, bottom), Vec2(left, bottom), Vec2(left, top)}, uvs, color);
}

void UIResourceQuad::Initialize() {
    own.shader = shader;
    if (!TextureResource.empty()) SetTexture(engine::Resources::Load<Texture>(TextureResource));
}

void UIResourceQuad::SetTextureResource(std::string path) {
    if (path == TextureResource) return;
    Release();
    TextureResource = std::move(path);
    Initialize();
    MarkAsChanged();
}

void UIResourceQuad::Release() {
    own.texture = nullptr;
    auto shown = std::exchange(texture, nullptr);
    if (shown && shown->HandleCount() == 1) engine::Resources::Unload(*shown);
}

void UIBytesQuad::Initialize() {
    UIResourceQuad::Initialize();
    if (texture) texture->repeats = Repeats;
}

}  // namespace ui
