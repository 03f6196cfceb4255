/*
 * Measures a body from its picture. Pixels that are strong enough become points in ground units,
 * counted from the origin; lines or extremes laid against those points give the size, and a low
 * point of the outline is turned back into a place on the ground. The foot needs only that size
 * and place, not the picture.
 */
#include "Silhouette.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
Point operator*(Point a, double by) { return {a.x * by, a.y * by}; }
double Cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }

const Point x = Seen({1, 0, 0}), z = Seen({0, 1, 0}), up = Seen({0, 0, 1});

// Cramer's rule for seen = x * a + z * b: crossing with z leaves a, crossing with x leaves b. x
// and z must not be parallel in the picture.
Point OnGround(Point seen) { return {Cross(seen, z) / Cross(x, z), Cross(x, seen) / Cross(x, z)}; }

// The middles of all pixels that are no air, in units from the ground's 0 0.
std::vector<Point> PointsOf(Picture& picture, Point origin, double scale, double faintest) {
    uint32_t strongest = 0;
    for (auto pixel : picture.pixels) strongest = std::max(strongest, pixel >> 24);
    // Past this check the strongest pixel passes the test below if faintest is at most 1, so
    // callers have a point to work with. With a strongest of 200 and 0.6, pixels from 120 on
    // count.
    if (strongest == 0) throw std::runtime_error("nothing is seen of it");
    std::vector<Point> points;
    for (int row = 0; row < picture.height; ++row)
        for (int column = 0; column < picture.width; ++column)
            if (picture.At(column, row) >> 24 >= faintest * strongest)
                points.push_back((Point{column + 0.5, row + 0.5} - origin) * (1 / scale));
    return points;
}

struct Edge {
    Point way;
    double* size;  // of the body, along it
    Point touched{0, 0};
};

}  // namespace

Body FitBox(Picture& picture, Point origin, double scale, Flat flat, double faintest) {
    const auto points = PointsOf(picture, origin, scale, faintest);
    Body body{};
    auto& [width, depth, height] = body.size;
    // From the corner that is nearest to us once round what is seen of a box.
    std::vector<Edge> edges{{z, &depth},      {up, &height},      {x * -1, &width},
                            {z * -1, &depth}, {up * -1, &height}, {x, &width}};
    const double* thin = flat == Flat::AlongX   ? &depth
                         : flat == Flat::AlongZ ? &width
                         : flat == Flat::Lying  ? &height
                                                : nullptr;
    // The flat pair goes and its size keeps the 0 from Body{}; the four edges left are still in
    // order round the outline.
    std::erase_if(edges, [&](auto& edge) { return edge.size == thin; });
    // Cross grows with the distance to one side of the edge, so its largest value is where a line
    // from outside touches first.
    for (auto& edge : edges)
        edge.touched = *std::ranges::max_element(points, {}, [&](auto& point) { return Cross(edge.way, point); });
    std::vector<Point> corners;
    for (size_t i = 0; i < edges.size(); ++i) {
        const Edge &before = edges[(i + edges.size() - 1) % edges.size()], &edge = edges[i];
        // Where the line before meets this one, so edge i runs from corner i to corner i + 1.
        // Parallel neighbours would divide by 0.
        const double part = Cross(edge.touched - before.touched, edge.way) / Cross(before.way, edge.way);
        corners.push_back(before.touched + before.way * part);
    }
    // Opposite edges share one size, and the longer of the two counts.
    for (size_t i = 0; i < edges.size(); ++i) {
        const Point way = corners[(i + 1) % edges.size()] - corners[i];
        *edges[i].size =
            std::max(*edges[i].size, std::hypot(way.x, way.y) / std::hypot(edges[i].way.x, edges[i].way.y));
    }
    body.ground = OnGround(corners[0] - x * (width / 2) + z * (depth / 2));
    return body;
}

Body FitQuad(Picture& picture, Point origin, double scale, double faintest) {
    const auto points = PointsOf(picture, origin, scale, faintest);
    const auto [left, right] = std::ranges::minmax(points, {}, &Point::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &Point::y);
    return {{right.x - left.x, 0, (top.y - bottom.y) / up.y}, OnGround({(left.x + right.x) / 2, bottom.y}), true};
}

std::vector<Point> FootOf(const Body& body) {
    constexpr double thinnest = 12;
    // Length 1 either way, so sizes stay true: 40 wide and 0 deep gives corners 40 and 12 apart.
    const Point across = body.facesUs ? Point{std::numbers::sqrt2 / 2, std::numbers::sqrt2 / 2} : Point{1, 0};
    const Point wide = across * (std::max(body.size.x, thinnest) / 2),
                deep = Point{-across.y, across.x} * (std::max(body.size.z, thinnest) / 2);
    return {body.ground - wide - deep, body.ground + wide - deep, body.ground + wide + deep, body.ground - wide + deep};
}
