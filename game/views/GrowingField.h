#pragma once

// A field as high as what is written in it, so that a long letter can be read while it is written. It grows upwards, over what
// is there:
//
//     field words "Your message" 0,0 428x84 text.multiLine=true text.textHeight=28 +GrowingField

#include "engine/scene/Object.h"
#include "game/ui/Names.h"

namespace views {

class COMPONENT() REQUIRES(ui::UIElement) GrowingField : public engine::Component {
public:
    FIELD() int mostLines = 10;  // what is longer is written smaller

protected:
    void Update() override;

private:
    std::string fitted;
    float plainHeight = 0;  // as its template has it
};

}  // namespace views
