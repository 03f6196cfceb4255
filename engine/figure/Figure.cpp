/*
 * Turns the text of a figure into bones, parts made of triangles, and clips. FigureReader goes
 * through the text line by line: a part's words are gathered in a Shape, one of the Make functions
 * builds rings of vertices from it, and AddRings joins these into triangles. Bones have to be
 * written before whatever names them, and clips are evened out once all of them are read. Two
 * readers are registered for the same ending, one giving the figure itself and one a template that
 * shows it. The text is kept, so that a rounder version can be built from it later.
 */
#include "engine/figure/Figure.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/figure/FigureRenderer.h"
#include "engine/scene/Template.h"

namespace engine {

int Figure::FindBone(std::string_view name) const {
    const auto found = std::ranges::find(bones, name, &Bone::name);
    return found == bones.end() ? -1 : static_cast<int>(found - bones.begin());
}

namespace {

constexpr float pi = std::numbers::pi_v<float>;

// ---- Shapes: closed surfaces of rings ----

using Ring = std::vector<Figure::Vertex>;

// Joins neighbouring rings by two triangles a square. Rings need equal lengths, and the part must
// still be empty, as indices count from 0. They are 16 bits wide, so a part has room for 65,536
// vertices. A ball of half axes 10 at detail 1 has 6 rings of 10: 60 vertices and 5 * 9 * 6 = 270
// indices. The order of rings and of places within them settles which side is the front;
// FigureRenderer::Shape drops triangles by it.
void AddRings(Figure::Part& part, const std::vector<Ring>& rings) {
    const int count = static_cast<int>(rings[0].size());
    for (auto& ring : rings) part.vertices.insert(part.vertices.end(), ring.begin(), ring.end());
    for (int i = 0; i + 1 < static_cast<int>(rings.size()); ++i)
        for (int j = 0; j + 1 < count; ++j) {
            const int a = i * count + j;
            for (int index : {a, a + count, a + count + 1, a + count + 1, a + 1, a})
                part.indices.push_back(static_cast<uint16_t>(index));
        }
}

struct Shape {  // what a line of the text may say
    Vec3 at{0, 0, 0}, turn{0, 0, 0}, to{0, 0, 0};
    std::optional<Vec3> size;
    Vec2 radius{5, 5}, towards{0, 0}, angle{40, 40};
    std::vector<Vec2> profile;  // radius, height
    int detail = 1;
};

void MakeBall(Figure::Part& part, const Shape& shape) {
    const Vec3 size = shape.size.value_or(Vec3(10));
    const float large = std::max({size.x, size.y, size.z});
    // Larger balls get more rows and columns, as their corners would show. Half axes 25 24 23 give
    // 7 by 13, and 28 by 52 at detail 4.
    const int rows = shape.detail * (large > 17  ? 7
                                     : large > 7 ? 5
                                                 : 4),
              columns = shape.detail * (large > 17  ? 13
                                        : large > 7 ? 9
                                                    : 6);
    std::vector<Ring> rings(rows + 1);
    for (int i = 0; i <= rows; ++i)
        for (int j = 0; j <= columns; ++j) {
            const float down = pi * i / rows, around = 2 * pi * j / columns;
            const Vec3 n(std::sin(down) * std::sin(around), std::cos(down), std::sin(down) * std::cos(around));
            // Dividing by the half axes keeps the normal upright on a squashed ball, so none of
            // them may be 0. AddPart brings it to length 1. The last column repeats the first and
            // closes the ring.
            rings[i].push_back({n * size, n / size});
        }
    AddRings(part, rings);
}

// A cone between two balls. Its far end may follow another bone.
void MakeLimb(Figure::Part& part, const Shape& shape) {
    // The cross product with the y axis shrinks to nothing for a limb that points straight up or
    // down; such a limb takes the z axis instead.
    const Vec3 way = shape.to - shape.at, along = glm::normalize(way),
               side = glm::normalize(glm::cross(along, std::abs(along.y) > 0.9f ? Vec3(0, 0, 1) : Vec3(0, 1, 0))),
               up = glm::cross(side, along);
    const float length = glm::length(way);
    const int cap = 2 * shape.detail, sides = 8 * shape.detail;
    std::vector<Ring> rings(2 * cap + 2);
    // Rings 0 to cap round off the near end, the others the far end. At detail 1, cap is 2 and the
    // angles are -90, -45, 0 and then 0, 45, 90 degrees. The cone itself is just the gap between
    // the two middle rings.
    for (int i = 0; i < std::ssize(rings); ++i) {
        const bool isFar = i > cap;
        const float angle = pi / 2 * (isFar ? i - cap - 1 : i - cap) / cap, out = std::cos(angle),
                    bulge = std::sin(angle), radius = isFar ? shape.radius.y : shape.radius.x,
                    place = (isFar ? length : 0) + bulge * radius;
        for (int j = 0; j <= sides; ++j) {
            const float around = 2 * pi * j / sides;
            const Vec3 across = (side * std::cos(around) + up * std::sin(around)) * out;
            // The share of the second bone comes from the place along the limb. With length 20 and
            // radii 7 6 the places run from -7 to 0 and from 20 to 26, clamped to 0 and 1: one end
            // follows the first bone, the other the second.
            rings[i].push_back(
                {along * place + across * radius, across + along * bulge, std::clamp(place / length, 0.f, 1.f)});
        }
    }
    AddRings(part, rings);
}

void MakeTurned(Figure::Part& part, const Shape& shape) {
    const auto& profile = shape.profile;
    // Of the size, x and z count here; heights come from the profile as they are.
    const Vec3 stretch = shape.size.value_or(Vec3(1)) * Vec3(1, 0, 1) + Vec3(0, 1, 0);
    std::vector<Ring> rings(profile.size());
    for (size_t i = 0; i < profile.size(); ++i) {
        // The slope is taken between the neighbours on both sides, or one at the ends. In the
        // profile 0 20 17 10 25 -13 the middle place has (25, -33), so its normal points 33
        // outwards and 25 up. This relies on heights that go from above downwards; the other way
        // round normals point inwards. The tiny addition below keeps a normal from being zero
        // where neighbours coincide.
        const Vec2 way = profile[std::min(i + 1, profile.size() - 1)] - profile[i > 0 ? i - 1 : 0];
        const int sides = 16 * shape.detail;
        for (int j = 0; j <= sides; ++j) {
            const float around = 2 * pi * j / sides, s = std::sin(around), c = std::cos(around);
            rings[i].push_back({Vec3(profile[i].x * s, profile[i].y, profile[i].x * c) * stretch,
                                Vec3(-way.y * s, way.x + 1e-4f, -way.y * c)});
        }
    }
    AddRings(part, rings);
}

void MakeDrawn(Figure::Part& part, const Shape& shape) {
    const int steps = 4 * shape.detail;
    const Vec3 size = shape.size.value_or(Vec3(10));
    std::vector<Ring> rings(steps + 1);
    for (int i = 0; i <= steps; ++i)
        for (int j = 0; j <= steps; ++j) {
            const Vec2 uv(static_cast<float>(j) / steps, static_cast<float>(i) / steps);
            // Degrees from the middle of the picture, whose first row is the upper one. "towards 0
            // -2 angle 112 104" spans -56 to 56 across and 50 down to -54.
            const Vec2 angle = glm::radians(shape.towards + (uv - 0.5f) * shape.angle * Vec2(1, -1));
            const Vec3 n(std::sin(angle.x) * std::cos(angle.y), std::sin(angle.y),
                         std::cos(angle.x) * std::cos(angle.y));
            rings[i].push_back({n * size, n / size, 0, uv});
        }
    AddRings(part, rings);
}

// ---- The text ----

class FigureReader {
public:
    explicit FigureReader(const std::string& file, int detail = 1) : file(file), detail(detail) {}

