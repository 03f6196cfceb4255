#pragma once

// Puts one text after the other into the same rich label: sizes begin anew each time, tags keep their styles, and a text
// that is too high for the label shrinks until it fits.
//
//     {"class": "UIMultiLabel", "sizingMode": "WordWrap", …}, {"class": "TaggedTextSetter",
//      "managedTextStyles": [{"Tag": "big", "Size": 40}]}
//
//     setter.SetTaggedText(L::Get("Merge two <big>seeds</big>."), true);

#include "game/views/MultiLabel.h"

namespace views {

class COMPONENT() REQUIRES(views::UIMultiLabel) TaggedTextSetter : public Component {
public:
    FIELD() std::vector<TagStyle> managedTextStyles;
    FIELD() std::string textToAutoSet;  // translated, when the component is created
    FIELD() bool useResizing = false;   // for that text

    UIMultiLabel& Label() const { return *GetObject().Get<UIMultiLabel>(); }
    void SetTaggedText(const std::string& taggedText, bool resizes);

protected:
    void Created() override;

private:
    void RestoreSizes();
    void ResizeToFit();
    std::optional<float> initialMainTextSize;
};
using TaggedTextAutoSetter = TaggedTextSetter;
using LocalizedTaggedTextAutoSetter = TaggedTextSetter;

}  // namespace views
