#include "game/features/fair/album/PhotoAlbumView.h"

#include "engine/particles/ParticleSystem.h"
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace features::album {

using audio::Sounds;
using FiberAnimation::EvaluateNormalized;

static float Smooth(float part) { return part * part * (3 - 2 * part); }
static float PoppingIn(float part) { return part + 0.3f * std::sin(part * glm::pi<float>()); }  // a little over

// A flight that begins sideways and ends upright.
static Vec2 OnArc(Vec2 from, Vec2 to, float part) {
    return {glm::mix(from.x, to.x, part * (2 - part)), glm::mix(from.y, to.y, part * part)};
}

static float TiltOf(const Object& object) {  // -2 and not 358, which would be a whole turn on the way to 0
    const float angle = object.transform.LocalAngles().z;
    return angle > 180 ? angle - 360 : angle;
}

// Whatever comes next comes after them.
static Routine<> Sparkle(Handle<Object> photo) {
    const Handle<engine::ParticleSystem> sparks = photo->FindBelow<engine::ParticleSystem>();
    sparks->Play();
    while (sparks && sparks->IsPlaying()) co_await Frame{};
}

// ---- A photo ----

void PhotoAlbumPhotoDisplay::Show(Handle<Texture> photo, const std::string& text) {
    GetObject().Get<ui::UISprite>()->SetSprite("Photo");
    picture->SetTexture(photo);
    picture->GetObject().SetActive(true);
    hint->GetObject().SetActive(false);
    if (caption) caption->SetText(text);
    if (tape) tape->SetActive(true);
}

void PhotoAlbumPhotoDisplay::ShowHint(const std::string& photoId, const std::string& text) {
    GetObject().Get<ui::UISprite>()->SetSprite("PhotoEmpty");
    picture->GetObject().SetActive(false);
    hint->SetSprite("Hint" + photoId);
    hint->GetObject().SetActive(true);
    if (caption) caption->SetText(text);
    if (tape) tape->SetActive(false);
}

Routine<> PhotoAlbumPhotoDisplay::Reveal(Handle<Texture> photo, std::string text) {
    const Handle<PhotoAlbumPhotoDisplay> self = this;
    const Vec3 place = GetTransform().LocalPosition(), near(0, 110, -20);
    const float tilt = TiltOf(GetObject());
    OnExit shown{[=] {
        if (!self) return;
        self->Show(photo, text);
        self->GetTransform().SetLocalPosition(place);
        self->GetTransform().SetLocalAngles({0, 0, tilt});
        self->GetTransform().SetLocalScale(1);
    }};
    const float large = transitionEndSize, largest = maxSize;  // while it turns over, and afterwards
    const float way = transitionDuration, growing = duration;
    const engine::Curve approach = transitionCurve, rotation = rotationsAnimationCurve, growth = animationCurve;
    const auto pose = [=](float nearness, float width, float size) {
        if (!self) return;
        const float scale = glm::mix(1.f, size, nearness);
        self->GetTransform().SetLocalPosition({glm::mix(Vec2(place), Vec2(near), nearness), near.z});
        self->GetTransform().SetLocalAngles({0, 0, tilt * (1 - nearness)});
        self->GetTransform().SetLocalScale({scale * width, scale, 1});
    };
    Sounds::Play("ViewOpen");
    GetObject().Get<ui::UISprite>()->SetSprite("Photo");  // nothing shines through that
    const auto turns = static_cast<float>(numberOfRotations);
    const float turning = turns * singleRotationDuration;
    co_await FiberAnimation::Animate(way, approach, [=](float part) { pose(part, 1, large); });
    bool isTurned = false;
    const float isEdgeOn = (std::floor(turns / 2) + 0.5f) / std::max(turns, 1.0f);  // in the middle one
    co_await FiberAnimation::Animate(turning, rotation, [&, pose, self](float part) {
        if (part > isEdgeOn && !std::exchange(isTurned, true) && self) {
            self->Show(photo, text);
            Sounds::Play(self->unlockSoundId);
        }
        pose(1, std::max(std::abs(std::cos(part * turns * glm::pi<float>())), 0.02f), large);
    });
    co_await FiberAnimation::Animate(growing, growth, [=](float part) { pose(1, 1, glm::mix(large, largest, part)); });
    co_await FiberAnimation::Animate(way, approach, [=](float part) { pose(1 - part, 1, largest); });
    Sounds::Play("Land");
    if (self) co_await Sparkle(&GetObject());
}

Routine<> PhotoAlbumPhotoDisplay::PopIn(Handle<Texture> photo) {
    const Handle<PhotoAlbumPhotoDisplay> self = this;
    OnExit there{[self] {
        if (self) self->GetTransform().SetLocalScale(1);
    }};
    Show(photo, "");
    Sounds::Play(firstTimeSoundId);
    co_await FiberAnimation::Animate(0.35f, [self](float part) {
        if (self) self->GetTransform().SetLocalScale(PoppingIn(part));
    });
    if (self) co_await Sparkle(&GetObject());
}

// ---- A step ----

void StageDisplay::Show(bool isUnlocked, bool wasClaimed) {
    lockedIcon->SetActive(!isUnlocked);
    claimedIcon->SetActive(wasClaimed);
    claimButton->GetObject().SetActive(isUnlocked && !wasClaimed);
}

Routine<> StageDisplay::Unlock(bool wasClaimed) {
    const Handle<StageDisplay> self = this;
    const Vec3 place = lockedIcon->transform.LocalPosition();
    OnExit end{[=] {
        if (!self) return;
        self->lockedIcon->transform.SetLocalPosition(place);
        self->GetTransform().SetLocalScale(1);
        self->claimButton->GetTransform().SetLocalScale(1);
        self->Show(true, wasClaimed);
    }};
    Sounds::Play(stageCompletedSoundId);
    co_await FiberAnimation::Animate(sizeChangeDuration, [=](float part) {
        if (!self) return;
        self->lockedIcon->transform.SetLocalPosition(place + Vec3(0, 60 * part - 190 * part * part, 0));
        const float growth = EvaluateNormalized(self->animationCurve, part, std::sin(part * glm::pi<float>()));
        self->GetTransform().SetLocalScale(1 + (self->changedSize - 1) * growth);
    });
    if (!self) co_return;
    if (wasClaimed) co_return co_await Claim();
    lockedIcon->SetActive(false);
    claimButton->GetObject().SetActive(true);
    co_await FiberAnimation::Animate(claimButtonFadeInDuration, [self](float part) {
        if (!self) return;
        const float size = EvaluateNormalized(self->claimButtonFadeInCurve, part, PoppingIn(part));
        self->claimButton->GetTransform().SetLocalScale(size);
    });
}

Routine<> StageDisplay::Claim() {
    const Handle<StageDisplay> self = this;
    const bool isPhoto = !claimButton->GetObject().IsActive();
    const Handle<Object> flying = isPhoto ? &icon->GetObject().Copy(&GetObject()) : nullptr;
    OnExit end{[=] {
        if (flying) flying->Destroy();
        if (!self) return;
        self->claimedIcon->transform.SetLocalScale(1);
        self->claimButton->GetTransform().SetLocalScale(1);
        self->Show(true, true);
    }};
    if (isPhoto) Sounds::Play("Magic");
    lockedIcon->SetActive(false);
    claimedIcon->SetActive(true);
    rewardClaimedParticles->Play();
    const Vec3 from = icon->GetTransform().LocalPosition();
    co_await FiberAnimation::Animate(claimedIconFadeInDuration, [=](float part) {
        if (!self) return;
        const float popping = part + 0.4f * std::sin(part * glm::pi<float>());
        self->claimedIcon->transform.SetLocalScale(
            EvaluateNormalized(self->claimedIconFadeInAnimationCurve, part, popping));
        self->claimButton->GetTransform().SetLocalScale(1 - EvaluateNormalized(self->claimButtonFadeOutCurve, part));
        if (!flying) return;
        flying->transform.SetLocalPosition(from + Vec3(0, 150 * part, -1));
        flying->Get<ui::UISprite>()->SetAlpha(1 - part * part);
    });
}

// ---- What comes near ----

void PhotoAlbumView::ShowShade(bool shown, bool canTap) {
    shade->GetObject().SetActive(shown);
    tapToContinue->SetActive(shown && canTap);
    tapToContinue->transform.SetLocalScale(1);
}

static Routine<> Unfold(Handle<Object> overlay, bool isComing) {
    constexpr float darkness = 0.9f;
    const Handle<Object> card = overlay->FindChild("card");
    const Handle<ui::UISprite> dark = overlay->FindChild("shade")->Get<ui::UISprite>();
    co_await FiberAnimation::Animate(0.25f, [=](float part) {
        if (!card) return;
        dark->SetAlpha(darkness * (isComing ? part : 1 - part));
        card->transform.SetLocalScale(isComing ? PoppingIn(part) : 1 - Smooth(part));
    });
}

Routine<> PhotoAlbumView::Explain() {
    const Handle<PhotoAlbumView> self = this;
    const Handle<Object> overlay = infoOverlay;
    bool isTapped = false;
    On tapped{OverlayClicked, [&] { isTapped = true; }};
    overlay->SetActive(true);
    co_await Unfold(overlay, true);
    co_await Wait{0.25f};
    while (overlay && !isTapped) co_await Frame{};
    if (overlay) co_await Unfold(overlay, false);
    if (!self) co_return;
    overlay->SetActive(false);
    WasExplained = true;
}

Routine<> Resize(Handle<Object> object, float from, float to, float seconds, engine::Curve size) {
    object->SetActive(true);
    co_await FiberAnimation::Animate(seconds, [=](float part) {
        if (object) object->transform.SetLocalScale(EvaluateNormalized(size, part, glm::mix(from, to, Smooth(part))));
    });
}

void PhotoAlbumView::HandlePlayButtonClicked() {
    if (infoOverlay->IsActive()) return OverlayClicked.Raise();
    if (shade->GetObject().IsActive()) return TappedToContinue.Raise();
    Wanted = Page::None;
}

Routine<> PhotoAlbumView::AnimateOut() {
    std::vector<Routine<>> both;
    both.push_back(UIView::AnimateOut());
    if (dusk->GetObject().IsActive()) both.push_back(FadeDusk(false, 0.1f));
    co_await FiberHelper::RunParallel(std::move(both));
}

Routine<> PhotoAlbumView::FadeDusk(bool isComing, float seconds) {
    const Handle<ui::UISprite> dark = dusk;
    OnExit end{[=] {
        if (dark) dark->GetObject().SetActive(isComing);
    }};
    dark->GetObject().SetActive(true);
    const engine::Curve curve = isComing ? engine::Curve() : fadeOutAnimationCurve;
    co_await FiberAnimation::Animate(seconds, curve, [dark, isComing, alpha = fadeFinalAlpha](float part) {
        if (dark) dark->SetAlpha(alpha * (isComing ? part : 1 - part));
    });
}

Routine<> PhotoAlbumView::Magnify(Handle<Texture> photo, std::string caption, Handle<Object> place) {
    const Handle<PhotoAlbumView> self = this;
    auto& shown = caption.empty() ? *simplePhoto : *widePhoto;
    const Handle<Object> frame = shown.GetObject().Parent();
    const float darkness = shade->color.a;
    const std::string hiddenSound = viewHiddenSoundId;
    OnExit hidden{[=] {
        if (!self) return;
        frame->SetActive(false);
        self->flash->GetObject().SetActive(false);
        self->shade->SetAlpha(darkness);
        self->ShowShade(false);
    }};
    shown.SetTexture(photo);
    widePhotoCaptionLabel->SetText(caption);
    frame->SetActive(true);
    ShowShade(true, !place);
    Sounds::Play(viewShownSoundId);
    bool isTapped = false;
    On tapped{TappedToContinue, [&] { isTapped = true; }};
    co_await FiberAnimation::Animate(0.25f, [=](float part) {
        if (!self) return;
        frame->transform.SetLocalScale(0.3f + 0.7f * Smooth(part));
        if (place) return self->flash->SetAlpha(1 - part);
        self->shade->SetAlpha(darkness * part);
        self->tapToContinue->transform.SetLocalScale(part);
    });
    if (self && place) {
        co_await Resize(tapToContinue, 0, 1, animateInDuration, animateInCurve);
        isTapped = false;  // a new one is seen, whoever was still tapping
    }
    while (self && !isTapped) co_await Frame{};
    Sounds::Play(hiddenSound);
    if (self && place) co_await Resize(tapToContinue, 1, 0, animateOutDuration, animateOutCurve);
    if (self && place) co_await FlyTo(frame, place);
}

// It shrinks and tilts on its way, while the dark goes.
Routine<> PhotoAlbumView::FlyTo(Handle<Object> frame, Handle<Object> place) {
    const Handle<ui::UISprite> dark = shade;
    const Vec3 from = frame->transform.LocalPosition(), start = frame->transform.Position();
    const float alpha = dark->color.a, tilt = TiltOf(*place);
    const float size = ui::GetElementSize(*place).x / ui::GetElementSize(*frame).x;
    OnExit landed{[=] {
        if (frame) {
            frame->transform.SetLocalPosition(from);
            frame->transform.SetLocalAngles({0, 0, 0});
            frame->transform.SetLocalScale(1);
        }
        if (dark) dark->SetAlpha(alpha);
    }};
    co_await FiberAnimation::Animate(movementDuration, [=, curve = movementCurve](float part) {
        if (!frame || !place || !dark) return;
        const float way = EvaluateNormalized(curve, part);
        const Vec2 at = OnArc(Vec2(start), Vec2(place->transform.Position()), way);
        frame->transform.SetPosition({at, start.z});
        frame->transform.SetLocalScale(1 + (size - 1) * way);
        frame->transform.SetLocalAngles({0, 0, tilt * way});
        dark->SetAlpha(alpha * (1 - part));
    });
    if (!place) co_return;
    frame->SetActive(false);
    ShowShade(false);
    place->SetActive(true);
    Sounds::Play(transitionOutSoundId);
    co_await Sparkle(place);
}

Routine<> PhotoAlbumView::Fuse(Photos parts) {
    const Handle<PhotoAlbumView> self = this;
    OnExit end{[=] {
        if (!self) return;
        self->fusion->SetActive(false);
        self->ShowShade(false);
    }};
    for (size_t i = 0; i < fusedPhotos.size(); ++i) {  // a group may have fewer
        const bool isThere = i < parts.size() && parts[i]->GetObject().IsActive();
        fusedPhotos[i]->GetObject().SetActive(isThere);
        if (isThere) fusedPhotos[i]->Show(parts[i]->picture->texture, "");
    }
    fusion->SetActive(true);
    ShowShade(true, false);
    co_await SlideTogether(std::move(parts));
    Sounds::Play("Win");
}

Routine<> PhotoAlbumView::SlideTogether(Photos parts) {
    const Handle<PhotoAlbumView> self = this;
    const Handle<ui::UISprite> dark = shade;
    const float alpha = dark->color.a;
    struct Way {
        Handle<Object> photo;
        Vec3 from;
        float turn;
        Vec3 onPage{}, near{};
        float size = 0, tilt = 0;  // on the page
    };
    std::vector<Way> ways;
    for (size_t i = 0; i < fusedPhotos.size(); ++i) {
        Object& photo = fusedPhotos[i]->GetObject();
        ways.push_back({&photo, photo.transform.LocalPosition(), i % 2 ? -360.0f : 360.0f});
        if (!photo.IsActive()) continue;
        Object& part = parts[i]->GetObject();
        ways[i].onPage = part.transform.Position();
        ways[i].near = photo.transform.Position();
        ways[i].size = ui::GetElementSize(part).x / ui::GetElementSize(photo).x;
        ways[i].tilt = TiltOf(part);
        part.SetActive(false);
    }
    OnExit back{[=] {
        if (dark) dark->SetAlpha(alpha);
        for (auto& way : ways)
            if (way.photo) way.photo->transform.SetLocalPosition(way.from);
    }};
    const auto comeNear = [=, curve = movePhotoAnimationCurve](float part) {
        if (dark) dark->SetAlpha(alpha * part);
        const float nearness = EvaluateNormalized(curve, part);
        for (auto& way : ways) {
            if (!way.photo) continue;
            const Vec2 at = OnArc(Vec2(way.onPage), Vec2(way.near), nearness);
            way.photo->transform.SetPosition({at, way.near.z});
            way.photo->transform.SetLocalScale(glm::mix(way.size, 1.f, nearness));
            way.photo->transform.SetLocalAngles({0, 0, way.tilt * (1 - nearness)});
        }
    };
    comeNear(0);
    co_await Wait{delayAfterRotation};
    if (!self) co_return;
    Sounds::Play(transitionInSoundId);
    co_await FiberAnimation::Animate(movePhotoDuration, comeNear);
    if (!self) co_return;
    co_await Wait{initialElementRotationDuration};
    if (!self) co_return;
    Sounds::Play("Shuffle");
    const Vec3 pile(0, 20, 0);
    co_await FiberAnimation::Animate(movementFromHalfwayPivotDuration, movementFromHalfwayPivotCurve, [=](float way) {
        for (auto& one : ways) {
            if (!one.photo) continue;
            const Vec3 to(pile.x, pile.y, one.from.z);
            one.photo->transform.SetLocalPosition(one.from + (to - one.from) * way);
            one.photo->transform.SetLocalAngles({0, 0, one.turn * way});
        }
    });
    if (!self) co_return;
    const Handle<ui::UISprite> light = flash;
    light->GetObject().SetActive(true);
    co_await FiberAnimation::Animate(groupPhotoScalingDuration, groupPhotoScalingCurve, [=](float part) {
        if (!light) return;
        light->GetTransform().SetLocalScale(0.3f + part);
        light->SetAlpha(part);
    });
}

}  // namespace features::album
