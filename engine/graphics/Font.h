#pragma once

// Glyphs as pictures. The game lays its texts out itself, character by character; a font only rasterises.
//
// Glyphs keep their place on one page until it is full. Then the page is emptied and filled anew, which happens only
// inside Request: request a text before printing it, and it never mixes old places with new ones.

#include "engine/base/Event.h"
#include "engine/base/Text.h"
#include "engine/graphics/Graphics.h"

namespace engine {

struct Glyph {
    bool found = false;      // the font, or one behind it, has this character
    bool isPicture = false;  // it has colours of its own
    float advance = 0;
    Vec2 min{0, 0}, max{0, 0};  // its box, y up from the baseline
    Rect area;                  // on the page, as uvs; y from the top
};

class Font : public Asset {
public:
    // Sizes are whole pixels; what a font measures scales with them.
    virtual void Request(std::u16string_view characters, int size) = 0;
    virtual Glyph Character(char32_t code, int size) = 0;
    virtual float Ascent(int size) = 0;
    virtual float LineHeight(int size) = 0;
    virtual Handle<Texture> Page() = 0;

    Event<> Rebuilt;  // the page was emptied: places given out before are stale

    // A font file; characters that it lacks come from the others, in their order.
    static std::unique_ptr<Font> Open(const std::string& file, std::vector<std::string> behind = {});
    // Every character advances by half its size and fills its box: for tests.
    static std::unique_ptr<Font> MakeEven();
};

}  // namespace engine
