#pragma once

// The number of a day in one of several looks: one for later seasons of the story, one for Japanese and Korean, and the usual one.
// Each is an object with a label; those that don't suit are hidden.
//
//     object day +ChapterNumberSwitcher defaultChapterPivot=./plain laterSeasonsPivot=./gold laterSeasonsStartChapter=60

#include "engine/scene/Component.h"
#include "game/ui/Names.h"

namespace story {

class COMPONENT() ChapterNumberPivot : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> label;
    virtual void SetChapterNumberAndTitle(const std::string& title, int number);
};
class COMPONENT() ChapterNumberPivotWithTitle : public ChapterNumberPivot {
public:
    void SetChapterNumberAndTitle(const std::string& title, int number) override;
};

class COMPONENT() ChapterNumberSwitcher : public engine::Component {
public:
    FIELD() Handle<ChapterNumberPivot> defaultChapterPivot;
    FIELD() Handle<ChapterNumberPivot> asianChapterPivot;
    FIELD() Handle<ChapterNumberPivot> laterSeasonsPivot;
    FIELD() int laterSeasonsStartChapter = 0;  // 0: never
    void SetChapterNumberAndTitle(const std::string& title, int number);
};

}  // namespace story
