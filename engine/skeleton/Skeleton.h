#pragma once

// Flat figures with bones: what a figure is made of (SkeletonData, shared), and how one of them stands (Skeleton).
//
// Slots are the figure's pictures in drawing order; each hangs on a bone and shows one attachment of the current skin,
// or none. Bones are posed by animations, then by inverse kinematics, and last their places in the figure's space are
// computed, parents first. Angles are degrees, y points up.
//
// Figures are authored as text, *.skeleton, from one line for a placeholder to a whole character:
//
//     Can_Rat 2.4 { Loop_Start 0.8, Loop_End 1.9 }; skin red, green; bone Rocket
//
//     atlas Atlases/Characters                     # whose sprites are the pictures
//     scale 0.5
//     bone Body
//     bone Arm in Body at 60 40 turn 20            # parent, place, angle; also: size 1 1
//     slot Arm on Arm shows ArmBare at 0 -30       # a slot with its picture; also: turn, size, tint #FFCB2B, additive
//     picture Sleeve on Arm at 0 -28               # another one that the slot can show; also: of SPRITE, skin NAME
//     ik Reach Arm Hand to Target bend -1          # one or two bones that reach for another one; also: mix 0.5
//     Wave 1.2 {
//         Arm.turn [0 0, 0.3 60, 0.6 20, 1.2 0]    # also move, size; a key may end with hold or even
//         Arm.tint [0 #FFFFFF, 1.2 #FFFFFF00]
//         Arm.show [0.3 Sleeve, 0.9 -]
//         Hello 0.3                                # an event; may carry a value: Hello 0.3 = 5
//     }

#include "engine/base/Asset.h"
#include "engine/base/Math.h"
#include "engine/graphics/Atlas.h"

namespace engine {

struct BoneData {
    std::string name;
    int parent = -1;  // always an earlier bone
    Vec2 position{0, 0}, scale{1, 1};
    float rotation = 0, length = 0;
    bool inheritsScale = true, inheritsRotation = true;
};

struct Attachment {
    enum class Kind { Region, BoundingBox, Mesh };
    Kind kind = Kind::Region;
    std::string name;    // under which a slot finds it
    std::string sprite;  // of the atlas; the name if empty
    Color color;

    // Regions; a size of 0 is the sprite's own.
    Vec2 position{0, 0}, scale{1, 1}, size{0, 0};
    float rotation = 0;

    // Boxes and meshes: x and y of each corner. Weighted ones have for each corner a number of bones and their indices
    // in `bones`, and x, y and weight for each of these in `vertices`.
    std::vector<float> vertices, uvs;  // uvs count within the sprite, from its upper left corner
    std::vector<int> bones;
    std::vector<uint16_t> triangles;
    int hullLength = 0;
};

enum class SlotBlend { Normal, Additive, Multiply, Screen };

struct SlotData {
    std::string name;
    int bone = 0;
    Color color;
    std::string attachment;  // at first; empty for none
    SlotBlend blend = SlotBlend::Normal;
};

struct IkData {
    std::string name;
    std::vector<int> bones;  // one, or two of which the second is the first one's child
    int target = 0;
    float mix = 1;
    int bend = 1;
};

struct Skin {
    std::string name;
    std::map<std::pair<int, std::string>, std::shared_ptr<Attachment>> attachments;  // by slot and name
    const Attachment* Find(int slot, std::string_view name) const;
};

struct SkeletonEvent {
    std::string name;
    int number = 0;
    float real = 0;
    std::string text;
};

// How a value moves from its key to the next one.
struct Ease {
    enum class Kind { Linear, Stepped, Bezier };
    Kind kind = Kind::Linear;
    float x1 = 0.4f, y1 = 0, x2 = 0.6f, y2 = 1;  // of the Bezier curve from 0, 0 to 1, 1
    float operator()(float part) const;
};

struct Timeline {
    // Values: an angle; x, y; x, y; red to alpha; mix, bend; vertices, in the attachment's own layout. Angles and
    // places are added to the bone's own, scales multiplied; an angle may run beyond a full turn.
    enum class Kind { Rotate, Translate, Scale, Attachment, Color, Ik, Deform, DrawOrder, Event };
    struct Key {
        float time = 0;
        std::vector<float> values;
        Ease ease;
        std::string attachment;
        std::vector<int> order;  // slots from back to front; empty: as authored
        SkeletonEvent event;
    };
    Kind kind = Kind::Rotate;
    int index = 0;                         // of the bone, slot or constraint
    const Attachment* deformed = nullptr;  // deforms only while the slot shows it
    std::vector<Key> keys;                 // by time
};

class Skeleton;

struct SkeletonAnimation {
    std::string name;
    float duration = 0;
    std::vector<Timeline> timelines;

