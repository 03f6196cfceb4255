#include "game/views/ContentAreas.h"

#include "engine/assets/Resources.h"

namespace views {

using engine::Template;

const std::vector<std::string>& AreaContentTemplate::GetPreferredAreaIdsForWidget(const std::string& widgetId) const {
    static const std::vector<std::string> none;
    const auto found = std::ranges::find(areaPreferences, widgetId, &AreaPreferences::WidgetId);
    return found == areaPreferences.end() ? none : found->PreferredAreaIds;
}

ContentAreas::ContentAreas(foundation::ConfigurationService& configuration)
    : config(configuration.GetConfiguration<DynamicContentAreasConfig>()),
      created(composition::Timing::Created, [this](DynamicContentAreasWidget& widget) { Fill(widget); }) {}

void ContentAreas::Offer(const std::string& widgetId, AreaContent content) {
    offers[widgetId].push_back(std::move(content));
}

std::vector<const AreaContent*> ContentAreas::InOrder(const std::string& widgetId) const {
    std::vector<const AreaContent*> sorted;
    const auto offered = offers.find(widgetId);
    if (offered == offers.end()) return sorted;
    for (auto& content : offered->second) sorted.push_back(&content);
    const auto& widgets = config->AreasPerWidget;
    const auto order = std::ranges::find(widgets, widgetId, &WidgetContentArea::WidgetId);
    if (order != widgets.end())
        std::ranges::stable_sort(sorted, {}, [&](auto* content) {
            return std::ranges::find(order->Areas, content->id) - order->Areas.begin();
        });
    return sorted;
}

void ContentAreas::Fill(DynamicContentAreasWidget& widget) {
    std::map<const ContentArea*, std::vector<Handle<Template>>> chosen;
    for (auto* content : InOrder(widget.id)) {
        if (content->isThere && !content->isThere()) continue;
        const auto look = content->get ? content->get() : engine::Resources::Load<Template>(content->look);
        auto* preferences = look ? look->Root().Get<AreaContentTemplate>() : nullptr;
        if (!preferences) continue;
        for (auto& wanted : preferences->GetPreferredAreaIdsForWidget(widget.id)) {
            const auto area = std::ranges::find(widget.contentAreas, wanted, &ContentArea::AreaId);
            if (area == widget.contentAreas.end() || !area->Element) continue;
            auto& taken = chosen[&*area];
            if (static_cast<int>(taken.size()) >= area->most) continue;
            taken.push_back(look);
            break;
        }
    }
    for (auto& [area, looks] : chosen) {
        const Vec2 whole = area->Element->Size(), part = whole / Vec2(static_cast<float>(looks.size()), 1);
        for (size_t i = 0; i < looks.size(); ++i) {
            Object& made = looks[i]->Create(&area->Element->GetObject());
            made.SetLayerBelow(widget.GetObject().layer);
            auto& element = *GetElement(made);
            element.SetSizeAndDoLayout(part);
            element.SetLocalPosition({(static_cast<float>(i) + 0.5f) * part.x - whole.x / 2, 0});
            element.autoSizing = UIAutoSizing::FlexibleWidth | UIAutoSizing::FlexibleHeight;
        }
    }
}

}  // namespace views
