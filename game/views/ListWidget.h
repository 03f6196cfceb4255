#pragma once

// A list that is refreshed while somebody reads it: rows of what is still there stay, and nothing moves under his eyes. It
// stands beside a `list`, with what turns until there is something to show:
//
//     list members 0,0,0 612x686 +ListWidget loadingGraphicsPivot=/spinner
//
//     std::vector<ListRow> rows;
//     for (auto& member : team.Members)
//         rows.push_back({member.Id, *look, [member](Object& row, int index) { row.Get<MemberEntry>()->Show(member, index); }});
//     list->Refresh(std::move(rows));
//     On pressed{list->EntryPressed, [&](const std::string& id, Object& row) { popup->Toggle(*list, row); }};

#include "engine/scene/Template.h"
#include "game/ui/Button.h"
#include "game/ui/ListPanels.h"
#include "game/views/View.h"

namespace views {

struct ListRow {
    std::string Id;  // whoever comes a second time is passed over
    Handle<const engine::Template> Look;
    std::function<void(Object& row, int index)> Fill;  // at each refresh
};

class COMPONENT() REQUIRES(ui::UIElement) ListWidget : public Component {
public:
    FIELD() Handle<Object> loadingGraphicsPivot;

    Event<> StartedMoving, StoppedMoving;
    Event<const std::string&, Object&> EntryPressed;  // of rows with a button on their root

    void Refresh(std::vector<ListRow> rows);
    bool IsEmpty() const { return entries.empty(); }
    Object* Find(const std::string& id) const;  // its row; none if there is none

    void ShowLoadingGraphics() { ShowLoading(true); }
    void HideLoadingGraphics() { ShowLoading(false); }

    bool IsMoving() const { return isMoving; }
    bool IsAtBottom() const;             // or nearly
    bool IsAtTop() const;                // its first row is in sight
    void JumpToBottom();                 // and stays there when the window changes its size, until somebody moves it
    void JumpTo(const std::string& id);  // into the middle
    HANDLER void UIElementSizeChanged() {
        if (staysAtBottom) JumpToBottom();
    }

    ui::UIListPanelBase& Panel() const { return *GetObject().Get<ui::UIListPanelBase>(); }

protected:
    void Update() override;

private:
    struct Entry {
        std::string id;
        Handle<const engine::Template> look;
        Handle<Object> row;
        On pressed;
    };
    Entry Create(const ListRow& row);
    void ShowLoading(bool isLoading);
    float HeightInSight(const Object& row) const { return HeightOf(row) + Panel().ActualScrollOffset().y; }
    static float HeightOf(const Object& row) { return row.transform.LocalPosition().y; }

    std::vector<Entry> entries;
    bool isMoving = false, staysAtBottom = false;
};

// Makes a row as high as the words on it, which have changed. `plainHeight` is its height with one line.
void FitRowToWords(Object& row, const ui::UILabel& words, float plainHeight);

// Says more about a row, and stays beside it when the list gets another order. It goes with the next press, whatever is
// pressed, also with the phone's back key, and as soon as the list moves or is left.
class COMPONENT() REQUIRES(ui::UIElement) PopupWidget : public Component {
public:
    void Toggle(ListWidget& of, Object& row);
    void Hide() { GetObject().SetActive(false); }
    HANDLER void HidePopup(UIEvent) { Hide(); }

protected:
    void Update() override;
    void Disabled() override { Hide(); }  // with all around it

private:
    void StandBeside(const Object& row);
    Handle<ListWidget> list;
    Handle<Object> about;    // the row
    bool isNew = false;      // the press that opened it is still there
    bool isPutAway = false;  // by the back key
    On moved;
};

}  // namespace views
