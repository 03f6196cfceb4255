#pragma once

// Buttons that features put on other screens: on the map, before a level, in the shop.
//
//     areas.RegisterButton("MapLeft", Resources::Load<Template>("Shop/ShopButton"),
//                          {.Created = [this](ButtonAreaButton& button) { … }, .Clicked = [this] { OpenShop(); }});
//
// A screen's template has areas: UIInstantiators that take the buttons of their category, or the one whose template
// they name. While such an area is on screen, each of its buttons has an instance; of several areas the newest has it.

#include "game/composition/SystemComposer.h"
#include "game/foundation/Configuration.h"
#include "game/ui/Instantiator.h"
#include "game/views/View.h"

namespace views {
class UIController;
}

namespace liveops {

// Any other text is a category too.
namespace ButtonAreaCategory {
inline constexpr auto None = "", MergeEnergy = "MergeEnergy", TopRight = "TopRight", MapBottom = "MapBottom",
                      PreGameBoosters = "PreGameBoosters", InGameBoosters = "InGameBoosters",
                      AllBoosters = "AllBoosters", Lives = "Lives", Coins = "Coins", Stars = "Stars",
                      MainLevel = "MainLevel", Tasks = "Tasks", Features = "Features", MapLeft = "MapLeft",
                      Settings = "Settings", LevelStartFeatures = "LevelStartFeatures",
                      LevelStartFeaturesRight = "LevelStartFeaturesRight", SpecialOffers = "SpecialOffers";
}

struct ButtonPriorityPerAreaCategory {
    KEY("category") std::string Category;             // letter case does not count
    KEY("buttons") std::vector<std::string> Buttons;  // ids, in the order in which they are made
};
struct CONFIG("ButtonAreaCategoryConfig") ButtonAreaCategoryConfig {
    KEY("buttonsPerAreaCategory") std::vector<ButtonPriorityPerAreaCategory> ButtonPrioritiesPerAreaCategory;
};

// The root of every such button's template.
class COMPONENT() ButtonAreaButton : public Component {
public:
    Event<> Clicked;
    int Place = 0;  // among all that are registered: whatever comes later, the lower ones stand first
    HANDLER void ButtonClicked() { Clicked.Raise(); }
};

// Beside it, for a button that the configuration puts in its place.
class COMPONENT() ButtonAreaExternallyConfiguredPriority : public Component {
public:
    FIELD() std::string id;
};

class COMPONENT() ButtonArea : public ui::UIInstantiator {
public:
    FIELD() std::string Category;
    FIELD() bool fitButtonSizeToArea = false;
    FIELD() bool stayAtPosition = false;  // the button keeps the place that its template gives it
    Event<> Gone;

    bool IsInstanceArea() const { return static_cast<bool>(Template); }
    void CreateInstance() override {}  // the model does, once the button is there
    void FitButtonSizeToArea(ButtonAreaButton& button);

protected:
    void Destroyed() override;
};

class ButtonAreaModel {
public:
    struct Callbacks {
        std::function<void(ButtonAreaButton&)> Created, Destroyed;
        std::function<void()> Clicked;
        const void* Owner = nullptr;  // for one of several that look the same
    };

    explicit ButtonAreaModel(ConfigurationService& configuration);
    ~ButtonAreaModel();

    Event<ButtonAreaButton&> ButtonCreated, ButtonDestroyed;
    Event<ButtonAreaButton&, ButtonArea&> ButtonChangedArea;

    void RegisterButton(std::string category, Handle<Template> button, Callbacks callbacks);
    void UnregisterButton(const Template& button, const void* owner = nullptr);
    void UnregisterButtons(const std::string& category);
    void PrioritizeRegisteredButtonsInCategory(const std::string& category);

    void PushArea(ButtonArea& area);
    void PopArea(ButtonArea& area);

private:
    struct RegisteredButton;
    void Unregister(size_t place);
    void PrioritizeAll();
    void TellPlaces();

    ConfigGetter<ButtonAreaCategoryConfig> config;
    std::vector<Handle<ButtonArea>> pushedAreas;
    std::vector<std::shared_ptr<RegisteredButton>> registeredButtons;  // in the order in which they are made
    On updated;
};

// Brings the areas of every view to the model, and the buttons into their areas.
class ButtonAreaController {
public:
    ButtonAreaController(views::UIController& views, ButtonAreaModel& model);

    // The first button now on screen with such a component; none if there is none.
    template <class T> Handle<T> GetButton(std::function<bool(T&)> predicate = {}) const {
        for (auto& button : buttons)
            if (T* found = button ? button->GetObject().template FindBelow<T>(engine::Inactive::Include) : nullptr;
                found && (!predicate || predicate(*found)))
                return found;
        return nullptr;
    }

private:
    static void MoveInto(ButtonAreaButton& button, ButtonArea& area);
    std::vector<Handle<ButtonAreaButton>> buttons;
    On viewCreated, viewDestroyed, created, destroyed, changedArea;
};

struct ButtonAreaSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        views::UIController& views;
    } needs;
    PROVIDES ButtonAreaModel model{needs.configuration};
    PROVIDES ButtonAreaController controller{needs.views, model};
};

}  // namespace liveops
