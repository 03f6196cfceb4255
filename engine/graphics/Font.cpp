/*
 * Draws characters with FreeType when they are first asked for, and packs them in rows onto one
 * texture that all sizes share. A text is first requested, which may enlarge or empty the page;
 * its glyphs are then looked up one by one. Letters that belong together and joined emoji go
 * through HarfBuzz and are kept as a single glyph. Whenever the page is emptied, the areas handed
 * out before no longer hold, and Rebuilt tells those who use them. A second font without files
 * gives every character the same width.
 */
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
#include "engine/base/LetterGroups.h"
#include "engine/base/Log.h"

namespace engine {

namespace {

// The page is always this wide and grows up to this height. Larger sizes of characters are drawn
// at `largest`, so that one glyph is sure to fit into a row.
constexpr int pageSize = 2048, largest = 512;

// Takes no room and leaves no mark: controls, joiners, marks of direction and variation.
bool IsInvisible(char32_t code) {
    const bool isSkinColour = code >= 0x1F3FB && code < 0x1F400;  // of the emoji before it
    // Find answers these with a glyph that counts as found but has no picture, so they don't pass
    // for missing characters.
    return isSkinColour || code < 0x20 || (code >= 0x7F && code < 0xA0) || code == 0xAD ||
           (code >= 0x200B && code < 0x2010) || (code >= 0x2028 && code < 0x202F) ||
           (code >= 0x2060 && code < 0x2070) || (code >= 0xFE00 && code < 0xFE10) || code == 0xFEFF || code == 0xFFFE ||
           code == 0xFFFF;
}

FT_Library Library() {
    // Made at the first call and shared by all faces, which must not outlive it; it is therefore
    // never freed.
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
    // '3' looks for "three.lf". Index 0 means that the font has no such name, and the usual digit
    // is taken.
    constexpr const char* digits[] = {"zero.lf", "one.lf", "two.lf",   "three.lf", "four.lf",
                                      "five.lf", "six.lf", "seven.lf", "eight.lf", "nine.lf"};
    if (code >= u'0' && code <= u'9' && FT_HAS_GLYPH_NAMES(face))
        if (const FT_UInt index = FT_Get_Name_Index(face, digits[code - u'0'])) return index;
    return FT_Get_Char_Index(face, code);
}

// What stands for signs that belong together, each part where the font's rules put it.
struct Shaped {
    // `index` is the font's number for a glyph, not a character. The place is in whole pixels from
    // the start of the group, y upwards.
    struct Part {
        FT_UInt index;
        int x, y;
    };
    std::vector<Part> parts;
    float advance = 0;
};
// Places are right only for the size the face is set to at the time: DrawGroup sets it before,
// while LocateJoined needs just the indices.
Shaped Shape(FT_Face face, std::u32string_view signs) {
    // HarfBuzz gives places in 64ths of a pixel here: an advance of 640 is 10 pixels.
    constexpr float unit = 64;
    hb_font_t* font = hb_ft_font_create_referenced(face);
    hb_ft_font_set_load_flags(font, FT_LOAD_NO_HINTING);
    hb_buffer_t* buffer = hb_buffer_create();
    for (char32_t sign : signs) hb_buffer_add(buffer, sign, 0);
    hb_buffer_set_content_type(buffer, HB_BUFFER_CONTENT_TYPE_UNICODE);
    // Joiners would otherwise stay as parts without a picture, and LocateJoined takes a joined
    // emoji only if exactly one part is left.
    hb_buffer_set_flags(buffer, HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES);
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(font, buffer, nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
    Shaped shaped;
    for (unsigned i = 0; i < count; ++i) {
        // After shaping, `codepoint` holds a glyph's index. Offsets shift this part alone, while
        // advances add up for those after it. All is copied, as the arrays go with the buffer.
        shaped.parts.push_back({glyphs[i].codepoint,
                                static_cast<int>(std::lround(shaped.advance + places[i].x_offset / unit)),
                                static_cast<int>(std::lround(places[i].y_offset / unit))});
        shaped.advance += places[i].x_advance / unit;
    }
    hb_buffer_destroy(buffer);
    hb_font_destroy(font);
    return shaped;
}

// Emoji are pictures of one size. Scaled so that they are as high as a line, with the mean of what each pixel covers.
struct Picture {
    int width = 0, height = 0;
    std::vector<Pixel> pixels;
};
Picture Scaled(const FT_Bitmap& bitmap, float scale) {
    Picture picture{std::max(static_cast<int>(bitmap.width * scale), 1),
                    std::max(static_cast<int>(bitmap.rows * scale), 1)};
    // The columns or rows of the bitmap that one pixel covers: from 10 to 4, pixel 1 covers 2 up
    // to but not including 5. When a picture is enlarged the range could be empty; it then takes
    // one, which also keeps the mean from dividing by zero.
    auto span = [](int at, int of, unsigned whole) {
        const int from = at * static_cast<int>(whole) / of;
        return std::pair(from, std::max(from + 1, (at + 1) * static_cast<int>(whole) / of));
    };
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            const auto [left, right] = span(x, picture.width, bitmap.width);
            const auto [top, bottom] = span(y, picture.height, bitmap.rows);
            std::array<int, 4> sum{};
            // Four bytes make a pixel, so i % 4 is the channel; `pitch` is the length of a row in
            // bytes.
            for (int row = top; row < bottom; ++row)
                for (int i = left * 4; i < right * 4; ++i) sum[i % 4] += bitmap.buffer[row * bitmap.pitch + i];
            auto mean = [&, count = (right - left) * (bottom - top)](int i) {
                return static_cast<uint8_t>(sum[i] / count);
            };
            picture.pixels.push_back({mean(0), mean(1), mean(2), mean(3)});
        }
    return picture;
}

// Keeps its faces in the order in which they are tried; the first also sets the height of lines.
// Each entry in `glyphs` refers to the present page, so the two may only be emptied together.
class FreeTypeFont final : public Font {
public:
    explicit FreeTypeFont(const std::vector<std::string>& files) {
        for (auto& file : files) {
            FT_Face face = nullptr;
            if (FT_New_Face(Library(), file.c_str(), 0, &face) == 0) {
                faces.push_back(face);
            } else {
                // A file that fails is left out and the next moves up, even to first place; only a
                // font with no face at all throws.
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
        // Draws what is missing as it goes, and stops at the first character without room.
        auto fits = [&] {
            for (size_t i = 0; i < characters.size(); ++i)
                if (!Find(CharacterAt(characters, i), size)) return false;
            return true;
        };
        if (fits()) return;
        while (pageHeight < pageSize) {  // most texts need only a part of it
            // From 256 to 512, 1024 and 2048. Areas are fractions of the height, so a larger page
            // makes all of them wrong: everything is dropped, and only this text is drawn again at
            // once.
            pageHeight *= 2;
            page = nullptr;
            Empty();
            if (fits()) return;
        }
        // Once a frame: else the texts of a screen that needs more than a page would drive each other out for ever.
        if (std::exchange(emptiedAt, Clock::FrameCount()) == Clock::FrameCount()) return;
        // Characters that don't fit even on an empty page stay without a glyph until there is
        // room.
        Empty();
        fits();
    }

    // Draws a character that wasn't requested if there is room, but never enlarges or empties the
    // page, so that glyphs already taken for a text stay right. If the page is full, the result is
    // an empty glyph.
    Glyph Character(char32_t code, int size) override {
        auto* entry = Find(code, std::clamp(size, 1, largest));
        return entry ? *entry : Glyph();
    }

    // From the font's units to pixels: 800 of 1000 units at size 20 are 16.
    float Ascent(int size) override { return faces[0]->ascender * static_cast<float>(size) / faces[0]->units_per_EM; }
    float LineHeight(int size) override { return faces[0]->height * static_cast<float>(size) / faces[0]->units_per_EM; }
    Handle<Texture> Page() override {
        // Made with the height of the moment, which is why Request only has to let go of the old
        // one to get a larger one.
        if (!page) {
            page = std::make_unique<Texture>(pageSize, pageHeight);
            Clear();
        }
        return page.get();
    }

private:
    using Located = std::pair<FT_Face, FT_UInt>;  // 0 if there is none
    // The first face that has the character wins. If none has, index 0 of the first face is drawn,
    // its sign for a missing character, and Find marks it as not found.
    Located Locate(char32_t code) const {
        const auto found = std::ranges::find_if(faces, [=](FT_Face one) { return FT_Get_Char_Index(one, code) != 0; });
        FT_Face face = found == faces.end() ? faces[0] : *found;
        return {face, FindGlyph(face, code)};
    }
    Located LocateJoined(std::u32string_view signs) const {
        const auto pictures = std::ranges::find_if(faces, [](FT_Face one) { return !FT_IS_SCALABLE(one); });
        // There is no face in this result, so the index has to be checked before the face is used.
        if (pictures == faces.end()) return {};
        const auto parts = Shape(*pictures, signs).parts;
        return {*pictures, parts.size() == 1 ? parts[0].index : 0};  // the font may have no picture of them all
    }

    // None if the page is full.
    const Glyph* Find(char32_t code, int size) {
        // The size is in the upper 32 bits and the character in the lower, so each size has its
        // own picture.
        const uint64_t key = static_cast<uint64_t>(size) << 32 | code;
        if (auto known = glyphs.find(key); known != glyphs.end()) return &known->second;
        // Half of a surrogate pair is no character.
        if (code >= 0xD800 && code < 0xE000) return &(glyphs[key] = {});
        if (IsInvisible(code)) return &(glyphs[key] = {.found = true});
        if (const auto letters = LettersOf(code); !letters.empty()) {
            Glyph glyph;
            // Null isn't kept, so that a full page is tried again once it has been emptied; a
            // glyph that merely has no picture is kept.
            return DrawGroup(glyph, letters, size) ? &(glyphs[key] = glyph) : nullptr;
        }

        const auto signs = SignsOf(code);
        const auto [face, index] = signs.empty() ? Locate(code) : LocateJoined(signs);
        if (!signs.empty() && index == 0) {
            // Without one picture for the whole, the first sign stands for it. It is copied under
            // the key of the group; `first` stays good meanwhile, as an unordered_map doesn't move
            // its elements when it grows.
            const Glyph* first = Find(signs[0], size);
            return first ? &(glyphs[key] = *first) : nullptr;
        }
        const bool isPicture = !FT_IS_SCALABLE(face);
        // Fonts of pictures have fixed sizes: the first is taken and scaled below. Outlines are
        // drawn at the size itself.
        isPicture ? FT_Select_Size(face, 0) : FT_Set_Pixel_Sizes(face, 0, size);
        if (FT_Load_Glyph(face, index, FT_LOAD_NO_HINTING | FT_LOAD_RENDER | (isPicture ? FT_LOAD_COLOR : 0)))
            return &(glyphs[key] = {});

        // The slot belongs to the face and is overwritten by its next FT_Load_Glyph, so all that
        // is needed is taken from it here.
        const FT_GlyphSlot slot = face->glyph;
        const FT_Bitmap& bitmap = slot->bitmap;
        if (isPicture && !bitmap.buffer) return &(glyphs[key] = {.found = true});  // a sign that only goes with others
        Glyph glyph{.found = index != 0, .isPicture = isPicture};
        if (isPicture) {
            // A picture of 128 rows at size 32 is scaled by 0.25, and its advance and place with
            // it.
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
                // The same in all four channels: white, multiplied by how much of the pixel is
                // covered.
                return Pixel{part, part, part, part};
            };
            if (!Place(glyph, static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows), cover)) return nullptr;
            // This advance is in 65536ths of a pixel, unlike the 64ths of the pictures above.
            glyph.advance = static_cast<float>(slot->linearHoriAdvance) / 65536.f;
            Move(glyph, static_cast<float>(slot->bitmap_left), static_cast<float>(slot->bitmap_top));
        }
        return &(glyphs[key] = glyph);
    }

