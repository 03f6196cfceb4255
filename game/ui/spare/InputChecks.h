/*
 * Small components that reach their input field through a common accessor base and plug into it as
 * a sanitizer or a validator. A validator pairs its test with the message for a failed one.
 */
#pragma once

// What may be typed into a field, beside it.

#include "game/ui/InputFields.h"

namespace ui {

class COMPONENT() InputEmojiSanitizer : public InputFieldAccessorBase, public IInputSanitizer {
public:
    void Sanitize() override;
};

// Text equal to the field's default counts as not filled in.
class COMPONENT() InputDefaultOrEmptyValidator : public InputFieldAccessorBase, public IInputValidator {
public:
    bool IsValid() const override;
    std::string GetErrorMessage() const override { return Field().DefaultValue() + " cannot be empty"; }
};

class COMPONENT() InputEmailValidator : public InputFieldAccessorBase, public IInputValidator {
public:
    bool IsValid() const override;
    std::string GetErrorMessage() const override { return "'" + Input() + "' Is not a valid email address"; }
};

}  // namespace ui
