/*
 * Keeps one tab of a row open, with its content in a place that all of them share. Initialize must
 * run first: it turns the template's identifiers into entries of `opened`, and from then on a
 * press or the default goes through SwitchTab. An entry gets its content when it is first switched
 * to and keeps it until the widget is destroyed.
 */
#include "game/views/Tabs.h"

#include "game/foundation/Logging.h"
#include "game/ui/Button.h"
#include "game/ui/Element.h"

namespace views {

// If an identifier is registered twice, the first one is found. The pointer may be kept, as a
// deque leaves its elements in place when it grows at the end.
const Tab* TabFactoryRegistry::Find(const std::string& identifier) const {
    const auto found = std::ranges::find(tabs, identifier, &Tab::Identifier);
    return found == tabs.end() ? nullptr : &*found;
}

void TabSetWidget::Initialize(TabFactoryRegistry& all) {
    registry = &all;
    for (auto& identifier : contentIdentifiers) {
        const Tab* tab = registry->Find(identifier);
        if (!tab) {  // the template may be newer than the game
            Log::Warning("Views", "No tab factory supports content with identifier '{}'.", identifier);
            continue;
        }
        // Places go by the tabs made so far: of A, X and B with X unknown, B gets place 1, without
        // a gap.
        if (opened.size() == tabPlaces.size()) {
            Log::Error("Views", "There's no available pivot at index {} for '{}'!", opened.size(), identifier);
            continue;
        }
        Object& button = tab->Button();
        button.SetParent(tabPlaces[opened.size()].Get(), engine::Keep::Local);
        button.transform.SetLocalPosition({0, 0, 0});
        button.SetLayerBelow(GetObject().layer);
        opened.push_back({tab, button.Get<AnimatedButton>(), nullptr, {}});
        // The identifier is copied, since `opened` moves its entries as it grows.
        opened.back().pressed = On(button.Get<UIButton>()->Clicked, [this, id = tab->Identifier] { SwitchTab(id); });
    }
    resized = On(contentParent->SizeHasChanged, [this] {
        for (auto& one : opened)
            if (one.content) Fit(*one.content->object);
    });
    SwitchTab(defaultContentIdentifier);
    // SwitchTab ignores a default that is empty or has no button, and `current` stays empty; then
    // the first tab opens.
    if (current.empty() && !opened.empty()) SwitchTab(opened.front().tab->Identifier);
}

AnimatedButton* TabSetWidget::Button(const std::string& identifier) const {
    for (auto& one : opened)
        if (one.tab->Identifier == identifier) return one.button.Get();
    return nullptr;
}

// What was open once stays as it was left. Whoever presses the open one again wants to see what is new there.
void TabSetWidget::SwitchTab(const std::string& identifier) {
    const auto next = std::ranges::find(opened, identifier, [](auto& one) { return one.tab->Identifier; });
    if (next == opened.end()) return;
    for (auto& one : opened) {
        one.button->SetIsOn(&one == &*next);
        if (one.tab->Identifier != current) continue;
        one.content->object->SetActive(false);
        one.content->Hidden();
    }
    current = identifier;
    if (!next->content) next->content = next->tab->Content();
    next->content->object->SetActive(true);
    Fit(*next->content->object);
    next->content->Shown();
    // Raised last, so that listeners find the new tab already current and shown.
    registry->TabContentShown.Raise(identifier);
}

void TabSetWidget::Leave() {
    for (auto& one : opened)
        if (one.tab->Identifier == current && one.content) one.content->Hidden();
    // Destroyed calls this again; with nothing current, the content isn't told twice.
    current.clear();
}

void TabSetWidget::Fit(Object& content) const {
    content.SetParent(&contentParent->GetObject(), engine::Keep::Local);
    content.transform.SetLocalPosition({0, 0, 0});
    content.SetLayerBelow(contentParent->GetObject().layer);
    if (auto* element = ui::GetElement(content)) element->SetSizeAndDoLayout(contentParent->Size());
}

}  // namespace views
