#include "game/views/ContentAreas.h"

#include "engine/assets/Resources.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/ui/Layouts.h"

namespace views {

using engine::Template;

const std::vector<std::string>& AreaContentTemplate::GetPreferredAreaIdsForWidget(const std::string& widgetId) const {
    static const std::vector<std::string> none;
    const auto found = std::ranges::find(areaPreferences, widgetId, &AreaPreferences::WidgetId);
    return found == areaPreferences.end() ? none : found->PreferredAreaIds;
}

ContentAreas::ContentAreas(foundation::ConfigurationService& configuration)
    : config(configuration.GetConfiguration<DynamicContentAreasConfig>()),
      usual(foundation::JsonSerializer::FromJson<DynamicContentAreasConfig>(
          configuration.BuiltIn()["DynamicContentAreasConfig"])),
      created(composition::Timing::Created, [this](DynamicContentAreasWidget& widget) { Fill(widget); }) {}

void ContentAreas::Offer(const std::string& widgetId, AreaContent content) {
    content.get = Guarded(std::move(content.get));
    content.isThere = Guarded(std::move(content.isThere));
    content.created = Guarded(std::move(content.created));
    offers[widgetId].push_back(std::move(content));
}

static const std::vector<std::string>& OrderIn(const DynamicContentAreasConfig& config, const std::string& widgetId) {
    static const std::vector<std::string> none;
    const auto widgets = config.AreasPerWidget | std::views::reverse;  // of several for one widget the last counts
    const auto found = std::ranges::find(widgets, widgetId, &WidgetContentArea::WidgetId);
    return found == widgets.end() ? none : found->Areas;
}

size_t ContentAreas::Rank(const std::string& widgetId, const std::string& contentId) const {
    auto &wanted = OrderIn(*config, widgetId), &own = OrderIn(usual, widgetId);
    const std::string name = contentId.substr(contentId.rfind('.') + 1);  // it may come in full: "features.SeasonPass"
    const auto place = std::ranges::find(wanted, name);
    if (place != wanted.end()) return static_cast<size_t>(place - wanted.begin());
    return wanted.size() + static_cast<size_t>(std::ranges::find(own, name) - own.begin());
}

std::vector<const AreaContent*> ContentAreas::InOrder(const std::string& widgetId) const {
    std::vector<const AreaContent*> sorted;
    const auto offered = offers.find(widgetId);
    if (offered == offers.end()) return sorted;
    for (auto& content : offered->second) sorted.push_back(&content);
    std::ranges::stable_sort(sorted, {}, [&](auto* content) { return Rank(widgetId, content->id); });
    return sorted;
}

void ContentAreas::Fill(DynamicContentAreasWidget& widget) {
    if (!offers.contains(widget.id))
        foundation::Log::Error("DynamicContentAreas", "No content selector registered for widget {}", widget.id);
    std::map<const ContentArea*, std::vector<std::pair<const AreaContent*, Handle<Template>>>> chosen;
    for (auto* content : InOrder(widget.id)) {
        if (content->isThere && !content->isThere()) continue;
        const auto look = content->get ? content->get() : engine::Resources::Load<Template>(content->look);
        if (!look) continue;
        std::vector<std::string> preferred{content->area};
        if (content->area.empty()) {
            auto* preferences = look->Root().Get<AreaContentTemplate>();
            if (!preferences) continue;
            preferred = preferences->GetPreferredAreaIdsForWidget(widget.id);
        }
        for (auto& wanted : preferred) {
            const auto area = std::ranges::find(widget.contentAreas, wanted, &ContentArea::AreaId);
            if (area == widget.contentAreas.end() || !area->Element) continue;
            auto& taken = chosen[&*area];
            if (static_cast<int>(taken.size()) >= area->most) continue;
            taken.emplace_back(content, look);
            break;
        }
    }
    for (auto& [area, contents] : chosen) {
        if (area->firstInMiddle && contents.size() == 3) std::ranges::rotate(contents, std::prev(contents.end()));
        const Vec2 whole = area->Element->Size(), part = whole / Vec2(static_cast<float>(contents.size()), 1);
        const bool isArranged = area->Element->GetObject().Get<UILayout>();
        for (size_t i = 0; i < contents.size(); ++i) {
            auto& [content, look] = contents[i];
            Object& made = look->Create(&area->Element->GetObject());
            made.SetLayerBelow(widget.GetObject().layer);
            if (!isArranged) {
                auto& element = *GetElement(made);
                element.SetSizeAndDoLayout(part);
                element.SetLocalPosition({(static_cast<float>(i) + 0.5f) * part.x - whole.x / 2, 0});
                element.autoSizing = UIAutoSizing::FlexibleWidth | UIAutoSizing::FlexibleHeight;
            }
            if (content->created) content->created(made);
        }
        if (isArranged) area->Element->DoLayout();
    }
}

}  // namespace views