    // Poses the skeleton as at that time; with less than all of the weight, between its present pose and that one.
    void Apply(Skeleton& skeleton, float time, float weight = 1) const;
    // Events after one time up to another, in the order of timelines and keys.
    std::vector<const Timeline::Key*> Events(float after = -1, float upTo = std::numeric_limits<float>::max()) const;
};

class SkeletonData : public Asset {
public:
    std::vector<BoneData> bones;
    std::vector<SlotData> slots;  // from back to front
    std::vector<Skin> skins;      // the first one is "default": others fall back on it
    std::vector<IkData> constraints;
    std::vector<SkeletonEvent> events;
    std::vector<SkeletonAnimation> animations;
    float defaultMix = 0;  // seconds
    float scale = 1;       // units for a pixel of the pictures

    using Sprite = AtlasSprite;
    Atlas sprites;
    void AddAtlas(const std::string& path);  // throws if there is none

    // Exact names; none if unknown.
    const SkeletonAnimation* FindAnimation(std::string_view name) const;
    const Skin* FindSkin(std::string_view name) const;
    int FindBone(std::string_view name) const;  // -1
    int FindSlot(std::string_view name) const;

    static std::unique_ptr<SkeletonData> Parse(std::string_view text, const std::string& file);  // throws
    // What an older tool has exported, *.skel: places and lengths are multiplied by the scale. Throws.
    static std::unique_ptr<SkeletonData> ReadBinary(std::string_view bytes, const std::string& file, float scale = 1);
};

struct Bone {
    const BoneData* data;
    Vec2 position, scale;  // relative to its parent
    float rotation;

    // In the skeleton's space.
    glm::mat2 axes{1};
    Vec2 origin{0, 0};
    Vec2 ToSkeleton(Vec2 point) const { return axes * point + origin; }
    Vec2 FromSkeleton(Vec2 point) const;
    float Angle() const { return glm::degrees(std::atan2(axes[0].y, axes[0].x)); }
};

struct Slot {
    const SlotData* data;
    Color color;
    const Attachment* attachment = nullptr;
    std::vector<float> vertices;  // in place of the attachment's own, if not empty
};

class Skeleton {
public:
    explicit Skeleton(const SkeletonData& data);

    const SkeletonData& data;
    std::vector<Bone> bones;
    std::vector<Slot> slots;
    std::vector<int> drawOrder;
    struct Ik {
        float mix;
        int bend;
    };
    std::vector<Ik> constraints;
    Color color;  // of the whole

    void SetToSetupPose();
    void SetSkin(std::string_view name);  // what is shown now is exchanged for the new skin's; unknown: logs
    const std::string& SkinName() const;
    const Attachment* FindAttachment(int slot, std::string_view name) const;
    bool SetAttachment(std::string_view slot, std::string_view attachment);  // empty: none
    Bone* FindBone(std::string_view name);
    Slot* FindSlot(std::string_view name);

    void UpdateWorld();  // from the bones' local values

    // The slots' corners, in the skeleton's space, with the colours of all that tints them.
    struct Piece {
        const SkeletonData::Sprite* sprite;
        SlotBlend blend;
        std::vector<MeshVertex> vertices;
        std::vector<uint16_t> triangles;
    };
    std::vector<Piece> Pieces() const;

private:
    void UpdateBone(Bone& bone);
    void Reach(const IkData& ik, const Ik& how);
    std::vector<Vec2> Corners(const Slot& slot) const;
    const Skin* skin = nullptr;
};

}  // namespace engine
