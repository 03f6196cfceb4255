#include "engine/graphics/Font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <harfbuzz/hb-ft.h>

#include "engine/assets/AssetSource.h"
#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Emoji.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"

namespace engine {

namespace {

constexpr int pageSize = 2048, largest = 512;

// Takes no room and leaves no mark: controls, joiners, marks of direction and variation.
bool IsInvisible(char32_t code) {
    const bool isSkinColour = code >= 0x1F3FB && code < 0x1F400;  // of the emoji before it
    return isSkinColour || code < 0x20 || (code >= 0x7F && code < 0xA0) || code == 0xAD ||
           (code >= 0x200B && code < 0x2010) || (code >= 0x2028 && code < 0x202F) ||
           (code >= 0x2060 && code < 0x2070) || (code >= 0xFE00 && code < 0xFE10) || code == 0xFEFF || code == 0xFFFE ||
           code == 0xFFFF;
}

FT_Library Library() {
    static FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

// Fonts for books have old-style digits, whose 1 looks like an I; those that stand as high as capitals have names of
// their own.
FT_UInt FindGlyph(FT_Face face, char32_t code) {
    constexpr const char* digits[] = {"zero.lf", "one.lf", "two.lf",   "three.lf", "four.lf",
                                      "five.lf", "six.lf", "seven.lf", "eight.lf", "nine.lf"};
    if (code >= u'0' && code <= u'9' && FT_HAS_GLYPH_NAMES(face))
        if (const FT_UInt index = FT_Get_Name_Index(face, digits[code - u'0'])) return index;
    return FT_Get_Char_Index(face, code);
}

// The picture of an emoji that is written as several signs; 0 if the font has none.
FT_UInt FindJoined(FT_Face face, std::u32string_view signs) {
    hb_font_t* font = hb_ft_font_create_referenced(face);
    hb_buffer_t* buffer = hb_buffer_create();
    for (char32_t sign : signs) hb_buffer_add(buffer, sign, 0);
    hb_buffer_set_content_type(buffer, HB_BUFFER_CONTENT_TYPE_UNICODE);
    hb_buffer_set_flags(buffer, HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES);
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(font, buffer, nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    const FT_UInt index = count == 1 ? glyphs[0].codepoint : 0;
    hb_buffer_destroy(buffer);
    hb_font_destroy(font);
    return index;
}

// Emoji are pictures of one size. Scaled so that they are as high as a line, with the mean of what each pixel covers.
struct Picture {
    int width = 0, height = 0;
    std::vector<Pixel> pixels;
};
Picture Scaled(const FT_Bitmap& bitmap, float scale) {
    Picture picture{std::max(static_cast<int>(bitmap.width * scale), 1),
                    std::max(static_cast<int>(bitmap.rows * scale), 1)};
    auto span = [](int at, int of, unsigned whole) {
        const int from = at * static_cast<int>(whole) / of;
        return std::pair(from, std::max(from + 1, (at + 1) * static_cast<int>(whole) / of));
    };
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            const auto [left, right] = span(x, picture.width, bitmap.width);
            const auto [top, bottom] = span(y, picture.height, bitmap.rows);
            std::array<int, 4> sum{};
            for (int row = top; row < bottom; ++row)
                for (int i = left * 4; i < right * 4; ++i) sum[i % 4] += bitmap.buffer[row * bitmap.pitch + i];
            auto mean = [&, count = (right - left) * (bottom - top)](int i) {
                return static_cast<uint8_t>(sum[i] / count);
            };
            picture.pixels.push_back({mean(0), mean(1), mean(2), mean(3)});
        }
    return picture;
}

class FreeTypeFont final : public Font {
public:
    explicit FreeTypeFont(const std::vector<std::string>& files) {
        for (auto& file : files) {
            FT_Face face = nullptr;
            if (FT_New_Face(Library(), file.c_str(), 0, &face) == 0) {
                faces.push_back(face);
            } else {
                LogError("Can't open the font '{}'", file);
            }
        }
        if (faces.empty()) throw std::runtime_error("no font file could be opened");
    }
    ~FreeTypeFont() override {
        for (FT_Face face : faces) FT_Done_Face(face);
    }

    void Request(std::u16string_view characters, int size) override {
        size = std::clamp(size, 1, largest);
        auto fits = [&] {
            for (size_t i = 0; i < characters.size(); ++i)
                if (!Find(CharacterAt(characters, i), size)) return false;
            return true;
        };
        if (fits()) return;
        while (pageHeight < pageSize) {  // most texts need only a part of it
            pageHeight *= 2;
            page = nullptr;
            Empty();
            if (fits()) return;
        }
        // Once a frame: else the texts of a screen that needs more than a page would drive each other out for ever.
        if (std::exchange(emptiedAt, Clock::FrameCount()) == Clock::FrameCount()) return;
        Empty();
        fits();
    }

    Glyph Character(char32_t code, int size) override {
        auto* entry = Find(code, std::clamp(size, 1, largest));
        return entry ? *entry : Glyph();
    }

    float Ascent(int size) override { return faces[0]->ascender * static_cast<float>(size) / faces[0]->units_per_EM; }
    float LineHeight(int size) override { return faces[0]->height * static_cast<float>(size) / faces[0]->units_per_EM; }
    Handle<Texture> Page() override {
        if (!page) {
            page = std::make_unique<Texture>(pageSize, pageHeight);
            Clear();
        }
        return page.get();
    }

private:
    using Located = std::pair<FT_Face, FT_UInt>;  // 0 if there is none
    Located Locate(char32_t code) const {
        const auto found = std::ranges::find_if(faces, [=](FT_Face one) { return FT_Get_Char_Index(one, code) != 0; });
        FT_Face face = found == faces.end() ? faces[0] : *found;
        return {face, FindGlyph(face, code)};
    }
    Located LocateJoined(std::u32string_view signs) const {
        const auto pictures = std::ranges::find_if(faces, [](FT_Face one) { return !FT_IS_SCALABLE(one); });
        return pictures == faces.end() ? Located() : Located(*pictures, FindJoined(*pictures, signs));
    }

    // None if the page is full.
    const Glyph* Find(char32_t code, int size) {
        const uint64_t key = static_cast<uint64_t>(size) << 32 | code;
        if (auto known = glyphs.find(key); known != glyphs.end()) return &known->second;
        if (code >= 0xD800 && code < 0xE000) return &(glyphs[key] = {});
        if (IsInvisible(code)) return &(glyphs[key] = {.found = true});

        const auto signs = SignsOf(code);
        const auto [face, index] = signs.empty() ? Locate(code) : LocateJoined(signs);
        if (!signs.empty() && index == 0) {
            const Glyph* first = Find(signs[0], size);
            return first ? &(glyphs[key] = *first) : nullptr;
        }
        const bool isPicture = !FT_IS_SCALABLE(face);
        isPicture ? FT_Select_Size(face, 0) : FT_Set_Pixel_Sizes(face, 0, size);
        if (FT_Load_Glyph(face, index, FT_LOAD_NO_HINTING | FT_LOAD_RENDER | (isPicture ? FT_LOAD_COLOR : 0)))
            return &(glyphs[key] = {});

        const FT_GlyphSlot slot = face->glyph;
        const FT_Bitmap& bitmap = slot->bitmap;
        if (isPicture && !bitmap.buffer) return &(glyphs[key] = {.found = true});  // a sign that only goes with others
        Glyph glyph{.found = index != 0, .isPicture = isPicture};
        if (isPicture) {
            const float scale = static_cast<float>(size) / std::max(bitmap.rows, 1u);
            const Picture picture = Scaled(bitmap, scale);
            if (!Place(glyph, picture.width, picture.height,
                       [&](int x, int y) { return picture.pixels[y * picture.width + x]; }))
                return nullptr;
            glyph.advance = static_cast<float>(slot->advance.x) / 64 * scale;
            Move(glyph, slot->bitmap_left * scale, slot->bitmap_top * scale);
        } else {
            auto cover = [&](int x, int y) {
                const uint8_t part = bitmap.buffer[y * bitmap.pitch + x];
                return Pixel{part, part, part, part};
            };
            if (!Place(glyph, static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows), cover)) return nullptr;
            glyph.advance = static_cast<float>(slot->linearHoriAdvance) / 65536.f;
            Move(glyph, static_cast<float>(slot->bitmap_left), static_cast<float>(slot->bitmap_top));
        }
        return &(glyphs[key] = glyph);
    }

    // Draws it onto the page; false if that is full.
    template <class F> bool Place(Glyph& glyph, int width, int height, F pixel) {
        if (width <= 0 || height <= 0) return true;
        if (nextX + width + 1 > pageSize) {
            nextX = 1;
            nextY += rowHeight + 1;
            rowHeight = 0;
        }
        if (nextY + height + 1 > pageHeight) return false;
        Page()->Change(nextY, height, [&](auto& pixels) {
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x) pixels[(nextY + y) * pageSize + nextX + x] = pixel(x, y);
        });
        const Vec2 unit = 1.f / Vec2(pageSize, pageHeight);
        glyph.area = {nextX * unit.x, nextY * unit.y, width * unit.x, height * unit.y};
        glyph.max = {width, height};
        nextX += width + 1;
        rowHeight = std::max(rowHeight, height);
        return true;
    }
    static void Move(Glyph& glyph, float left, float top) {
        const Vec2 to{left, top - glyph.max.y};
        if (glyph.max != Vec2(0)) glyph.min = to, glyph.max += to;
    }

