#pragma once

// A tree of objects authored as text, from which scenes and views are copied:
//
//     auto& view = Create<OutOfLivesView>("Lives/OutOfLivesView");
//
// The loaded template is shared and inert: no callback runs in it, and what is changed in it shows in later copies.
//
//     {"name": "LivesButton", "position": [0, 40, 0],
//      "components": [{"class": "UIElement", "size": [120, 60]},
//                     {"class": "UIButton", "receiver": "/", "methodName": "OpenShop"}],
//      "children": [{"name": "icon", "components": [{"class": "UISprite", "sprite": "Life"}]}]}
//
// Objects: name, layer, active, hideFlags, position, angles, scale (a number or three). Components: class, enabled, and
// their fields as Fields.h has them. "extends": "Path" starts from another template: components of one class and
// children of one name are merged, the rest is added, "remove": true drops one. A component of unknown class leaves a
// MissingComponent in its place.
//
// Outline.h has a shorter form, for screens above all.

#include "engine/base/Asset.h"
#include "engine/base/Json.h"
#include "engine/scene/Object.h"

namespace engine {

class COMPONENT() MissingComponent : public Component {
public:
    std::string className;
};

class Template : public Asset {
public:
    ~Template() override;

    Object& Root() const { return *root; }
    Object& Create(Object* parent = nullptr) const { return CopyTree(*root, parent, nullptr); }
    template <class T> T& Create(Object* parent = nullptr) const {  // the component of its root; throws without it
        if (!root->Get<T>()) FailWithout(TypeOf<T>);
        return *Create(parent).Get<T>();
    }

    static const Template& At(std::string_view path);  // throws if there is none
    static std::unique_ptr<Template> Read(const Json& json, const std::string& file);
    // What is authored at this path, with all that it extends; none if nothing is.
    static std::optional<Json> Source(const std::string& path);
    static std::unique_ptr<Template> Make(std::string name);  // an empty one, to be filled by code

    // Reads all loaded templates of the resources again; what has been made of them stays as it is. Gives their number.
    static size_t ReadAllAnew();

    // Copies an object of the scene or of a template, with all below it. `place` is called before any callback.
    static Object& CopyTree(const Object& source, Object* parent, const std::function<void(Object&)>& place);

private:
    [[noreturn]] void FailWithout(const Type& component) const;
    std::unique_ptr<Object> root;
    std::string file;
};

// A copy of the template at this path; throws if there is none.
Object& Create(std::string_view path, Object* parent = nullptr);
template <class T> T& Create(std::string_view path, Object* parent = nullptr) {
    return Template::At(path).Create<T>(parent);
}

}  // namespace engine
