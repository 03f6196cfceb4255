#include "game/liveops/ButtonAreas.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Logging.h"
#include "game/liveops/SideButtons.h"
#include "game/ui/Element.h"
#include "game/views/UIController.h"

namespace liveops {

// ---- Areas ----

void ButtonArea::Destroyed() {
    UIInstantiator::Destroyed();
    Gone.Raise();
}

void ButtonArea::FitButtonSizeToArea(ButtonAreaButton& button) {
    auto* inner = ui::GetElement(button.GetObject());
    auto* outer = ui::GetElement(GetObject());
    if (!inner || !outer) return;
    inner->autoSizing = ui::UIAutoSizing::AllCorners;
    if (outer->SizeIsValid()) {
        inner->SetSizeAndDoLayout(outer->Size());
    } else {
        outer->SetSize(inner->Size());
    }
}

// ---- Buttons ----

static void TakeAway(ButtonAreaButton& button) {
    Object* place = button.GetObject().Parent();
    auto* column = place && button.GetObject().IsActiveInHierarchy() ? place->Get<FoldingButtons>() : nullptr;
    if (column) return column->LetGo(button);
    button.GetObject().SetActive(false);  // at once: another may take its place in this frame
    button.GetObject().Destroy();
}

struct ButtonAreaModel::RegisteredButton {
    ButtonAreaModel& model;
    const Handle<Template> source;
    const std::string category;
    const Callbacks callbacks;

    struct Place {
        Handle<ButtonArea> area;
        On gone;
    };
    std::vector<Place> places = {};  // the areas that accept it; it sits in the last
    Handle<ButtonAreaButton> instance = nullptr;
    On clicked = {};

    bool Match(const ButtonArea& area) const {
        return area.IsInstanceArea() ? area.Template == source : area.Category == category;
    }

    void PushArea(ButtonArea& area) {
        if (!Match(area)) return;
        places.push_back({&area, On(area.Gone, [this, &area] {
                              if (instance) PopArea(area);
                          })});
        if (places.size() == 1) {
            instance = &source->Create<ButtonAreaButton>(&area.GetObject());
            if (callbacks.Clicked) clicked = On(instance->Clicked, callbacks.Clicked);
            if (callbacks.Created) callbacks.Created(*instance);
            if (instance) model.ButtonCreated.Raise(*instance);
        }
        if (instance) model.ButtonChangedArea.Raise(*instance, area);
    }

