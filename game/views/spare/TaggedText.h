#pragma once

// Puts one text after the other into the same rich label: whatever was changed on it for the one before, sizes begin
// anew, and the tags have their styles. The label itself makes the text fit.
//
//     {"class": "UIMultiLabel", …}, {"class": "TaggedTextSetter", "managedTextStyles": [{"Tag": "big", "Size": 40}]}
//
//     setter.SetTaggedText(L::Get("Merge two <big>seeds</big>."));

#include "game/views/MultiLabel.h"

namespace views {

class COMPONENT() REQUIRES(views::UIMultiLabel) TaggedTextSetter : public Component {
public:
    FIELD() std::vector<TagStyle> managedTextStyles;
    FIELD() std::string textToAutoSet;  // translated, when the component is created

    UIMultiLabel& Label() const { return *GetObject().Get<UIMultiLabel>(); }
    void SetTaggedText(const std::string& taggedText);

protected:
    void Created() override;

private:
    std::optional<float> initialMainTextSize;
};

}  // namespace views