    // Good for one text: the figure is moved out at the end. Errors carry the number of the line
    // reached, which is 0 while the atlas loads.
    std::unique_ptr<Figure> Read(std::string_view text) {
        try {
            atlas = ReadAtlas(Figure::AtlasPath);
        } catch (const std::exception& error) {
            Fail(error.what());
        }
        figure->shade = PictureOf("Shade");
        std::istringstream lines{std::string(text)};
        for (std::string raw; std::getline(lines, raw);) {
            ++line;
            words = std::istringstream(raw.substr(0, raw.find('#')));
            std::string first;
            if (words >> first) clip ? Track(first) : Statement(first);
        }
        if (clip) Fail("the last clip has no '}'");
        if (figure->bones.empty()) Fail("it has no bones");
        CompleteClips();
        return std::move(figure);
    }

private:
    [[noreturn]] void Fail(const std::string& message) const {
        throw std::runtime_error(fmt::format("{}:{}: {}", file, line, message));
    }
    // Returning means that the caller goes on with the next word. The values behind an unknown
    // word therefore come here too, one by one.
    void PassOver(const std::string& unknown) const {
        const bool isReadAgain = detail > 1;  // then its first reader has judged it
        if (!isReadAgain && !AssetSource::PassesOver(unknown)) Fail(unknown);
    }