    void PopArea(ButtonArea& area) {
        if (!Match(area)) return;
        auto place = std::ranges::find_if(places, [&](auto& one) { return one.area == &area; });
        if (place == places.end()) return;
        places.erase(place);
        if (!instance) return;  // it went with the area's objects
        if (!places.empty()) return model.ButtonChangedArea.Raise(*instance, *places.back().area);
        model.ButtonDestroyed.Raise(*instance);
        if (callbacks.Destroyed) callbacks.Destroyed(*instance);
        clicked.End();
        if (instance) TakeAway(*instance);
        instance = nullptr;
    }
};

#ifndef NDEBUG
// Whether a screen has areas of this category: a name with a typing error would show as nothing at all.
static bool IsOnAScreen(const std::string& category) {
    static const std::set<std::string> known = [] {
        constexpr std::string_view field = " Category=";
        std::set<std::string> found{ButtonAreaCategory::AllBoosters};  // for screens that show them all at once
        for (auto& path : engine::Resources::List("")) {
            const std::string screen = engine::Resources::ReadFile(path, ".view").value_or("");
            for (size_t at = 0; (at = screen.find(field, at)) != screen.npos;) {
                at += field.size();
                found.insert(screen.substr(at, screen.find_first_of(" \n", at) - at));
            }
        }
        return found;
    }();
    return known.contains(category);
}
#endif

ButtonAreaModel::ButtonAreaModel(ConfigurationService& configuration)
    : config(configuration.GetConfiguration<ButtonAreaCategoryConfig>()),
      updated(configuration.ConfigurationUpdated, [this] { PrioritizeAll(); }) {}
ButtonAreaModel::~ButtonAreaModel() = default;

void ButtonAreaModel::RegisterButton(std::string category, Handle<Template> source, Callbacks callbacks) {
#ifndef NDEBUG
    if (!category.empty() && !IsOnAScreen(category))
        Log::Warning("ButtonAreas", "No screen has an area '{}' for {}", category,
                     source ? source->Root().name : "a button");
#endif
    auto button = std::make_shared<RegisteredButton>(*this, source, category, std::move(callbacks));
    registeredButtons.push_back(button);
    for (auto& area : std::vector(pushedAreas))
        if (area) button->PushArea(*area);
    PrioritizeRegisteredButtonsInCategory(category);
}

void ButtonAreaModel::Unregister(size_t place) {
    auto button = registeredButtons[place];
    registeredButtons.erase(registeredButtons.begin() + static_cast<ptrdiff_t>(place));
    for (auto& area : std::vector(pushedAreas) | std::views::reverse)
        if (area) button->PopArea(*area);
}

void ButtonAreaModel::UnregisterButton(const Template& source, const void* owner) {
    auto place = std::ranges::find_if(
        registeredButtons, [&](auto& button) { return button->source == &source && button->callbacks.Owner == owner; });
    if (place != registeredButtons.end()) Unregister(static_cast<size_t>(place - registeredButtons.begin()));
}

void ButtonAreaModel::UnregisterButtons(const std::string& category) {
    for (size_t i = registeredButtons.size(); i-- > 0;)
        if (i < registeredButtons.size() && registeredButtons[i]->category == category) Unregister(i);
}

void ButtonAreaModel::PushArea(ButtonArea& area) {
    for (auto& button : std::vector(registeredButtons)) button->PushArea(area);
    pushedAreas.push_back(&area);
    TellPlaces();
}

void ButtonAreaModel::PopArea(ButtonArea& area) {
    for (auto& button : std::vector(registeredButtons)) button->PopArea(area);
    std::erase_if(pushedAreas, [&](auto& one) { return !one || one == &area; });
}

// The category's buttons go to the end of the list, those that the configuration names in its order before the others. It
// names them by their templates' roots, or as their ButtonAreaExternallyConfiguredPriority says.
static void Sort(auto& buttons, const ButtonAreaCategoryConfig& config, const std::string& category) {
    const auto& entries = config.ButtonPrioritiesPerAreaCategory;
    auto entry = std::ranges::find_if(
        entries, [&](auto& one) { return engine::ToLower(one.Category) == engine::ToLower(category); });
    auto rank = [&](auto& button) -> size_t {
        if (button->category != category) return 0;
        auto* priority = button->source->Root().template Get<ButtonAreaExternallyConfiguredPriority>();
        if (entry == entries.end()) return std::numeric_limits<size_t>::max();
        const std::string& id = priority && !priority->id.empty() ? priority->id : button->source->Root().name;
        const auto place = std::ranges::find(entry->Buttons, id);
        return place == entry->Buttons.end() ? std::numeric_limits<size_t>::max()
                                             : static_cast<size_t>(place - entry->Buttons.begin()) + 1;
    };
    std::ranges::stable_sort(buttons, {}, rank);
}

void ButtonAreaModel::PrioritizeRegisteredButtonsInCategory(const std::string& category) {
    Sort(registeredButtons, *config, category);
    TellPlaces();
}

void ButtonAreaModel::TellPlaces() {
    for (int place = 0; auto& button : registeredButtons) {
        if (button->instance) button->instance->Place = place;
        ++place;
    }
}

// What is on the screen stays where it is until the next view with areas comes.
void ButtonAreaModel::PrioritizeAll() {
    std::vector<std::string> categories;
    for (auto& button : registeredButtons)
        if (!button->category.empty() && !Contains(categories, button->category))
            categories.push_back(button->category);
    for (auto& category : categories) Sort(registeredButtons, *config, category);
}

// ---- On screen ----

ButtonAreaController::ButtonAreaController(views::UIController& views, ButtonAreaModel& model)
    : viewCreated(views.ViewCreated,
                  [&model](views::UIView& view) {
                      for (auto* area : view.GetObject().FindAllBelow<ButtonArea>()) model.PushArea(*area);
                  }),
      viewDestroyed(views.ViewDestroyed,
                    [&model](views::UIView& view) {  // perhaps one that was hidden meanwhile
                        for (auto* area : view.GetObject().FindAllBelow<ButtonArea>(engine::Inactive::Include))
                            model.PopArea(*area);
                    }),
      created(model.ButtonCreated, [this](ButtonAreaButton& button) { buttons.push_back(&button); }),
      destroyed(model.ButtonDestroyed,
                [this](ButtonAreaButton& button) {
                    std::erase_if(buttons, [&](auto& one) { return !one || one == &button; });
                }),
      changedArea(model.ButtonChangedArea, MoveInto) {}

void ButtonAreaController::MoveInto(ButtonAreaButton& button, ButtonArea& area) {
    Object& object = button.GetObject();
    object.SetParent(&area.GetObject(), engine::Keep::Local);
    if (!area.stayAtPosition) object.transform.SetLocalPosition({0, 0, 0});
    object.transform.SetLocalScale({1, 1, 1});
    object.SetLayerBelow(area.GetObject().layer);
    if (area.fitButtonSizeToArea) area.FitButtonSizeToArea(button);
    if (auto* element = ui::GetElement(area.GetObject())) element->MarkNeedsLayout();
}

}  // namespace liveops
