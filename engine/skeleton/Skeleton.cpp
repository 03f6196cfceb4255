/*
 * Poses a skeleton and turns the pose into textured triangles. SkeletonData holds what is
 * authored, and a Skeleton points into it while keeping its own bones, slots, constraints and
 * drawing order. SkeletonAnimation::Apply writes local bone values and slot states into that pose.
 * UpdateWorld then derives each bone's axes and origin, bending chains towards their targets, and
 * Pieces builds its corners from these. After a change of bones, UpdateWorld must therefore run
 * before Pieces.
 */
#include "engine/skeleton/Skeleton.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Resources.h"
#include "engine/base/Log.h"

namespace engine {

namespace {

template <class List> int IndexOf(const List& list, std::string_view name) {
    // The first item of that name wins.
    auto found = std::ranges::find(list, name, [](auto& item) -> std::string_view { return item.name; });
    return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

// The same turn within -180 to 180: 350 becomes -10, and 190 becomes -170.
float ShortestTurn(float degrees) { return degrees - 360 * std::round(degrees / 360); }

// The key that holds at a time: the last one not after it; -1 before the first.
int KeyAt(const std::vector<Timeline::Key>& keys, float time) {
    // The keys must be sorted by time. With keys at 0, 1 and 2, time 1 or 1.5 gives index 1.
    return static_cast<int>(std::ranges::upper_bound(keys, time, {}, &Timeline::Key::time) - keys.begin()) - 1;
}

// The constant exists for its initializer, which registers the reader at program start.
const bool reader = AssetSource::AddReader(TypeOf<SkeletonData>, {".skeleton"},
                                           [](auto& bytes, auto& path) { return SkeletonData::Parse(bytes, path); });
// Its pictures lie on the atlas of the same name.
const bool binaryReader = AssetSource::AddReader(TypeOf<SkeletonData>, {".skel"}, [](auto& bytes, auto& path) {
    auto data = SkeletonData::ReadBinary(bytes, path);
    // The ending is cut off: "Figures/Hero.skel" takes the atlas "Figures/Hero".
    data->AddAtlas(path.substr(0, path.rfind(".skel")));
    return data;
});

}  // namespace

float Ease::operator()(float part) const {
    if (kind == Kind::Linear) return part;
    // Holds the key's values until the next key is reached.
    if (kind == Kind::Stepped) return 0;
    // The curve's x grows with its parameter, so halving finds the parameter of this x.
    float low = 0, high = 1, t = part;
    // One coordinate of a cubic Bezier curve that runs from 0 to 1, with p1 and p2 as its inner
    // control values.
    auto at = [](float t, float p1, float p2) {
        return 3 * (1 - t) * (1 - t) * t * p1 + 3 * (1 - t) * t * t * p2 + t * t * t;
    };
    // Sixteen rounds narrow the parameter to about 1/65536; the curve's y is then taken there.
    for (int i = 0; i < 16; ++i) {
        (at(t, x1, x2) < part ? low : high) = t;
        t = (low + high) / 2;
    }
    return at(t, y1, y2);
}

const Attachment* Skin::Find(int slot, std::string_view name) const {
    // The map is keyed by slot and name, so one name can mean different attachments in different
    // slots.
    auto found = attachments.find({slot, std::string(name)});
    return found == attachments.end() ? nullptr : found->second.get();
}

// ---- Animations ----

void SkeletonAnimation::Apply(Skeleton& skeleton, float time, float weight) const {
    // Starts from what the pose holds, so animations applied one after another blend: 10 towards
    // 20 at weight 0.25 gives 12.5.
    auto mix = [&](float& value, float to) { value += (to - value) * weight; };
    for (auto& timeline : timelines) {
        if (timeline.kind == Timeline::Kind::Event || timeline.keys.empty()) continue;
        const int i = KeyAt(timeline.keys, time);
        // Before its first key a timeline leaves the pose as it is.
        if (i < 0) continue;
        const Timeline::Key& key = timeline.keys[i];
        std::vector<float> blended;
        const std::vector<float>* values = &key.values;
        if (i + 1 < static_cast<int>(timeline.keys.size())) {
            const Timeline::Key& next = timeline.keys[i + 1];
            // With keys at 1 and 3, time 1.5 is a quarter of the way before easing.
            const float part = key.ease((time - key.time) / std::max(next.time - key.time, 1e-6f));
            // Keys with different numbers of values cannot be blended; the earlier one holds until
            // the next.
            if (part != 0 && key.values.size() == next.values.size()) {
                blended = key.values;
                for (size_t v = 0; v < blended.size(); ++v) blended[v] += (next.values[v] - blended[v]) * part;
                values = &blended;
            }
        }
        auto value = [&](size_t v) { return v < values->size() ? (*values)[v] : 0; };
        switch (timeline.kind) {
            case Timeline::Kind::Rotate: {
                Bone& bone = skeleton.bones[timeline.index];
                const float to = bone.data->rotation + value(0);
                // Keys are relative to the setup pose. With partial weight the bone takes the
                // shorter way: from 350 to 10 at weight 0.5 it reaches 360, not 180.
                bone.rotation = weight >= 1 ? to : bone.rotation + ShortestTurn(to - bone.rotation) * weight;
                break;
            }
            case Timeline::Kind::Translate: {
                Bone& bone = skeleton.bones[timeline.index];
                mix(bone.position.x, bone.data->position.x + value(0));
                mix(bone.position.y, bone.data->position.y + value(1));
                break;
            }
            case Timeline::Kind::Scale: {
                Bone& bone = skeleton.bones[timeline.index];
                // Scale keys multiply the setup scale, so 1 leaves it alone, whereas translation
                // adds to the setup position.
                mix(bone.scale.x, bone.data->scale.x * value(0));
                mix(bone.scale.y, bone.data->scale.y * value(1));
                break;
            }
            case Timeline::Kind::Color: {
                Color& color = skeleton.slots[timeline.index].color;
                // Colours replace the slot's colour and are not relative to the setup pose.
                mix(color.r, value(0)), mix(color.g, value(1)), mix(color.b, value(2)), mix(color.a, value(3));
                break;
            }
            case Timeline::Kind::Attachment: {
                Slot& slot = skeleton.slots[timeline.index];
                auto* shown = skeleton.FindAttachment(timeline.index, key.attachment);
                // Deformed vertices belong to the attachment they were made from and would distort
                // another. The switch itself happens at any weight.
                if (slot.attachment != shown) slot.vertices.clear();
                slot.attachment = shown;
                break;
            }
            case Timeline::Kind::Ik: {
                auto& constraint = skeleton.constraints[timeline.index];
                mix(constraint.mix, value(0));
                // The side cannot be blended, so it comes from the key that holds and not from the
                // blended values.
                constraint.bend = key.values.size() > 1 && key.values[1] < 0 ? -1 : 1;
                break;
            }
            case Timeline::Kind::Deform: {
                Slot& slot = skeleton.slots[timeline.index];
                // Applies only while the attachment it was made for is shown. An Attachment
                // timeline earlier in the list has already taken effect here, a later one has not.
                if (slot.attachment != timeline.deformed || !slot.attachment) break;
                // Without a fitting deformation so far, mixing starts from the attachment's own
                // vertices. Keys hold whole coordinates, not offsets.
                if (slot.vertices.size() != values->size()) slot.vertices = slot.attachment->vertices;
                slot.vertices.resize(values->size());
                for (size_t v = 0; v < values->size(); ++v) mix(slot.vertices[v], value(v));
                break;
            }
            case Timeline::Kind::DrawOrder:
                // A key without a complete order brings back the order of the setup pose.
                if (key.order.size() == skeleton.slots.size()) {
                    skeleton.drawOrder = key.order;
                } else {
                    std::iota(skeleton.drawOrder.begin(), skeleton.drawOrder.end(), 0);
                }
                break;
            case Timeline::Kind::Event:
                break;
        }
    }
}

std::vector<const Timeline::Key*> SkeletonAnimation::Events(float after, float upTo) const {
    // The start is excluded and the end included, so steps from 0 to 0.5 and from 0.5 to 1 report
    // a key at 0.5 once. Keys come timeline by timeline, and the pointers lead into this
    // animation.
    std::vector<const Timeline::Key*> events;
    for (auto& timeline : timelines)
        if (timeline.kind == Timeline::Kind::Event)
            for (auto& key : timeline.keys)
                if (key.time > after && key.time <= upTo) events.push_back(&key);
    return events;
}

// ---- Data ----

const SkeletonAnimation* SkeletonData::FindAnimation(std::string_view name) const {
    const int index = IndexOf(animations, name);
    return index < 0 ? nullptr : &animations[index];
}
const Skin* SkeletonData::FindSkin(std::string_view name) const {
    const int index = IndexOf(skins, name);
    return index < 0 ? nullptr : &skins[index];
}
int SkeletonData::FindBone(std::string_view name) const { return IndexOf(bones, name); }
int SkeletonData::FindSlot(std::string_view name) const { return IndexOf(slots, name); }

void SkeletonData::AddAtlas(const std::string& path) {
    // A sprite read later replaces an earlier one of the same name.
    for (auto& [name, sprite] : ReadAtlas(path)) sprites[name] = sprite;
}

// ---- Pose ----

Vec2 Bone::FromSkeleton(Vec2 point) const {
    // A bone scaled to nothing has no inverse, and dividing by its zero determinant would spread
    // infinities into the pose.
    return std::abs(glm::determinant(axes)) < 1e-12f ? Vec2(0) : glm::inverse(axes) * (point - origin);
}

Skeleton::Skeleton(const SkeletonData& data) : data(data) {
    // Bones and slots keep pointers into the data, which must outlive the skeleton and keep its
    // lists unchanged.
    for (auto& bone : data.bones) bones.push_back({&bone, bone.position, bone.scale, bone.rotation});
    for (auto& slot : data.slots) slots.push_back({&slot, slot.color});
    drawOrder.resize(slots.size());
    constraints.resize(data.constraints.size());
    // Fills the lists but does not size them, so it has to come after the resizing above.
    SetToSetupPose();
    UpdateWorld();
}

// Keeps the skin. The bones' axes and origins stay as they were until UpdateWorld.
void Skeleton::SetToSetupPose() {
    for (auto& bone : bones) {
        bone.position = bone.data->position;
        bone.scale = bone.data->scale;
        bone.rotation = bone.data->rotation;
    }
    for (size_t i = 0; i < constraints.size(); ++i)
        constraints[i] = {data.constraints[i].mix, data.constraints[i].bend};
    std::iota(drawOrder.begin(), drawOrder.end(), 0);
    for (size_t i = 0; i < slots.size(); ++i) {
        slots[i].color = slots[i].data->color;
        slots[i].attachment = FindAttachment(static_cast<int>(i), slots[i].data->attachment);
        slots[i].vertices.clear();
    }
}

const Attachment* Skeleton::FindAttachment(int slot, std::string_view name) const {
    if (name.empty()) return nullptr;
    if (skin)
        if (auto* found = skin->Find(slot, name)) return found;
    // What the chosen skin lacks is looked up in the first skin of the data, which serves as the
    // default.
    return data.skins.empty() ? nullptr : data.skins.front().Find(slot, name);
}

void Skeleton::SetSkin(std::string_view name) {
    const Skin* next = name.empty() ? nullptr : data.FindSkin(name);
    // An unknown name leaves the skin as it is, while an empty one takes it off.
    if (!next && !name.empty()) return LogError("The skeleton '{}' has no skin '{}'", data.name, name);
    const Skin* before = std::exchange(skin, next);
    for (int i = 0; i < static_cast<int>(slots.size()); ++i) {
        const bool isShown = slots[i].attachment;
        const std::string& name = isShown ? slots[i].attachment->name : slots[i].data->attachment;
        // What an animation has hidden stays hidden; what the skin before did not have appears.
        std::swap(skin, before);
        // FindAttachment looks in the member skin, so the former skin is put back just for this
        // question.
        const bool wasLacking = !isShown && !FindAttachment(i, name);
        std::swap(skin, before);
        if (!isShown && !wasLacking) continue;
        // A shown attachment is looked up by its own name, so one set by an animation is exchanged
        // for its counterpart and not for that of the setup pose.
        slots[i].attachment = FindAttachment(i, name);
        slots[i].vertices.clear();
    }
}

const std::string& Skeleton::SkinName() const {
    static const std::string none;
    return skin ? skin->name : none;
}

bool Skeleton::SetAttachment(std::string_view slot, std::string_view attachment) {
    const int index = data.FindSlot(slot);
    if (index < 0) return false;
    // An attachment that is not found still empties the slot, and the result is then false. An
    // empty name hides on purpose and gives true.
    slots[index].attachment = FindAttachment(index, attachment);
    slots[index].vertices.clear();
    return attachment.empty() || slots[index].attachment;
}

Bone* Skeleton::FindBone(std::string_view name) {
    const int index = data.FindBone(name);
    return index < 0 ? nullptr : &bones[index];
}
Slot* Skeleton::FindSlot(std::string_view name) {
    const int index = data.FindSlot(name);
    return index < 0 ? nullptr : &slots[index];
}

void Skeleton::UpdateBone(Bone& bone) {
    const float angle = glm::radians(bone.rotation), c = std::cos(angle), s = std::sin(angle);
    // The columns are the bone's x and y axes. Rotation 90 with scale (2, 1) gives (0, 2) and (-1,
    // 0).
    const glm::mat2 local(Vec2(c, s) * bone.scale.x, Vec2(-s, c) * bone.scale.y);
    if (bone.data->parent < 0) {
        bone.axes = local;
        bone.origin = bone.position;
        return;
    }
    // The parent's axes must already be those of this pass, so parents have to stand before their
    // children in the list.
    const Bone& parent = bones[bone.data->parent];
    // The origin follows the parent's full axes, whatever the bone itself inherits.
    bone.origin = parent.ToSkeleton(bone.position);
    if (bone.data->inheritsRotation && bone.data->inheritsScale) {
        bone.axes = parent.axes * local;
    } else if (bone.data->inheritsRotation) {
        const float turn = glm::radians(parent.Angle());
        bone.axes = glm::mat2(std::cos(turn), std::sin(turn), -std::sin(turn), std::cos(turn)) * local;
    } else if (bone.data->inheritsScale) {
        // The lengths of the parent's axes are its scale without its turn.
        bone.axes = glm::mat2(glm::length(parent.axes[0]), 0, 0, glm::length(parent.axes[1])) * local;
    } else {
        bone.axes = local;
    }
}

// Turns one bone towards the target, or bends two so that the end of the second reaches it. Bones are taken as
// unscaled between parent and child, as figures have them.
void Skeleton::Reach(const IkData& ik, const Ik& how) {
    if (how.mix == 0 || ik.bones.empty()) return;
    Bone& first = bones[ik.bones[0]];
    const Vec2 target = bones[ik.target].origin;
    const Bone* above = first.data->parent < 0 ? nullptr : &bones[first.data->parent];
    // Taken in the space of the first bone's parent, in which its position and rotation are given,
    // so the angle below can be used as its rotation directly.
    const Vec2 way = (above ? above->FromSkeleton(target) : target) - first.position;
    const float towards = glm::degrees(std::atan2(way.y, way.x));
    // Goes only the share `mix` of the shorter way, so 0.5 stops halfway between the animated pose
    // and the target.
    auto turn = [&](Bone& bone, float to) { bone.rotation += ShortestTurn(to - bone.rotation) * how.mix; };
    if (ik.bones.size() == 1) {
        turn(first, towards);
    } else {
        Bone& second = bones[ik.bones[1]];
        const float a = glm::length(second.position) * std::abs(first.scale.x);
        const float b = second.data->length * std::abs(first.scale.x * second.scale.x);
        const float distance = glm::length(way);
        // Without two real lengths there is no triangle, so only the first bone is aimed.
        if (a <= 0 || b <= 0) return turn(first, towards);
        // Keeps the triangle solvable. With lengths 100 and 50, a target 200 away counts as just
        // under 150, and the limb is almost straight. The small margin also keeps the divisor
        // below from being zero when both lengths are equal.
        const float reach = std::clamp(distance, std::abs(a - b) + 1e-4f, a + b - 1e-4f);
        // Law of cosines, for the angles at the first bone and at the joint. With a, b and reach
        // all 100 both are 60. With bend 1 and no offset, the first bone turns to 60 below the
        // target's direction and the second by 120 back up, so its end meets the target.
        const float atFirst =
            glm::degrees(std::acos(std::clamp((a * a + reach * reach - b * b) / (2 * a * reach), -1.f, 1.f)));
        const float atSecond =
            glm::degrees(std::acos(std::clamp((a * a + b * b - reach * reach) / (2 * a * b), -1.f, 1.f)));
        // The joint need not lie on the first bone's x axis. Its direction is taken off the first
        // bone's turn and given back to the second.
        const float offset = glm::degrees(std::atan2(second.position.y, second.position.x));
        const float bend = how.bend < 0 ? -1 : 1;
        turn(first, towards - bend * atFirst - offset);
        turn(second, bend * (180 - atSecond) + offset);
    }
}

void Skeleton::UpdateWorld() {
    auto update = [&] {
        for (auto& bone : bones) UpdateBone(bone);
    };
    // Reach reads the origin of the target and the axes above the first bone, so all bones need
    // their places first. Updating after each constraint lets the next one see its result: two
    // constraints make three passes.
    update();
    for (size_t i = 0; i < constraints.size(); ++i) {
        Reach(data.constraints[i], constraints[i]);
        update();
    }
}

std::vector<Vec2> Skeleton::Corners(const Slot& slot) const {
    // The slot must have an attachment; Pieces skips those without one before calling this.
    const Attachment& shown = *slot.attachment;
    const Bone& bone = bones[slot.data->bone];
    std::vector<Vec2> corners;
    if (shown.kind == Attachment::Kind::Region) {
        auto sprite = data.sprites.find(shown.sprite.empty() ? shown.name : shown.sprite);
        // An authored size wins. Otherwise the sprite's own size is used, brought to the
        // skeleton's units by the data's scale.
        const Vec2 size =
            shown.size != Vec2(0) || sprite == data.sprites.end() ? shown.size : sprite->second.size * data.scale;
        const float angle = glm::radians(shown.rotation), c = std::cos(angle), s = std::sin(angle);
        // The order of the corners must match the texture coordinates and triangles that Pieces
        // uses for a region.
        for (Vec2 corner : {Vec2(-0.5f, -0.5f), Vec2(0.5f, -0.5f), Vec2(0.5f, 0.5f), Vec2(-0.5f, 0.5f)}) {
            corner *= size * shown.scale;
            corners.push_back(
                bone.ToSkeleton(shown.position + Vec2(c * corner.x - s * corner.y, s * corner.x + c * corner.y)));
        }
        return corners;
    }
    // A deformation replaces the attachment's vertices entirely.
    const auto& vertices = slot.vertices.empty() ? shown.vertices : slot.vertices;
    if (shown.bones.empty()) {
        for (size_t v = 0; v + 1 < vertices.size(); v += 2)
            corners.push_back(bone.ToSkeleton({vertices[v], vertices[v + 1]}));
        return corners;
    }
    // Weighted corners: the list of bones holds a count followed by that many bone indices, and
    // each index goes with x, y and weight in the vertices. {2, 0, 3, 1, 0} makes two corners, the
    // first on bones 0 and 3, the second on bone 0 alone.
    size_t v = 0;
    for (size_t b = 0; b < shown.bones.size();) {
        Vec2 corner(0);
        // A negative count is taken as 0 and a too large one ends with the list, so each round
        // moves on by at least one.
        const size_t end = std::min(shown.bones.size(), b + 1 + static_cast<size_t>(std::max(shown.bones[b], 0)));
        for (++b; b < end && v + 2 < vertices.size(); ++b, v += 3)
            if (shown.bones[b] >= 0 && shown.bones[b] < static_cast<int>(bones.size()))
                corner += bones[shown.bones[b]].ToSkeleton({vertices[v], vertices[v + 1]}) * vertices[v + 2];
        // If the vertices run out early, this still skips to the next count.
        b = end;
        corners.push_back(corner);
    }
    return corners;
}

std::vector<Skeleton::Piece> Skeleton::Pieces() const {
    std::vector<Piece> pieces;
    for (int index : drawOrder) {
        const Slot& slot = slots[index];
        if (!slot.attachment || slot.attachment->kind == Attachment::Kind::BoundingBox) continue;
        const Attachment& shown = *slot.attachment;
        auto sprite = data.sprites.find(shown.sprite.empty() ? shown.name : shown.sprite);
        const Color tint = slot.color * shown.color * color;
        // A missing sprite or a fully transparent tint leaves nothing to draw.
        if (sprite == data.sprites.end() || tint.a <= 0) continue;
        Pixel pixel = Premultiplied(tint);
        if (slot.data->blend == SlotBlend::Additive) pixel.a = 0;  // premultiplied: adds its colour to what lies below
        const bool isRegion = shown.kind == Attachment::Kind::Region;
        static const std::vector<float> whole{0, 1, 1, 1, 1, 0, 0, 0};
        static const std::vector<uint16_t> quad{0, 1, 2, 2, 3, 0};
        const auto& uvs = isRegion ? whole : shown.uvs;
        const auto corners = Corners(slot);
        // Each corner needs two texture coordinates; a mesh with too few is left out.
        if (uvs.size() < corners.size() * 2) continue;
        Piece piece{&sprite->second, slot.data->blend, {}, isRegion ? quad : shown.triangles};
        const Rect& area = sprite->second.area;
        for (size_t i = 0; i < corners.size(); ++i) {
            Vec2 uv(uvs[i * 2], uvs[i * 2 + 1]);
            // The sprite lies turned by a quarter on the atlas, so (0, 0) is read at (1, 0) and
            // (1, 0) at (1, 1).
            if (sprite->second.isTurned) uv = {1 - uv.y, uv.x};
            piece.vertices.push_back(
                {{corners[i].x, corners[i].y, 0}, pixel, {area.x + uv.x * area.width, area.y + uv.y * area.height}});
        }
        // Pieces may be joined into one mesh, where a corner out of range would pick up a vertex
        // of another piece or none.
        if (std::ranges::any_of(piece.triangles, [&](auto corner) { return corner >= corners.size(); })) continue;
        pieces.push_back(std::move(piece));
    }
    return pieces;
}

}  // namespace engine
