#pragma once

// A scene object: a name, a place among others, and components.
//
//     Object& lamp = Object::Create("Lamp", &room);
//     lamp.Add<Light>().strength = 2;
//     if (auto* button = lamp.FindBelow<IClickable>()) …          // by class or by interface
//     Object& second = lamp.Copy(&room);                          // fields as they are now, all else fresh
//     lamp.Destroy();                                             // gone, with all below it, at the end of this frame
//
// Hold objects and components by Handle; a plain reference must not outlive the call.

#include "engine/scene/Component.h"

namespace engine {

enum class Keep { Local, World };
enum class Inactive { Skip, Include };

class Object : public Tracked {
public:
    static Object& Create(std::string name, Object* parent = nullptr);
    ~Object() override;

    std::string name;
    int layer = 0;  // 0 to 31; cameras choose what they draw by it
    int hideFlags = 0;
    const int id;  // never used again

    Transform transform{*this};

    Object* Parent() const { return parent; }
    const std::vector<std::unique_ptr<Object>>& Children() const { return children; }
    void SetParent(Object* to, Keep keep);
    int SiblingIndex() const;
    void SetSiblingIndex(int index);
    bool IsBelow(const Object& other) const;         // or is it
    Object* FindChild(std::string_view path) const;  // "a/b"
    Object* FindAnywhereBelow(std::string_view name) const;
    std::string Path() const;
    void SetLayerBelow(int layer);  // this object and all below it

    bool IsActive() const { return isActive; }  // its own flag
    bool IsActiveInHierarchy() const { return isLive; }
    void SetActive(bool active);

    template <class T> T& Add() {
        return static_cast<T&>(Add(TypeOf<T>, [] { return static_cast<Component*>(new T()); }));
    }
    Component& Add(const Type& type);
    const std::vector<std::unique_ptr<Component>>& Components() const { return components; }

    template <class T> T* Get() const {
        for (auto& component : components)
            if (auto* found = dynamic_cast<T*>(component.get()); found && !component->isGone) return found;
        return nullptr;
    }
    template <class T> std::vector<T*> GetAll() const {
        std::vector<T*> found;
        Collect(found);
        return found;
    }
    template <class T> T* FindBelow(Inactive inactive = Inactive::Skip) const {  // this object first, then depth first
        if (!isLive && !isTemplate && inactive == Inactive::Skip) return nullptr;
        if (auto* found = Get<T>()) return found;
        for (auto& child : children)
            if (auto* found = child->FindBelow<T>(inactive)) return found;
        return nullptr;
    }
    template <class T> std::vector<T*> FindAllBelow(Inactive inactive = Inactive::Skip) const {
        std::vector<T*> found;
        CollectBelow(found, inactive);
        return found;
    }
    template <class T> T* FindAbove() const {  // this object first
        for (auto* object = this; object; object = object->parent)
            if (auto* found = object->Get<T>()) return found;
        return nullptr;
    }

    Object& Copy(Object* newParent = nullptr) const;
    Object& Copy(const Vec3& position, const Quaternion& rotation) const;

    void Destroy(float afterSeconds = 0);
    void DestroyNow();
    void DestroyChildren();
    bool IsGone() const { return isGone; }  // asked to be destroyed

    // Calls the marked HANDLER or BUTTON of that name on every component, disabled ones too. A handler without
    // parameter takes any message. True if there was one.
    template <class... A> bool Send(std::string_view message, A... argument) {
        void* addresses[] = {static_cast<void*>(&argument)..., nullptr};
        const Type* types[] = {&TypeOf<A>..., nullptr};
        return SendMessage(message, addresses[0], types[0]);
    }
    template <class... A> void Broadcast(std::string_view message, A... argument) {
        Handle<Object> self = this;
        Send(message, argument...);
        for (size_t i = 0; self && i < children.size(); ++i) children[i]->Broadcast(message, argument...);
    }

    bool IsTemplate() const { return isTemplate; }

private:
    friend class Component;
    friend class Scene;
    friend class Template;
    friend class TemplateReader;
    friend class Transform;

    Object(std::string name, Object* parent, bool isTemplate);
    Component& Add(const Type& type, const std::function<Component*()>& make);
    bool SendMessage(std::string_view message, void* argument, const Type* type);
    std::unique_ptr<Object> TakeFromParent();

    template <class T> void Collect(std::vector<T*>& found) const {
        for (auto& component : components)
            if (auto* one = dynamic_cast<T*>(component.get()); one && !component->isGone) found.push_back(one);
    }
    template <class T> void CollectBelow(std::vector<T*>& found, Inactive inactive) const {
        if (!isLive && !isTemplate && inactive == Inactive::Skip) return;
        Collect(found);
        for (auto& child : children) child->CollectBelow(found, inactive);
    }

    Object* parent;
    std::vector<std::unique_ptr<Object>> children;
    std::vector<std::unique_ptr<Component>> components;
    bool isActive = true, isLive = false, isGone = false;
    const bool isTemplate;
    int place = 0;  // in the hierarchy, while nothing in it changes
    static inline bool hierarchyChanged = true;
};

}  // namespace engine
