#include "Changes.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <sstream>
#include <utility>

#include "Files.h"
#include "Pages.h"

namespace fs = std::filesystem;

namespace {

// In units of the picture, which is as wide as a phone.
constexpr double leastSize = 20, leastArea = 160, markRim = 6, leastMark = 38, apart = 6,
                 frame = 10;       // hides the edge
constexpr int leastContrast = 40;  // of 255, in any colour; shadows have less

// Of pixels, both ends included.
struct Box {
    int left = INT_MAX, right = -1, top = INT_MAX, bottom = -1;
    int Width() const { return right - left + 1; }
    int Height() const { return bottom - top + 1; }
    void Add(int x, int y) {
        left = std::min(left, x), right = std::max(right, x);
        top = std::min(top, y), bottom = std::max(bottom, y);
    }
};

struct Difference {
    std::string name;
    Picture after;
    Box box, seen;                    // of the patch, and of what is seen at a glance
    std::vector<bool> changed, mask;  // all that differs in the whole picture, and what is seen
    double unit = 1;

    double Mark() const {  // its radius
        return std::max(leastMark, std::hypot(seen.Width(), seen.Height()) * unit / 2 * 0.8 + markRim);
    }
    bool Hides(const Difference& other) const {  // once it is marked
        const double across = seen.left + seen.right - other.seen.left - other.seen.right,
                     along = seen.top + seen.bottom - other.seen.top - other.seen.bottom;
        return std::hypot(across, along) * unit / 2 < Mark() + apart;
    }
    bool Touches(const Difference& other) const {
        for (size_t i = 0; i < mask.size(); ++i)
            if (mask[i] && other.mask[i]) return true;
        return false;
    }
};

int ContrastOf(uint32_t a, uint32_t b) {
    int most = 0;
    for (int shift = 0; shift < 24; shift += 8)
        most = std::max(most, std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)));
    return most;
}

// What two pictures of the same size don't share; throws if that is too little to be seen.
Difference Compare(Picture& before, Picture& after, double unit) {
    Difference found;
    found.unit = unit;
    double area = 0;
    const auto isSeen = [&](int x, int y) {
        return std::min({x, y, before.width - 1 - x, before.height - 1 - y}) * unit >= frame;
    };
    for (int y = 0; y < before.height; ++y)
        for (int x = 0; x < before.width; ++x) {
            const int contrast = ContrastOf(before.At(x, y), after.At(x, y));
            found.mask.push_back(contrast >= leastContrast && isSeen(x, y));
            found.changed.push_back(contrast > 0);
            if (contrast > 0) found.box.Add(x, y);
            if (!found.mask.back()) continue;
            found.seen.Add(x, y);
            area += unit * unit;
        }
    if (area < leastArea || std::max(found.seen.Width(), found.seen.Height()) * unit < leastSize)
        throw std::runtime_error("nobody would see it on a phone");
    found.after = std::move(after);
    return found;
}

// Clear where nothing differs, but for a rim: without that the former outline would shine through at its edge. What another
// one changes is not covered.
Picture CutPatch(Difference& one, const std::vector<bool>& changedByAny) {
    constexpr int rim = 3;  // pixels: some are left on a small screen, too
    const auto around = [&](const Box& box) {
        return Box{std::max(box.left - rim, 0), std::min(box.right + rim, one.after.width - 1),
                   std::max(box.top - rim, 0), std::min(box.bottom + rim, one.after.height - 1)};
    };
    const auto indexOf = [&](int x, int y) { return static_cast<size_t>(y) * one.after.width + x; };
    const Box core = std::exchange(one.box, around(one.box));
    Picture patch;
    patch.name = one.name;
    patch.width = one.box.Width();
    patch.height = one.box.Height();
    patch.pixels.resize(static_cast<size_t>(patch.width) * patch.height);
    for (int y = core.top; y <= core.bottom; ++y)
        for (int x = core.left; x <= core.right; ++x) {
            if (!one.changed[indexOf(x, y)]) continue;
            const Box near = around({x, x, y, y});
            for (int line = near.top; line <= near.bottom; ++line)
                for (int column = near.left; column <= near.right; ++column)
                    if (const size_t at = indexOf(column, line); one.changed[at] || !changedByAny[at])
                        patch.At(column - one.box.left, line - one.box.top) = one.after.pixels[at];
        }
    return patch;
}

// A box's middle from the picture's, and its size.
std::string PlaceOf(const Box& box, const Picture& picture, double unit) {
    std::ostringstream text;
    text << "\"place\": [" << ((box.left + box.right + 1) - picture.width) * unit / 2 << ", "
         << (picture.height - (box.top + box.bottom + 1)) * unit / 2 << "], \"size\": [" << box.Width() * unit << ", "
         << box.Height() * unit << "]";
    return text.str();
}

}  // namespace

void PackChanges(const Look& look, const fs::path& file, const std::string& out, const std::string& path) {
    const fs::path picture = fs::path(file).replace_extension(".svg");
    pugi::xml_document document;
    if (const auto read = document.load_file(file.c_str()); !read) Fail(file.string() + ": " + read.description());
    Picture before = DrawPicture(look, picture);
    pugi::xml_document drawn;
    Load(drawn, picture);
    const double unit = Numbers(drawn.document_element().attribute("viewBox").value(), 4)[2] / before.width;

    std::vector<Difference> differences;
    std::string wrong;
    const auto complain = [&](const std::string& what) {
        wrong += (wrong.empty() ? "" : "\n") + file.string() + ": " + what;
    };
    for (auto change : document.document_element().children("change")) {
        const std::string name = change.attribute("id").value();
        try {
            Picture after = DrawPicture(look, picture, 1, change);
            differences.push_back(Compare(before, after, unit));
            differences.back().name = name;
        } catch (const std::exception& error) {
            complain(name + ": " + error.what());
        }
    }
    for (auto& one : differences)
        for (auto& other : differences)
            if (&one != &other && (one.Hides(other) || one.Touches(other)))
                complain(one.name + (one.Touches(other) ? " touches " : " hides ") + other.name);
    if (!wrong.empty()) Fail(wrong);

    std::vector<bool> changed(before.pixels.size());
    for (auto& one : differences)
        for (size_t i = 0; i < changed.size(); ++i) changed[i] = changed[i] || one.changed[i];
    std::vector<Picture> patches;
    std::ostringstream json;
    json << "{\"class\": \"FindTheDifferencePicture\", \"differences\": [";
    for (auto& one : differences) {
        patches.push_back(CutPatch(one, changed));
        const double x = (one.seen.left + one.seen.right - one.box.left - one.box.right) * unit / 2,
                     y = (one.box.top + one.box.bottom - one.seen.top - one.seen.bottom) * unit / 2;
        json << (patches.size() == 1 ? "\n" : ",\n") << "{\"name\": \"" << one.name << "\", "
             << PlaceOf(one.box, before, unit) << ", \"mark\": [" << x << ", " << y << "], \"radius\": " << one.Mark()
             << "}";
    }
    json << "\n]}\n";
    Write(out + ".json", json.str());
    WriteAtlas(patches, out + "Changes", path + "Changes");
}
