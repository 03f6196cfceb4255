#pragma once

// Text that the player writes. A field is a label whose authored text is its placeholder; its button calls "OnSelected"
// on it. The form opens the keyboard for the field that was tapped and copies into it what is typed.
//
//     {"class": "InputField", "Id": "name", "characterLimit": 20}
//
//     if (!form.IsInputValid()) return error.SetText(form.GetErrorMessage());
//     CreateTeam(form.GetValues()["name"]);

#include "engine/scene/Object.h"
#include "game/ui/Names.h"

namespace engine {
class TextEntry;
}

namespace ui {

class COMPONENT() REQUIRES(ui::UILabel) InputField : public Component {
public:
    FIELD() std::string Id;
    FIELD() int characterLimit = -1;  // not positive: none
    FIELD() Handle<Object> caret;     // both there while it is written in
    FIELD() Handle<Object> focus;

    Event<InputField&> Selected;

    UILabel& Label() const;
    const std::string& DefaultValue() const;  // the placeholder
    const std::string& Text() const;
    std::string Typed() const { return isTyped ? Text() : ""; }  // by the player, be it the placeholder's word
    void SetText(const std::string& text);
    void Select();    // an untouched field becomes empty,
    void Deselect();  // an empty one shows its placeholder again
    void SetIsWritten(bool written);
    bool IsWritten() const { return isWritten; }  // the player is at it

    HANDLER void OnSelected(UIEvent) { Selected.Raise(*this); }

protected:
    void Created() override { wasShown = true; }
    void LateUpdate() override;

private:
    mutable std::optional<std::string> defaultValue;
    bool wasShown = false, isWritten = false;
    bool isTyped = false;  // else its text is the placeholder
};

// Beside a field; all of a field's sanitizers run before its validators are asked.
class InputFieldAccessorBase : public Component {
public:
    InputField& Field() const { return *GetObject().Get<InputField>(); }
    std::string Input() const;  // without white space around it
};

class IInputSanitizer {
public:
    virtual ~IInputSanitizer() = default;
    virtual void Sanitize() = 0;
};

class IInputValidator {
public:
    virtual ~IInputValidator() = default;
    virtual bool IsValid() const = 0;
    virtual std::string GetErrorMessage() const = 0;
};

// Between a view and the keyboard.
class COMPONENT() KeyboardHandler : public Component {
public:
    Event<const std::string&> Done, Input, Cancelled;  // Input each frame while it is open
    bool WasLeft = false;                              // Cancelled, because he has gone on to something else

    bool Multiline = true;
    int CharacterLimit = 0;

    void Show(const std::string& input);
    void Hide();  // so does a tap anywhere
    const std::string& GetInput() const { return inputText; }

protected:
    void Update() override;
    void Disabled() override { Hide(); }

private:
    std::shared_ptr<engine::TextEntry> keyboard;
    std::string inputText;
};

class COMPONENT() REQUIRES(ui::KeyboardHandler) InputFieldsForm : public Component {
public:
    FIELD() std::vector<Handle<InputField>> fields;
    FIELD() bool hasSeveralLines = false;   // Return begins a new one
    FIELD() bool forgetsCancelled = false;  // what stood there before comes back; else what is typed stays

    Event<> Selected;  // a field was tapped
    Event<const std::string&> InputChanged, Submit;

    void SetFieldValues(const std::map<std::string, std::string>& valuesById);
    std::map<std::string, std::string> GetValues() const;
    bool IsInputValid();
    bool IsInputValid(const std::string& id);
    std::string GetErrorMessage() const;  // a line for each failing validator

protected:
    void Started() override;

private:
    void Select(InputField& field);
    void Leave();
    void Take(const std::string& text);

    Handle<InputField> currentSelected;
    std::string before;  // in that field, when he began to write
    std::vector<On> subscriptions;
};

}  // namespace ui
