#include "game/features/fair/album/PhotoAlbumOpenerButton.h"

#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace features::album {

void PhotoAlbumOpenerButton::Refresh() {
    GetObject().SetActive(album->IsOn());
    const auto ways = album->WayFrom(shownFilm = album->Film());
    if (ways.empty()) return;
    const auto& way = ways.back();
    bar->SetValue(static_cast<float>(way.To), way.Length);
    next->SetSprite(album->IconOf(album->Stages()[static_cast<size_t>(way.Step)]));
    ShowNews();
}

void PhotoAlbumOpenerButton::ShowNews() const {
    constexpr int MAX_STAGES_TO_DISPLAY = 99;
    const int news = album->CountNews();
    lastCompletedStagesContainer->SetActive(news > 0);
    lastCompletedStagesLabel->SetText(news > MAX_STAGES_TO_DISPLAY ? fmt::format("{}+", MAX_STAGES_TO_DISPLAY)
                                                                   : std::to_string(news));
}

static float PartOf(const RewardTrack::Way& way) {
    return static_cast<float>(way.To - way.From) / static_cast<float>(std::max(way.Length, 1));
}

Routine<> PhotoAlbumOpenerButton::Fill() {
    const Handle<PhotoAlbumOpenerButton> self = this;
    const Handle<Object> prize = &next->GetObject();
    OnExit calm{[prize] {
        if (prize) prize->transform.SetLocalScale(1);
    }};
    while (shownFilm < album->Film()) {  // more may come meanwhile
        const auto ways = album->WayFrom(std::exchange(shownFilm, album->Film()));
        float steps = 0;
        for (auto& way : ways) steps += PartOf(way);
        const float duration =
            glm::mix(progressAnimationMinimumDuration, progressAnimationMaximumDuration, std::min(steps, 1.0f));
        for (auto& way : ways) {
            if (!album->IsOn()) co_return;      // his other phone has ended the fair
            if (way.From == way.Length) break;  // all steps are reached: nothing to celebrate
            next->SetSprite(album->IconOf(album->Stages()[static_cast<size_t>(way.Step)]));
            co_await bar->Animate(way.From, way.To, way.Length, duration * PartOf(way) / steps);
            if (!self) co_return;
            if (way.To < way.Length) break;
            audio::Sounds::Play("Present");
            ShowNews();
            co_await foundation::FiberAnimation::Animate(0.5f, [prize](float part) {
                if (prize) prize->transform.SetLocalScale(1 + 0.5f * std::sin(part * 3.14159f));
            });
            if (!self) co_return;
        }
    }
    Refresh();
}

}  // namespace features::album
