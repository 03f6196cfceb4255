/*
 * Draws the pictures of a cutouts folder, with the shared ones that its scenes name, and writes a
 * page with its index, single textures, icons and halos. PackCutouts first searches the scenes as
 * plain text, since they decide which pictures come along and which stay off the page. MakeCutout
 * then joins each drawing with what its svg tells: the scale, the pixel of the point 0 0 and the
 * outline on the ground. Files, pictures, cutouts and corners are matched by index alone, those on
 * the page first. PackFiles asks IconNames and PassingNames too, and removes outputs that it has
 * not claimed.
 */
#include "Cutouts.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <regex>
#include <sstream>

#include "Files.h"
#include "Pages.h"

namespace fs = std::filesystem;

namespace {

constexpr int iconSide = 150;
constexpr double haloMargin = 26;  // units around the picture

// ---- What a picture takes up ----

double Across(const Point& o, const Point& a, const Point& b) {
    // The sign tells to which side the way from o over a to b turns; zero means a straight line.
    // For 0 0, 1 0 and 1 1 it is 1 * 1 - 0 * 1 = 1.
    return (a.x - o.x) * (b.y - o.y) - (a.y - o.y) * (b.x - o.x);
}

// The smallest outline without dents around all points.
std::vector<Point> Hull(std::vector<Point> points) {
    // Each pass makes one half of the outline by walking along x, which works only with sorted
    // points.
    std::ranges::sort(points, {}, [](auto& p) { return std::pair(p.x, p.y); });
    std::vector<Point> hull;
    for (int side = 0; side < 2; ++side) {
        const size_t first = hull.size();
        for (auto& point : points) {
            // Drops a last corner that would make a dent, lies on a straight line or repeats
            // another. `first` protects the half that the earlier pass has finished.
            while (hull.size() >= first + 2 && Across(hull[hull.size() - 2], hull.back(), point) <= 1e-3)
                hull.pop_back();
            hull.push_back(point);
        }
        // The last point of a pass begins the other half and would stand twice. A single point
        // thus leaves an empty hull.
        if (!hull.empty()) hull.pop_back();
        std::ranges::reverse(points);
    }
    return hull;
}

std::vector<Point> Circle(double x, double z, double radius) {
    std::vector<Point> circle;
    for (int i = 0; i < 10; ++i) {
        const double angle = i * std::numbers::pi / 5;
        circle.push_back({x + radius * std::cos(angle), z + radius * std::sin(angle)});
    }
    return circle;
}

// Gathers the corners of all bodies in a picture, as far as they are near the ground.
class FootReader {
public:
    // An outline of x and z; none if one may walk through.
    std::vector<Point> Read(pugi::xml_node picture) {
        if (auto text = picture.attribute("foot")) {
            if (std::string_view(text.value()) == "none") return {};
            const auto n = Numbers(text.value(), 3);
            // Three is an odd number as well, so the circle must be handled before the check for
            // pairs.
            if (n.size() == 3) return Circle(n[0], n[1], n[2]);
            if (n.size() % 2) throw std::runtime_error("foot: expected pairs of x and z");
            for (size_t i = 0; i < n.size(); i += 2) corners.push_back({n[i], n[i + 1]});
        } else {
            Walk(picture, {0, 0});
        }
        // Outlines from the attribute come through here too and lose their dents. Fewer than three
        // corners enclose no ground, so the picture then has no foot.
        const auto outline = Hull(corners);
        return outline.size() < 3 ? std::vector<Point>() : outline;
    }

private:
    static constexpr double highestStep = 14;  // what begins above it hangs over the ground

