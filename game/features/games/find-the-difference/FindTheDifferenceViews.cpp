#include "game/features/games/find-the-difference/FindTheDifferenceViews.h"

#include "engine/base/Clock.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/ui/UICamera.h"

namespace features::find_the_difference {

using audio::Sounds;

// ---- A difference ----

void FindTheDifferenceItem::Show(const FindTheDifferencePicture::Difference& difference, ui::UIAtlas* changes) {
    GetTransform().SetLocalPosition({difference.place, -1});
    radius = difference.radius;
    patch->GetObject().SetActive(changes);
    if (changes) {
        patch->SetAtlas(changes);
        patch->SetSprite(difference.name);
        patch->SetSize(difference.size);
    }
    tickSprite->SetSize(Vec2(2 * radius, 2 * radius));
    tickSprite->GetTransform().SetLocalPosition({difference.mark, -1});
    tickSprite->GetObject().SetActive(false);
}

void FindTheDifferenceItem::SetFound(bool showTick) {
    if (showTick && !IsFound) tick.Start(DrawTick());
    IsFound = true;
}

Routine<> FindTheDifferenceItem::DrawTick() {
    tickSprite->GetObject().SetActive(true);
    co_await FiberAnimation::Animate(0.35f, [this](float t) {
        tickSprite->GetTransform().SetLocalScale(1 + 0.8f * (1 - t) * (1 - t));
        tickSprite->SetAlpha(t);
    });
}

// As large as it is shown: a picture on a small screen has small places.
bool FindTheDifferenceItem::HitTest(Vec2 position) const {
    auto& mark = tickSprite->GetTransform();
    const Vec2 centre = Vec2(mark.Position());
    const float shown = glm::length(Vec2(mark.VectorToWorld({radius, 0, 0})));
    return glm::length(position - centre) <= shown;
}

// ---- A picture ----

void FindTheDifferencePuzzle::Initialize(Handle<engine::Texture> picture,
                                         const std::vector<FindTheDifferencePicture::Difference>& differences,
                                         ui::UIAtlas* changes) {
    for (auto& item : items)
        if (item) item->GetObject().Destroy();
    items.clear();
    background->SetTexture(picture);
    showsTicks = changes;
    for (auto& difference : differences) {
        auto& item = itemTemplate->Create<FindTheDifferenceItem>(&GetObject());
        item.GetObject().SetLayerBelow(GetObject().layer);
        item.Show(difference, changes);
        items.push_back(&item);
    }
    incorrectCross->SetActive(false);
    incorrectCrossVisibilityTimer = 0;
}

bool FindTheDifferencePuzzle::AreAllItemsFound() const {
    return std::ranges::all_of(items, [](auto& item) { return item->IsFound; });
}

void FindTheDifferencePuzzle::OnPress(bool pressed) {
    auto* touch = ui::UICamera::CurrentTouch();
    if (pressed && touch && touch->pressedCam) Press(Vec2(touch->pressedCam->ScreenToWorld({touch->pos, 0})));
}

void FindTheDifferencePuzzle::Press(Vec2 position) {
    if (incorrectCrossVisibilityTimer > 0) return;
    bool hasHit = false;
    for (size_t i = 0; i < items.size(); ++i) {
        if (items[i]->IsFound || !items[i]->HitTest(position)) continue;
        hasHit = true;
        OnItemFound.Raise(static_cast<int>(i));
    }
    if (hasHit) return;
    const float depth = incorrectCross->transform.Position().z;
    incorrectCross->transform.SetPosition({position, depth});
    incorrectCross->SetActive(true);
    incorrectCrossVisibilityTimer = INCORRECT_CLICK_PENALTY_TIME;
    OnIncorrectPress.Raise();
}

void FindTheDifferencePuzzle::Update() {
    if (incorrectCrossVisibilityTimer <= 0) return;
    incorrectCrossVisibilityTimer -= engine::Clock::FrameTime();
    if (incorrectCrossVisibilityTimer <= 0) incorrectCross->SetActive(false);
}

// ---- The game ----

void FindTheDifferenceGameView::Created() {
    UIView::Created();
    for (auto* puzzle : {&*FirstPuzzle, &*SecondPuzzle}) {
        found.emplace_back(puzzle->OnItemFound, [this](int index) {
            FirstPuzzle->MarkItemAsFound(index);
            SecondPuzzle->MarkItemAsFound(index);
            ShowFound(index);
            ItemFoundEvent.Raise(index);
        });
        found.emplace_back(puzzle->OnIncorrectPress, [this] { Sounds::Play(incorrectPressSoundDefinition); });
    }
}

void FindTheDifferenceGameView::UpdateTimerUI(float secondsLeft) {
    const int seconds = static_cast<int>(std::nearbyint(secondsLeft));
    if (std::exchange(shownSeconds, seconds) == seconds) return;
    const bool isLate = seconds < 10;
    countdownText->SetText(std::to_string(seconds));
    countdownText->SetColor(isLate ? engine::Color{1, 0.45f, 0.4f, 1} : engine::Color{1, 1, 1, 1});
    if (isLate && seconds > 0) beat.Start(Beat());
}

Routine<> FindTheDifferenceGameView::Beat() {
    Sounds::Play("Count");
    return FiberAnimation::Hop(clock, 0.2f, 0.4f);
}

void FindTheDifferenceGameView::ResetFlowers(size_t count) {
    petals.clear();
    bloomed = 0;
    for (size_t i = 0; i < flowers.size(); ++i) {
        flowers[i]->GetObject().SetActive(i < count);
        flowers[i]->SetSprite("FlowerEmpty");
    }
}

void FindTheDifferenceGameView::ShowFound(int index) {
    Sounds::Play(itemFoundSoundDefinition.empty() ? fmt::format("Pop{}", std::min(bloomed + 3, 10))
                                                  : itemFoundSoundDefinition);
    if (static_cast<size_t>(bloomed) >= flowers.size()) return;
    const Vec3 from = SecondPuzzle->Items()[static_cast<size_t>(index)]->GetTransform().Position();
    petals.emplace_back(Bloom(from, flowers[static_cast<size_t>(bloomed++)]));
}

Routine<> FindTheDifferenceGameView::Bloom(Vec3 from, Handle<ui::UISprite> flower) {
    auto& petal = petalTemplate->Create(&GetObject());
    petal.SetLayerBelow(GetObject().layer);
    OnExit gone{[made = Handle(&petal)] {
        if (made) made->Destroy();
    }};
    const Vec3 to = flower->GetTransform().Position();
    co_await FiberAnimation::Animate(0.55f, engine::Curve::EaseInOut(), [&](float t) {
        const float height = 0.15f * glm::length(to - from) * std::sin(t * std::numbers::pi_v<float>);
        petal.transform.SetPosition({from.x + (to.x - from.x) * t + height, from.y + (to.y - from.y) * t, to.z - 1});
        petal.transform.SetLocalAngles({0, 0, 360 * t});
    });
    petal.SetActive(false);
    flower->SetSprite("Flower");
    co_await FiberAnimation::Hop(&flower->GetObject(), 0.35f, 0.3f);
}

}  // namespace features::find_the_difference
