/*
 * Steps the enabled figures once per frame and turns their poses into meshes. Step lets the tracks
 * pose the skeleton, raises Posed, computes the bones' places and marks the figure as moved.
 * Collect rebuilds the meshes only after such a mark and otherwise hands out the former ones.
 * Skeleton and tracks are made together by Initialize, which the other methods call when they need
 * them.
 */
#include "engine/skeleton/SkeletalAnimation.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"

namespace engine {

// Moves the figures of the scene in the animation step of a frame, in the order in which they were enabled.
class SkeletonStepper {
public:
    static void Add(SkeletalAnimation& figure) { Figures().emplace_back(figure); }
    static void Remove(SkeletalAnimation& figure) {
        // Only blanked, because the list may be being walked right now and erasing would shift the
        // figures behind this one. The walk erases the blanks at its end.
        for (auto& one : Figures())
            if (one == &figure) one = nullptr;
    }

private:
    static std::vector<Handle<SkeletalAnimation>>& Figures() {
        // Never destroyed, so figures disabled while the program's statics are torn down still
        // find it.
        static auto& figures = *new std::vector<Handle<SkeletalAnimation>>();
        return figures;
    }
    static inline On stepped{Application::Animation, [] {
                                 // A figure enabled during the walk is first stepped in the next
                                 // frame.
                                 const size_t count = Figures().size();  // the list may grow meanwhile
                                 for (size_t i = 0; i < count; ++i) {
                                     // A copy, since a reference into the list would dangle when a
                                     // handler enables a figure and the list reallocates.
                                     const Handle<SkeletalAnimation> figure = Figures()[i];
                                     if (!figure) continue;
                                     try {
                                         figure->Step(Clock::FrameTime());
                                     } catch (...) {
                                         // One failing figure does not keep the others from
                                         // moving.
                                         LogCurrentException("SkeletalAnimation");
                                     }
                                 }
                                 std::erase(Figures(), nullptr);
                             }};
};

void SkeletalAnimation::Initialize(bool overwrite) {
    if ((skeleton && !overwrite) || !data) return;
    skeleton = std::make_shared<Skeleton>(*data);
    tracks = std::make_shared<Tracks>(*data);
    skeleton->color = color;
    if (!skin.empty()) skeleton->SetSkin(skin);
    if (!animation.empty()) tracks->Set(0, animation, loops);
    hasMoved = true;
    Rebuilt.Raise();
}

Skeleton& SkeletalAnimation::GetSkeleton() {
    Initialize();
    if (!skeleton) throw std::logic_error("a SkeletalAnimation without data has no skeleton");
    return *skeleton;
}

Tracks& SkeletalAnimation::GetTracks() {
    GetSkeleton();
    return *tracks;
}

void SkeletalAnimation::Enabled() {
    Renderer::Enabled();
    SkeletonStepper::Add(*this);
}

void SkeletalAnimation::Disabled() {
    SkeletonStepper::Remove(*this);
    Renderer::Disabled();
}

void SkeletalAnimation::Step(float seconds) {
    Initialize();
    if (!skeleton || !data) return;
    // Handlers may make the skeleton anew, or destroy this.
    const Handle<SkeletalAnimation> self = this;
    // These copies keep the old skeleton and tracks alive to the end of the step if a handler
    // replaces them.
    const auto pose = skeleton;
    const auto playing = tracks;
    playing->Update(seconds * timeScale, *pose);
    if (self && !isPosing) {
        isPosing = true;
        try {
            Posed.Raise(*this);
        } catch (...) {
            // Left set, the flag would keep Posed from being raised for this figure again.
            if (self) isPosing = false;
            throw;
        }
        if (self) isPosing = false;
    }
    pose->UpdateWorld();
    if (self) hasMoved = true;
}

std::string SkeletalAnimation::AnimationName() const {
    const auto entry = tracks ? tracks->Current(0) : nullptr;
    return entry ? entry->animation->name : "";
}

void SkeletalAnimation::SetAnimationName(const std::string& name) {
    // Naming the animation already on the track does not start it anew.
    if (name == AnimationName()) return;
    if (name.empty()) {
        GetTracks().Clear(0);
    } else {
        GetTracks().Set(0, name, loops);
    }
}

Vec2 SkeletalAnimation::BonePosition(std::string_view name) {
    auto* bone = GetSkeleton().FindBone(name);
    return bone ? bone->origin : Vec2(0);
}

// Neighbours of one texture and blending share a mesh.
void SkeletalAnimation::BuildMeshes() {
    usedParts = 0;
    for (auto& piece : skeleton->Pieces()) {
        // Additive falls under Normal here, because Skeleton::Pieces has already written its
        // pixels with zero alpha.
        const Blend blend = piece.blend == SlotBlend::Multiply ? Blend::Multiply
                            : piece.blend == SlotBlend::Screen ? Blend::Screen
                                                               : Blend::Normal;
        Part* part = usedParts ? parts[usedParts - 1].get() : nullptr;
        // Only the last part is compared, since pieces must keep their drawing order: textures A,
        // A, B, A make three parts.
        if (!part || part->material->texture != piece.sprite->texture || part->material->blend != blend) {
            // Parts of earlier builds are used again; usedParts tells how many of them count now.
            if (usedParts == parts.size()) parts.push_back(std::make_unique<Part>());
            part = parts[usedParts++].get();
            if (!part->material) part->material = std::make_unique<Material>();
            part->material->texture = piece.sprite->texture;
            part->material->blend = blend;
            part->mesh.Clear();
        }
        const auto first = part->mesh.vertices.size();
        part->mesh.vertices.insert(part->mesh.vertices.end(), piece.vertices.begin(), piece.vertices.end());
        // Corners are numbered within their piece. After 4 vertices in the mesh, corner 0 becomes
        // index 4.
        for (auto corner : piece.triangles) part->mesh.indices.push_back(static_cast<uint16_t>(first + corner));
    }
}

void SkeletalAnimation::Collect(std::vector<Submesh>& submeshes) {
    if (!skeleton || !data) return;  // an unloaded figure draws nothing
    if (std::exchange(hasMoved, false)) BuildMeshes();
    for (size_t i = 0; i < usedParts; ++i) submeshes.push_back({&parts[i]->mesh, parts[i]->material.get()});
}

}  // namespace engine
