#include "game/views/ListWidget.h"

#include "engine/base/Text.h"
#include "engine/input/Input.h"
#include "game/ui/Label.h"
#include "game/ui/Text.h"
#include "game/views/ViewManager.h"

namespace views {

void ListWidget::Refresh(std::vector<ListRow> rows) {
    staysAtBottom = false;
    auto& panel = Panel();
    std::map<std::string, Handle<const engine::Template>> looks;
    std::erase_if(rows, [&](auto& row) { return !looks.emplace(row.Id, row.Look).second; });
    const auto isListed = [&](const Entry& entry) {
        const auto look = looks.find(entry.id);
        return look != looks.end() && look->second == entry.look;
    };
    const auto reads = std::ranges::find_if(entries, [&](auto& entry) {
        return isListed(entry) && entry.row && panel.ElementIsVisible(*ui::GetElement(*entry.row));
    });
    const auto read = reads == entries.end() ? std::string() : reads->id;
    const float before = read.empty() ? 0 : HeightInSight(*reads->row);

    auto old = std::exchange(entries, {});
    std::map<std::string, Entry*, std::less<>> known;
    for (auto& entry : old) {
        if (!entry.row || !isListed(entry)) continue;
        known[entry.id] = &entry;
        entry.row->SetParent(nullptr, engine::Keep::Local);  // the panel destroys the rest
    }
    panel.BeginAdding();
    for (auto& row : rows) {
        const auto kept = known.find(row.Id);
        entries.push_back(kept != known.end() ? std::move(*kept->second) : Create(row));
        Object& object = *entries.back().row;
        row.Fill(object, static_cast<int>(entries.size()) - 1);
        panel.AddToContent(*ui::GetElement(object));
    }
    panel.EndAdding();
    if (auto* row = read.empty() ? nullptr : Find(read))
        panel.SetScroll({panel.ActualScrollOffset().x, before - HeightOf(*row)});
}

ListWidget::Entry ListWidget::Create(const ListRow& row) {
    Object& object = row.Look->Create();
    Entry entry{row.Id, row.Look, object, {}};
    if (auto* button = object.Get<UIButton>())
        entry.pressed = On(button->Clicked,
                           [this, id = row.Id](UIButton& pressed) { EntryPressed.Raise(id, pressed.GetObject()); });
    return entry;
}

Object* ListWidget::Find(const std::string& id) const {
    const auto found = std::ranges::find(entries, id, &Entry::id);
    return found == entries.end() ? nullptr : found->row.Get();
}

void ListWidget::ShowLoading(bool isLoading) {
    if (loadingGraphicsPivot) loadingGraphicsPivot->SetActive(isLoading);
    if (auto& root = Panel().ScrollRoot) root->SetActive(!isLoading);
}

bool ListWidget::IsAtBottom() const {
    constexpr float nearly = 1;
    return Panel().ActualScrollOffset().y >= -Panel().Size().y / 2 - nearly;
}

bool ListWidget::IsAtTop() const {
    return !entries.empty() && Panel().ElementIsVisible(*ui::GetElement(*entries.front().row));
}

void ListWidget::JumpToBottom() {
    Panel().SetScroll({0, 0});
    staysAtBottom = true;
}

void ListWidget::JumpTo(const std::string& id) {
    staysAtBottom = false;
    if (auto* row = Find(id)) Panel().SetScroll({0, -HeightOf(*row)});
}

void ListWidget::Update() {
    constexpr float still = 0.001f;
    const bool moves = std::abs(Panel().Speed().x) > still || std::abs(Panel().Speed().y) > still;
    staysAtBottom &= !moves || IsAtBottom();
    if (std::exchange(isMoving, moves) != moves) (moves ? StartedMoving : StoppedMoving).Raise();
}

void FitRowToWords(Object& row, const ui::UILabel& words, float plainHeight) {
    const float lineHeight = words.textHeight + 2;
    const auto lines = words.UsedFont()->WordWrapText(engine::ToUtf16(words.text), words.Size().x, words.textHeight);
    auto& element = *ui::GetElement(row);
    element.SetSizeAndDoLayout({element.Size().x, plainHeight + lineHeight * std::ranges::count(lines, u'\n')});
}

// A row at the list's end may be in sight only in part; what is said about it is whole.
void PopupWidget::StandBeside(const Object& row) {
    const float reach = std::max((list->Panel().Size().y - GetElementSize(GetObject()).y) / 2, 0.0f);
    Vec3 place = list->GetTransform().PointFromWorld(row.transform.Position());
    place.y = std::clamp(place.y, -reach, reach);
    GetTransform().SetPosition(list->GetTransform().PointToWorld(place) + Vec3(0, 0, -100));
}

void PopupWidget::Toggle(ListWidget& of, Object& row) {
    if (GetObject().IsActive()) return Hide();
    list = of;
    about = &row;
    StandBeside(row);
    GetObject().SetActive(true);
    isNew = true;
    isPutAway = false;
    moved = On(of.StartedMoving, [this] { Hide(); });
}

// Rows are told of a press before this; so what they say to it stands.
void PopupWidget::Update() {
    if (!std::exchange(isNew, false) && engine::Input::MouseClicked()) return Hide();
    if (!list || !about || !about->IsActiveInHierarchy()) return Hide();  // it is gone, or out of sight
    // Only in the next frame: as long as it is there, the key does not close the view around it.
    if (isPutAway) return Hide();
    const auto* views = UIViewManager::Instance();
    isPutAway = views && views->IsEscapeKeyDownAndAvailable(GetObject().layer);
    StandBeside(*about);
}

}  // namespace views
