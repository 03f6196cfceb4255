#include "game/liveops/ButtonRegistration.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/FullScreenManager.h"

namespace liveops {

void ButtonCondition::Evaluate() {
    const bool now = holds();
    if (std::exchange(state, now) != now) StateChanged.Raise(now);
}

CompositeButtonRegistrationCondition::CompositeButtonRegistrationCondition(
    std::vector<IButtonRegistrationCondition*> given, Event<>& evaluationRequested)
    : conditions(std::move(given)) {
    for (auto* condition : conditions)
        changes.emplace_back(condition->StateChanged, [this](bool changedTo) { EvaluateState(changedTo); });
    changes.emplace_back(evaluationRequested, [this] { EvaluateState(true); });
}

void CompositeButtonRegistrationCondition::EvaluateState(bool changedTo) {
    const bool now = changedTo && IsFulfilled();
    if (std::exchange(wasFulfilled, now) != now) StateChanged.Raise(now);
}

ButtonAreaRegistrar::ButtonAreaRegistrar(ButtonAreaModel& model, ButtonAreaRegistrant registrant,
                                         std::unique_ptr<IButtonRegistrationCondition> given)
    : model(model),
      registrant(std::move(registrant)),
      condition(std::move(given)),
      changed(condition->StateChanged, [this](bool isFulfilled) { StateChanged(isFulfilled); }) {}

void ButtonAreaRegistrar::SetController(std::unique_ptr<IButtonAreaButtonController> next) {
    if (controller) controller->TearDown();
    controller = std::move(next);
    if (controller) controller->Setup();
}

void ButtonAreaRegistrar::StateChanged(bool isFulfilled) {
    if (isFulfilled == static_cast<bool>(registeredTemplate)) return;
    if (!isFulfilled) return model.UnregisterButton(*std::exchange(registeredTemplate, nullptr), this);
    registeredTemplate = registrant.getTemplate();
    model.RegisterButton(registrant.category, registeredTemplate,
                         {.Created = [this](auto& button) { SetController(registrant.createController(button)); },
                          .Destroyed = [this](auto&) { SetController(nullptr); },
                          .Clicked =
                              [this] {
                                  if (controller) controller->HandleButtonClicked();
                              },
                          .Owner = this});
}

ButtonAreaRegistration::ButtonAreaRegistration(ButtonAreaModel& model, FullScreenManager& screens, FlowStack& flows,
                                               NotificationBadges& badges)
    : model(model),
      flows(flows),
      badges(badges),
      midChange(screens.MidChange.Register([this](ChangeInfo) { return Evaluate(); })),
      frame(engine::Application::FrameBegan, [this] {
          const double now = engine::Clock::RealTime();
          if (now < nextSecond) return;
          nextSecond = now + 1;
          EvaluationRequested.Raise();
      }) {}

Routine<> ButtonAreaRegistration::Evaluate() {
    EvaluationRequested.Raise();
    co_return;
}

Routine<> ButtonAreaRegistration::PlayNews() {
    std::vector<News> news;
    NewsRequested.Raise(news);
    std::ranges::stable_sort(news, {}, [](const News& each) {
        const Vec3 place = each.button->GetTransform().Position();
        return std::pair(place.x > 0, -place.y);
    });
    for (auto& each : news)  // not one that is put away: the others would wait while nobody sees anything
        if (each.button && each.button->GetObject().IsActiveInHierarchy()) co_await each.play();
}

void ButtonAreaRegistration::DropNews() {
    std::vector<News> dropped;
    NewsRequested.Raise(dropped);
}

std::unique_ptr<ButtonAreaRegistrar> ButtonAreaRegistration::Register(
    ButtonAreaRegistrant registrant, std::vector<IButtonRegistrationCondition*> conditions) {
    return std::make_unique<ButtonAreaRegistrar>(
        model, std::move(registrant),
        std::make_unique<CompositeButtonRegistrationCondition>(std::move(conditions), EvaluationRequested));
}

}  // namespace liveops
