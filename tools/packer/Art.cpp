#include "Art.h"

#include <librsvg/rsvg.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>
#include <random>
#include <sstream>

namespace fs = std::filesystem;

namespace {

// Says "line 12" for a place in a file.
int LineAt(const fs::path& file, ptrdiff_t offset) {
    std::ifstream stream(file);
    int line = 1;
    for (char c; offset-- > 0 && stream.get(c);) line += c == '\n';
    return line;
}

void Load(pugi::xml_document& document, const fs::path& file) {
    if (auto result = document.load_file(file.c_str()); !result)
        throw std::runtime_error(file.string() + ":" + std::to_string(LineAt(file, result.offset)) + ": " +
                                 result.description());
}

std::string Number(double value) {
    char text[32];
    snprintf(text, sizeof text, "%.3f", value);
    std::string number = text;
    while (number.back() == '0') number.pop_back();
    if (number.back() == '.') number.pop_back();
    return number == "-0" ? "0" : number;
}

struct Point {
    double x, y;
};

std::vector<double> Numbers(std::string_view text, size_t least) {
    std::string spaced(text);
    std::ranges::replace(spaced, ',', ' ');
    std::istringstream stream(spaced);
    std::vector<double> numbers;
    for (double number; stream >> number;) numbers.push_back(number);
    if (!stream.eof() || numbers.size() < least)
        throw std::runtime_error("expected " + std::to_string(least) + " numbers, found '" + std::string(text) + "'");
    return numbers;
}

std::string Oval(double x, double y, double rx, double ry, double angle) {
    const double radians = angle * std::numbers::pi / 180, dx = rx * std::cos(radians), dy = rx * std::sin(radians);
    const std::string arc = "A" + Number(rx) + " " + Number(ry) + " " + Number(angle) + " 1 1 ";
    return "M" + Number(x - dx) + " " + Number(y - dy) + arc + Number(x + dx) + " " + Number(y + dy) + arc +
           Number(x - dx) + " " + Number(y - dy) + "Z";
}

// A polygon whose corners are rounded, as far as its sides allow.
std::string Polygon(const std::vector<Point>& corners, double radius) {
    std::string path;
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point corner = corners[i],
                    sides[2] = {corners[(i + corners.size() - 1) % corners.size()], corners[(i + 1) % corners.size()]};
        Point ends[2];
        for (int s = 0; s < 2; ++s) {
            const double length = std::hypot(sides[s].x - corner.x, sides[s].y - corner.y);
            const double part = length > 0 ? std::min(radius, length / 2) / length : 0;
            ends[s] = {corner.x + (sides[s].x - corner.x) * part, corner.y + (sides[s].y - corner.y) * part};
        }
        path += (i ? "L" : "M") + Number(ends[0].x) + " " + Number(ends[0].y) + "Q" + Number(corner.x) + " " +
                Number(corner.y) + " " + Number(ends[1].x) + " " + Number(ends[1].y);
    }
    return path + "Z";
}

