#pragma once

// Free places in views, for what features want to show there: a timer beside the play button, a score below a won level.
//
//     area extra 0,-430 560x90 +DynamicContentAreasWidget id=LevelStartView contentAreas=[{"AreaId":"Bottom","Element":"./"}]
//
//     areas.Offer("LevelStartView", {.id = "LevelRush", .look = "LevelRush/LevelRushProgressTimerAndButton",
//                                    .isThere = [this] { return activation.IsActive(); }});
//
// Whoever offers it names the place, or the look's root does: an AreaContentTemplate has all that suit it, the best first. As a
// view is created, each feature gets the first of them that is still free: in the order that DynamicContentAreasConfig
// gives for the widget. Whom the server's settings leave out comes after these, in the order of the game's own. Several in
// one place share its width, unless it has a layout of its own.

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
    FIELD() int most = 1;                // contents, side by side
    FIELD() bool firstInMiddle = false;  // of three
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
    std::string area;                               // none: those that the look prefers
    std::function<void(Object&)> created;           // a new instance, in its place
};

class ContentAreas {
public:
    explicit ContentAreas(foundation::ConfigurationService& configuration);
    void Offer(const std::string& widgetId, AreaContent content);
    size_t Rank(const std::string& widgetId, const std::string& contentId) const;  // the configured; 0 comes first

private:
    void Fill(DynamicContentAreasWidget& widget);
    std::vector<const AreaContent*> InOrder(const std::string& widgetId) const;

    foundation::ConfigGetter<DynamicContentAreasConfig> config;
    const DynamicContentAreasConfig usual;  // the game's own, for whom the operator's leave out
    std::map<std::string, std::vector<AreaContent>> offers;
    composition::OnComponent<DynamicContentAreasWidget> created;
};

}  // namespace views
