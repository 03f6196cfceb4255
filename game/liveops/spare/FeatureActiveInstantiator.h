#pragma once

// An inner template that is only there while the player takes part in a feature of this type: a league's flag on a view, say.
// It is asked once, when the outer template is created.
//
//     {"class": "FeatureActiveInstantiator", "featureType": "one-life-league", "Template": "OneLifeLeague/Flag"}

#include "game/ui/Instantiator.h"

namespace liveops {

class COMPONENT() FeatureActiveInstantiator : public ui::UIInstantiator {
public:
    FIELD() std::string featureType;

protected:
    void Created() override;
};

}  // namespace liveops
