#include "game/views/spare/TaggedText.h"

#include "game/foundation/Localization.h"

namespace views {

void TaggedTextSetter::Created() {
    initialMainTextSize = Label().textSize;
    if (!textToAutoSet.empty()) SetTaggedText(L::Get(textToAutoSet));
}

void TaggedTextSetter::SetTaggedText(const std::string& taggedText) {
    auto& label = Label();
    if (label.Text() == taggedText) return;
    for (auto& managed : managedTextStyles) {
        auto style = std::ranges::find(label.tagStyles, managed.Tag, &TagStyle::Tag);
        if (style == label.tagStyles.end()) {
            label.tagStyles.push_back(managed);
        } else {
            style->Size = managed.Size;
        }
    }
    if (initialMainTextSize && label.textSize != *initialMainTextSize) label.SetTextSize(*initialMainTextSize);
    label.SetText(taggedText);
}

}  // namespace views
