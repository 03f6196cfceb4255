#include "game/views/GrowingField.h"

#include "engine/base/Text.h"
#include "game/ui/InputFields.h"
#include "game/ui/Label.h"
#include "game/ui/Text.h"

namespace views {

void GrowingField::Update() {
    const auto& label = GetObject().FindBelow<ui::InputField>()->Label();
    if (plainHeight > 0 && label.text == fitted) return;
    fitted = label.text;
    auto& element = *ui::GetElement(GetObject());
    const Vec2 before = element.Size();
    if (plainHeight == 0) plainHeight = before.y;

    const float lineHeight = label.textHeight + 2, frame = before.y - label.Size().y;
    const auto wrapped = label.UsedFont()->WordWrapText(engine::ToUtf16(fitted), label.Size().x, label.textHeight);
    const auto lines = std::min<ptrdiff_t>(std::ranges::count(wrapped, u'\n') + 1, mostLines);
    const float height = std::max(plainHeight, frame + lineHeight * static_cast<float>(lines));
    element.SetSizeAndDoLayout({before.x, height});
    element.SetLocalPosition(Vec2(GetTransform().LocalPosition()) + Vec2(0, (height - before.y) / 2));
}

}  // namespace views