    void Empty() {
        glyphs.clear();
        nextX = nextY = 1;
        rowHeight = 0;
        Page();
        Clear();
        Rebuilt.Raise();
    }
    void Clear() {
        page->Change(0, pageHeight, [](auto& pixels) { std::ranges::fill(pixels, Pixel{0, 0, 0, 0}); });
    }

    std::vector<FT_Face> faces;
    std::unordered_map<uint64_t, Glyph> glyphs;
    std::unique_ptr<Texture> page;
    int pageHeight = pageSize / 8, nextX = 1, nextY = 1, rowHeight = 0;
    int emptiedAt = -1;
};

class EvenFont final : public Font {
public:
    void Request(std::u16string_view, int) override {}
    Glyph Character(char32_t code, int size) override {
        if (code >= 0xD800 && code < 0xE000) return {};
        const float width = size / 2.f;
        if (code == u' ') return {.found = true, .advance = width};
        return {true, code >= 0x10000, width, {0, 0}, {width, size * 0.8f}, {0, 0, 1, 1}};
    }
    float Ascent(int size) override { return size * 0.8f; }
    float LineHeight(int size) override { return static_cast<float>(size); }
    Handle<Texture> Page() override { return Texture::White(); }
};

// A font is authored as {"file": "Quicksand-Bold.ttf", "behind": ["NotoSans-Bold.ttf"]}; the files lie in fonts/.
const bool reader =
    AssetSource::AddReader(TypeOf<Font>, {".font"}, [](auto& bytes, auto& path) -> std::unique_ptr<Asset> {
        const Json json = Json::Parse(bytes, path);
        const std::string folder = Files::AssetFolder() + "/fonts/";
        std::vector<std::string> behind;
        for (auto& file : json["behind"].Items()) behind.push_back(folder + file.Text());
        return Font::Open(folder + json["file"].Text(), behind);
    });

}  // namespace

std::unique_ptr<Font> Font::Open(const std::string& file, std::vector<std::string> behind) {
    behind.insert(behind.begin(), file);
    return std::make_unique<FreeTypeFont>(behind);
}
std::unique_ptr<Font> Font::MakeEven() { return std::make_unique<EvenFont>(); }

}  // namespace engine
