#include "Art.h"

#include <librsvg/rsvg.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <random>
#include <sstream>

namespace fs = std::filesystem;

namespace {

// The line of a place in a file.
int LineAt(const fs::path& file, ptrdiff_t offset) {
    std::ifstream stream(file);
    int line = 1;
    for (char c; offset-- > 0 && stream.get(c);) line += c == '\n';
    return line;
}

void Read(pugi::xml_document& document, const fs::path& file) {
    if (auto result = document.load_file(file.c_str()); !result)
        throw std::runtime_error(file.string() + ":" + std::to_string(LineAt(file, result.offset)) + ": " +
                                 result.description());
}

// Parts were drawn apart and may use the same names for their gradients.
void Rename(pugi::xml_node element, const std::vector<std::string>& ids, const std::string& suffix) {
    for (auto attribute : element.attributes()) {
        const std::string value = attribute.value();
        for (auto& id : ids)
            if (value == "#" + id || (value == id && std::string_view(attribute.name()) == "id"))
                attribute.set_value((value + suffix).c_str());
            else if (value == "url(#" + id + ")")
                attribute.set_value(("url(#" + id + suffix + ")").c_str());
    }
    for (auto child : element.children()) Rename(child, ids, suffix);
}

void PutInParts(pugi::xml_node element, const fs::path& folder) {
    for (auto child = element.first_child(); child; child = child.next_sibling()) {
        if (std::string_view(child.name()) != "part") {
            PutInParts(child, folder);
            continue;
        }
        const std::string name = child.attribute("name").value();
        const auto at = Numbers(child.attribute("at").value(), 2);
        pugi::xml_document part;
        Load(part, folder / (name + ".svg"));  // which may have parts, too
        std::vector<std::string> ids;
        for (auto& found : part.select_nodes("//@id")) ids.emplace_back(found.attribute().value());
        child.set_name("g");
        child.remove_attributes();
        child.append_attribute("transform") = ("translate(" + Number(at[0]) + " " + Number(at[1]) + ")").c_str();
        for (auto inner : part.document_element().children()) Rename(child.append_copy(inner), ids, name);
    }
}

// The element with the change's id goes, or takes over its attributes and contents.
void Apply(pugi::xml_document& document, pugi::xml_node change) {
    const std::string id = change.attribute("id").value();
    auto element = document.find_node([&](auto node) { return node.attribute("id").value() == id; });
    if (!element) throw std::runtime_error("the picture has no '" + id + "'");
    if (change.attribute("gone")) {
        element.parent().remove_child(element);
        return;
    }
    for (auto attribute : change.attributes()) {
        element.remove_attribute(attribute.name());
        element.append_attribute(attribute.name()) = attribute.value();
    }
    if (!change.first_child()) return;
    element.remove_children();
    for (auto child : change.children()) element.append_copy(child);
}

}  // namespace

void Load(pugi::xml_document& document, const fs::path& file, pugi::xml_node change) {
    Read(document, file);
    if (change) Apply(document, change);
    PutInParts(document.document_element(), file.parent_path());
}

struct Look::Drawing {
    int lastId = 0;
    int depth = 0;
};

Look::Look(const fs::path& folder) {
    std::vector<fs::path> paths;
    for (auto& entry : fs::directory_iterator(folder))
        if (entry.path().extension() == ".xml") paths.push_back(entry.path());
    std::ranges::sort(paths);
    for (auto& path : paths) {
        auto& document = *files.emplace_back(std::make_unique<pugi::xml_document>());
        Load(document, path);
        for (pugi::xml_node node : document.first_child().children()) {
            const std::string name = node.attribute("name").value();
            if (std::string_view(node.name()) == "tint") {
                for (auto colour : node.attributes()) colours[name + "." + colour.name()] = colour.value();
            } else if (std::string_view(node.name()) == "shape") {
                if (!shapes.emplace(name, node).second)
                    throw std::runtime_error(path.string() + ": a second shape '" + name + "'");
            }
        }
    }
}

std::string Look::Filled(std::string_view text, const Values& values) const {
    std::string filled;
    while (true) {
        const size_t open = text.find('{'), close = text.find('}', open);
        if (close == text.npos) return filled.append(text);
        filled.append(text.substr(0, open));
        std::string_view name = text.substr(open + 1, close - open - 1);
        double more = 0;
        if (const size_t sum = name.find('+'); sum != name.npos) {
            more = std::stod(std::string(name.substr(sum + 1)));
            name = name.substr(0, sum);
        }
        auto value = values.find(name);
        if (value == values.end()) {
            value = colours.find(name);
            if (value == colours.end()) throw std::runtime_error("the look has no '" + std::string(name) + "'");
        }
        filled += more ? Number(std::stod(value->second) + more) : value->second;
        text.remove_prefix(close + 1);
    }
}

void Look::CopyChildren(Drawing& drawing, pugi::xml_node from, pugi::xml_node to, const Values& values,
                        pugi::xml_node inside, const Values& outer) const {
    for (auto child : from.children()) Copy(drawing, child, to, values, inside, outer);
}

