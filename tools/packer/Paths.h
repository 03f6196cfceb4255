#pragma once

// Short forms that stand for a path: circle, oval, box, poly, star; and those of the map, which has a depth.
//
// The map is seen from one direction only: x runs down to the right, z up to the right, y is height, and what lies is
// squeezed to 0.6. One unit of the ground is one unit of a picture. A place on it is written x z y.

#include <pugixml.hpp>
#include <string>
#include <string_view>
#include <vector>

struct Point {
    double x, y;
};

struct Place {
    double x, z, y;
};
Point Seen(const Place& place);

std::string Number(double value);
// Separated by blanks or commas. Throws if there are fewer than `least`.
std::vector<double> Numbers(std::string_view text, size_t least);

std::string Oval(double x, double y, double rx, double ry, double angle);
// Its corners are rounded, as far as its sides allow.
std::string Polygon(const std::vector<Point>& corners, double radius);

// The path that an element's short form stands for; empty if it has none.
std::string PathOf(pugi::xml_node element);
bool IsShortForm(std::string_view attribute);

// A body on the map, made of faces that are drawn one after the other:
//     <block at="x z y" size="x z y" r="rounding"/>      `at` is the middle of its lower side
//     <drum at="x z y" r="below above" h="height"/>
struct Face {
    const char* shape;  // of the look: lit, dim, top or round
    const char* form;   // the attribute that holds its outline
    std::string outline;
};
std::vector<Face> FacesOfBlock(const std::vector<double>& at, const std::vector<double>& size, std::string_view round);
std::vector<Face> FacesOfDrum(const std::vector<double>& at, const std::vector<double>& radius, double height);
