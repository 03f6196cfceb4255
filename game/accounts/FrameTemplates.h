#pragma once

// Frames that are more than a picture: with parts that shine, or a figure. Each is a template, as large as the portrait and made
// only where somebody wears it:
//
//     assets/resources/AvatarFrameContainer.json
//         {"class": "AvatarFrameContainer", "avatarFrames": [{"id": "Comet", "frameObject": "Frames/Comet"}]}
//
// The pond race shows a crowd, and needs it small: FrameComet.svg in BattleRoyalePond/Atlases/Crowd.atlas.

#include "engine/base/Asset.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace engine {
class Template;
}

namespace accounts {

class ASSET() AvatarFrameContainer : public engine::DataAsset {
public:
    struct AvatarFrame {
        FIELD() std::string id;
        FIELD() Handle<engine::Template> frameObject;
    };
    FIELD() std::vector<AvatarFrame> avatarFrames;
};

}  // namespace accounts