    std::string Name(const char* expected) {
        std::string name;
        if (!(words >> name)) Fail(fmt::format("expected {}", expected));
        return name;
    }
    float Number() {
        float number = 0;
        if (!(words >> number)) Fail("expected a number");
        return number;
    }
    Vec2 Pair() {
        const float x = Number();
        return {x, Number()};
    }
    Vec3 Triple() {
        const Vec2 start = Pair();
        return {start, Number()};
    }
    // Looks among the bones read so far. That keeps a parent's index below its child's, on which
    // FigureRenderer::BonePlaces depends.
    int BoneOf(const std::string& name) const {
        const int bone = figure->FindBone(name);
        if (bone < 0) Fail(fmt::format("there is no bone '{}' above", name));
        return bone;
    }
    const AtlasSprite& PictureOf(const std::string& name) const {
        const auto found = atlas.find(name);
        if (found == atlas.end()) Fail(fmt::format("'{}' has no '{}'", Figure::AtlasPath, name));
        return found->second;
    }

    void Statement(const std::string& first) {
        if (first == "rim") {
            figure->rim = Number();
        } else if (first == "shadow") {
            figure->shadow = Number();
        } else if (first == "bone") {
            AddBone();
        } else if (first == "ball" || first == "limb" || first == "turned" || first == "drawn") {
            AddPart(first);
        } else {
            // Whatever is no known statement is the name of a clip. A misspelt "bone" thus ends in
            // a complaint about a missing number.
            clip = figure->clips.emplace_back(std::make_unique<Clip>()).get();
            clip->name = first;
            clip->length = Number();
            std::string next = Name("'{'");
            clip->wrap = next == "once" ? Wrap::ClampForever : Wrap::Loop;
            if (next == "once") next = Name("'{'");
            if (next != "{") Fail(fmt::format("expected '{{', found '{}'", next));
        }
    }

    void AddBone() {
        Figure::Bone bone{.name = Name("a name")};
        for (std::string word; words >> word;) {
            if (word == "in")
                bone.parent = BoneOf(Name("a bone"));
            else if (word == "at")
                bone.place = Triple();
            else
                PassOver(fmt::format("a bone has no '{}'", word));
        }
        // Added last, so that a bone cannot name itself as its parent.
        figure->bones.push_back(bone);
    }

    void AddPart(const std::string& kind) {
        Figure::Part part;
        part.picture = PictureOf(Name("a tint"));
        part.isDrawn = kind == "drawn";
        // Both are the same unless "into" names another; the renderer bends a part just when they
        // differ.
        part.bones[0] = part.bones[1] = BoneOf(Name("a bone"));
        Shape shape{.detail = detail};
        // "profile" takes numbers until the line runs out, and the read that fails ends this loop
        // as well. So it has to stand last on its line.
        for (std::string word; words >> word;) {
            if (word == "at" || word == "from")
                shape.at = Triple();
            else if (word == "to")
                shape.to = Triple();
            else if (word == "turn")
                shape.turn = Triple();
            else if (word == "size")
                shape.size = Triple();
            else if (word == "r")
                shape.radius = Pair();
            else if (word == "towards")
                shape.towards = Pair();
            else if (word == "angle")
                shape.angle = Pair();
            else if (word == "into")
                part.bones[1] = BoneOf(Name("a bone"));
            else if (word == "over")
                part.over = Number();
            else if (word == "profile")
                for (float radius; words >> radius;) shape.profile.push_back({radius, Number()});
            else
                PassOver(fmt::format("a {} has no '{}'", kind, word));
        }
        // The middle decides what is drawn in front of what. Limbs move it halfway between their
        // ends, turned parts to half the height of their profile.
        part.middle = shape.at;
        if (kind == "ball") {
            MakeBall(part, shape);
        } else if (kind == "drawn") {
            MakeDrawn(part, shape);
        } else if (kind == "limb") {
            if (shape.at == shape.to) Fail("a limb needs two ends");
            MakeLimb(part, shape);
            part.middle = (shape.at + shape.to) / 2.f;
        } else {
            if (shape.profile.size() < 2) Fail("expected 'profile', radius and height of two places at least");
            MakeTurned(part, shape);
            part.middle.y += (shape.profile.front().y + shape.profile.back().y) / 2;
        }
        const Quaternion turn = FromAngles(shape.turn);
        // Shapes are built around 0 0 0; here they are turned about that point and then put in
        // their place.
        for (auto& vertex : part.vertices) {
            vertex.position = shape.at + turn * vertex.position;
            vertex.normal = turn * glm::normalize(vertex.normal);
        }
        figure->parts.push_back(std::move(part));
    }

