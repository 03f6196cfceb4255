#include "game/levelplay/QuitConsequences.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Sprite.h"

namespace levelplay {

static Routine<> PopIn(Handle<Object> loss, float delay, engine::Curve curve) {
    OnExit whole{[loss] {
        if (loss) loss->transform.SetLocalScale(1);
    }};
    co_await FiberAnimation::Animate(delay, [loss](float) {  // its row has given it its size only now
        if (loss) loss->transform.SetLocalScale(0);
    });
    co_await FiberAnimation::ScaleTransform(loss, Vec3(0), Vec3(1), curve, 0);
}

static Routine<> FadeIn(Handle<ui::UISprite> shelf, float time) {
    const float alpha = shelf->color.a;
    OnExit whole{[=] {
        if (shelf) shelf->SetAlpha(alpha);
    }};
    co_await FiberAnimation::Animate(time, [=](float part) {
        if (shelf) shelf->SetAlpha(alpha * part);
    });
}

void QuitConsequencesContainer::Refresh() {
    std::erase_if(Losses, [](const Loss& loss) {
        if (loss.isThere()) return false;
        if (loss.shown) loss.shown->Destroy();
        return true;
    });
    GetObject().SetActive(!Losses.empty());
    instead->SetActive(Losses.empty());
}

Routine<> QuitConsequencesContainer::AnimateIn() {
    constexpr float first = 0.15f, between = 0.08f;  // seconds
    std::vector<Routine<>> shown;
    for (auto& loss : items->Children())
        shown.push_back(PopIn(&*loss, first + between * static_cast<float>(shown.size()), curve));
    shown.push_back(FadeIn(GetObject().FindChild("shelf")->Get<ui::UISprite>(), animateTime));
    co_await FiberHelper::RunParallel(std::move(shown));
}

}  // namespace levelplay