// `inside` are the contents of the element whose shape is being drawn, with the `outer` values that hold there.
void Look::Copy(Drawing& drawing, pugi::xml_node from, pugi::xml_node to, const Values& values, pugi::xml_node inside,
                const Values& outer) const {
    if (from.type() == pugi::node_pcdata) {
        to.append_child(pugi::node_pcdata).set_value(from.value());
        return;
    }
    if (from.type() != pugi::node_element) return;
    const std::string name = from.name();
    if (name == "inside") return CopyChildren(drawing, inside, to, outer, {}, outer);

    auto given = [&](const char* key, const char* otherwise) {
        return Filled(from.attribute(key).as_string(otherwise), values);
    };
    if (name == "ring") {  // n, at="x y", turn: of the first
        const double count = Numbers(given("n", "1"), 1)[0], first = Numbers(given("turn", "0"), 1)[0];
        for (int i = 0; i < count; ++i) {
            auto group = to.append_child("g");
            group.append_attribute("transform") =
                ("rotate(" + Number(first + 360 * i / count) + " " + given("at", "50 50") + ")").c_str();
            CopyChildren(drawing, from, group, values, inside, outer);
        }
        return;
    }
    if (name == "scatter") {  // n, seed, in="x y width height" (an oval if round), scale="from to", turn="from to"
        const auto area = Numbers(given("in", ""), 4), scale = Numbers(given("scale", "1 1"), 2),
                   turn = Numbers(given("turn", "0 0"), 2);
        const double count = Numbers(given("n", "1"), 1)[0];
        std::vector<pugi::xml_node> choices;
        for (auto child : from.children())
            if (child.type() == pugi::node_element) choices.push_back(child);
        if (choices.empty()) return;
        std::mt19937 random(static_cast<unsigned>(Numbers(given("seed", "1"), 1)[0]));
        auto between = [&](double low, double high) { return low + (high - low) * (random() % 100000) / 1e5; };
        struct Spot {
            double x, y, scale, turn;
            size_t choice;
        };
        std::vector<Spot> spots;
        while (static_cast<double>(spots.size()) < count) {
            const double x = between(-1, 1), y = between(-1, 1);
            if (from.attribute("round").as_bool() && x * x + y * y > 1) continue;
            const double size = between(scale[0], scale[1]), angle = between(turn[0], turn[1]);
            spots.push_back({area[0] + area[2] * (x + 1) / 2, area[1] + area[3] * (y + 1) / 2, size, angle,
                             static_cast<size_t>(random() % choices.size())});
        }
        std::ranges::stable_sort(spots, {}, &Spot::y);
        for (auto& spot : spots) {
            auto group = to.append_child("g");
            group.append_attribute("transform") = ("translate(" + Number(spot.x) + " " + Number(spot.y) + ") rotate(" +
                                                   Number(spot.turn) + ") scale(" + Number(spot.scale) + ")")
                                                      .c_str();
            Copy(drawing, choices[spot.choice], group, values, inside, outer);
        }
        return;
    }

    if (name == "row") {  // n, by="x y"
        const double count = Numbers(given("n", "1"), 1)[0];
        const auto by = Numbers(given("by", ""), 2);
        for (int i = 0; i < count; ++i) {
            auto group = to.append_child("g");
            group.append_attribute("transform") =
                ("translate(" + Number(by[0] * i) + " " + Number(by[1] * i) + ")").c_str();
            CopyChildren(drawing, from, group, values, inside, outer);
        }
        return;
    }
    if (name == "on") {  // at="x z y", side="left|right|floor", or x and y as directions of their own
        const std::string side = given("side", "left");
        const auto at = Numbers(given("at", "0 0 0"), 3),
                   across = Numbers(given("x", side == "right" ? "0 1 0" : "1 0 0"), 3),
                   down = Numbers(given("y", side == "floor" ? "0 -1 0" : "0 0 -1"), 3);
        const Point origin = Seen({at[0], at[1], at[2]}), a = Seen({across[0], across[1], across[2]}),
                    b = Seen({down[0], down[1], down[2]});
        std::string matrix;
        for (double n : {a.x, a.y, b.x, b.y, origin.x, origin.y}) matrix += (matrix.empty() ? "" : " ") + Number(n);
        auto group = to.append_child("g");
        group.append_attribute("transform") = ("matrix(" + matrix + ")").c_str();
        return CopyChildren(drawing, from, group, values, inside, outer);
    }
    if (name == "block" || name == "drum") {
        const auto at = Numbers(given("at", "0 0 0"), 3);
        const auto faces = name == "block" ? FacesOfBlock(at, Numbers(given("size", ""), 3), given("r", "2"))
                                           : FacesOfDrum(at, Numbers(given("r", ""), 2), Numbers(given("h", ""), 1)[0]);
        pugi::xml_document parts;
        for (auto& face : faces) {
            auto part = parts.append_child(face.shape);
            for (const char* key : {"t", "rim-width"})
                if (from.attribute(key)) part.append_attribute(key) = given(key, "").c_str();
            part.append_attribute(face.form) = face.outline.c_str();
        }
        return CopyChildren(drawing, parts, to, values, inside, outer);
    }

    const std::string path = PathOf(from);
    const auto shape = shapes.find(name);
    if (shape == shapes.end()) {
        auto element = to.append_child(path.empty() ? name.c_str() : "path");
        for (auto attribute : from.attributes()) {
            const std::string_view key = attribute.name();
            if (path.empty() || !IsShortForm(key))
                element.append_attribute(attribute.name()) = Filled(attribute.value(), values).c_str();
        }
        if (!path.empty()) element.append_attribute("d") = path.c_str();
        return CopyChildren(drawing, from, element, values, inside, outer);
    }

    if (drawing.depth > 20) throw std::runtime_error("the shape '" + name + "' is drawn with itself");
    Values own;
    for (auto attribute : shape->second.attributes()) own[attribute.name()] = attribute.value();
    for (auto attribute : from.attributes()) own[attribute.name()] = Filled(attribute.value(), values);
    own["id"] = std::to_string(++drawing.lastId);
    if (!path.empty()) own["d"] = path;
    if (auto tint = own.find("t"); tint != own.end()) {
        for (const char* part : {"light", "base", "deep", "rim"}) {
            auto colour = colours.find(tint->second + "." + part);
            if (colour == colours.end()) throw std::runtime_error("the look has no tint '" + tint->second + "'");
            own[part] = colour->second;
        }
    }
    auto group = to.append_child("g");
    for (const char* key : {"transform", "opacity", "clip-path", "filter"})
        if (from.attribute(key)) group.append_attribute(key) = own[key].c_str();
    ++drawing.depth;
    CopyChildren(drawing, shape->second, group, own, from, values);
    --drawing.depth;
}

