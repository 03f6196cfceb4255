#include "engine/graphics/Font.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"

namespace engine {

namespace {

constexpr int pageSize = 2048, largest = 512;

// Takes no room and leaves no mark: controls, joiners, marks of direction and variation.
bool IsInvisible(char16_t code) {
    return code < 0x20 || (code >= 0x7F && code < 0xA0) || code == 0xAD || (code >= 0x200B && code < 0x2010) ||
           (code >= 0x2028 && code < 0x202F) || (code >= 0x2060 && code < 0x2070) ||
           (code >= 0xFE00 && code < 0xFE10) || code == 0xFEFF || code >= 0xFFFE;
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
FT_UInt FindGlyph(FT_Face face, char16_t code) {
    constexpr const char* digits[] = {"zero.lf", "one.lf", "two.lf",   "three.lf", "four.lf",
                                      "five.lf", "six.lf", "seven.lf", "eight.lf", "nine.lf"};
    if (code >= u'0' && code <= u'9' && FT_HAS_GLYPH_NAMES(face))
        if (const FT_UInt index = FT_Get_Name_Index(face, digits[code - u'0'])) return index;
    return FT_Get_Char_Index(face, code);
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
        auto fits = [&] { return std::ranges::all_of(characters, [&](char16_t code) { return Find(code, size); }); };
        if (fits()) return;
        // Once a frame: else the texts of a screen that needs more than a page would drive each other out for ever.
        if (std::exchange(emptiedAt, Clock::FrameCount()) == Clock::FrameCount()) return;
        Empty();
        fits();
    }

    Glyph Character(char16_t code, int size) override {
        auto* entry = Find(code, std::clamp(size, 1, largest));
        return entry ? *entry : Glyph();
    }

    float Ascent(int size) override { return faces[0]->ascender * static_cast<float>(size) / faces[0]->units_per_EM; }
    float LineHeight(int size) override { return faces[0]->height * static_cast<float>(size) / faces[0]->units_per_EM; }
    Handle<Texture> Page() override {
        if (!page) {
            page = std::make_unique<Texture>(pageSize, pageSize);
            Clear();
        }
        return page.get();
    }

private:
    // None if the page is full.
    const Glyph* Find(char16_t code, int size) {
        const uint32_t key = static_cast<uint32_t>(size) << 16 | code;
        if (auto known = glyphs.find(key); known != glyphs.end()) return &known->second;
        if (code >= 0xD800 && code < 0xE000) return &(glyphs[key] = {});
        if (IsInvisible(code)) return &(glyphs[key] = {.found = true});

        FT_Face face = faces[0];
        for (FT_Face candidate : faces)
            if (FT_Get_Char_Index(candidate, code)) {
                face = candidate;
                break;
            }
        const FT_UInt index = FindGlyph(face, code);
        FT_Set_Pixel_Sizes(face, 0, size);
        if (FT_Load_Glyph(face, index, FT_LOAD_NO_HINTING | FT_LOAD_RENDER)) return &(glyphs[key] = {});

        const FT_GlyphSlot slot = face->glyph;
        const int width = static_cast<int>(slot->bitmap.width), height = static_cast<int>(slot->bitmap.rows);
        Glyph glyph;
        glyph.found = index != 0;
        glyph.advance = static_cast<float>(slot->linearHoriAdvance) / 65536.f;
        if (width > 0 && height > 0) {
            if (nextX + width + 1 > pageSize) {
                nextX = 1;
                nextY += rowHeight + 1;
                rowHeight = 0;
            }
            if (nextY + height + 1 > pageSize) return nullptr;
            const FT_Bitmap& bitmap = slot->bitmap;
            Page()->Change(nextY, height, [&](auto& pixels) {
                for (int y = 0; y < height; ++y)
                    for (int x = 0; x < width; ++x) {
                        const uint8_t cover = bitmap.buffer[y * bitmap.pitch + x];
                        pixels[(nextY + y) * pageSize + nextX + x] = {cover, cover, cover, cover};
                    }
            });
            glyph.min = {slot->bitmap_left, slot->bitmap_top - height};
            glyph.max = {slot->bitmap_left + width, slot->bitmap_top};
            constexpr float unit = 1.f / pageSize;
            glyph.area = {nextX * unit, nextY * unit, width * unit, height * unit};
            nextX += width + 1;
            rowHeight = std::max(rowHeight, height);
        }
        return &(glyphs[key] = glyph);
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
        page->Change(0, pageSize, [](auto& pixels) { std::ranges::fill(pixels, Pixel{0, 0, 0, 0}); });
    }

    std::vector<FT_Face> faces;
    std::unordered_map<uint32_t, Glyph> glyphs;
    std::unique_ptr<Texture> page;
    int nextX = 1, nextY = 1, rowHeight = 0;
    int emptiedAt = -1;
};

class EvenFont final : public Font {
public:
    void Request(std::u16string_view, int) override {}
    Glyph Character(char16_t code, int size) override {
        if (code >= 0xD800 && code < 0xE000) return {};
        const float width = size / 2.f;
        if (code == u' ') return {.found = true, .advance = width};
        return {true, width, {0, 0}, {width, size * 0.8f}, {0, 0, 1, 1}};
    }
    float Ascent(int size) override { return size * 0.8f; }
    float LineHeight(int size) override { return static_cast<float>(size); }
    Handle<Texture> Page() override { return Texture::White(); }
};

// A font is authored as {"file": "Quicksand-Bold.ttf", "behind": ["NotoSans-Bold.ttf"]}; the files lie in fonts/.
const bool reader =
    Resources::AddReader(TypeOf<Font>, {".font"}, [](auto& bytes, auto& path) -> std::unique_ptr<Asset> {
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
