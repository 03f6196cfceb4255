#pragma once

// Draws a figure where its object stands, as seen from one direction. It looks along the object's z axis.
//
// All figures of a frame share a page of pictures, twice as large as they are shown, which smooths their edges; each is
// then one quad on the map. Half of them are drawn anew in each frame.

#include "engine/figure/Figure.h"
#include "engine/render/Renderer.h"

namespace engine {

class COMPONENT() FigureRenderer : public Renderer {
public:
    FIELD() Handle<Figure> figure;
    FIELD() bool isCloseUp = false;  // it fills half a screen
    FIELD() Color tint;
    FIELD() Vec3 seenFrom{36.87f, -45, 0};  // angles of the cameras that look at it

    Rect Extent() const { return {low.x, low.y, high.x - low.x, high.y - low.y}; }  // as it is seen, from its place
    Rect Measure() { return Shape(), Extent(); }                                    // the same of its pose as it is now
    Vec3 BonePosition(std::string_view bone);  // in the world; its own place if there is no such bone
    float BoneTurn(std::string_view bone);     // from upright, to the left, as it is seen; degrees

    // Poses are numbers for clips: "ArmL.turn.z", "Hips.move.y".
    float* FindNumber(std::string_view name) override;
    void Collect(std::vector<Submesh>& submeshes) override;

protected:
    void Enabled() override;
    void Disabled() override;

private:
    friend class FigurePage;
    struct Pose {
        Vec3 turn{0, 0, 0}, move{0, 0, 0};
    };
    std::vector<Pose>& Poses();
    std::vector<Matrix> BonePlaces();  // in the figure's own space
    void Shape();                      // its corners as they are seen, and how much room they need

    struct Corner {
        Vec2 place;  // units to the right of its object and above it
        Vec2 uv;
    };
    std::vector<Pose> poses;
    std::vector<Corner> corners;
    std::vector<uint32_t> indices;
    Vec2 low{0, 0}, high{0, 0};

    Rect cell;  // its pixels on the page
    Mesh quad;
    Matrix toWorld{1};
};

}  // namespace engine
