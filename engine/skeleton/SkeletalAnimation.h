#pragma once

// A figure with bones in the scene. It moves in the animation step of each frame; nothing more has to be done than
//
//     {"class": "SkeletalAnimation", "data": "Skeletons/Odrin", "animation": "Idle", "loops": true}
//
//     auto wave = figure.GetTracks().Set(0, "Wave", false);
//
// To show a new pose within this very frame: set it, GetSkeleton().SetToSetupPose(), Step(0).

#include "engine/render/Renderer.h"
#include "engine/skeleton/Tracks.h"

namespace engine {

class COMPONENT() SkeletalAnimation : public Renderer {
public:
    FIELD() Handle<SkeletonData> data;
    FIELD() std::string skin;       // at first
    FIELD() std::string animation;  // at first, on track 0
    FIELD() bool loops = true;
    FIELD() float timeScale = 1;
    FIELD() Color color;  // tints the whole figure at first

    // Skeleton and tracks are made when the object is created, or earlier when asked for.
    void Initialize(bool overwrite = false);
    bool IsValid() const { return skeleton != nullptr; }
    Skeleton& GetSkeleton();
    Tracks& GetTracks();
    Event<> Rebuilt;  // bones and slots found before are gone

    void Step(float seconds);  // also done each frame
    // After the animations, before the bones' places are computed. A handler may set times and Step(0), which does not
    // run the handlers again.
    Event<SkeletalAnimation&> Posed;

    std::string AnimationName() const;               // on track 0; empty if none
    void SetAnimationName(const std::string& name);  // plays it; empty: clears the track

    Vec2 BonePosition(std::string_view bone);  // in this object's space; 0, 0 if there is none

    void Collect(std::vector<Submesh>& submeshes) override;

protected:
    void Created() override { Initialize(); }
    void Enabled() override;
    void Disabled() override;

private:
    friend class SkeletonStepper;
    void BuildMeshes();

    std::shared_ptr<Skeleton> skeleton;
    std::shared_ptr<Tracks> tracks;
    struct Part {
        Mesh mesh;
        std::unique_ptr<Material> material;
    };
    std::vector<std::unique_ptr<Part>> parts;
    size_t usedParts = 0;
    bool isPosing = false, hasMoved = true;
};

}  // namespace engine
