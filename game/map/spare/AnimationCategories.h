#pragma once

// What a character can play, in groups, for who chooses from a long list.
//
//     object body +ClipPlayer clips=[…] +AnimationsCategorizer clipsByCategories=[{"category": "Greetings", "animations": […]}]
//
//     DescribeAnimations(pemmet)              // "Greetings/Wave", …; without groups all by their names

#include "game/map/Figures.h"

namespace map {

struct ClipsByCategory {
    FIELD() std::string category;
    FIELD() std::vector<Handle<engine::Clip>> animations;
};
class COMPONENT() REQUIRES(engine::ClipPlayer) AnimationsCategorizer : public engine::Component {
public:
    FIELD() std::vector<ClipsByCategory> clipsByCategories;
};

std::vector<std::string> DescribeAnimations(const Map3DModel& character);

}  // namespace map
