/*
 * Lets a speaker say his lines in one bubble, which is created at his first line and used again
 * for the next. Speak marks him as speaking and waits for Say, which sets the text, scales a
 * hidden bubble in and returns once the typing is done. Meanwhile LateUpdate keeps the visible
 * bubble at his mouth, as the camera given to Speak shows it. After a line the bubble stays until
 * it is faded out or hidden, and both also end the speaking.
 */
#include "game/map/Speakers.h"

#include "engine/base/Text.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/map/Map.h"
#include "game/map/MapCamera.h"
#include "game/ui/Text.h"

namespace map {

using foundation::FiberAnimation::Animate;

// ---- The bubble ----

void SpeechBubble::RefreshText(const std::string& text) {
    auto* font = label->UsedFont();
    label->SetText(font ? engine::ToUtf8(font->BreakLines(engine::ToUtf16(text), widestText, label->textHeight))
                        : text);
    if (!background || !autoResizeBackground) return;
    const Vec2 size = glm::max(minBackgroundSize, label->Size() + Vec2(backgroundPadding, backgroundPadding * 0.75f));
    // Half of what the paper has grown moves it to the right, so that its left edge stays if its
    // origin is its middle: at a width of 150 against a least of 50 it moves by 50, and the edge
    // is at 50 - 75 = -25, as it was at 0 - 25.
    const float aside = (size.x - minBackgroundSize.x) / 2;
    background->SetSizeAndDoLayout(size);
    for (auto* element : {background.Get(), label->Element()}) element->SetLocalPosition({aside, size.y / 2});
}

// The map may go while somebody speaks, and the bubble with it.
Routine<> SpeechBubble::Scale(const engine::Curve& curve) {
    return Animate(curve.Length(), curve, [self = Handle(this)](float size) {
        if (self) self->scalePivot->transform.SetLocalScale(Vec3(size));
    });
}

Routine<> SpeechBubble::Say(std::string text) {
    Handle<SpeechBubble> self = this;
    // This runs however the routine ends, also if its coroutine is destroyed halfway: the line
    // then stands there whole and at full size. The handle is asked first because the bubble may
    // be gone by then.
    OnExit said{[&] {
        if (!self) return;
        label->CanIncrementTypingProgress = true;
        label->SetTypingProgress(1);
        scalePivot->transform.SetLocalScale(Vec3(1));
    }};
    RefreshText(text);
    label->SetTypingProgress(0);
    // A bubble that is fading out is hidden at once, so that it grows anew with this line. With
    // isLeaving cleared, the old fade no longer changes its size or hides it.
    if (std::exchange(isLeaving, false)) Hide();
    if (!IsVisible()) {
        // Typing waits until the bubble has grown, else the first letters would come while it is
        // still tiny.
        label->CanIncrementTypingProgress = false;
        scalePivot->transform.SetLocalScale(Vec3(0));
        scalePivot->SetActive(true);
        co_await Scale(scaleInCurve);
        if (self) label->CanIncrementTypingProgress = true;
    }
    while (self && IsVisible() && label->typingProgress < 1) co_await Frame{};  // a picture may cover him meanwhile
}

Routine<> SpeechBubble::FadeOut() {
    Handle<SpeechBubble> self = this;
    if (!IsVisible()) co_return;
    isLeaving = true;
    co_await Animate(scaleOutCurve.Length(), scaleOutCurve, [self](float size) {
        if (self && self->isLeaving) self->scalePivot->transform.SetLocalScale(Vec3(size));
    });
    if (self && self->isLeaving) Hide();
}

void SpeechBubble::Hide() {
    isLeaving = false;
    scalePivot->SetActive(false);
}

void SpeechBubble::PlaceAt(const Vec3& mouth, const engine::Camera& camera) {
    constexpr float depth = 50, margin = 14;
    GetTransform().SetPosition({Vec2(mouth), depth});
    if (!background) return;
    // Both are the screen's edges, less the margin, as seen from the mouth. Paper that reaches to
    // 315 where right is 200 moves by -115. The left edge is applied last, so it wins when the
    // paper is too wide for both, and the beginning of the lines stays on the screen.
    const float left = camera.ViewportToWorld({0, 0, 0}).x + margin - mouth.x;
    const float right = camera.ViewportToWorld({1, 0, 0}).x - margin - mouth.x;
    const Rect paper = background->GetRectInLocalPos();
    const float aside = std::max(std::min(0.f, right - paper.Right()), left - paper.x);
    box->transform.SetLocalPosition({aside, box->transform.LocalPosition().y, box->transform.LocalPosition().z});
}

// ---- Who speaks ----

void MapSpeaker::SetIsSpeaking(bool speaks) {
    // Listeners hear of changes only: a second line that follows without hiding raises nothing.
    if (std::exchange(isSpeaking, speaks) != speaks) OnSpeakChange.Raise(speaks);
}

Vec3 MapSpeaker::Mouth() {
    auto* found = GetObject().FindBelow<IMapSpeakerPositionable>();
    // A head that was not there the last time has its bone position calculated before it is read.
    if (std::exchange(head, found) != found && found) found->CalculateBonePosition();
    return found ? found->GetWorldPosition() : GetTransform().PointToWorld(speechBubbleLocation);
}

// After the map's camera has its place in this frame.
void MapSpeaker::LateUpdate() {
    if (!speechBubble || !speechBubble->IsVisible()) return;
    if (!camera || !OwnerMap) return HideSpeechBubbleInstantly();
    // The lowest layer of the camera's mask: a mask of binary 1000 gives 3.
    const int layer = std::countr_zero(static_cast<unsigned>(camera->cullingMask));  // moves as views come and go
    if (speechBubble->GetObject().layer != layer) speechBubble->GetObject().SetLayerBelow(layer);
    // The way goes through the viewport: where the map's camera sees the mouth, the bubble is put
    // at the same part of the other camera's picture.
    const Vec3 seen = OwnerMap->Camera.CachedCamera()->WorldToViewport(Mouth());
    speechBubble->PlaceAt(camera->ViewportToWorld(seen), *camera);
}

Routine<> MapSpeaker::Speak(std::string text, Handle<engine::Camera> shownBy) {
    ++linesSaid;
    SetIsSpeaking(true);
    camera = shownBy;
    if (!speechBubble) speechBubble = &Create<SpeechBubble>("VistelSpeechBubbles/SpeechBubble");
    co_await speechBubble->Say(std::move(text));
}

Routine<> MapSpeaker::HideSpeechBubble() {
    SetIsSpeaking(false);
    if (speechBubble) co_await speechBubble->FadeOut();
}

void MapSpeaker::HideSpeechBubbleInstantly() {
    if (speechBubble) speechBubble->Hide();
    SetIsSpeaking(false);
}

void MapSpeaker::Destroyed() {
    if (speechBubble) speechBubble->GetObject().Destroy();
}

}  // namespace map
