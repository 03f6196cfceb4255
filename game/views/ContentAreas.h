#pragma once

// Free places in views, for what features want to show there: a timer beside the play button, a score below a won level.
//
//     area extra 0,-430 560x90 +DynamicContentAreasWidget id=LevelStartView contentAreas=[{"AreaId":"Bottom","Element":"./"}]
//
//     areas.Offer("LevelStartView", {.id = "LevelRush", .look = "LevelRush/LevelRushProgressTimerAndButton",
//                                    .isThere = [this] { return activation.IsActive(); }});
//
// The look's root has an AreaContentTemplate, which names the places that suit it. As a view is created, each feature
// gets the first of them that is still free: in the order that DynamicContentAreasConfig gives for the widget, the
// others after these as they have been offered.

#include "engine/scene/Template.h"
#include "game/composition/ComponentLifecycle.h"
#include "game/composition/Container.h"
#include "game/foundation/Configuration.h"
#include "game/ui/Element.h"

namespace views {

using namespace ui;

struct ContentArea {
    FIELD() std::string AreaId;
    FIELD() Handle<UIElement> Element;
    FIELD() int most = 1;  // contents, side by side
};
class COMPONENT() DynamicContentAreasWidget : public Component {
public:
    FIELD() std::string id;
    FIELD() std::vector<ContentArea> contentAreas;
};

struct AreaPreferences {
    FIELD() std::string WidgetId;
    FIELD() std::vector<std::string> PreferredAreaIds;  // the best first
};
class COMPONENT() REQUIRES(ui::UIElement) AreaContentTemplate : public Component {
public:
    FIELD() std::vector<AreaPreferences> areaPreferences;
    const std::vector<std::string>& GetPreferredAreaIdsForWidget(const std::string& widgetId) const;
};

struct WidgetContentArea {
    KEY("widgetId") std::string WidgetId;
    KEY("areas") std::vector<std::string> Areas;  // the ids of those who offer something, most important first
};
struct CONFIG("DynamicContentAreasConfig") DynamicContentAreasConfig {
    KEY("areasPerWidget") std::vector<WidgetContentArea> AreasPerWidget;
};

struct AreaContent {
    std::string id;
    std::string look;                               // a resource, or
    std::function<Handle<engine::Template>()> get;  // a template of a bundle, once that is there
    std::function<bool()> isThere;                  // none: always
};

class ContentAreas {
public:
    explicit ContentAreas(foundation::ConfigurationService& configuration);
    void Offer(const std::string& widgetId, AreaContent content);

private:
    void Fill(DynamicContentAreasWidget& widget);
    std::vector<const AreaContent*> InOrder(const std::string& widgetId) const;

    foundation::ConfigGetter<DynamicContentAreasConfig> config;
    std::map<std::string, std::vector<AreaContent>> offers;
    composition::OnComponent<DynamicContentAreasWidget> created;
};
using IAreaContentSelectorRepository = ContentAreas;

}  // namespace views
