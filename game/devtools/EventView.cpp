#include "game/devtools/EventView.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "game/analytics/Definitions.h"
#include "game/analytics/EventReporter.h"
#include "game/ui/Label.h"

namespace devtools {

constexpr size_t most = 60;
constexpr float lineHeight = 26;

void EventView::Follow(analytics::Analytics& analytics, const analytics::EventReporter& tellsOf) {
    reporter = &tellsOf;
    for (auto& event : analytics.Recent()) AddEvent(event);
    logged = On(analytics.EventLogged, [this](const analytics::LoggedEvent& event) { AddEvent(event); });
    closed = On(CloseButtonClicked, [this] {
        logged.End();
        Close();
    });
}

void EventView::AddEvent(const analytics::LoggedEvent& event) {
    engine::Json encoded = event.Parameters;
    engine::Json defaults = engine::Json::Object{{"eventName", event.Name}, {"eventTimestamp", event.Time}};
    if (const auto found = analytics::Definitions().find(event.Name); found != analytics::Definitions().end()) {
        const analytics::EventDefinition& definition = found->second;
        defaults["eventSchemaHash"] = definition.hash;
        if (definition.isState) {
            defaults["globalStateIdHash"] = reporter->StateId(event.Name);
        } else {
            defaults["sessionId"] = reporter->SessionOf(event.Name);
            for (auto& column : definition.states)
                encoded[column.parameterName] = reporter->StateId(column.parameterName);
        }
    }
    entries.push_front({++count, event.Name, std::move(encoded), std::move(defaults)});
    if (entries.size() > most) entries.pop_back();
    isChanged = true;
}

void EventView::Update() {
    if (std::exchange(isChanged, false)) Fill();
}

std::string EventView::Entry::Text() const {
    std::string text = fmt::format("{} - {}", number, name);
    if (!isOpen) return text;
    for (auto& [title, parameters] : {std::pair("Encoded:", &encoded), {"Default:", &defaults}}) {
        text += fmt::format("\n{}", title);
        for (auto& [id, value] : parameters->Entries())
            text += fmt::format("\n   {} = {}", id, value.IsText() ? value.Text() : value.Write());
    }
    return text;
}

void EventView::Fill() {
    eventCount->SetText(fmt::format("Events: {}", count));
    clicks.clear();
    eventList->BeginAdding();
    for (Entry& shown : entries) {
        auto& element = *engine::Template::CopyTree(entry->GetObject(), nullptr, {}).Get<EventEntryElement>();
        const std::string text = shown.Text();
        const auto lines = static_cast<float>(std::ranges::count(text, '\n') + 1);
        element.GetObject().SetActive(true);
        ui::UIElement& cell = *ui::GetElement(element.GetObject());
        cell.SetSizeAndDoLayout({cell.Size().x, lineHeight * (lines + 0.5f)});
        element.text->SetText(text);
        clicks.emplace_back(element.GetObject().Get<ui::UIButton>()->Clicked, [this, number = shown.number] {
            for (Entry& one : entries)
                if (one.number == number) one.isOpen = !one.isOpen;
            isChanged = true;
        });
        eventList->AddToContent(cell);
    }
    eventList->EndAdding();
    eventList->GetObject().SetLayerBelow(GetObject().layer);
}

void EventViewSystem::Show() const {
    if (needs.views.FindView<EventView>()) return;
    auto& view = engine::Resources::Load<engine::Template>("Devtools/EventView")->Create<EventView>();
    view.Follow(needs.analytics, needs.reporter);
    needs.views.ShowViewInstance(view);
}

void WatchEvents() {
    if (EventViewSystem::present) EventViewSystem::present->Show();
}

}  // namespace devtools
