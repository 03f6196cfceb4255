/*
 * Draws the calendar's windows and parcels and plays their movements; the caller decides which day
 * has which look. Show puts a window into a look at once, and the routines then play a change on
 * top of that: Open for a door kept shut, Crack for the ice, LightUp for the end. Place spreads
 * the windows over the house. The animation steps here test their handles, because an object may
 * be gone by the next step.
 */
#include "game/features/progress/level-calendar/LevelCalendarViews.h"

#include "engine/base/Clock.h"
#include "engine/particles/ParticleSystem.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Label.h"

namespace features::level_calendar {

// A theme may have drawn one for this very day.
static void ShowParcel(ui::UISprite& parcel, int day, bool isPrize) {
    // A name without a picture leaves no sprite, and that is the test for a theme's own: day 7
    // without a Gift7 gets Gift1, or GiftBig as a prize.
    parcel.SetSprite(fmt::format("Gift{}", day));
    const bool isOwn = day > 1 && parcel.Sprite();  // the first is the usual one
    if (!isOwn) parcel.SetSprite(isPrize ? "GiftBig" : "Gift1");
}

// IsToday has to be set before this call, since it decides on the date mark and on whether a lit
// window still shows its number. LightUp relies on the number kept here.
void VisualDay::Show(int dayNumber, Look look, bool isPrize) {
    number = dayNumber;
    day->SetText(std::to_string(number));
    shut->SetActive(look == Look::Shut);
    prize->SetActive(look == Look::Shut && isPrize);
    missed->SetActive(look == Look::Missed);
    for (auto& parcel : parcels) ShowParcel(*parcel, number, isPrize);
    lit->SetActive(look == Look::Lit);
    guest->GetObject().SetActive(look == Look::Lit);
    today->SetActive(look == Look::Next || look == Look::Ready);
    // Next brings the ice whatever the progress is, so ShowProgress has to come after Show to take
    // it off when no levels are missing.
    ice->GetObject().SetActive(look == Look::Next);
    const bool inCorner = look == Look::Next || look == Look::Ready, isMissed = look == Look::Missed;
    const bool isDone = look == Look::Lit;
    date->SetActive(IsToday && (isMissed || isDone));
    const Vec3 corner = isDone ? Vec3(-40, 42, -1) : Vec3(-32, 32, -1);  // beside who looks out
    date->transform.SetLocalPosition(corner + Vec3(0, 0, 0.2f));
    day->GetObject().SetActive(!isDone || IsToday);
    day->GetTransform().SetLocalPosition(inCorner             ? Vec3(-50, 52, -2.6f)
                                         : isMissed || isDone ? corner
                                         : isPrize            ? Vec3(-22, 16, -1)
                                                              : Vec3(0, 2, -1));
    day->textHeight = inCorner || isMissed || isDone ? 28.f : 42.f;
    day->MarkAsChanged();
}

void VisualDay::ShowProgress(int completed, int required) {
    const int count = static_cast<int>(cracks.size());
    // Rounded up, so that the first won level already leaves a crack: 1 of 3 levels with 4 cracks
    // gives (4 + 2) / 3 = 2. With 0 levels won there is none.
    const int shown = (completed * count + required - 1) / std::max(required, 1);
    ice->GetObject().SetActive(completed < required);
    for (int i = 0; i < count; ++i) cracks[static_cast<size_t>(i)]->SetActive(i < shown);
}

static Routine<> Shake(Handle<Object> object, float degrees, float duration, engine::Curve curve = {}) {
    co_await FiberAnimation::Animate(duration, [=](float part) {
        const float dying = (1 - part) * std::sin(6 * glm::pi<float>() * part);
        const float angle = degrees * FiberAnimation::EvaluateNormalized(curve, part, dying);
        if (object) object->transform.SetLocalAngles({0, 0, angle});
    });
}

Routine<> VisualDay::Crack(int completed, int required) {
    // Taken before the first wait: the window may be gone after it, and then its fields must not
    // be touched.
    const Handle<VisualDay> self = this;
    const Handle<Object> block = &ice->GetObject();
    audio::Sounds::Play("Glass");
    splinters->Play();
    ShowProgress(completed, required);
    // After the last level ShowProgress has just hidden the ice, but it must still be seen to
    // shake and collapse.
    block->SetActive(true);
    co_await Shake(block, 5, 0.3f);
    if (!self || completed < required) co_return;
    co_await FiberAnimation::ScaleTransform(block, Vec3(1), Vec3(1.25f, 0, 1), engine::Curve::EaseInOut(), 0.2f);
    if (block) block->SetActive(false);
}

void VisualDay::Say(const std::string& text) {
    toolTipLabel->SetText(text);
    views::KeepInView(*toolTipBox, toolTip->GetTransform());
    toolTip->OnClicked({});
}

// In front of its parcel, behind its number.
void VisualDay::KeepShut(bool isNew) {
    // Call this after Show, which sets both shut and missed by the look and would undo the choice
    // made here.
    door = isNew ? shut : missed;
    door->SetActive(true);
    door->transform.SetLocalPosition({0, 0, isNew ? -2.38f : -2.47f});
    door->transform.SetLocalScale(1);
}

// Like a door that hangs on its left side.
Routine<> VisualDay::Open() {
    // Emptying the field makes a second call return at once, so the door swings only once for each
    // KeepShut.
    const Handle<Object> door = std::exchange(this->door, nullptr);
    if (!door || !door->IsActive()) co_return;
    const float half = ui::GetElement(*shut)->Size().x / 2;
    audio::Sounds::Play("Wood");
    static const engine::Curve swing({{0, 1, 0, 0}, {1, 0, -2, 0}});
    co_await FiberAnimation::Animate(0.4f, swing, [=](float width) {
        if (!door) return;
        door->transform.SetLocalScale({width, 1, 1});
        // The door shrinks about its middle, so it also moves left to hold its left edge: 100 wide
        // and at width 0.5, it goes to 50 * (0.5 - 1) = -25, and the edge stays at -50.
        door->transform.SetLocalPosition({half * (width - 1), 0, door->transform.LocalPosition().z});
    });
    if (door) door->SetActive(false);
}

Routine<> VisualDay::Hop() {
    co_await FiberAnimation::Animate(0, hop, [hopping = today](float size) {
        if (hopping) hopping->transform.SetLocalScale(size);
    });
}

Routine<> VisualDay::Stir() {
    Sparkle();
    co_await FiberHelper::RunParallel(Hop(), Shake(gift, shakeAmount, hop.Length(), giveRewardShakeCurve));
}

void VisualDay::Sparkle() { GetObject().FindBelow<engine::ParticleSystem>()->Play(); }

Routine<> VisualDay::LightUp() {
    Show(number, Look::Lit, false);
    audio::Sounds::Play("Switch");
    Sparkle();
    const Handle<Object> neighbour = &guest->GetObject();
    // Read at the start, so this must not run twice at once: the second run would take a
    // half-risen place for the final one.
    const Vec3 place = neighbour->transform.LocalPosition();
    static const engine::Curve up({{0, 0, 0, 3}, {0.6f, 1.12f, 0, 0}, {1, 1, 0, 0}});
    co_await FiberAnimation::Animate(0.5f, up, [=](float part) {
        if (!neighbour) return;
        // Rises from 60 below, and overshoots: at the curve's peak of 1.12 the guest is 7.2 above
        // the final place, then settles.
        neighbour->transform.SetLocalPosition(place - Vec3(0, 60 * (1 - part), 0));
        neighbour->transform.SetLocalScale(part);
    });
}

// ---- The house ----

void LevelCalendarView::Place(std::vector<Handle<VisualDay>> made) {
    visualDays = std::move(made);
    const int count = static_cast<int>(visualDays.size());
    // Grows to the smallest square grid that holds all days: 7 days get 3 columns, 24 get 5 and 31
    // get 6.
    int columns = 3;  // few windows are large, but not as large as the house
    while (columns * columns < count) ++columns;
    const int rows = (count + columns - 1) / columns;
    const float size = 5 / static_cast<float>(columns);
    for (int i = 0; i < count; ++i) {
        // A last row that is not full is centred by itself: the seventh of 7 days has inRow 1 and
        // so stands at x 0.
        const int row = i / columns, inRow = std::min(columns, count - row * columns);
        const Vec2 place(static_cast<float>(i % columns) - static_cast<float>(inRow - 1) / 2,
                         static_cast<float>(rows - 1) / 2 - static_cast<float>(row));
        Object& object = visualDays[static_cast<size_t>(i)]->GetObject();
        auto* pivot = i < std::ssize(dayPivots) ? dayPivots[static_cast<size_t>(i)].Get() : nullptr;
        if (pivot) object.SetParent(pivot, engine::Keep::Local);
        object.transform.SetLocalPosition({pivot ? Vec2(0) : place * cell * size, -0.01f * static_cast<float>(i)});
        object.transform.SetLocalScale(pivot ? 1 : size);
        // Without guests the windows keep the picture they have. Whatever each day needs must
        // stand above this line.
        if (guests.empty()) continue;
        const Guest& guest = guests[static_cast<size_t>(i) % guests.size()];
        visualDays[static_cast<size_t>(i)]->guest->SetAtlas(guest.atlas);
        visualDays[static_cast<size_t>(i)]->guest->SetSprite(guest.sprite);
    }
}

Handle<VisualDay> LevelCalendarView::DayAt(int index) const {
    return index < std::ssize(visualDays) ? visualDays[static_cast<size_t>(index)] : nullptr;
}

void LevelCalendarView::Update() {
    if (!UpdateTime || engine::Clock::RealTime() < nextUpdate) return;
    // Counted from now and not from the time that was due, so a long pause brings one call and not
    // a burst.
    nextUpdate = engine::Clock::RealTime() + 1;
    UpdateTime();
}

void LevelCalendarPopupInfoView::ShowDay(int number) {
    spotlightStageText->SetText(std::to_string(number));
    if (parcel) ShowParcel(*parcel, number, true);
}

Routine<> LevelCalendarVisualGift::Appear() {
    GetObject().SetActive(true);
    co_await FiberAnimation::ScaleTransform(gift, Vec3(0), Vec3(1), scaleInCurve, 0);
    co_await Wait{waitForReadyDuration};
}

Routine<> LevelCalendarVisualGift::AnimateOpen() {
    audio::Sounds::Play("Present");
    // Scaling from 0 to 1 makes the curve's value the scale itself: the parcel ducks to 0.88,
    // swells to 1.15 and ends at 1.
    static const engine::Curve swell({{0, 1, 0, 0}, {0.15f, 0.88f, 0, 0}, {0.3f, 1.15f, 0, 0}, {0.45f, 1, 0, 0}});
    co_await FiberHelper::RunParallel(FiberAnimation::ScaleTransform(gift, Vec3(0), Vec3(1), swell, 0), ThrowLid());
    co_await Wait{waitTimeAfterOpen};
}

// Off before anything comes out.
Routine<> LevelCalendarVisualGift::ThrowLid() {
    co_await Wait{0.15f};
    sparks->Play();
    co_await FiberAnimation::Animate(0.35f, [lid = lid](float t) {
        if (!lid) return;
        // Quick at first, then slower: at t = 0.5 the lid has risen 260 * 0.5 * 1.3 = 169 of its
        // 260. It begins to fade at t = 2/3.
        lid->GetTransform().SetLocalPosition(
            {70 * t, 260 * t * (1.6f - 0.6f * t), lid->GetTransform().LocalPosition().z});
        lid->GetTransform().SetLocalAngles({0, 0, -60 * t});
        lid->SetAlpha(std::min(1.f, 3 * (1 - t)));
    });
}

Routine<> LevelCalendarVisualGift::Disappear() {
    co_await FiberAnimation::ScaleTransform(gift, Vec3(1), Vec3(0), engine::Curve::EaseInOut(), 0.25f);
    GetObject().SetActive(false);
}

void LevelCalendarGain::Show(int completed, int required) {
    amount->SetText(fmt::format("{}/{}", completed, required));
    amount->GetObject().SetActive(completed < required);
    done->SetActive(completed >= required);
}

}  // namespace features::level_calendar
