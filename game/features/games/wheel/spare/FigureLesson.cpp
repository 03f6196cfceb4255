#include "game/features/games/wheel/spare/FigureLesson.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"

namespace features::wheel {

constexpr Vec3 way{300, 0, 0};  // he comes from the right, and goes on to the left

// Each from where it is: he may have to go before he has arrived.
Routine<> WheelOfFortuneMainViewTutorialComponent::Move(Vec3 figureTo, float displacement) const {
    std::vector<Routine<>> moves;
    const auto move = [&](const Handle<engine::Object>& object, Vec3 to) {
        moves.push_back(
            FiberAnimation::MoveTransform(object, object->transform.Position(), to, animationCurve, animationTime));
    };
    move(odrin, figureTo);
    for (size_t i = 0; i < places.size(); ++i) move(componentsToMove[i], places[i] + Vec3(displacement, 0, 0));
    return FiberHelper::RunParallel(std::move(moves));
}

void WheelOfFortuneMainViewTutorialComponent::ComeIn() {
    if (!odrin || odrin->IsActive()) return;
    place = odrin->transform.Position();
    places.clear();
    for (auto& object : componentsToMove) places.push_back(object->transform.Position());
    odrin->SetActive(true);
    odrin->transform.SetPosition(place + way);
    show.Start(Move(place, componentsDisplacement));
}

void WheelOfFortuneMainViewTutorialComponent::GoOut() {
    if (!odrin || !odrin->IsActive()) return;
    show.Start([this](this auto) -> Routine<> {
        co_await Move(place - way, 0);
        odrin->SetActive(false);
        odrin->transform.SetPosition(place);
    }());
}

static WheelOfFortuneMainViewTutorialComponent* FigureIn(const tutorials::Stage& stage) {
    return stage.view.GetObject().Get<WheelOfFortuneMainViewTutorialComponent>();
}

void WheelOfFortuneTutorialSetup::SetupElement(const tutorials::Stage& stage) {
    if (auto* figure = FigureIn(stage)) figure->ComeIn();
}

void WheelOfFortuneTutorialTeardown::SetupElement(const tutorials::Stage& stage) { figure = FigureIn(stage); }
void WheelOfFortuneTutorialTeardown::Teardown() {
    if (figure) figure->GoOut();
}

float WheelOfFortuneTutorialTeardown::GetWaitTime() const { return figure ? figure->animationTime : 0; }

}  // namespace features::wheel
