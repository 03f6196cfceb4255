#pragma once

// Every view of the game as a picture: on a phone, a tall phone and a tablet, with its own texts, with those of other
// languages and with longer ones; and a line for each text that is too small to read. To be looked at after a change of the
// common looks:
//
//     build/dev/garden --gallery /tmp/gallery             # all
//     build/dev/garden --gallery /tmp/gallery Lives       # those with this in their name

#include "engine/base/Math.h"

namespace views {
class UIView;
}

namespace app {

int WriteGallery(const std::string& folder, const std::string& name);  // all shapes, each in a run of its own
void WriteGalleryOfThisScreen(const std::string& folder, const std::string& name);

// Those that nobody can read: where each is, what it says, and how high it is in the view's units.
std::vector<std::string> SmallTexts(const views::UIView& view);

}  // namespace app
