#pragma once

// The levels of a collection on screen, to pick from. What follows is for who shows it; the console's `levels` lists them too.
//
//     view.Initialize("Main", [&](const levelplay::LevelProxy& level) { … });    // he has tapped this one

#include "game/levelplay/Levels.h"
#include "game/ui/Label.h"
#include "game/ui/Widget.h"
#include "game/ui/spare/VirtualList.h"
#include "game/views/View.h"

namespace devtools {

class COMPONENT() LevelTestingItem : public engine::Component {
public:
    FIELD() Handle<ui::UIWidget> icon;  // its colour says how hard the level is
    FIELD() Handle<ui::UILabel> title, levelNumber;
    FIELD() engine::Color collectionColor;  // of a group of levels, which has no number
    BUTTON(OnClick) engine::Event<> Clicked;
    void Initialize(const levelplay::LevelProxy& level) const;
};

class COMPONENT() LevelTestingView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UIVirtualListPanel> itemVirtualList;
    FIELD() Handle<engine::Template> cellTemplate;
    BUTTON(ButtonCloseClicked) engine::Event<> OnButtonClose;
    void Initialize(const std::string& collection, std::function<void(const levelplay::LevelProxy&)> chosen);

private:
    std::map<engine::Object*, engine::On> clicks;  // by cell: each shows one level after another
};

}  // namespace devtools