    // "ArmL.turn [0 -34 0 10, 0.4 34 0 10]"
    void Track(const std::string& first) {
        if (first == "}") return void(clip = nullptr);
        const size_t dot = first.find('.');
        const std::string kind = dot == first.npos ? "" : first.substr(dot + 1);
        BoneOf(first.substr(0, dot));
        if (kind != "turn" && kind != "move") Fail(fmt::format("expected turn or move, found '{}'", first));
        std::string rest;
        std::getline(words >> std::ws, rest);
        const size_t end = rest.find(']');
        if (!rest.starts_with('[') || end == rest.npos) Fail("expected '[', and ']' on the same line");
        // One curve for each axis. "[0 -34 0 10, 0.4 34 0 10]" gives x the keys (0, -34) and (0.4,
        // 34), y twice 0 and z twice 10. The fields are called ArmL.turn.x and so on, the form
        // that FigureRenderer::FindNumber takes apart.
        std::vector<Curve::Key> keys[3];
        std::istringstream list(rest.substr(1, end - 1));
        for (std::string key; std::getline(list, key, ',');) {
            // Number and Triple read from words, so each key takes the place of the line there.
            words = std::istringstream(key);
            const float time = Number();
            const Vec3 value = Triple();
            for (int i = 0; i < 3; ++i) keys[i].push_back({time, value[i]});
        }
        for (int i = 0; i < 3; ++i)
            clip->tracks.push_back(
                {"", "FigureRenderer", fmt::format("{}.{}", first, "xyz"[i]), Curve(std::move(keys[i]))});
    }

    // Each clip also sets what only others move: so none leaves an arm raised.
    void CompleteClips() const {
        // A field counts as moved if some clip has more than one key for it or starts it off 0.
        // Fields that no clip moves are dropped everywhere; a clip that lacks a moved one holds it
        // at 0, which is the bone at rest, since turns and moves are added to its place.
        std::set<std::string> moved;
        for (auto& one : figure->clips)
            for (auto& track : one->tracks)
                if (track.curve.KeyCount() > 1 || track.curve.Evaluate(0) != 0) moved.insert(track.field);
        for (auto& one : figure->clips) {
            std::erase_if(one->tracks, [&](auto& track) { return !moved.contains(track.field); });
            for (auto& field : moved)
                if (!Contains(one->tracks, field, &ClipTrack::field))
                    one->tracks.push_back({"", "FigureRenderer", field, Curve::Constant(0)});
        }
    }

    const std::string file;
    const int detail;
    int line = 0;
    std::istringstream words;
    Atlas atlas;
    std::unique_ptr<Figure> figure = std::make_unique<Figure>();
    Clip* clip = nullptr;  // whose tracks are being read
};

// The first reader is for whoever takes any asset, such as what a bundle holds: he wants one that he can show.
const bool templates =
    AssetSource::AddReader(TypeOf<Template>, {".figure"}, [](auto&, auto& path) -> std::unique_ptr<Asset> {
        // "Figures/Pemmet.figure" is loaded as the figure "Figures/Pemmet", and the template is
        // called "Pemmet".
        const std::string name = path.substr(0, path.rfind('.'));
        auto* figure = dynamic_cast<Figure*>(AssetSource::Reading()->Load(TypeOf<Figure>, name));
        if (!figure) return nullptr;
        auto made = Template::Make(name.substr(name.rfind('/') + 1));
        made->Root().Add<FigureRenderer>().figure = figure;
        auto& player = made->Root().Add<ClipPlayer>();
        // The player gets bare pointers: the clips belong to the figure, which has to outlive
        // whatever plays them.
        for (auto& clip : figure->clips) player.clips.push_back({clip->name, clip.get()});
        return made;
    });

const bool figures = AssetSource::AddReader(
    TypeOf<Figure>, {".figure"},
    [](auto& bytes, auto& path) -> std::unique_ptr<Asset> { return Figure::Parse(bytes, path); });

}  // namespace

std::unique_ptr<Figure> Figure::Parse(std::string_view text, const std::string& file) {
    auto figure = FigureReader(file).Read(text);
    // ForCloseUps reads this again.
    figure->text = text;
    return figure;
}

const Figure& Figure::ForCloseUps() {
    constexpr int detail = 4;
    // Built at the first call and then kept. The same text gives the same bones and parts in the
    // same order, so poses and bone indices fit both; just the rings are finer. A ball of 5 by 9
    // becomes one of 20 by 36.
    if (!closeUp) closeUp = FigureReader("a close-up", detail).Read(text);
    return *closeUp;
}

}  // namespace engine
