#pragma once

// The one scene: all objects, and the lists by which their components are called.

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

namespace engine {

class Scene {
public:
    static const std::vector<std::unique_ptr<Object>>& Roots();
    static Object* Find(std::string_view path);  // "Root/child", also "child" anywhere for a single name
    template <class T> static std::vector<T*> FindAll(Inactive inactive = Inactive::Skip) {
        std::vector<T*> found;
        for (auto& root : Roots())
            for (auto* one : root->FindAllBelow<T>(inactive)) found.push_back(one);
        return found;
    }
    template <class T> static T* FindFirst() {
        auto all = FindAll<T>();
        return all.empty() ? nullptr : all.front();
    }

    // Counts through the whole scene, parents before children: what comes later lies on top.
    static int PlaceInHierarchy(const Object& object);

    // Everything that happened to a component, for those who bind services to the components of templates. Created
    // comes after all components of the copied tree have been created, and before the copying call returns.
    static Event<Component&> ComponentCreated, ComponentEnabled, ComponentStarted, ComponentDisabled,
        ComponentDestroyed;

    // The steps of a frame, for the application.
    static void FixedUpdate();
    static void Update();
    static void LateUpdate(Late phase);
    static void FrameEnd();
    static void StartPending();
    static void DestroyPending();
    static void SendFocus(bool focused);
    static void SendPause(bool paused);
    static void SendQuitting();

    static void Clear();  // destroys everything; for tests

private:
    friend class Component;
    friend class Object;
    friend class Template;
    static void Activate(Object& object);
    static void Activate(Component& added);
    static void Deactivate(Object& object);
    static void UpdateRunning(Component& component);
    static void End(Object& object);
    static void Forget(Component& component);
};

}  // namespace engine
