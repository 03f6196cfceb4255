#pragma once

// A feature's button that is there only while some conditions hold: the feature is active, its pictures have arrived.
//
//     ButtonCondition active{[this] { return event.IsOn(); }};
//     active.AskAgainAt(event.Changed);
//     auto button = registration.Register({ButtonAreaCategory::MapLeft, [] { return Resources::Load<Template>(…); },
//                                          [this](auto& live) { return std::make_unique<ShopButton>(live, *this); }},
//                                         {&active, &downloaded});
//
// Conditions are also asked every second, and at every change of the full screen: so what changes without a word, such
// as the day, shows too.

#include "game/liveops/Badges.h"
#include "game/liveops/ButtonAreas.h"

namespace foundation {
class FlowStack;
class FullScreenManager;
}  // namespace foundation

namespace liveops {

class IButtonRegistrationCondition {
public:
    virtual ~IButtonRegistrationCondition() = default;
    Event<bool> StateChanged;
    virtual bool IsFulfilled() = 0;
};

class ButtonCondition : public IButtonRegistrationCondition {
public:
    explicit ButtonCondition(std::function<bool()> holds) : holds(std::move(holds)) {}
    template <class... A> ButtonCondition& AskAgainAt(Event<A...>& event) {
        events.emplace_back(event, [this] { Evaluate(); });
        return *this;
    }
    void Evaluate();  // now, and tells of a change
    bool IsFulfilled() override { return holds(); }

private:
    const std::function<bool()> holds;
    std::optional<bool> state;
    std::vector<On> events;
};

// All of them. Tells of a change only.
class CompositeButtonRegistrationCondition : public IButtonRegistrationCondition {
public:
    CompositeButtonRegistrationCondition(std::vector<IButtonRegistrationCondition*> conditions,
                                         Event<>& evaluationRequested);
    bool IsFulfilled() override { return std::ranges::all_of(conditions, &IButtonRegistrationCondition::IsFulfilled); }

private:
    void EvaluateState(bool changedTo);
    const std::vector<IButtonRegistrationCondition*> conditions;
    bool wasFulfilled = false;
    std::vector<On> changes;
};

// What works the button while it is on screen.
class IButtonAreaButtonController {
public:
    virtual ~IButtonAreaButtonController() = default;
    virtual void Setup() {}
    virtual void HandleButtonClicked() = 0;
    virtual void TearDown() {}
};

struct ButtonAreaRegistrant {
    std::string category;
    std::function<Handle<Template>()> getTemplate;  // asked when the conditions hold
    std::function<std::unique_ptr<IButtonAreaButtonController>(ButtonAreaButton&)> createController;
};

class ButtonAreaRegistrar {
public:
    ButtonAreaRegistrar(ButtonAreaModel& model, ButtonAreaRegistrant registrant,
                        std::unique_ptr<IButtonRegistrationCondition> condition);
    ~ButtonAreaRegistrar() { StateChanged(false); }

private:
    void StateChanged(bool isFulfilled);
    void SetController(std::unique_ptr<IButtonAreaButtonController> next);

    ButtonAreaModel& model;
    const ButtonAreaRegistrant registrant;
    const std::unique_ptr<IButtonRegistrationCondition> condition;
    std::unique_ptr<IButtonAreaButtonController> controller;  // while the button is on screen
    Handle<Template> registeredTemplate;
    On changed;
};

struct CONFIG("FeatureSideButtonAnimationsConfig") FeatureSideButtonAnimationsConfig {
    KEY("Enabled") bool Enabled = true;  // buttons of features on the map jump when they have news
};

class ButtonAreaRegistration {
public:
    ButtonAreaRegistration(ButtonAreaModel& model, FullScreenManager& screens, FlowStack& flows,
                           NotificationBadges& badges);
    Event<> EvaluationRequested;

    FlowStack& Flows() const { return flows; }  // for what the buttons start
    NotificationBadges& Badges() const { return badges; }

    // What buttons have to show when the player comes to the map, one after the other: the left ones first, from above.
    struct News {
        Handle<ButtonAreaButton> button;
        std::function<Routine<>()> play;
    };
    Event<std::vector<News>&> NewsRequested;
    Routine<> PlayNews();
    void DropNews();  // what buttons would have jumped for is no news any more

    std::unique_ptr<ButtonAreaRegistrar> Register(ButtonAreaRegistrant registrant,
                                                  std::vector<IButtonRegistrationCondition*> conditions);

private:
    Routine<> Evaluate();
    ButtonAreaModel& model;
    FlowStack& flows;
    NotificationBadges& badges;
    double nextSecond = 0;
    On midChange, frame;
};

}  // namespace liveops