    // False if the page is full.
    bool DrawGroup(Glyph& glyph, std::u32string_view letters, int size) {
        struct Piece {
            int left, top, width, height;
            std::vector<uint8_t> cover;
        };
        const FT_Face face = Locate(letters[0]).first;
        // True with an empty glyph: the page isn't full, there is just nothing to shape, and Find
        // keeps that answer.
        if (!FT_IS_SCALABLE(face)) return true;
        FT_Set_Pixel_Sizes(face, 0, size);
        const Shaped shaped = Shape(face, letters);
        std::vector<Piece> pieces;
        // Start the wrong way round, so that the first piece sets all four. y goes up from the
        // baseline here, so a piece reaches from its top down to top - height.
        int left = INT_MAX, right = INT_MIN, bottom = INT_MAX, top = INT_MIN;
        for (auto& part : shaped.parts) {
            if (part.index == 0 || FT_Load_Glyph(face, part.index, FT_LOAD_NO_HINTING | FT_LOAD_RENDER)) continue;
            glyph.found = true;
            const FT_Bitmap& bitmap = face->glyph->bitmap;
            const int width = static_cast<int>(bitmap.width), height = static_cast<int>(bitmap.rows);
            if (width == 0 || height == 0) continue;
            Piece piece{part.x + face->glyph->bitmap_left, part.y + face->glyph->bitmap_top, width, height, {}};
            // Copied, because loading the next part overwrites the bitmap.
            for (int y = 0; y < height; ++y)
                piece.cover.insert(piece.cover.end(), bitmap.buffer + y * bitmap.pitch,
                                   bitmap.buffer + y * bitmap.pitch + width);
            left = std::min(left, piece.left), right = std::max(right, piece.left + width);
            top = std::max(top, piece.top), bottom = std::min(bottom, piece.top - height);
            pieces.push_back(std::move(piece));
        }
        glyph.advance = shaped.advance;
        if (pieces.empty()) return true;
        auto cover = [&](int x, int y) {
            // Where pieces overlap the stronger one counts; a sum could go beyond 255 and would
            // show the seam.
            uint8_t most = 0;
            for (auto& piece : pieces) {
                // From the group's box to the piece's own: with left -2 and a piece at 3, x 5 is
                // its column 0. Rows count downwards, so with top 12 and a piece at 10, y 2 is its
                // row 0.
                const int column = x + left - piece.left, row = y - top + piece.top;
                if (column >= 0 && column < piece.width && row >= 0 && row < piece.height)
                    most = std::max(most, piece.cover[row * piece.width + column]);
            }
            return Pixel{most, most, most, most};
        };
        if (!Place(glyph, right - left, top - bottom, cover)) return false;
        Move(glyph, static_cast<float>(left), static_cast<float>(top));
        return true;
    }

