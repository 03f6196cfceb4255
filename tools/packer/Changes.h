#pragma once

// What differs in a picture, for a puzzle: NAME.changes beside NAME.svg has a line for each difference.
//
//     <changes>
//         <change id="boat" name="../../Main_Pond/Props.cutouts/BoatRow"/>     other attributes
//         <change id="lamp" gone="yes"/>
//         <change id="face"><laughing/></change>                              other contents
//     </changes>
//
// Each is drawn alone, so that any of them can be shown without the others: what it changes becomes a sprite of the atlas
// NAMEChanges, and NAME.json says where that lies. A difference that nobody would see on a phone fails the build, and so does
// one that touches another or lies within its mark.

#include "Art.h"

void PackChanges(const Look& look, const std::filesystem::path& changes, const std::string& out,
                 const std::string& path);
