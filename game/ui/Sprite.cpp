#include "game/ui/Sprite.h"

#include "engine/base/Collections.h"
#include "engine/graphics/PictureFile.h"
#include "game/ui/Settings.h"
#include "game/ui/UIMath.h"

namespace ui {

void UIAtlas::AfterLoad() {
    materials.clear();
    for (auto& texture : textures) {
        auto& material = *materials.emplace_back(std::make_unique<Material>(UIProjectSettings::DEFAULT_SHADER));
        material.texture = texture;
        if (texture && !keepsPixels) texture->KeepOnlyOpacity();
    }
}

const UIAtlas& UIAtlas::Last() const {
    const UIAtlas* atlas = this;
    for (std::vector<const UIAtlas*> seen; atlas->replacement && !Contains(seen, atlas);) {
        seen.push_back(atlas);
        atlas = atlas->replacement.Get();
    }
    return *atlas;
}

const UIAtlas::Sprite* UIAtlas::GetSprite(std::string_view name) const {
    if (name.empty()) return nullptr;
    for (auto& sprite : Last().sprites)
        if (sprite.name == name) return &sprite;
    return nullptr;
}

Handle<Material> UIAtlas::SpriteMaterial(int index) const {
    auto& last = Last();
    return index >= 0 && index < static_cast<int>(last.materials.size()) ? last.materials[index].get() : nullptr;
}

Rect UIAtlas::TexCoords(const Rect& rect) const {
    auto& last = Last();
    if (last.coordinates == Coordinates::TexCoords || last.textures.empty() || !last.textures[0]) return rect;
    return UIMath::ConvertToTexCoords(rect, last.textures[0]->width, last.textures[0]->height);
}

const UIAtlas* UISprite::UsedAtlas() const {
    if (Atlas) return &Atlas->Last();
    auto settings = UIProjectSettings::Get();
    return settings && settings->defaultAtlas ? &settings->defaultAtlas->Last() : nullptr;
}

const UIAtlas::Sprite* UISprite::Sprite() const {
    auto* atlas = UsedAtlas();
    return atlas ? atlas->GetSprite(SpriteName) : nullptr;
}

void UISprite::SetSprite(std::string name) {
    if (name == SpriteName) return;
    SpriteName = std::move(name);
    MarkAsChanged();
}

void UISprite::SetAtlas(Handle<UIAtlas> atlas) {
    if (atlas == Atlas) return;
    Atlas = atlas;
    if (SpriteName.empty() && atlas && !atlas->Last().sprites.empty()) SpriteName = atlas->Last().sprites.front().name;
    MarkAsChanged();
}

Handle<Material> UISprite::GetMaterial() {
    auto* atlas = UsedAtlas();
    return atlas ? atlas->SpriteMaterial(materialIndex) : nullptr;
}

void UISprite::CorrectAspect(AspectCorrection correction) {
    auto* sprite = Sprite();
    auto texture = MainTexture();
    if (!sprite || !texture) return;
    const Rect texels =
        UIMath::ConvertToPixels(UsedAtlas()->TexCoords(sprite->outer), texture->width, texture->height, true);
    SetSize(UIUtility::CorrectSizeToAspect(Size(), Aspect({texels.width, texels.height}), correction));
}

namespace {

// One axis of a nine-sliced sprite: where its spans end, and the texture coordinate there. Borders shrink together
// where the sprite is drawn too small for them, and never grow.
enum class Stage { First, Center, Last };
struct Slice {
    float pos, tc;
    Stage stage;
};

std::vector<Slice> MakeSlices(float outerStart, float outerSize, float innerStart, float innerSize, float texelScale,
                              bool useHalf, float drawn, float inset) {
    const float outerEnd = outerStart + outerSize, innerEnd = innerStart + innerSize;
    const float first = (innerStart - outerStart) * texelScale, last = (outerEnd - innerEnd) * texelScale;
    const float borders = first + (useHalf ? first : last);
    const float factor = borders > 0 ? std::min(drawn / borders, 1.f) : 1;
    const bool slicedFirst = innerStart != outerStart, slicedLast = outerEnd != innerEnd;
    std::vector<Slice> slices;
    if (slicedFirst) slices.push_back({first * factor, innerStart, Stage::First});
    if (useHalf) slices.push_back({drawn / 2, outerEnd - inset, Stage::Center});
    const bool hasLast = useHalf ? slicedFirst : slicedLast;
    if (hasLast)
        slices.push_back({drawn - (useHalf ? first : last) * factor, useHalf ? innerStart : innerEnd, Stage::Center});
    slices.push_back({drawn, useHalf ? outerStart : outerEnd, hasLast ? Stage::Last : Stage::Center});
    return slices;
}

}  // namespace

void UISprite::OnFill(MeshData& mesh) {
    auto* sprite = Sprite();
    auto* atlas = UsedAtlas();
    if (!sprite) return;
    auto texture = MainTexture();
    const Vec2 size = Size();
    Vec2 drawn = size, margin{0, 0}, scale{1, 1}, inset{0, 0};
    const Rect outer = atlas->TexCoords(sprite->outer), inner = atlas->TexCoords(sprite->inner);
    if (texture) {
        const Vec2 pixels(texture->width, texture->height);
        scale = pixels * (PixelSizeFactor * atlas->pixelSize * sprite->pixelSizeFactor);
        // Where halves meet, no pixel of the device may have anything of what lies beside them.
        const int pixel = 1 << engine::TimesHalved(*texture);
        inset = (1.5f * static_cast<float>(pixel) - 1) / pixels;
        if (KeepAspect && outer == inner) {
            const Rect texels = UIMath::ConvertToPixels(outer, pixels.x, pixels.y, true);
            const float aspect = Aspect({texels.width, texels.height}) * (sprite->halfSpriteX ? 2 : 1) *
                                 (sprite->halfSpriteY ? 0.5f : 1);
            drawn = UIUtility::CorrectSizeToAspect(size, aspect, AspectCorrection::Fit);
            margin = (size - drawn) / 2.f;
        }
    }
    const auto columns =
        MakeSlices(outer.x, outer.width, inner.x, inner.width, scale.x, sprite->halfSpriteX, drawn.x, inset.x);
    const auto rows =
        MakeSlices(outer.y, outer.height, inner.y, inner.height, scale.y, sprite->halfSpriteY, drawn.y, inset.y);
    const bool shown[3][3] = {{FillBottomLeft, FillBottom, FillBottomRight},
                              {FillSides || FillLeft, FillCenter, FillSides || FillRight},
                              {FillTopLeft, FillTop, FillTopRight}};
    float lower = 0, vLower = outer.y;
    for (auto& row : rows) {
        float left = 0, uLeft = outer.x;
        for (auto& column : columns) {
            if (shown[static_cast<int>(row.stage)][static_cast<int>(column.stage)]) {
                float x0 = margin.x + left, x1 = margin.x + column.pos, u0 = uLeft, u1 = column.tc;
                float y0 = lower - margin.y - drawn.y, y1 = row.pos - margin.y - drawn.y, v0 = vLower, v1 = row.tc;
                if (Mirrored) {
                    std::tie(x0, x1) = std::pair(size.x - x1, size.x - x0);
                    std::swap(u0, u1);
                }
                if (MirroredVertically) {
                    std::tie(y0, y1) = std::pair(-size.y - y1, -size.y - y0);
                    std::swap(v0, v1);
                }
                mesh.AddCorners({Vec2(x1, y1), Vec2(x1, y0), Vec2(x0, y0), Vec2(x0, y1)},
                                {Vec2(u1, v1), Vec2(u1, v0), Vec2(u0, v0), Vec2(u0, v1)}, color);
            }
            left = column.pos;
            uLeft = column.tc;
        }
        lower = row.pos;
        vLower = row.tc;
    }
}

void LinkSpriteAtlases(Object& view, const std::function<Handle<UIAtlas>(const std::string& path)>& find) {
    for (auto* tag : view.FindAllBelow<StrippedBrindleUISpriteAtlasTag>(engine::Inactive::Include)) {
        auto* sprite = tag->GetObject().Get<UISprite>();
        if (!sprite)
            throw std::runtime_error(fmt::format("{} on a game object with no UISprite: {}", Type::Of(*tag).Name(),
                                                 tag->GetObject().Path()));
        sprite->SetAtlas(find(tag->atlasPath));
    }
}

}  // namespace ui
