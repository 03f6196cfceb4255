#pragma once

// A template within a template: a dialog's frame, a button with a title, a user's picture. When the outer object is
// created, the instantiator copies the inner template below itself, and sets the fields of the copy's root components
// from its parameters.
//
//     {"class": "UIInstantiator", "Template": "UI/ButtonWithTitle",
//      "parameters": {"Title": "Play", "Clicked": "PlayClicked"}, "references": [{"name": "Clicked", "object": "/"}]}
//
//     auto& play = *playButton->GetInstance<ButtonWithTitle>();
//
// References are objects of the outer template, for the field of that name: the object, a component on it, or the
// receiver of a method.

#include "engine/base/Json.h"
#include "engine/scene/Object.h"
#include "game/ui/Names.h"

namespace engine {
class Template;
}

// A text field whose parameter is translated.
#define LOCALIZED MARK("Localized")

namespace ui {

// A field that takes a handler: its name is the parameter, its object the reference.
struct MethodReference {
    Handle<Object> receiver;
    std::string message;
    friend bool operator==(const MethodReference&, const MethodReference&) = default;
};

struct InstantiatorReference {
    FIELD() std::string name;
    FIELD() Handle<Object> object;
};

class COMPONENT() Instantiator : public Component {
public:
    FIELD() Handle<engine::Template> Template;
    FIELD() Json parameters;
    FIELD() std::vector<InstantiatorReference> references;
    FIELD() Handle<Object> instance;  // a field, so that a copy of the whole keeps the copy of its instance

    virtual void CreateInstance();  // in place of the present one
    void DestroyInstance();
    Object* GetInstance();  // made now if it is not there yet
    template <class T> T* GetInstance() {
        auto* object = GetInstance();
        return object ? object->Get<T>() : nullptr;
    }

    // Sets the fields that have one of these names. A value that does not fit throws; the others keep theirs.
    void ApplyParameters(const Json& values);
    Handle<Object> GetReference(std::string_view name) const;

protected:
    void AfterLoad() override;  // refuses parameters that the inner template can't take
    void Created() override {
        if (!instance) CreateInstance();
    }
    void Destroyed() override { DestroyInstance(); }
};

// On the root of an inner template that wants to know who made it.
class COMPONENT() InstantiatorTraits : public Component {
public:
    Handle<ui::Instantiator> Instantiator;
};

// Templates kept inside another one, to be copied by code: they never show, and nothing is made in them.
class COMPONENT() EmbeddedTemplates : public Component {
protected:
    void Created() override { GetObject().SetActive(false); }
    void Enabled() override { GetObject().SetActive(false); }
};

// The instance fills this element; an element without a size takes the instance's.
class COMPONENT() REQUIRES(ui::UIElement) UIInstantiator : public Instantiator {
public:
    FIELD() bool shouldStartDisabled = false;
    void CreateInstance() override;
};

}  // namespace ui
