#pragma once

// A row of tabs, of which one is open. What a tab shows comes from whoever has registered it, so that no screen knows all of
// its tabs. The template has a place for each of them, and one for what they show:
//
//     area TeamTabs 640x960 +TabSetWidget contentIdentifiers=["OVERVIEW","CHAT"] contentParent=/content tabPlaces=[/tab1,/tab2]
//
//     struct ChatTab : TabContent {                                   // lives until the tabs close
//         explicit ChatTab(Chat& chat) : TabContent(Create("Chat/ChatTabContent")), chat(chat) {}
//         void Shown() override { chat.MarkRead(); }
//     };
//     tabs.Register({.Identifier = "CHAT",
//                    .Button = [&]() -> Object& { return Create("Chat/ChatTabButton"); },        // of kind `tab`
//                    .Content = [&] { return std::make_unique<ChatTab>(chat); }});

#include "game/composition/ComponentLifecycle.h"
#include "game/composition/SystemComposer.h"
#include "game/views/Buttons.h"

namespace views {

class TabContent {
public:
    explicit TabContent(Object& object) : object(object) {}
    virtual ~TabContent() {
        if (object) object->Destroy();
    }
    virtual void Shown() {}   // each time that it is opened, also the first
    virtual void Hidden() {}  // and when another one is, or the tabs go

    const Handle<Object> object;
};

struct Tab {
    std::string Identifier;
    std::function<Object&()> Button;
    std::function<std::unique_ptr<TabContent>()> Content;  // when it is opened first
};

class TabFactoryRegistry {
public:
    Event<const std::string&> TabContentShown;  // with its identifier

    void Register(Tab tab) { tabs.push_back(std::move(tab)); }
    const Tab* Find(const std::string& identifier) const;  // none if nobody has registered it

private:
    std::deque<Tab> tabs;  // stay where they are
};

class COMPONENT() REQUIRES(ui::UIElement) TabSetWidget : public Component {
public:
    FIELD() Handle<UIElement> contentParent;
    FIELD() std::vector<Handle<Object>> tabPlaces;
    FIELD() std::vector<std::string> contentIdentifiers;
    FIELD() std::string defaultContentIdentifier;  // empty: the first

    void Initialize(TabFactoryRegistry& registry);
    void SwitchTab(const std::string& identifier);
    const std::string& OpenTab() const { return current; }
    void Leave();  // the open tab is told that it is hidden; before others take the place of these tabs
    AnimatedButton* Button(const std::string& identifier) const;  // to give it a title or a badge

protected:
    void Destroyed() override {
        Leave();
        opened.clear();
    }

private:
    struct Shown {
        const Tab* tab;
        Handle<AnimatedButton> button;
        std::unique_ptr<TabContent> content;
        On pressed;
    };
    void Fit(Object& content) const;
    TabFactoryRegistry* registry = nullptr;
    std::vector<Shown> opened;
    std::string current;
    On resized;
};

struct TabsSystem : composition::SystemComposer {
    PROVIDES TabFactoryRegistry tabs;
    composition::OnComponent<TabSetWidget> sets{composition::Timing::Created,
                                                [this](TabSetWidget& set) { set.Initialize(tabs); }};
};

}  // namespace views
