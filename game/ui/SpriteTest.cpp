#include "game/ui/Modifiers.h"
#include "game/ui/SpriteVariants.h"
#include "game/ui/UITestTypes.h"
#include "game/ui/spare/PivotOffset.h"
#include "game/ui/spare/StrippedSprite.h"
#include "game/ui/spare/TiledSprite.h"

namespace ui {
namespace {

class Sprites : public testtypes::Screen {
protected:
    Sprites() {
        atlas.textures = {*texture};
        atlas.sprites = {{.name = "plain", .outer = {0, 0, 20, 40}, .inner = {0, 0, 20, 40}},
                         {.name = "frame", .outer = {0, 0, 40, 40}, .inner = {10, 10, 20, 20}},
                         {.name = "half", .outer = {40, 0, 20, 40}, .inner = {50, 0, 10, 40}, .halfSpriteX = true}};
        atlas.AfterLoad();
    }
    template <class T = UISprite> T& Add(const std::string& sprite, Vec2 size) {
        auto& widget = Make("sprite", {0, 0, size.x, size.y}).GetObject().template Add<T>();
        widget.Atlas = atlas;
        widget.SpriteName = sprite;
        return widget;
    }
    // Quads as "left..right x bottom..top, u from..to", counted from the lower left corner, in texels.
    static std::string Shown(UIWidget& widget) {
        widget.MarkAsChanged();
        widget.UpdateGeometry();
        std::vector<engine::Submesh> submeshes;
        widget.Collect(submeshes);
        std::string result;
        const Vec2 corner = widget.Size() / 2.f;
        for (auto& part : submeshes)
            for (size_t i = 0; i + 3 < part.mesh->vertices.size(); i += 4) {
                auto &a = part.mesh->vertices[i + 2], &b = part.mesh->vertices[i];
                result += fmt::format("{:g}..{:g}x{:g}..{:g} {:g}..{:g}, ", a.position.x + corner.x,
                                      b.position.x + corner.x, a.position.y + corner.y, b.position.y + corner.y,
                                      std::round(a.uv.x * 1000) / 10, std::round(b.uv.x * 1000) / 10);
            }
        return result;
    }
    std::unique_ptr<Texture> texture = std::make_unique<Texture>(100, 100);
    UIAtlas atlas;
};

TEST_F(Sprites, KeepTheirBordersOrShrinkThemTogether) {
    UISprite& frame = Add("frame", {100, 30});
    frame.FillCenter = frame.FillTop = frame.FillTopLeft = frame.FillTopRight = false;
    EXPECT_EQ(Shown(frame),
              "0..10x0..10 0..10, 10..90x0..10 10..30, 90..100x0..10 30..40, "
              "0..10x10..20 0..10, 90..100x10..20 30..40, ");
    frame.SetSize({10, 30});
    frame.FillLeft = frame.FillRight = false;
    EXPECT_EQ(Shown(frame), "0..5x0..10 0..10, 5..5x0..10 10..30, 5..10x0..10 30..40, ");

    // The right half is the left one mirrored; the middle stops half a texel short of the edge.
    EXPECT_EQ(Shown(Add("half", {100, 40})),
              "0..10x0..40 40..50, 10..50x0..40 50..59.5, 50..90x0..40 59.5..50, 90..100x0..40 50..40, ");

    UISprite& plain = Add("plain", {100, 40});
    EXPECT_EQ(Shown(plain), "0..100x0..40 0..20, ");
    plain.KeepAspect = true;
    EXPECT_EQ(Shown(plain), "40..60x0..40 0..20, ");
    plain.Mirrored = true;
    EXPECT_EQ(Shown(plain), "40..60x0..40 20..0, ");
    plain.SetSprite("missing");
    EXPECT_EQ(Shown(plain), "");
}

TEST_F(Sprites, GrowAndKeepTheirModifiersWhileTheyFade) {
    UISprite& sprite = Add("plain", {100, 40});
    Frames(1);
    auto corner = [&] {
        std::vector<engine::Submesh> drawn;
        sprite.Collect(drawn);
        return drawn.at(0).mesh->vertices.at(0);
    };
    sprite.SetAlpha(0.5f);
    sprite.Element()->SetSize({200, 40});
    Frames(1);
    EXPECT_EQ(corner().position.x, 100);

    sprite.GetObject().Add<UIDissolveModifier>().progress = 2;
    Frames(1);
    sprite.SetAlpha(0.8f);
    Frames(1);
    EXPECT_EQ(corner().color.a, 0) << "it has dissolved";
}

TEST_F(Sprites, FillLikeAGauge) {
    UIFilledSprite& gauge = Add<UIFilledSprite>("plain", {100, 100});
    auto covers = [&](UIFilledSprite::FillDirection direction, float amount, bool inverted) {
        gauge.fillDirection = direction;
        gauge.invert = inverted;
        gauge.fillAmount = amount;
        gauge.MarkAsChanged();
        gauge.UpdateGeometry();
        std::vector<engine::Submesh> submeshes;
        gauge.Collect(submeshes);
        std::string seen;  // upper left, upper right, lower left, lower right quarter
        for (Vec2 place : {Vec2(-20, 30), Vec2(20, 30), Vec2(-20, -30), Vec2(20, -30)}) {
            bool isInside = false;
            for (auto& part : submeshes) {
                auto corner = [&](size_t i) { return Vec2(part.mesh->vertices[part.mesh->indices[i]].position); };
                for (size_t i = 0; i < part.mesh->indices.size(); i += 3) {
                    int sides = 0;
                    for (int k = 0; k < 3; ++k) {
                        const Vec2 a = corner(i + k), b = corner(i + (k + 1) % 3);
                        sides += (b.x - a.x) * (place.y - a.y) - (b.y - a.y) * (place.x - a.x) > 0 ? 1 : -1;
                    }
                    isInside |= std::abs(sides) == 3;
                }
            }
            seen += isInside ? '#' : '.';
        }
        return seen;
    };
    using enum UIFilledSprite::FillDirection;
    const std::tuple<UIFilledSprite::FillDirection, float, bool, const char*> cases[] = {
        {Horizontal, 0.5f, false, "#.#."}, {Horizontal, 0.5f, true, ".#.#"},  {Vertical, 0.5f, false, "..##"},
        {Vertical, 0.5f, true, "##.."},    {Radial90, 0.5f, false, "..##"},   {Radial90, 0.5f, true, "##.."},
        {Radial180, 0.5f, false, "..##"},  {Radial180, 0.5f, true, "##.."},   {Radial180, 0.3f, false, "..##"},
        {Radial180, 0.7f, true, "##.."},   {Radial360, 0.25f, false, "#..."}, {Radial360, 0.25f, true, ".#.."},
        {Radial360, 0.75f, false, "#.##"}, {Radial360, 1, true, "####"},      {Radial90, 0, false, "...."},
    };
    for (auto& [direction, amount, inverted, wanted] : cases)
        EXPECT_EQ(covers(direction, amount, inverted), wanted) << int(direction) << " " << amount << " " << inverted;
    gauge.SetFillAmount(1.5f);
    EXPECT_EQ(gauge.fillAmount, 1);
    gauge.fillDirection = Horizontal;
    gauge.fillAmount = 1.5f;
    EXPECT_EQ(Shown(gauge), "0..100x0..100 0..20, ") << "a clip may go beyond";
}

TEST_F(Sprites, RepeatTheirInnerPart) {
    EXPECT_EQ(Shown(Add<UITiledSprite>("plain", {50, 40})),
              "0..20x0..40 0..20, 20..40x0..40 0..20, 40..50x0..40 0..10, ");
    auto& quad = Make("quad", {0, 0, 200, 100}).GetObject().Add<UITextureQuad>();
    quad.texture = *texture;
    quad.Tiling = UITextureQuad::TileMode::Tile;
    quad.repeatSize = {50, 50};
    quad.repeatOffset = {0.5f, 0};
    EXPECT_EQ(Shown(quad), "0..200x0..100 50..450, ");
    EXPECT_TRUE(texture->repeats);
}

TEST_F(Sprites, HaveNoShapeBeforeTheirPictureIsThere) {
    auto& quad = Make("quad", {0, 0, 200, 100}).GetObject().Add<UITextureQuad>();
    quad.KeepAspect = true;
    EXPECT_EQ(Shown(quad), "0..200x0..100 0..100, ");
    quad.CorrectAspect(AspectCorrection::Fit);
    EXPECT_EQ(quad.Size(), Vec2(200, 100));
    quad.SetTexture(*texture);
    EXPECT_EQ(Shown(quad), "50..150x0..100 0..100, ");
}

TEST_F(Sprites, OfABundledViewGetTheirAtlasesBack) {
    using engine::Object;
    Object &view = Object::Create("view"), &seen = Object::Create("seen", &view), &away = Object::Create("away", &view);
    seen.Add<StrippedBrindleUISpriteAtlasTag>().atlasPath = "Main";
    away.Add<StrippedSpriteAtlasTag>().atlasPath = "Other";
    UISprite &first = seen.Add<UISprite>(), &second = away.Add<UISprite>();
    away.SetActive(false);
    UIAtlas other;
    const auto find = [&](const std::string& path) { return Handle<UIAtlas>(path == "Main" ? &atlas : &other); };
    LinkSpriteAtlases(view, find);
    EXPECT_EQ(first.Atlas, &atlas);
    EXPECT_EQ(first.SpriteName, "plain") << "the first one, if it had no name";
    EXPECT_EQ(second.Atlas, &other);

    view.Add<StrippedSpriteAtlasTag>();
    EXPECT_THROW(LinkSpriteAtlases(view, find), std::runtime_error) << "there is no sprite beside it";
    view.DestroyNow();
}

TEST(PivotOffsetTest, CountsTheMarginsThatWereTrimmed) {
    UIAtlas atlas;
    atlas.sprites = {
        {.name = "plain"},
        {.name = "trimmed", .paddingLeft = 0.1f, .paddingRight = 0.3f, .paddingTop = 0.2f, .paddingBottom = 0.4f}};
    auto& sprite = engine::Object::Create("sprite").Add<UISprite>();
    sprite.Atlas = &atlas;
    using enum UIPivot;
    for (auto& [name, pivot, offset] :
         std::vector<std::tuple<const char*, UIPivot, Vec2>>{{"plain", TopLeft, {0, 0}},
                                                             {"plain", Center, {-0.5f, 0.5f}},
                                                             {"plain", BottomRight, {-1, 1}},
                                                             {"trimmed", TopLeft, {0.1f, -0.2f}},
                                                             {"trimmed", Center, {-0.6f, 0.6f}},
                                                             {"trimmed", BottomRight, {-1.3f, 1.4f}},
                                                             {"none", Center, {0, 0}}}) {
        sprite.SpriteName = name;
        sprite.pivot = pivot;
        EXPECT_NEAR(PivotOffset(sprite).x, offset.x, 1e-5f) << name << static_cast<int>(pivot);
        EXPECT_NEAR(PivotOffset(sprite).y, offset.y, 1e-5f) << name << static_cast<int>(pivot);
        if (name == std::string_view("plain")) EXPECT_EQ(PivotOffset(static_cast<UIWidget&>(sprite)), offset);
    }
    engine::Scene::Clear();
}

}  // namespace
}  // namespace ui
