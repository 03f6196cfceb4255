#include "game/views/ListWidget.h"

#include "engine/base/Clock.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/views/Tabs.h"

using namespace views;

namespace {

class ListWidgetTest : public testing::Test {
protected:
    ListWidgetTest() {
        engine::Clock::MakeVirtual();
        look->Root().Add<ui::UIElement>().mSize = {300, 100};
        look->Root().Add<ui::UIButton>();
        Object& object = Object::Create("list");
        object.Add<ui::UIElement>().mSize = {300, 400};
        panel = object.Add<ui::UIListPanel>();
        panel->scrollAxis = ui::UIScrollablePanel::ScrollAxis::Vertical;
        panel->startFromTop = true;
        list = object.Add<ListWidget>();
        Frame();
    }
    ~ListWidgetTest() override { engine::Scene::Clear(); }

    void Show(const std::string& ids) {
        std::vector<ListRow> rows;
        for (char id : ids)
            rows.push_back({std::string(1, id), look.get(),
                            [id](Object& row, int index) { row.name = fmt::format("{}{}", id, index); }});
        list->Refresh(std::move(rows));
        Frame();
    }
    std::string InSight() const {  // from the top, with the height of the first one's middle
        std::string names;
        for (auto& row : panel->ScrollRoot->Children())
            if (row->IsActive()) names += fmt::format("{} ", row->name);
        return names;
    }
    float HeightOf(const std::string& id) const { return list->Find(id)->transform.Position().y; }
    static void Frame() { engine::Application::Step(1 / 60.f); }

    std::unique_ptr<engine::Template> look = engine::Template::Make("row");
    Handle<ui::UIListPanel> panel;
    Handle<ListWidget> list;
};

}  // namespace

TEST_F(ListWidgetTest, WhatOneReadsStaysWhereItIs) {
    Show("abcdefghij");
    EXPECT_EQ(InSight(), "a0 b1 c2 d3 ");
    list->JumpTo("f");
    Frame();
    const float height = HeightOf("f");
    Handle<Object> row = list->Find("f");

    Show("xyabcdefghij");
    EXPECT_EQ(list->Find("f"), row.Get()) << "the same row, with its new number";
    EXPECT_EQ(row->name, "f7");
    EXPECT_EQ(HeightOf("f"), height);
    Show("efghij");
    EXPECT_EQ(HeightOf("f"), 400 / 2 - 150) << "as near as the list's end allows";
    Show("");
    EXPECT_TRUE(list->IsEmpty());
    Frame();
    EXPECT_FALSE(row) << "who is gone has no row";
}

// The service may name two things alike, and one of them as another thing than before.
TEST_F(ListWidgetTest, EachIdHasOneRowAndThatLooksAsItShould) {
    Show("abca");
    EXPECT_EQ(InSight(), "a0 b1 c2 ");
    Show("abca");
    EXPECT_EQ(InSight(), "a0 b1 c2 ");
    const Handle<Object> row = list->Find("b"), other = list->Find("c");
    look = engine::Template::Make("another");
    look->Root().Add<ui::UIElement>().mSize = {300, 100};
    Show("b");
    EXPECT_EQ(InSight(), "b0 ");
    Frame();
    EXPECT_FALSE(row);
    EXPECT_FALSE(other);
}

TEST_F(ListWidgetTest, WhatIsSaidAboutARowStaysBesideIt) {
    Object& object = Object::Create("popup");
    object.Add<ui::UIElement>();
    auto& popup = object.Add<PopupWidget>();
    Show("abc");
    popup.Toggle(*list, *list->Find("b"));
    Show("bac");
    EXPECT_EQ(object.transform.Position().y, HeightOf("b"));
    EXPECT_TRUE(object.IsActive());
    engine::Input::PointerDown(1, {5, 5});
    Frame();
    engine::Input::PointerUp(1, {5, 5}, true);
    Frame();
    EXPECT_TRUE(object.IsActive()) << "nobody has tapped anything: his other hand may mean the popup";
    Show("ac");
    Frame();
    EXPECT_FALSE(object.IsActive()) << "the row is gone";
    object.Get<ui::UIElement>()->SetSize({100, 200});
    Show("abcd");
    popup.Toggle(*list, *list->Find("d"));
    EXPECT_EQ(object.transform.Position().y, -100) << "it ends where the list does";
}

TEST_F(ListWidgetTest, WhoSeesTheNewestSeesItInAWindowOfAnotherSize) {
    Show("abcdefghij");
    list->JumpToBottom();
    for (float height : {200, 1500, 400}) {
        panel->SetSize({300, height});
        Frame();
        EXPECT_EQ(list->IsAtBottom(), true) << height;
        EXPECT_TRUE(list->Find("j")->IsActive()) << height;
    }
    list->JumpTo("e");
    panel->SetSize({300, 300});
    Frame();
    EXPECT_FALSE(list->Find("j")->IsActive()) << "he reads something else";
}

TEST_F(ListWidgetTest, APressTellsWhoseRowItIs) {
    Show("abc");
    Show("cab");
    std::string pressed;
    On press{list->EntryPressed, [&](const std::string& id, Object& row) { pressed += id + row.name; }};
    list->Find("a")->Get<ui::UIButton>()->OnClick();
    EXPECT_EQ(pressed, "aa1") << "once, however often it was refreshed";
    list->JumpToBottom();
    EXPECT_TRUE(list->IsAtBottom());
}

// ---- Tabs ----

namespace {

struct Page : TabContent {
    Page(std::string name, std::string& log) : TabContent(Object::Create(name)), name(std::move(name)), log(log) {}
    ~Page() override { log += name + " gone "; }
    void Shown() override { log += name + " shown "; }
    void Hidden() override { log += name + " hidden "; }
    const std::string name;
    std::string& log;
};

}  // namespace

TEST_F(ListWidgetTest, ATabIsMadeOnceAndStaysAsItWasLeft) {
    std::string log;
    TabsSystem system;
    for (std::string id : {"OVERVIEW", "CHAT"})
        system.tabs.Register({.Identifier = id,
                              .Button = [id]() -> Object& {
                                  Object& button = Object::Create(id);
                                  button.Add<AnimatedButton>();
                                  return button;
                              },
                              .Content = [id, &log] { return std::make_unique<Page>(id, log); }});
    Object& object = Object::Create("tabs");
    object.SetActive(false);
    Handle<TabSetWidget> set = object.Add<TabSetWidget>();
    set->contentParent = Object::Create("content", &object).Add<ui::UIElement>();
    set->tabPlaces = {&Object::Create("tab1", &object), &Object::Create("tab2", &object)};
    set->contentIdentifiers = {"OVERVIEW", "CHAT"};
    object.SetActive(true);

    EXPECT_EQ(set->OpenTab(), "OVERVIEW");
    set->Button("CHAT")->Button().OnClick();
    set->Button("CHAT")->Button().OnClick();
    EXPECT_EQ(set->OpenTab(), "CHAT");
    set->SwitchTab("OVERVIEW");
    EXPECT_EQ(log, "OVERVIEW shown OVERVIEW hidden CHAT shown CHAT hidden CHAT shown CHAT hidden OVERVIEW shown ");
    log.clear();
    object.DestroyNow();
    EXPECT_EQ(log, "OVERVIEW hidden OVERVIEW gone CHAT gone ");
    EXPECT_FALSE(system.tabs.Find("INBOX"));
}
