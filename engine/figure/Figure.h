#pragma once

// Small people and animals: soft shapes on bones. What one is made of (Figure, shared); FigureRenderer.h draws it.
//
// Figures are authored as text, *.figure. One stands on 0 0 0 and looks at us: x to our right, y up, z towards us.
//
//     rim 1.7                                          # thickness of the outlines
//     bone Hips at 0 34 0
//     bone Head in Hips at 0 40 0                      # parent, and place relative to it
//     ball skin Head at 0 20 0 size 25 24 23           # tint, bone, middle, half axes; also: turn 0 0 20
//     limb blue ArmL from 0 0 0 to 3 -17 2 r 7 6       # also: into HandL, a bone that its far end follows
//     turned blue Hips profile 0 20 17 10 25 -13 0 -15 # turned on a lathe: radius and height …, from above
//     drawn PemmetFace Head at 0 20 0 size 26 25 24 towards 0 -2 angle 112 104     # a picture on a part of a ball
//     shadow 30                                        # half the width of the soft one below it; 0: none
//     Walk 0.8 {                                       # a clip and its length; also: once
//         ArmL.turn [0 -34 0 10, 0.4 34 0 10, 0.8 -34 0 10]      # time, degrees about x, y, z; also: move
//     }
//
// What lies nearer is drawn later, whole part by whole part; "over 3" brings one forward. Tints are pictures of a lit
// ball, by which a part has the light of all drawn things.
//
// A figure loads as a template too, with a ClipPlayer for its clips: Resources::Load<Template>("Figures/Pemmet").

#include "engine/graphics/Atlas.h"
#include "engine/scene/Clip.h"

namespace engine {

class Figure : public Asset {
public:
    struct Bone {
        std::string name;
        int parent = -1;  // always an earlier one
        Vec3 place{0, 0, 0};
    };
    struct Vertex {
        Vec3 position, normal;  // in the space of the part's bone
        float second = 0;       // how far it follows the other bone
        Vec2 uv{0, 0};          // on the picture of a drawn part
    };
    struct Part {
        AtlasSprite picture;  // of the ball, or what is drawn
        bool isDrawn = false;
        int bones[2] = {0, 0};
        Vec3 middle{0, 0, 0};
        float over = 0;
        std::vector<Vertex> vertices;
        std::vector<uint16_t> indices;
    };

    std::vector<Bone> bones;
    std::vector<Part> parts;
    std::vector<std::unique_ptr<Clip>> clips;  // each sets all that any of them moves
    float rim = 1.7f;
    float shadow = 30;
    AtlasSprite shade;

    int FindBone(std::string_view name) const;  // -1
    const Figure& ForCloseUps();                // the same with rounder shapes; lives as long as this

    static constexpr auto AtlasPath = "Atlases/Balls";
    static std::unique_ptr<Figure> Parse(std::string_view text, const std::string& file);  // throws

private:
    std::string text;
    std::unique_ptr<Figure> closeUp;
};

}  // namespace engine
