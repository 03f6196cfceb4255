#include "Changes.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <sstream>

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
    Picture patch;           // clear where nothing differs
    Box box, seen;           // of the patch, and of what is seen at a glance
    std::vector<bool> mask;  // of what is seen, in the whole picture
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
            if (contrast > 0) found.box.Add(x, y);
            if (!found.mask.back()) continue;
            found.seen.Add(x, y);
            area += unit * unit;
        }
    if (area < leastArea || std::max(found.seen.Width(), found.seen.Height()) * unit < leastSize)
        throw std::runtime_error("nobody would see it on a phone");
    found.patch.width = found.box.Width();
    found.patch.height = found.box.Height();
    for (int y = found.box.top; y <= found.box.bottom; ++y)
        for (int x = found.box.left; x <= found.box.right; ++x)
            found.patch.pixels.push_back(before.At(x, y) == after.At(x, y) ? 0 : after.At(x, y));
    return found;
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
            differences.back().name = differences.back().patch.name = name;
        } catch (const std::exception& error) {
            complain(name + ": " + error.what());
        }
    }
    for (auto& one : differences)
        for (auto& other : differences)
            if (&one != &other && (one.Hides(other) || one.Touches(other)))
                complain(one.name + (one.Touches(other) ? " touches " : " hides ") + other.name);
    if (!wrong.empty()) Fail(wrong);

    std::vector<Picture> patches;
    std::ostringstream json;
    json << "{\"class\": \"FindTheDifferencePicture\", \"differences\": [";
    for (auto& one : differences) {
        const double x = (one.seen.left + one.seen.right - one.box.left - one.box.right) * unit / 2,
                     y = (one.box.top + one.box.bottom - one.seen.top - one.seen.bottom) * unit / 2;
        json << (patches.empty() ? "\n" : ",\n") << "{\"name\": \"" << one.name << "\", "
             << PlaceOf(one.box, before, unit) << ", \"mark\": [" << x << ", " << y << "], \"radius\": " << one.Mark()
             << "}";
        patches.push_back(std::move(one.patch));
    }
    json << "\n]}\n";
    Write(out + ".json", json.str());
    WriteAtlas(patches, out + "Changes", path + "Changes");
}