// The path that a short form stands for; empty if the element has none.
std::string PathOf(pugi::xml_node element) {
    if (auto text = element.attribute("circle")) {
        const auto n = Numbers(text.value(), 3);
        return Oval(n[0], n[1], n[2], n[2], 0);
    }
    if (auto text = element.attribute("oval")) {
        const auto n = Numbers(text.value(), 4);
        return Oval(n[0], n[1], n[2], n[3], n.size() > 4 ? n[4] : 0);
    }
    if (auto text = element.attribute("box")) {  // x, y, width, height, radius
        const auto n = Numbers(text.value(), 4);
        const double r = n.size() > 4 ? std::min({n[4], n[2] / 2, n[3] / 2}) : 0;
        if (r == 0)
            return "M" + Number(n[0]) + " " + Number(n[1]) + "h" + Number(n[2]) + "v" + Number(n[3]) + "h" +
                   Number(-n[2]) + "Z";
        const std::string arc = "a" + Number(r) + " " + Number(r) + " 0 0 1 ", R = Number(r), minus = Number(-r);
        return "M" + Number(n[0] + r) + " " + Number(n[1]) + "h" + Number(n[2] - 2 * r) + arc + R + " " + R + "v" +
               Number(n[3] - 2 * r) + arc + minus + " " + R + "h" + Number(2 * r - n[2]) + arc + minus + " " + minus +
               "v" + Number(2 * r - n[3]) + arc + R + " " + minus + "Z";
    }
    if (auto text = element.attribute("poly")) {  // radius, then corners
        const auto n = Numbers(text.value(), 7);
        std::vector<Point> corners;
        for (size_t i = 1; i + 1 < n.size(); i += 2) corners.push_back({n[i], n[i + 1]});
        return Polygon(corners, n[0]);
    }
    if (auto text = element.attribute("star")) {  // x, y, outer and inner radius, points, rounding, turn
        const auto n = Numbers(text.value(), 6);
        std::vector<Point> corners;
        for (int i = 0; i < 2 * n[4]; ++i) {
            const double angle = std::numbers::pi * (i / n[4] - 0.5 + (n.size() > 6 ? n[6] / 180 : 0));
            const double radius = i % 2 ? n[3] : n[2];
            corners.push_back({n[0] + radius * std::cos(angle), n[1] + radius * std::sin(angle)});
        }
        return Polygon(corners, n[5]);
    }
    return "";
}

}  // namespace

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

    const std::string path = PathOf(from);
    const auto shape = shapes.find(name);
    if (shape == shapes.end()) {
        auto element = to.append_child(path.empty() ? name.c_str() : "path");
        for (auto attribute : from.attributes()) {
            const std::string_view key = attribute.name();
            if (path.empty() || (key != "circle" && key != "oval" && key != "box" && key != "poly" && key != "star"))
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

std::string Look::Draw(const pugi::xml_document& picture) const {
    pugi::xml_document svg;
    Drawing drawing;
    pugi::xml_node from = picture.document_element();
    auto root = svg.append_child("svg");
    root.append_attribute("xmlns") = "http://www.w3.org/2000/svg";
    root.append_attribute("xmlns:xlink") = "http://www.w3.org/1999/xlink";
    root.append_attribute("viewBox") = from.attribute("viewBox").value();
    // What surrounds every picture, such as its shadow, is a shape as well.
    pugi::xml_document whole;
    auto frame = whole.append_child(from.attribute("frame").as_string("frame"));
    for (auto child : from.children()) frame.append_copy(child);
    Copy(drawing, frame, root, {}, {}, {});
    std::ostringstream text;
    svg.save(text, "", pugi::format_raw);
    return text.str();
}

Picture DrawPicture(const Look& look, const fs::path& file, double enlarged) {
    pugi::xml_document document;
    Load(document, file);
    auto fail = [&](const std::string& message) { throw std::runtime_error(file.string() + ": " + message); };
    const auto root = document.document_element();
    if (std::string_view(root.name()) != "svg") fail("expected <svg>");
    std::string svg;
    std::vector<double> box, slice;
    try {
        box = Numbers(root.attribute("viewBox").value(), 4);
        if (root.attribute("slice")) slice = Numbers(root.attribute("slice").value(), 4);
        svg = look.Draw(document);
    } catch (const std::exception& error) {
        fail(error.what());
    }
    const double scale = root.attribute("width").as_double(box[2]) / box[2] * enlarged;
    Picture picture;
    picture.name = file.stem().string();
    picture.isHalf = std::string_view(root.attribute("half").value()) == "x";
    const int whole = static_cast<int>(std::lround(box[2] * scale));
    picture.width = picture.isHalf ? (whole + 1) / 2 : whole;
    picture.height = static_cast<int>(std::lround(box[3] * scale));
    if (picture.width < 1 || picture.height < 1 || whole > 8192 || picture.height > 8192) fail("it has no proper size");
    for (size_t i = 0; i < slice.size() && i < 4; ++i)
        picture.slice[i] = static_cast<int>(std::lround(slice[i] * scale));
    picture.pixels.resize(static_cast<size_t>(picture.width) * picture.height);

    GError* error = nullptr;
    RsvgHandle* handle = rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error);
    if (!handle) fail(error->message);
    auto* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(picture.pixels.data()),
                                            CAIRO_FORMAT_ARGB32, picture.width, picture.height, picture.width * 4);
    auto* context = cairo_create(surface);
    const RsvgRectangle place{0, 0, static_cast<double>(whole), static_cast<double>(picture.height)};
    const bool drawn = rsvg_handle_render_document(handle, context, &place, &error);
    cairo_destroy(context);
    cairo_surface_destroy(surface);
    g_object_unref(handle);
    if (!drawn) fail(error->message);
    return picture;
}
