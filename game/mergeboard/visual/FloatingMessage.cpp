#include "game/mergeboard/visual/FloatingMessage.h"

#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"

namespace mergeboard {

Routine<> FloatingMessage::Rise(std::string text, Vec3 from, Handle<engine::Object> board) const {
    engine::Object& made = GetObject().Copy(GetObject().Parent());
    const Handle<FloatingMessage> message = made.Get<FloatingMessage>();
    const Handle<ui::UILabel> label = made.Get<ui::UILabel>();
    OnExit gone{[label] {
        if (label) label->GetObject().Destroy();
    }};
    label->SetText(text);
    made.SetActive(true);
    const float middle = board->transform.Position().x, half = ui::GetElementSize(*board).x / 2;
    const auto show = [=](float size, float way) {
        if (!label) return;
        const Vec3 place = from + message->animationPosOffset + message->fadeOutOffset * way;
        // Over the last column it would leave the screen.
        const float room = std::max(half - label->EndOfText().x, 0.0f);
        const float x = std::clamp(place.x, middle - room, middle + room);
        label->GetTransform().SetPosition({x, place.y, label->GetTransform().Position().z});
        label->GetTransform().SetLocalScale(glm::mix(message->popInInitialLocalScale, Vec3(1), size));
        label->SetAlpha(1 - std::clamp(way, 0.0f, 1.0f));
    };
    co_await FiberAnimation::Animate(message->popInAnimationDuration, message->popInAnimationCurve,
                                     [=](float part) { show(part, 0); });
    if (message)
        co_await FiberAnimation::Animate(message->fadeOutDuration, message->fadeOutAnimationCurve,
                                         [=](float part) { show(1, part); });
}

}  // namespace mergeboard
