#include "game/views/spare/ButtonLayouts.h"

namespace views {

void ButtonRowLayout::Layout() {
    const auto buttons = GetChildElements(All);
    const auto count = static_cast<float>(buttons.size());
    const Vec2 whole = Element().Size();
    const float width = std::min({maxElementWidth, whole.x / count, (whole.x - elementSpacing * (count - 1)) / count});
    for (size_t i = 0; i < buttons.size(); ++i) {
        const float part = count > 1 ? static_cast<float>(i) / (count - 1) : 0.5f;
        buttons[i]->SetLocalPosition({(whole.x - width) * (part - 0.5f), 0});
        buttons[i]->SetSizeAndDoLayout({width, whole.y});
    }
}

void ButtonColumnLayout::Layout() {
    const auto buttons = GetChildElements(SortByName | NoDisabled);
    const Vec2 whole = Element().Size(), cell = whole / Vec2(1, std::max<size_t>(buttons.size(), 1));
    const auto fit = [](float size, float least, float most) {
        return most > 0 ? std::min(size, most) : std::max(size, least);
    };
    for (size_t i = 0; i < buttons.size(); ++i) {
        const float down = (static_cast<float>(i) + 0.5f) / static_cast<float>(buttons.size());
        const float aside = horizontalOffset.KeyCount() < 2 ? 0 : horizontalOffset.Evaluate(down);
        buttons[i]->SetLocalPosition({aside, whole.y * (0.5f - down)});
        buttons[i]->SetSizeAndDoLayout(
            {fit(cell.x, minElementSize.x, maxElementSize.x), fit(cell.y, minElementSize.y, maxElementSize.y)});
    }
}

}  // namespace views