    // `shift` is what groups have moved the drawing by.
    void Walk(pugi::xml_node element, Point shift) {
        const std::string_view name = element.name();
        if (name == "cast") return;
        if (auto transform = element.attribute("transform")) {
            float x = 0, y = 0;
            // Only a plain shift can be followed; with another transform the element is left out
            // together with its contents. "translate(5)" keeps y = 0, but "translate(5 3)
            // rotate(9)" is refused by the next line, as its first bracket does not end the text.
            if (sscanf(transform.value(), "translate(%f%*[ ,]%f)", &x, &y) < 1) return;
            if (std::string_view(transform.value()).find(')') + 1 != std::string_view(transform.value()).size()) return;
            shift = {shift.x + x, shift.y + y};
        }
        if (name == "block") {
            const auto at = Numbers(element.attribute("at").value(), 3),
                       size = Numbers(element.attribute("size").value(), 3);
            // The bits of i choose the corner: `at` is the middle of the base, so 0 0 0 with size
            // 10 6 20 gives 5 -3 20 for i = 5. Add drops that one as too high, yet the corners of
            // the base still count.
            for (int i = 0; i < 8; ++i)
                Add({at[0] + size[0] * ((i & 1) - 0.5), at[1] + size[1] * ((i >> 1 & 1) - 0.5),
                     at[2] + size[2] * (i >> 2)},
                    shift);
        } else if (name == "drum") {
            const auto at = Numbers(element.attribute("at").value(), 3),
                       radius = Numbers(element.attribute("r").value(), 2);
            for (auto& p : Circle(at[0], at[1], radius[0])) Add({p.x, p.y, at[2]}, shift);
            for (auto& p : Circle(at[0], at[1], radius[1]))
                Add({p.x, p.y, at[2] + element.attribute("h").as_double()}, shift);
        } else if (auto solid = element.attribute("solid")) {
            // Corners begin at the second number, three numbers each; an incomplete one at the end
            // is ignored.
            const auto n = Numbers(solid.value(), 10);
            for (size_t i = 1; i + 2 < n.size(); i += 3) Add({n[i], n[i + 1], n[i + 2]}, shift);
        }
        // An `on` may have a solid of its own, read above, but its children add nothing to the
        // foot.
        if (name == "on") return;
        // Children of a row count once for each copy: n="3" by="20 0" shifts them by 0, 20 and 40.
        // Without n there are no copies.
        const int count = name == "row" ? element.attribute("n").as_int() : 1;
        const auto by = name == "row" ? Numbers(element.attribute("by").value(), 2) : std::vector<double>{0, 0};
        for (int i = 0; i < count; ++i)
            for (auto child : element.children()) Walk(child, {shift.x + by[0] * i, shift.y + by[1] * i});
    }

    // A drawing that was moved is taken for one that stands elsewhere on the ground.
    void Add(Place place, Point shift) {
        // Turns a shift on the drawing back into one on the ground, where x + z runs across and x
        // - z down. A shift of 14.142 0 gives sum 20 and difference 0, so x and z both grow by 10.
        const double sum = shift.x / 0.7071, difference = shift.y / 0.4243;
        if (place.y < highestStep)
            corners.push_back({place.x + (sum + difference) / 2, place.z + (sum - difference) / 2});
    }

    // Never cleared, so each picture needs a new reader.
    std::vector<Point> corners;
};

// ---- Pictures ----

struct Cutout {
    Picture picture;
    Point ground;  // the pixel that stands on the object's place
    double scale;  // pixels for a unit
    // In units, not pixels, so neither scale nor trimming changes it; empty if nothing blocks the
    // way.
    std::vector<Point> foot;
};

// Cuts off what is transparent all around.
void Trim(Picture& picture, Point& ground) {
    int left = picture.width, top = picture.height, right = 0, bottom = 0;
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x)
            if (picture.At(x, y) >> 24 > 2) {
                left = std::min(left, x), right = std::max(right, x + 1);
                top = std::min(top, y), bottom = std::max(bottom, y + 1);
            }
    // Nothing is visible, so picture and ground stay as they are.
    if (left >= right) return;
    Picture trimmed;
    trimmed.name = picture.name;
    trimmed.width = right - left;
    trimmed.height = bottom - top;
    for (int y = top; y < bottom; ++y)
        trimmed.pixels.insert(trimmed.pixels.end(), &picture.At(left, y), &picture.At(left, y) + trimmed.width);
    // The place keeps its spot in the drawing, and may now lie outside the picture.
    ground = {ground.x - left, ground.y - top};
    picture = std::move(trimmed);
}

Cutout MakeCutout(Picture picture, const fs::path& file) {
    pugi::xml_document document;
    Load(document, file);
    const auto root = document.document_element();
    Cutout cutout;
    try {
        const auto box = Numbers(root.attribute("viewBox").value(), 4);
        // Must come before Trim, because the viewBox spans the untrimmed width. A viewBox of "-50
        // -80 100 100" drawn 200 pixels wide gives scale 2 and ground 100 160.
        cutout.scale = picture.width / box[2];
        cutout.ground = {-box[0] * cutout.scale, -box[1] * cutout.scale};
        cutout.foot = FootReader().Read(root);
    } catch (const std::exception& error) {
        Fail(file.string() + ": " + error.what());
    }
    cutout.picture = std::move(picture);
    Trim(cutout.picture, cutout.ground);
    return cutout;
}

