/*
 * Removes emojis from typed text and answers two checks on a field's input.
 */
#include "game/ui/spare/InputChecks.h"

#include "game/foundation/Texts.h"

namespace ui {

void InputEmojiSanitizer::Sanitize() {
    // A field without typed text is not written to.
    if (!Field().Typed().empty()) Field().SetText(StripEmojis(Input()));
}

bool InputDefaultOrEmptyValidator::IsValid() const { return !Input().empty() && Input() != Field().DefaultValue(); }

bool InputEmailValidator::IsValid() const { return Input().contains('@') && Input().contains('.'); }

}  // namespace ui