std::string Look::Draw(const pugi::xml_document& picture, const std::optional<Area>& seen) const {
    pugi::xml_document svg;
    Drawing drawing;
    pugi::xml_node from = picture.document_element();
    auto root = svg.append_child("svg");
    root.append_attribute("xmlns") = "http://www.w3.org/2000/svg";
    root.append_attribute("xmlns:xlink") = "http://www.w3.org/1999/xlink";
    std::string box = from.attribute("viewBox").value();
    if (seen) box = Number(seen->x) + " " + Number(seen->y) + " " + Number(seen->width) + " " + Number(seen->height);
    root.append_attribute("viewBox") = box.c_str();
    // What surrounds every picture, such as its shadow, is a shape as well.
    pugi::xml_document whole;
    auto frame = whole.append_child(from.attribute("frame").as_string("frame"));
    for (auto child : from.children()) frame.append_copy(child);
    Copy(drawing, frame, root, {}, {}, {});
    std::ostringstream text;
    svg.save(text, "", pugi::format_raw);
    return text.str();
}

void Render(const std::string& svg, Picture& picture, int width) {
    picture.pixels.resize(static_cast<size_t>(picture.width) * picture.height);
    GError* error = nullptr;
    RsvgHandle* handle = rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error);
    if (!handle) throw std::runtime_error(error->message);
    auto* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(picture.pixels.data()),
                                            CAIRO_FORMAT_ARGB32, picture.width, picture.height, picture.width * 4);
    auto* context = cairo_create(surface);
    const RsvgRectangle place{0, 0, static_cast<double>(width), static_cast<double>(picture.height)};
    const bool drawn = rsvg_handle_render_document(handle, context, &place, &error);
    cairo_destroy(context);
    cairo_surface_destroy(surface);
    g_object_unref(handle);
    if (!drawn) throw std::runtime_error(error->message);
}

Picture DrawPicture(const Look& look, const fs::path& file, double enlarged, pugi::xml_node change) {
    pugi::xml_document document;
    Load(document, file, change);
    const auto root = document.document_element();
    Picture picture;
    picture.name = file.stem().string();
    try {
        if (std::string_view(root.name()) != "svg") throw std::runtime_error("expected <svg>");
        const auto box = Numbers(root.attribute("viewBox").value(), 4);
        const std::string svg = look.Draw(document);
        const double scale = root.attribute("width").as_double(box[2]) / box[2] * enlarged;
        picture.isHalf = std::string_view(root.attribute("half").value()) == "x";
        const int whole = static_cast<int>(std::lround(box[2] * scale));
        picture.width = picture.isHalf ? (whole + 1) / 2 : whole;
        picture.height = static_cast<int>(std::lround(box[3] * scale));
        if (picture.width < 1 || picture.height < 1 || whole > 8192 || picture.height > 8192)
            throw std::runtime_error("it has no proper size");
        if (auto slice = root.attribute("slice")) {
            const auto borders = Numbers(slice.value(), 4);
            for (int i = 0; i < 4; ++i) picture.slice[i] = static_cast<int>(std::lround(borders[i] * scale));
        }
        Render(svg, picture, whole);
    } catch (const std::exception& error) {
        throw std::runtime_error(file.string() + ": " + error.what());
    }
    return picture;
}