// A line of cream around the body, and a golden glow that fades. Shadows count as air.
Picture Halo(const Cutout& cutout) {
    const int margin = static_cast<int>(std::lround(haloMargin * cutout.scale));
    Picture halo;
    halo.name = cutout.picture.name + "Halo";
    halo.width = cutout.picture.width + 2 * margin;
    halo.height = cutout.picture.height + 2 * margin;
    const size_t count = static_cast<size_t>(halo.width) * halo.height;
    halo.pixels.resize(count);
    // Distances to the body, by two passes over the picture.
    std::vector<float> distance(count, 1e6f);
    auto at = [&](int x, int y) -> float& { return distance[static_cast<size_t>(y) * halo.width + x]; };
    // Alpha 255 starts at distance 0, alpha 151 at 104 / 105, nearly a pixel away, so soft edges
    // stay soft in the line.
    for (int y = 0; y < cutout.picture.height; ++y)
        for (int x = 0; x < cutout.picture.width; ++x)
            if (const auto alpha = const_cast<Picture&>(cutout.picture).At(x, y) >> 24; alpha > 150)
                at(x + margin, y + margin) = static_cast<float>(255 - alpha) / 105;
    auto pass = [&](int x, int y, int step) {
        auto from = [&](int dx, int dy, float way) {
            if (x + dx >= 0 && x + dx < halo.width && y + dy >= 0 && y + dy < halo.height)
                at(x, y) = std::min(at(x, y), at(x + dx, y + dy) + way);
        };
        // Looks only at neighbours that this pass has already visited: left and above with step 1,
        // right and below with -1. The loops must therefore run in opposite directions.
        from(-step, 0, 1), from(0, -step, 1), from(-step, -step, 1.414f), from(step, -step, 1.414f);
    };
    for (int y = 0; y < halo.height; ++y)
        for (int x = 0; x < halo.width; ++x) pass(x, y, 1);
    for (int y = halo.height - 1; y >= 0; --y)
        for (int x = halo.width - 1; x >= 0; --x) pass(x, y, -1);
    for (size_t i = 0; i < count; ++i) {
        // The line is full up to 4 units and fades within the last pixel before that. The glow
        // falls from 3 units to 25, just inside the margin: at 14, near is 0.5 and glow 0.2375.
        const double units = distance[i] / cutout.scale, line = std::clamp((4 - units) * cutout.scale, 0., 1.),
                     near = std::clamp(1 - (units - 3) / (haloMargin - 4), 0., 1.), glow = near * near * 0.95;
        auto mixed = [&](double cream, double gold) {
            return static_cast<uint32_t>(std::lround(cream * line + gold * glow * (1 - line)));
        };
        // Colours are already multiplied by their alpha: that glow of 0.2375 gives alpha 61 with
        // 61, 51 and 20.
        halo.pixels[i] = mixed(255, 255) << 24 | mixed(255, 255) << 16 | mixed(250, 214) << 8 | mixed(222, 84);
    }
    return halo;
}

// ---- Scenes ----

// All words of the scenes that follow such a beginning.
std::set<std::string> WordsIn(const fs::path& scenes, const std::string& beginning) {
    std::set<std::string> words;
    // The word is read as group 1, so groups in `beginning` must be of the kind (?:…).
    const std::regex form(beginning + "(\\w+)");
    for (auto& file : FilesIn(scenes, ".view")) {
        const std::string text = Read(file);
        for (std::sregex_iterator found(text.begin(), text.end(), form), end; found != end; ++found)
            words.insert((*found)[1]);
    }
    return words;
}

// Those without a corner on the page have pictures of their own.
void WriteIndex(const std::vector<Cutout>& cutouts, const std::vector<Corner>& corners, const fs::path& out) {
    std::ostringstream json;
    json << "{\"class\": \"UIAtlas\", \"textures\": [\"" << out.filename().string() << "\"], \"keepsPixels\": false, "
         << "\"sprites\": [";
    for (size_t i = 0; i < cutouts.size(); ++i) {
        const Cutout& one = cutouts[i];
        // Holds because the pictures of the page come first in `cutouts`.
        const bool isOnPage = i < corners.size();
        const Corner corner = isOnPage ? corners[i] : Corner{0, 0};
        std::ostringstream place;
        place << "[" << corner.x << ", " << corner.y << ", " << one.picture.width << ", " << one.picture.height << "]";
        json << (i ? ",\n" : "\n") << "{\"name\": \"" << one.picture.name << "\", \"outer\": " << place.str()
             << ", \"inner\": " << place.str() << ", \"pivot\": [" << Number(one.ground.x) << ", "
             << Number(one.ground.y) << "], \"pixelSizeFactor\": " << Number(1 / one.scale);
        if (!isOnPage) json << ", \"file\": \"" << out.filename().string() << "/" << one.picture.name << "\"";
        for (auto& p : one.foot)
            json << (&p == &one.foot[0] ? ", \"foot\": [[" : ", [") << Number(p.x) << ", " << Number(p.y) << "]";
        json << (one.foot.empty() ? "}" : "]}");
    }
    json << "\n]}\n";
    Write(out.string() + ".json", json.str());
}

}  // namespace