    // Draws it onto the page; false if that is full.
    template <class F> bool Place(Glyph& glyph, int width, int height, F pixel) {
        // A space, for instance, has no picture; it takes no room and never finds the page full.
        if (width <= 0 || height <= 0) return true;
        // Rows are filled from left to right, each as high as its highest glyph. The pixel left
        // free around each keeps neighbours from showing at its edges when the texture is
        // smoothed.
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
        // Row 64 is at 0.25 on a page of 256 but at 0.125 on one of 512.
        const Vec2 unit = 1.f / Vec2(pageSize, pageHeight);
        glyph.area = {nextX * unit.x, nextY * unit.y, width * unit.x, height * unit.y};
        // Only the size for now; Move turns it into a corner, so it has to come after Place, and
        // just once.
        glyph.max = {width, height};
        nextX += width + 1;
        rowHeight = std::max(rowHeight, height);
        return true;
    }
    static void Move(Glyph& glyph, float left, float top) {
        // A picture of 10 by 14 with left 1 and top 12 reaches from 1, -2 to 11, 12, measured from
        // the pen on the baseline. Without a picture the box stays empty.
        const Vec2 to{left, top - glyph.max.y};
        if (glyph.max != Vec2(0)) glyph.min = to, glyph.max += to;
    }

    void Empty() {
        glyphs.clear();
        nextX = nextY = 1;
        rowHeight = 0;
        Page();
        Clear();
        // Last, when glyphs, places and pixels are all reset, so that whoever hears it can ask for
        // characters again at once.
        Rebuilt.Raise();
    }
    void Clear() {
        page->Change(0, pageHeight, [](auto& pixels) { std::ranges::fill(pixels, Pixel{0, 0, 0, 0}); });
    }

    std::vector<FT_Face> faces;
    std::unordered_map<uint64_t, Glyph> glyphs;
    std::unique_ptr<Texture> page;
    int pageHeight = pageSize / 8, nextX = 1, nextY = 1, rowHeight = 0;
    // The frame in which a page of full height was last emptied; growing doesn't count.
    int emptiedAt = -1;
};

// Needs no files and no page of its own: at size 20 each character advances by 10 and fills a box
// of 10 by 16, and a space only advances. Codes from 0x10000 on pass for pictures.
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
    // In front, so that it becomes the first face, which is tried first and sets the lines; the
    // others follow in the order given.
    behind.insert(behind.begin(), file);
    return std::make_unique<FreeTypeFont>(behind);
}
std::unique_ptr<Font> Font::MakeEven() { return std::make_unique<EvenFont>(); }

}  // namespace engine
