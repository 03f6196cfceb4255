/*
 * Keeps a numbered list of analytics events, newest first, and shows it in a view where pressing
 * an event unfolds its parameters. Follow loads what the reporter still holds and then subscribes
 * to new events; both go through AddEvent, which turns a record into an Entry. AddEvent and the
 * presses only set isChanged, and Update then rebuilds the list from the entries.
 * EventViewSystem::Show creates the view, unless one is open already.
 */
#include "game/devtools/EventView.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/scene/Template.h"
#include "game/analytics/Definitions.h"
#include "game/analytics/EventReporter.h"
#include "game/ui/Label.h"

namespace devtools {

constexpr size_t most = 60;
constexpr float lineHeight = 26;

void EventView::Follow(analytics::IAnalytics& analytics, const analytics::EventReporter& reporter) {
    // Numbering starts so that the newest event gets the total as its number: with 100 events and
    // 60 still held, count starts at 40 and the entries become 41 to 100.
    count = reporter.CountOfAll() - static_cast<int>(reporter.Latest().size());
    // Latest() has the newest in front and AddEvent pushes to the front, so the oldest must go in
    // first.
    for (auto& record : reporter.Latest() | std::views::reverse) AddEvent(record);
    logged = On(analytics.EventLogged, [&](const analytics::LoggedEvent&) { AddEvent(reporter.Latest().front()); });
    closed = On(CloseButtonClicked, [this] {
        logged.End();
        Close();
    });
}

void EventView::AddEvent(const engine::Json& record) {
    constexpr std::array ofAll{"eventName", "eventTimestamp", "eventSchemaHash", "sessionId", "globalStateIdHash"};
    const std::string& name = record["eventName"].Text();
    const auto& definition = analytics::Definitions().at(name);
    std::map<std::string, std::string> names;
    for (auto* columns : {&definition.parameters, &definition.states})
        for (auto& [encodedName, parameterName] : *columns) names[encodedName] = parameterName;
    engine::Json encoded = engine::Json::Object{}, defaults = encoded;
    for (auto& [member, value] : record.Entries()) {
        if (engine::Contains(ofAll, member))
            defaults[member] = value;
        else
            encoded[names.contains(member) ? names[member] : member] = value;
    }
    entries.push_front({++count, name, std::move(encoded), std::move(defaults)});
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
    // Who reads further down is still there afterwards.
    const float height = eventList->TotalContentSize.y, place = eventList->ActualScrollOffset().y + height;
    eventList->BeginAdding();
    for (Entry& shown : entries) {
        auto& element = *engine::Template::CopyTree(entry->GetObject(), nullptr, {}).Get<EventEntryElement>();
        const std::string text = shown.Text();
        // The extra half line leaves room around the text: a folded entry is 26 * 1.5 = 39 high.
        const auto lines = static_cast<float>(std::ranges::count(text, '\n') + 1);
        element.GetObject().SetActive(true);
        ui::UIElement& cell = *ui::GetElement(element.GetObject());
        cell.SetSizeAndDoLayout({cell.Size().x, lineHeight * (lines + 0.5f)});
        element.text->SetText(text);
        // Captures the number, not the entry: if that has been dropped since, nothing matches.
        clicks.emplace_back(element.GetObject().Get<ui::UIButton>()->Clicked, [this, number = shown.number] {
            for (Entry& one : entries)
                if (one.number == number) one.isOpen = !one.isOpen;
            // Calling Fill here would clear clicks, and with it the handler that is running, so
            // the rebuild waits for Update.
            isChanged = true;
        });
        eventList->AddToContent(cell);
    }
    eventList->EndAdding();
    // The sum of offset and content height is kept: 1000 high at offset -300 gives 700, so at 1039
    // high the offset becomes -339.
    if (height > 0) eventList->SetScroll({0, place - eventList->TotalContentSize.y});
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
