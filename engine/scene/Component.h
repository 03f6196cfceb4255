#pragma once

// What an object does. A component class carries the mark COMPONENT(); its FIELD members are set by templates and
// copied with the object, all others start fresh.
//
//     class COMPONENT() Spinner : public Component {
//     public:
//         FIELD() float speed = 90;
//     protected:
//         void Update() override { … }
//     };
//
// Only overridden callbacks cost time. Created comes once, when the object is first active; Started once, before the
// first update. Every callback is guarded: what it throws is logged, and the frame goes on.

#include "engine/base/Event.h"
#include "engine/base/Handle.h"
#include "engine/scene/Transform.h"
#include "engine/types/Marks.h"
#include "engine/types/Type.h"

namespace engine {

class Object;

// The groups of late updates, in their order within a frame. Each reads what the ones before it have settled.
enum class Late {
    Movers,
    Cameras,
    TextLayout,
    ElementLayout,
    Followers,
    WidgetMeshes,
    SkeletonMeshes,
    Save,
    Flush,
    Count
};

class Component : public Tracked {
public:
    Component() = default;
    ~Component() override = default;

    Object& GetObject() const { return *object; }
    Transform& GetTransform() const;

    bool IsEnabled() const { return isEnabled; }
    void SetEnabled(bool enabled);
    bool IsActiveAndEnabled() const { return isRunning; }

    void DestroyComponent();  // at the end of the frame

    // For the cameras: some of them draws a renderer on the object, or none does any more.
    virtual void VisibilityChanged(bool) {}
    // For clips, and whoever else writes FIELD members by name: some of them have new values.
    virtual void FieldsChanged() {}
    // A number that clips may move though no FIELD holds it, such as a value of a material.
    virtual float* FindNumber(std::string_view) { return nullptr; }

protected:
    virtual void Created() {}
    virtual void Enabled() {}
    virtual void Started() {}
    virtual void FixedUpdate() {}
    virtual void Update() {}
    virtual void LateUpdate() {}
    virtual void FrameEnd() {}
    virtual void Disabled() {}
    virtual void Destroyed() {}
    virtual void FocusChanged(bool) {}
    virtual void PauseChanged(bool) {}
    virtual void Quitting() {}
    virtual void AfterLoad() {}  // the fields have been read; derives values, or throws and so refuses the template

private:
    friend class Object;
    friend class Scene;
    friend class Template;
    friend class TemplateReader;

    Object* object = nullptr;
    bool isEnabled = true;
    bool wasCreated = false, isRunning = false, wasStarted = false, isGone = false;
};

}  // namespace engine
