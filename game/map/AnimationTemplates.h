#pragma once

// What belongs to an animation of a person or animal, such as the flour that flies as a baker tosses her dough. It is there
// for as long as the animation is what one sees most of.
//
//     person Belinda 1300,0,-510 +AnimationTemplateSpawner spawnInfos=[{"animation":"Toss","template":"VistelMap/Flour","bone":"HandR"}]

#include "engine/scene/Template.h"
#include "game/map/Figures.h"

namespace map {

struct AnimationTemplateSpawnInfo {
    FIELD() std::string animation;
    FIELD("template") Handle<engine::Template> spawned;
    FIELD() std::string bone;               // it stays there
    FIELD() std::string templateAnimation;  // plays on it, in step
};

class COMPONENT() AnimationTemplateSpawner : public MapComponent {
public:
    FIELD() std::vector<AnimationTemplateSpawnInfo> spawnInfos;

protected:
    void LateUpdate() override;
    void Disabled() override;

private:
    std::map<const AnimationTemplateSpawnInfo*, Handle<Object>> instances;
};

}  // namespace map
