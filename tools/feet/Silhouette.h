#pragma once

// How large a body is, and where it stands, from nothing but its picture: lines along the edges of a box are moved in from outside
// until they touch the body, and where they meet are the corners of that box.

#include "tools/packer/Art.h"

struct Body {
    Place size;
    Point ground;          // where the middle of its lower side stands: x and z
    bool facesUs = false;  // its width runs neither along x nor along z, but across the picture
};

enum class Flat { Nowhere, AlongX, AlongZ, Lying };  // what has no thickness: a gate, a fence, a rug

// `origin` is the pixel that stands on the ground's 0 0, and `scale` pixels are a unit. What is fainter than a part of the
// strongest pixel is air, such as a shadow. Both throw if there is nothing to be seen.
Body FitBox(Picture& picture, Point origin, double scale, Flat flat = Flat::Nowhere, double faintest = 0.6);
Body FitQuad(Picture& picture, Point origin, double scale, double faintest = 0.6);  // as wide and high as it is seen

std::vector<Point> FootOf(const Body& body);  // corners, x and z; nothing is thinner than what people walk around
