/*
 * Turns short descriptions of shapes into the text of SVG paths. PathOf finds an element's short
 * form in a table, Numbers parses and checks its value, and the form's function builds the path,
 * mostly through Oval or Polygon. Forms that lie on the map first pass their places through Seen,
 * which flattens them to the picture. FacesOfBlock and FacesOfDrum work one level higher: they
 * write the attribute texts of such forms, or a finished path, for the sides of a body that can be
 * seen.
 */
#include "Paths.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <sstream>
#include <stdexcept>

// The sideways part is x + z and the downward part x - z, less the height. The place x 10, z 10, y
// 0 lands at 14.142, 0, and a height of 10 alone lifts a point by 8, since y grows downwards in a
// picture.
Point Seen(const Place& p) { return {0.7071 * (p.x + p.z), 0.4243 * (p.x - p.z) - 0.8 * p.y}; }

// Three decimals at most, without idle zeros: 2.5 gives "2.5" and 10 gives "10". The point stops
// the loop, so zeros before it stay.
std::string Number(double value) {
    char text[32];
    snprintf(text, sizeof text, "%.3f", value);
    std::string number = text;
    while (number.back() == '0') number.pop_back();
    if (number.back() == '.') number.pop_back();
    // Tiny negative values round to "-0.000", which would be left as "-0".
    return number == "-0" ? "0" : number;
}

std::vector<double> Numbers(std::string_view text, size_t least) {
    std::string spaced(text);
    std::ranges::replace(spaced, ',', ' ');
    std::istringstream stream(spaced);
    std::vector<double> numbers;
    for (double number; stream >> number;) numbers.push_back(number);
    // Reading stops early at anything that isn't a number, and then the end isn't reached. More
    // numbers than `least` are welcome, as some forms have optional ones at their end.
    if (!stream.eof() || numbers.size() < least)
        throw std::runtime_error("expected " + std::to_string(least) + " numbers, found '" + std::string(text) + "'");
    return numbers;
}

// Two arcs, because SVG draws nothing for an arc that ends where it begins. 10, 10, 5, 3, 0 gives
// "M5 10A5 3 0 1 1 15 10A5 3 0 1 1 5 10Z".
std::string Oval(double x, double y, double rx, double ry, double angle) {
    const double radians = angle * std::numbers::pi / 180, dx = rx * std::cos(radians), dy = rx * std::sin(radians);
    const std::string arc = "A" + Number(rx) + " " + Number(ry) + " " + Number(angle) + " 1 1 ";
    return "M" + Number(x - dx) + " " + Number(y - dy) + arc + Number(x + dx) + " " + Number(y + dy) + arc +
           Number(x - dx) + " " + Number(y - dy) + "Z";
}

std::string Polygon(const std::vector<Point>& corners, double radius) {
    std::string path;
    for (size_t i = 0; i < corners.size(); ++i) {
        // The size is added before 1 is taken away, as i is unsigned and would wrap at 0.
        const Point corner = corners[i],
                    sides[2] = {corners[(i + corners.size() - 1) % corners.size()], corners[(i + 1) % corners.size()]};
        Point ends[2];
        for (int s = 0; s < 2; ++s) {
            const double length = std::hypot(sides[s].x - corner.x, sides[s].y - corner.y);
            // At most half a side, so that the curves of two neighbours meet but don't overlap: a
            // radius of 8 on a side of 10 becomes 5. Two equal corners have no side between them,
            // and 0 avoids the division.
            const double part = length > 0 ? std::min(radius, length / 2) / length : 0;
            ends[s] = {corner.x + (sides[s].x - corner.x) * part, corner.y + (sides[s].y - corner.y) * part};
        }
        path += (i ? "L" : "M") + Number(ends[0].x) + " " + Number(ends[0].y) + "Q" + Number(corner.x) + " " +
                Number(corner.y) + " " + Number(ends[1].x) + " " + Number(ends[1].y);
    }
    return path + "Z";
}

