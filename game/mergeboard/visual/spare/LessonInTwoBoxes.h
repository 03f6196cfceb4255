#pragma once

// For a lesson that stands beside what it is about: its words are in one of two boxes, left or right of its place.

#include "game/ui/Label.h"

namespace mergeboard {

using engine::Handle;
using engine::Object;

class COMPONENT() LessonInTwoBoxes : public engine::Component {
public:
    enum class Mode { Left, Right, Auto };  // the last: the one that reaches towards the middle
    FIELD() Handle<Object> leftBox, rightBox;
    FIELD() Handle<ui::UILabel> leftLabel, rightLabel;
    FIELD() std::string text;  // as it is: nobody translates it
    FIELD() Mode mode = Mode::Auto;

protected:
    void Started() override {
        for (auto& label : {leftLabel, rightLabel})
            if (label) label->SetText(text);
    }
    void Update() override {
        const bool isLeft = mode == Mode::Auto ? GetTransform().LocalPosition().x > 0 : mode == Mode::Left;
        if (leftBox) leftBox->SetActive(isLeft);
        if (rightBox) rightBox->SetActive(!isLeft);
    }
};

}  // namespace mergeboard
