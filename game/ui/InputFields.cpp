#include "game/ui/InputFields.h"

#include "engine/base/Clock.h"
#include "engine/base/Text.h"
#include "engine/input/Input.h"
#include "engine/input/TextEntry.h"
#include "game/foundation/Texts.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"

namespace ui {

// ---- A field ----

UILabel& InputField::Label() const { return *GetObject().Get<UILabel>(); }
const std::string& InputField::Text() const { return Label().text; }

const std::string& InputField::DefaultValue() const {
    if (defaultValue) return *defaultValue;
    // A label translates its text when it first comes on screen. What is written here before that is the player's.
    UILabel& label = Label();
    if (!wasShown && !std::exchange(label.dontLocalize, true) && UILabel::Localize)
        label.text = UILabel::Localize(label.text);
    return *(defaultValue = label.text);
}

void InputField::SetText(const std::string& text) {
    DefaultValue();
    Label().SetText(characterLimit > 0 ? engine::FirstCharacters(text, characterLimit) : text);
    isTyped = !text.empty();
}

void InputField::Select() {
    if (!isTyped) SetText("");
}
void InputField::Deselect() {
    if (Text().empty()) Label().SetText(DefaultValue());
}

void InputField::SetIsWritten(bool written) {
    isWritten = written;
    if (focus) focus->SetActive(written);
    if (caret && !written) caret->SetActive(false);
}

void InputField::LateUpdate() {
    constexpr float placeholderAlpha = 0.72f;  // nobody takes it for what he has written
    Label().SetAlpha(isTyped ? 1 : placeholderAlpha);
    if (!isWritten || !caret) return;
    caret->SetActive(std::fmod(engine::Clock::RealTime(), 1.0) < 0.6);
    caret->transform.SetLocalPosition({Label().EndOfText() + Vec2(2, 0), caret->transform.LocalPosition().z});
}

std::string InputFieldAccessorBase::Input() const { return std::string(foundation::Trim(Field().Text())); }

// ---- The keyboard ----

void KeyboardHandler::Show(const std::string& input) {
    inputText = input;
    keyboard = engine::TextEntry::Open(input, {.multiLine = Multiline, .characterLimit = CharacterLimit});
}

void KeyboardHandler::Hide() {
    if (keyboard) keyboard->Close();
}

void KeyboardHandler::Update() {
    using Status = engine::TextEntry::Status;
    if (!keyboard) return;
    // The tap that opened it was a click: it went down in an earlier frame.
    if (engine::Input::MouseWentDown()) Hide();
    auto shown = keyboard;
    inputText = shown->Text();
    const std::string text = inputText;
    Handle<KeyboardHandler> self = this;
    Input.Raise(text);
    if (!self || keyboard != shown || shown->IsActive()) return;
    keyboard = nullptr;
    WasLeft = shown->GetStatus() == Status::LostFocus;
    (shown->GetStatus() == Status::Done ? Done : Cancelled).Raise(text);
}

// ---- The form ----

void InputFieldsForm::Started() {
    for (auto& field : fields) {
        if (!field) continue;
        field->DefaultValue();
        subscriptions.emplace_back(field->Selected, [this](InputField& tapped) { Select(tapped); });
    }
    auto& keyboard = *GetObject().Get<KeyboardHandler>();
    keyboard.Multiline = hasSeveralLines;
    subscriptions.emplace_back(keyboard.Input, [this](const std::string& text) { Take(text); });
    subscriptions.emplace_back(keyboard.Cancelled, [this, &keyboard](const std::string& text) {
        Take(forgetsCancelled && !keyboard.WasLeft ? before : text);
        Leave();
    });
    subscriptions.emplace_back(keyboard.Done, [this](const std::string& text) {
        Leave();
        Submit.Raise(text);
    });
}

void InputFieldsForm::Leave() {
    if (!currentSelected) return;
    currentSelected->Deselect();
    currentSelected->SetIsWritten(false);
}

void InputFieldsForm::Select(InputField& field) {
    if (currentSelected != &field) Leave();
    currentSelected = field;
    field.Select();
    field.SetIsWritten(true);
    before = field.Text();
    auto& keyboard = *GetObject().Get<KeyboardHandler>();
    keyboard.CharacterLimit = std::max(field.characterLimit, 0);
    keyboard.Show(field.Text());
    Selected.Raise();
}

void InputFieldsForm::Take(const std::string& text) {
    if (!currentSelected || currentSelected->Text() == text) return;
    currentSelected->SetText(text);
    InputChanged.Raise(text);
}

void InputFieldsForm::SetFieldValues(const std::map<std::string, std::string>& valuesById) {
    for (auto& field : fields)
        if (auto value = field ? valuesById.find(field->Id) : valuesById.end(); value != valuesById.end())
            field->SetText(value->second);
}

std::map<std::string, std::string> InputFieldsForm::GetValues() const {
    std::map<std::string, std::string> values;
    for (auto& field : fields)
        if (field) values[field->Id] = field->Text();
    return values;
}

namespace {
void Sanitize(const InputField& field) {
    for (auto* sanitizer : field.GetObject().GetAll<IInputSanitizer>()) sanitizer->Sanitize();
}
bool IsValid(const InputField& field) {
    return std::ranges::all_of(field.GetObject().GetAll<IInputValidator>(), &IInputValidator::IsValid);
}
}  // namespace

bool InputFieldsForm::IsInputValid() {
    for (auto& field : fields)
        if (field) Sanitize(*field);
    return std::ranges::all_of(fields, [](auto& field) { return !field || IsValid(*field); });
}

bool InputFieldsForm::IsInputValid(const std::string& id) {
    auto field = std::ranges::find_if(fields, [&](auto& one) { return one && one->Id == id; });
    if (field == fields.end()) return false;
    Sanitize(**field);
    return IsValid(**field);
}

std::string InputFieldsForm::GetErrorMessage() const {
    std::string message;
    for (auto& field : fields)
        if (field)
            for (auto* validator : field->GetObject().GetAll<IInputValidator>())
                if (!validator->IsValid()) message += validator->GetErrorMessage() + "\n";
    return message;
}

}  // namespace ui
