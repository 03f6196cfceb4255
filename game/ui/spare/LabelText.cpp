/*
 * Passes reads and writes on to the UILabel of the same object and keeps no text itself.
 */
#include "game/ui/spare/LabelText.h"

#include "game/ui/Label.h"

namespace ui {

std::string LabelText::Text() const { return GetObject().Get<UILabel>()->text; }

void LabelText::SetText(const std::string& text) { GetObject().Get<UILabel>()->SetText(text); }

}  // namespace ui