std::vector<std::string> IconNames(const fs::path& scenes) {
    const auto names = WordsIn(scenes, "\\sicon=");
    return {names.begin(), names.end()};
}

// Where the word first stands in one of them, such as "Scenes/Pond.view:12".
static std::string PlaceIn(const fs::path& scenes, const std::string& word) {
    for (auto& file : FilesIn(scenes, ".view")) {
        std::istringstream text(Read(file));
        int number = 1;
        for (std::string line; std::getline(text, line); ++number)
            if ((line + " ").contains(word + " ")) return file.string() + ":" + std::to_string(number);
    }
    return scenes.string();
}

std::set<std::string> PassingNames(const fs::path& scenes) {
    std::set<std::string> passing, lasting;
    const std::regex form(R"(^( *)(\w+) (\w+)(?:.* sprite=(\w+))?)");
    for (auto& file : FilesIn(scenes, ".view")) {
        std::istringstream text(Read(file));
        std::optional<long> locked;  // how far the object is indented that holds what grows there at first
        std::smatch found;
        for (std::string line; std::getline(text, line);) {
            if (!std::regex_search(line, found, form)) continue;
            // A line indented no deeper than the Locked object ends it. This comes before the line
            // is judged, while `locked` is set after, so the Locked object does not count as its
            // own content.
            if (locked && found.length(1) <= *locked) locked.reset();
            const std::string picture = found[found[4].matched ? 4 : 3];
            // A prop outside of Locked joins neither set, so it does not keep a picture on the
            // page.
            if (locked || found[2] == "variation")
                passing.insert(picture);
            else if (found[2] != "prop")
                lasting.insert(picture);
            if (found[3] == "Locked") locked = found.length(1);
        }
    }
    // One lasting use is enough to put a picture on the page, whatever else shows it.
    std::erase_if(passing, [&](auto& name) { return lasting.contains(name); });
    return passing;
}

void PackCutouts(const Look& look, const CutoutSources& sources, const fs::path& out) {
    const fs::path scenes = sources.folder.parent_path() / "Scenes";
    auto files = FilesIn(sources.folder, ".svg");
    std::set<std::string> own;
    for (auto& file : files) own.insert(file.stem().string());
    // The "=" lets names after icon= or sprite= count too. Most words are no pictures, which the
    // check for the file sorts out; a picture of the area's own wins over a shared one.
    for (auto& name : WordsIn(scenes, "[\\s=](?:variation \\w+ )?"))  // what has no other picture is named after it
        if (const fs::path shared = sources.garden / (name + ".svg"); !own.contains(name) && fs::exists(shared))
            files.push_back(shared);

    const auto passing = PassingNames(scenes);
    // Has to happen before drawing, as all later lists follow this order. Being stable, it keeps
    // each group in its order.
    const auto alone =
        std::ranges::stable_partition(files, [&](auto& file) { return !passing.contains(file.stem().string()); });
    const size_t onPage = files.size() - alone.size();

    std::vector<Cutout> cutouts;
    std::vector<Picture> pictures = DrawAll(look, files, 1);
    for (size_t i = 0; i < files.size(); ++i) {
        cutouts.push_back(MakeCutout(std::move(pictures[i]), files[i]));
        // The drawing was moved away above; this puts the trimmed one back for the page.
        pictures[i] = cutouts[i].picture;
        if (i >= onPage) Write(out / (pictures[i].name + ".texture"), Packed(pictures[i]));
    }
    pictures.resize(onPage);
    std::vector<Corner> corners;
    const Picture page = Arrange(pictures, corners);
    Write(out.string() + ".texture", Packed(page));
    WriteIndex(cutouts, corners, out);

    for (auto& name : IconNames(scenes)) {
        const auto found = std::ranges::find(files, name, [](auto& file) { return file.stem().string(); });
        if (found == files.end())
            Fail(PlaceIn(scenes, "icon=" + name) + ": there is no picture for the icon '" + name + "'");
        const Cutout& cutout = cutouts[found - files.begin()];
        // Measured on the trimmed picture, so that empty borders don't shrink the icon: 600 by 400
        // pixels give 0.25, an icon of about 150 by 100.
        const double smaller = static_cast<double>(iconSide) / std::max(cutout.picture.width, cutout.picture.height);
        const Cutout small = MakeCutout(DrawPicture(look, *found, smaller), *found);
        const fs::path icon = out.parent_path() / "Icons" / name;
        Write(icon.string() + ".texture", Packed(small.picture));
        Write(icon.string() + "Halo.texture", Packed(Halo(cutout)));
    }
}
