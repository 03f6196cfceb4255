/*
 * Copies an inner template below an outer object and writes parameters and references into the
 * components on the copy's root. After loading, the parameters are tried out against the template,
 * so that a value of the wrong kind shows up before anything is made. Creation then replaces the
 * present instance, resets its transform and applies the parameters; the UI variant also matches
 * the sizes of the two elements. The instance handle ties these steps together: while it is empty,
 * asking for the instance makes one.
 */
#include "game/ui/Instantiator.h"

#include "engine/base/Log.h"
#include "engine/scene/Fields.h"
#include "engine/scene/Template.h"
#include "engine/types/Tables.h"
#include "game/ui/Label.h"

namespace ui {

namespace {

constexpr int madeAtRunTime = 52;  // hide flags of what belongs to no scene file

// Registered during static initialization. A field of type Json takes the value as it stands,
// which is how "parameters" gets its raw object.
const bool json =
    engine::FieldReader::AddSpecial<Json>([](engine::FieldReader&, Json& value, const Json& json) { value = json; });

void SetHideFlags(Object& object) {
    object.hideFlags = madeAtRunTime;
    for (auto& child : object.Children()) SetHideFlags(*child);
}

// What a field of this type refers to on an object, or on the instance that an instantiator there has made.
void* FindOn(Object& object, const engine::Type& wanted) {
    // The object itself comes first, then its components in order, then the nested instance,
    // searched the same way. GetInstance makes that instance if need be, so a reference into it
    // doesn't depend on which object was created first.
    if (&wanted == &TypeOf<Object>) return &object;
    for (auto& component : object.Components())
        if (void* found = engine::Type::Of(*component).Cast(engine::Type::Whole(*component), wanted)) return found;
    auto* nested = object.Get<Instantiator>();
    auto* made = nested ? nested->GetInstance() : nullptr;
    return made ? FindOn(*made, wanted) : nullptr;
}

}  // namespace

void Instantiator::CreateInstance() {
    if (GetObject().FindAbove<EmbeddedTemplates>()) return;
    // Comes before the check of Template, so that an instantiator whose template was taken away
    // loses its old instance too.
    DestroyInstance();
    if (!Template) return;
    instance = Template->Create(&GetObject());
    instance->name = Template->Root().name + "_instance";
    instance->SetLayerBelow(GetObject().layer);
    SetHideFlags(*instance);
    instance->transform.SetLocalPosition({0, 0, 0});
    instance->transform.SetLocalRotation({1, 0, 0, 0});
    instance->transform.SetLocalScale(1);
    // Set before the parameters, so that a component told of its changed fields can already ask
    // who made it.
    if (auto* traits = instance->Get<InstantiatorTraits>()) traits->Instantiator = this;
    ApplyParameters(parameters);
}

void Instantiator::DestroyInstance() {
    // The handle is emptied first: whatever runs during Destroy finds no instance here, and a
    // second call does nothing.
    if (auto old = std::exchange(instance, nullptr)) old->Destroy();
}

Object* Instantiator::GetInstance() {
    if (!instance) CreateInstance();
    return instance.Get();
}

Handle<Object> Instantiator::GetReference(std::string_view name) const {
    auto found = std::ranges::find(references, name, &InstantiatorReference::name);
    // Where a name occurs twice, the first entry counts.
    return found == references.end() ? nullptr : found->object;
}

void Instantiator::AfterLoad() {
    if (!Template) return;
    engine::FieldReader reader("", &Template->Root());
    const Json& values = parameters;
    std::set<std::string_view> known;
    for (auto& component : Template->Root().Components())
        for (auto* member : engine::Type::Of(*component).Members()) {
            if (!member->Find("Field")) continue;
            known.insert(member->name);
            const Json& value = values[member->name];
            // Method names and fields with a reference are not read as plain values later either,
            // so there is nothing to try out.
            if (value.IsNull() || member->type == &TypeOf<MethodReference> || GetReference(member->name)) continue;
            // Read into a throwaway value; the template itself stays as it is.
            reader.ReadValue(*member->type, member->type->Create().get(), value);
        }
    for (auto& [name, value] : values.Entries())
        if (!known.contains(name)) reader.PassOver(value, fmt::format("'{}' has no field '{}'", Template->name, name));
}

void Instantiator::ApplyParameters(const Json& values) {
    if (!instance) return;
    engine::FieldReader reader("parameters of " + GetObject().Path(), instance.Get());
    reader.passesOver = true;  // AfterLoad has judged them
    std::set<std::string_view> used;
    // Goes by index and looks at the instance again each round, because FieldsChanged below runs a
    // component's own code, which may add components or destroy the instance.
    for (size_t i = 0; instance && i < instance->Components().size(); ++i) {
        Component& component = *instance->Components()[i];
        const engine::Type& type = engine::Type::Of(component);
        for (auto* member : type.Members()) {
            if (!member->Find("Field")) continue;
            const Json& value = values[member->name];
            const auto referred = GetReference(member->name);
            if (value.IsNull() && !referred) continue;
            used.insert(member->name);
            // The field may be declared in a base class, so the component is cast to the type that
            // owns it before writing.
            void* owner = type.Cast(engine::Type::Whole(component), *member->owner);
            if (member->type == &TypeOf<MethodReference>) {
                const MethodReference method{referred, value.Text()};
                member->Write(owner, &method);
            } else if (member->type == &TypeOf<std::string> && member->Find("Localized") && UILabel::Localize) {
                const std::string text = UILabel::Localize(value.Text());
                member->Write(owner, &text);
            } else {
                // Begins with a fresh value. If the referenced object has nothing of the wanted
                // type, that fresh value is what gets written.
                auto filled = member->type->Create();
                if (referred && member->type->GetKind() == engine::Type::Kind::Pointer) {
                    if (void* found = FindOn(*referred, member->type->Element()))
                        member->type->Operations().take(filled.get(), found);
                } else {
                    reader.ReadValue(*member->type, filled.get(), value);
                }
                member->Write(owner, filled.get());
            }
        }
        component.FieldsChanged();
    }
    // A name counts as used if at least one root component has such a field; the rest are logged
    // and creation goes on.
    for (auto& [name, _] : values.Entries())
        if (!used.contains(name))
            engine::LogWarning("'{}' has no field '{}' for the parameter of {}", Template ? Template->name : "", name,
                               GetObject().Path());
}

void UIInstantiator::CreateInstance() {
    Instantiator::CreateInstance();
    if (!instance) return;
    instance->SetActive(!shouldStartDisabled);
    auto* inner = GetElement(*instance);
    if (!inner) return;
    inner->autoSizing = UIAutoSizing::AllCorners;
    UIElement& outer = *GetElement(GetObject());
    // With an outer size of 200 x 60, a button of 100 x 40 becomes 200 x 60. Without a valid one,
    // the outer element becomes 100 x 40.
    if (outer.SizeIsValid()) {
        inner->SetSizeAndDoLayout(outer.Size());
    } else {
        outer.SetSize(inner->Size());
    }
}

}  // namespace ui
