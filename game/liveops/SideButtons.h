#pragma once

// The columns of feature buttons at the edges of the home screen: what registers gets a place, however many there are.
//
//     object Left -258,19 106x768 autoSizing="LeftAnchor TopAnchor" +SideButtonsLayoutWithDoubleColumns
//         +FoldingButtons areas=[./features] more=./more shelf=/Shelf
//
// On a low screen a column has fewer places. When there are more buttons than places, the last place becomes an arrow
// with their number; it opens a shelf with the rest. One that comes later than the column slides in from beyond
// the edge; one that goes slides out, and then the others close up.

#include "engine/scene/Curve.h"
#include "game/foundation/FiberRunner.h"
#include "game/liveops/ButtonAreas.h"
#include "game/ui/Layouts.h"

namespace analytics {
class IAnalytics;
}

namespace liveops {

// One column of a fixed number of rows, and further ones beside it as needed. Whatever is active is placed, in order.
class COMPONENT() SideButtonsLayoutWithDoubleColumns : public ui::UILayout {
public:
    FIELD() int maxNumberOfRows = 0;
    FIELD() int paddingBetweenColumns = 0;
    FIELD() bool secondColumnIsToRightOfTheFirst = true;
    FIELD() bool overFlowFromTop = false;            // the first buttons go to the second column, if there are just two
    FIELD() int maximumNumberOfVisibleElements = 0;  // the others are switched off; below 1: none
    FIELD() bool alwaysShowNonSkeletalsAtMaxSize = false;
    FIELD() Vec2 maxElementSize{0, 0};  // 0: no bound

    static inline Event<const std::string&, int> CapacityExceeded;  // category, and how many there were
    void Layout() override;

private:
    Vec2 PlaceOf(int index, int count) const;
    void Trim();
};

// Tells the developers of buttons that nobody can reach.
struct ButtonCapacityReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
    } needs;
    On exceeded{SideButtonsLayoutWithDoubleColumns::CapacityExceeded,
                [this](const std::string& category, int count) { Tell(category, count); }};
    void Tell(const std::string& category, int count) const;
};

class COMPONENT() REQUIRES(liveops::SideButtonsLayoutWithDoubleColumns) FoldingButtons : public Component {
public:
    FIELD() std::vector<Handle<ButtonArea>> areas;  // whose buttons it takes; earlier ones come first
    FIELD() Handle<Object> more;                    // takes the last place
    FIELD() Handle<ui::UILabel> moreAmount;
    FIELD() Handle<Object> shelf;
    FIELD() Handle<SideButtonsLayoutWithDoubleColumns> shelfItems;
    FIELD() float above = 77;  // what the column leaves free of its view, in units
    FIELD() float below = 150;
    FIELD() Handle<ui::UIElement> neighbour;  // what stands right below it on some maps: it ends above that
    FIELD() int mostPlaces = 6;
    FIELD() Handle<ui::UIElement> guest;  // what comes for a moment, at the column's lower end if it has to
    FIELD() float animTime = 0.3f;        // of a slide
    FIELD() engine::Curve animCurve;      // of one that comes, from 0 to 1; who goes takes the same way back

    HANDLER void MoreClicked() { Open(!IsOpen()); }
    bool IsOpen() const { return isOpen; }
    int Places() const { return places; }
    void LetGo(ButtonAreaButton& button);  // of this column: it is none any more, and soon gone

protected:
    void Created() override { Open(false); }
    void Update() override;

private:
    struct Button {
        Handle<Object> object;
        size_t area;
        int place = 0;
    };
    bool Measure();
    bool Gather();
    void Fold();
    void ArrangeShelf(int count);
    void Open(bool open);
    void Unfold();
    void MakeRoom();
    float WayOut() const;  // to beyond the edge
    Routine<> SlideIn(Handle<Object> button);
    SideButtonsLayoutWithDoubleColumns& Column() const {
        return *GetObject().Get<SideButtonsLayoutWithDoubleColumns>();
    }

    bool isOpen = false;
    float unfolded = 0;                         // the part of the shelf that is there
    float aside = 0;                            // how far those have gone that stand where the guest is
    int places = 0, openedAt = 0, closeIn = 0;  // frames
    std::vector<Button> buttons;
    std::vector<Handle<Object>> shown;  // those of them that want to be seen
    bool hasGathered = false;           // what was there before the column needs no slide
    Handle<Object> leaving;             // the latest one; it still has its place
    FiberRunner slides;
};

}  // namespace liveops
