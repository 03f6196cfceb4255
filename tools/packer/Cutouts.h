#pragma once

// Pictures that stand on the ground of the map, such as a bench. A folder NAME.cutouts in a bundle holds those of one
// area; what its scenes name beyond them comes from assets/garden, where everything lies that grows in more than one.
// They share one page, so that an area is drawn in one go. But what is only seen for a time has a picture of its own,
// NAME/PICTURE, which takes no memory otherwise: the looks of a thing, and what grows there before the area opens.
//
// The point 0 0 of a picture stands where its object does. What it takes up of the ground, so that people walk around
// it, follows from its bodies; an attribute of the picture may say otherwise:
//     <svg … foot="x z radius">     a circle       foot="x z x z x z …"     an outline       foot="none"
//
// Each variation that a scene offers to the player gets an icon, Icons/NAME, and a halo for the moment at which it is
// chosen, Icons/NAMEHalo: as large as the picture, with `haloMargin` around it.

#include <set>

#include "Art.h"

struct CutoutSources {
    std::filesystem::path folder;  // NAME.cutouts
    std::filesystem::path garden;  // what all areas share
};

// The names of the icons that the scenes of a bundle ask for.
std::vector<std::string> IconNames(const std::filesystem::path& scenes);

// The names of what is only seen for a time.
std::set<std::string> PassingNames(const std::filesystem::path& scenes);

// Writes OUT.texture and OUT.json, and the icons and halos beside them.
void PackCutouts(const Look& look, const CutoutSources& sources, const std::filesystem::path& out);
