/*
 * Sets a text on a rich label in a fixed order: the sizes go back to their first values, the text
 * is set, and only then is it shrunk if asked. The first main size is remembered once, because the
 * label's own size is changed by the shrinking.
 */
#include "game/views/TaggedText.h"

#include "game/foundation/Localization.h"

namespace views {

void TaggedTextSetter::Created() {
    initialMainTextSize = Label().textSize;
    if (!textToAutoSet.empty()) SetTaggedText(L::Get(textToAutoSet), useResizing);
}

void TaggedTextSetter::SetTaggedText(const std::string& taggedText, bool resizes) {
    // The same text again changes nothing, so it also keeps the size it was shrunk to.
    if (Label().Text() == taggedText) return;
    if (!initialMainTextSize) initialMainTextSize = Label().textSize;
    RestoreSizes();
    Label().SetText(taggedText);
    if (resizes) ResizeToFit();
}

void TaggedTextSetter::RestoreSizes() {
    auto& styles = Label().tagStyles;
    for (auto& managed : managedTextStyles) {
        auto style = std::ranges::find(styles, managed.Tag, &TagStyle::Tag);
        if (style == styles.end()) {
            styles.push_back(managed);
        } else {
            // Only the size goes back; what else the label's style says stays.
            style->Size = managed.Size;
        }
    }
    if (Label().textSize != *initialMainTextSize) Label().SetTextSize(*initialMainTextSize);
}

void TaggedTextSetter::ResizeToFit() {
    constexpr float smallest = 1, tolerance = 1.01f;
    auto& label = Label();
    auto isTooHigh = [&] {
        float height = 0;
        for (auto& line : label.LabelLines()) {
            float highest = 0;
            for (auto& part : line)
                if (part) highest = std::max(highest, part->Size().y);
            height += highest;
        }
        // A label 60 high lets lines of 30 and 30.5 pass, as the limit is 60.6; 30 and 32 are too
        // high.
        return height > label.Size().y * tolerance;
    };
    auto canShrink = [&] {
        return label.textSize > smallest &&
               std::ranges::all_of(label.tagStyles, [](auto& style) { return style.Size > smallest; });
    };
    // Main text and tags lose one unit each per round, so 24 and 40 become 23 and 39. It ends as
    // soon as one of them is down to 1, even if the text is still too high.
    while (label.sizingMode == MultiLabelSizingMode::WordWrap && isTooHigh() && canShrink()) {
        for (auto& style : label.tagStyles) --style.Size;
        label.SetTextSize(label.textSize - 1);
    }
}

}  // namespace views