namespace {

std::string Circle(const std::vector<double>& n) { return Oval(n[0], n[1], n[2], n[2], 0); }
std::string Ellipse(const std::vector<double>& n) { return Oval(n[0], n[1], n[2], n[3], n.size() > 4 ? n[4] : 0); }

std::string Box(const std::vector<double>& n) {  // x, y, width, height, radius
    const double r = n.size() > 4 ? std::min({n[4], n[2] / 2, n[3] / 2}) : 0;
    if (r == 0)
        return "M" + Number(n[0]) + " " + Number(n[1]) + "h" + Number(n[2]) + "v" + Number(n[3]) + "h" + Number(-n[2]) +
               "Z";
    const std::string arc = "a" + Number(r) + " " + Number(r) + " 0 0 1 ", R = Number(r), minus = Number(-r);
    // Clockwise from behind the upper left corner. 0 0 20 10 with radius 2 starts at 2 0, then
    // goes h16, an arc by 2 2, v6, and so on back.
    return "M" + Number(n[0] + r) + " " + Number(n[1]) + "h" + Number(n[2] - 2 * r) + arc + R + " " + R + "v" +
           Number(n[3] - 2 * r) + arc + minus + " " + R + "h" + Number(2 * r - n[2]) + arc + minus + " " + minus + "v" +
           Number(2 * r - n[3]) + arc + R + " " + minus + "Z";
}

std::string Corners(const std::vector<double>& n) {  // radius, then corners
    std::vector<Point> corners;
    for (size_t i = 1; i + 1 < n.size(); i += 2) corners.push_back({n[i], n[i + 1]});
    return Polygon(corners, n[0]);
}

std::string Star(const std::vector<double>& n) {  // x, y, outer and inner radius, points, rounding, turn
    std::vector<Point> corners;
    for (int i = 0; i < 2 * n[4]; ++i) {
        // Starts at the top and alternates between outer and inner corners; with five points each
        // step is 36 degrees. The turn is given in degrees.
        const double angle = std::numbers::pi * (i / n[4] - 0.5 + (n.size() > 6 ? n[6] / 180 : 0));
        const double radius = i % 2 ? n[3] : n[2];
        corners.push_back({n[0] + radius * std::cos(angle), n[1] + radius * std::sin(angle)});
    }
    return Polygon(corners, n[5]);
}

std::string Solid(const std::vector<double>& n) {  // radius, then places
    std::vector<Point> corners;
    for (size_t i = 1; i + 2 < n.size(); i += 3) corners.push_back(Seen({n[i], n[i + 1], n[i + 2]}));
    return Polygon(corners, n[0]);
}

std::string Disc(const std::vector<double>& n) {  // a place and a radius: a circle that lies
    const Point at = Seen({n[0], n[1], n[2]});
    // Agrees with Seen: a lying circle of radius 10 reaches 10 to each side, but only 6 up and
    // down.
    return Oval(at.x, at.y, n[3], n[3] * 0.6, 0);
}

struct ShortForm {
    std::string_view name;
    size_t numbers;  // at least
    std::string (*path)(const std::vector<double>&);
};
// The functions index without checking, so each minimum must cover the highest index that its
// function reads unasked: Star reads n[5] and needs 6.
constexpr ShortForm forms[] = {{"circle", 3, Circle}, {"oval", 4, Ellipse}, {"box", 4, Box},  {"poly", 7, Corners},
                               {"star", 6, Star},     {"solid", 10, Solid}, {"disc", 4, Disc}};

}  // namespace

bool IsShortForm(std::string_view attribute) {
    return std::ranges::any_of(forms, [&](auto& form) { return form.name == attribute; });
}

std::string PathOf(pugi::xml_node element) {
    // The first form in the table wins if an element has several. pugixml wants a terminated name,
    // which data() gives only because the names are literals.
    for (auto& form : forms)
        if (auto text = element.attribute(form.name.data())) return form.path(Numbers(text.value(), form.numbers));
    return "";
}

std::vector<Face> FacesOfBlock(const std::vector<double>& at, const std::vector<double>& size, std::string_view round) {
    const double x0 = at[0] - size[0] / 2, x1 = x0 + size[0], z0 = at[1] - size[1] / 2, z1 = z0 + size[1], y0 = at[2],
                 y1 = y0 + size[2];
    // The rounding goes first, then each place as x z y, which is the order that Solid reads.
    auto outline = [&](std::initializer_list<Place> corners) {
        std::string text(round);
        for (auto& c : corners) text += " " + Number(c.x) + " " + Number(c.z) + " " + Number(c.y);
        return text;
    };
    // Only the sides that face the viewer: the one at the greater x, the one at the lesser z, and
    // the top.
    return {{"dim", "solid", outline({{x1, z0, y0}, {x1, z1, y0}, {x1, z1, y1}, {x1, z0, y1}})},
            {"lit", "solid", outline({{x0, z0, y0}, {x1, z0, y0}, {x1, z0, y1}, {x0, z0, y1}})},
            {"top", "solid", outline({{x0, z0, y1}, {x1, z0, y1}, {x1, z1, y1}, {x0, z1, y1}})}};
}

std::vector<Face> FacesOfDrum(const std::vector<double>& at, const std::vector<double>& radius, double height) {
    const Point low = Seen({at[0], at[1], at[2]}), high = Seen({at[0], at[1], at[2] + height});
    const double below = radius[0], above = radius[1];
    auto arc = [](double r, double x, double y) {
        return "A" + Number(r) + " " + Number(r * 0.6) + " 0 0 0 " + Number(x) + " " + Number(y);
    };
    // The lower arc runs along the near edge and the upper one along the far edge, so the disc
    // that follows covers the top of this outline. Its place stays unprojected, as Disc calls Seen
    // itself.
    return {{"round", "d",
             "M" + Number(low.x - below) + " " + Number(low.y) + arc(below, low.x + below, low.y) + "L" +
                 Number(high.x + above) + " " + Number(high.y) + arc(above, high.x - above, high.y) + "Z"},
            {"top", "disc", Number(at[0]) + " " + Number(at[1]) + " " + Number(at[2] + height) + " " + Number(above)}};
}
