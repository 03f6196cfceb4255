#include "game/feature/Prizes.h"

#include "engine/figure/FigureRenderer.h"
#include "game/ui/Element.h"
#include "game/ui/Label.h"

namespace features {

using engine::ClipPlayer;
using engine::FigureRenderer;
using engine::Object;

// The room that it needs while it moves.
static engine::Rect Bounds(Object& model, const std::string& clip) {
    constexpr int samples = 8;
    auto* figure = model.FindBelow<FigureRenderer>();
    if (!figure) {
        const Vec2 size = ui::GetElementSize(model);
        return {-size.x / 2, -size.y / 2, size.x, size.y};
    }
    auto* player = model.FindBelow<ClipPlayer>();
    player->Play(clip);
    Vec2 low(std::numeric_limits<float>::max()), high = -low;
    for (int i = 0; i < samples; ++i) {
        if (auto* state = player->Find(clip)) state->time = state->Length() * static_cast<float>(i) / samples;
        player->Sample();
        const engine::Rect extent = figure->Measure();
        low = glm::min(low, {extent.x, extent.y});
        high = glm::max(high, {extent.Right(), extent.Top()});
    }
    player->Stop();  // it will begin anew
    return {low.x, low.y, high.x - low.x, high.y - low.y};
}

void PrizePresenter::Present(std::string idleClip, std::string reactionClip, bool still, float seconds) {
    idle = std::move(idleClip);
    reaction = std::move(reactionClip);
    isStill = still;
    transition = seconds;
    Play();
}

void PrizePresenter::Update() {
    auto* player = reaction.empty() ? nullptr : GetObject().FindBelow<ClipPlayer>();
    if (player && player->IsPlaying(idle)) reaction.clear();
}

void PrizePresenter::Play() {
    auto* player = GetObject().FindBelow<ClipPlayer>();
    if (!player || idle.empty()) return;
    player->playAutomatically = false;
    player->Play(reaction.empty() ? idle : reaction);
    if (auto* once = reaction.empty() ? nullptr : player->Find(reaction)) {
        once->wrap = engine::Wrap::Once;
        player->CrossFadeQueued(idle, transition);
    }
    if (auto* clip = isStill ? player->Find(idle) : nullptr) clip->speed = 0;
}

Object& ShowPrize(const Prize& prize, Object& pivot, PrizeMoves moves, float transition) {
    const Vec3 towardsUs{0, 155, 0};  // and a little to the side
    Object& model = prize.model->Create(&pivot);
    if (auto* figure = model.FindBelow<FigureRenderer>()) {
        figure->isCloseUp = true;
        figure->seenFrom = {0, 0, 0};
        model.transform.SetLocalRotation(engine::FromAngles(towardsUs));
    }
    const std::string reaction = moves == PrizeMoves::Celebrates ? prize.reaction : "";
    const engine::Rect bounds = Bounds(model, reaction.empty() ? prize.idle : reaction);
    const Vec2 room = ui::GetElementSize(pivot);
    const float scale = std::min(room.x / bounds.width, room.y / bounds.height);
    model.transform.SetLocalScale(Vec3(scale));
    model.transform.SetLocalPosition({-bounds.Center().x * scale, -bounds.Center().y * scale, -1});
    model.SetLayerBelow(pivot.layer);
    model.Add<PrizePresenter>().Present(prize.idle, reaction, moves == PrizeMoves::Still, transition);
    return model;
}

std::optional<Prize> Prizes::Find(const std::string& id) const {
    for (auto& source : sources)
        if (auto prize = source(id)) return prize;
    return std::nullopt;
}

Routine<> Prizes::Celebrate(std::string id) {
    const auto prize = Find(id);
    if (!prize) co_return;
    Celebrated.Raise(id);
    auto& view = engine::Create<FinalPrizeView>("Prize3DModelPresentation/FinalPrizeView");
    view.title->SetText(prize->name);
    view.description->SetText(prize->welcome);
    auto& shown = ShowPrize(*prize, *view.prizePresenterPivot, PrizeMoves::Celebrates, view.transitionLength).transform;
    shown.SetLocalPosition(shown.LocalPosition() * Vec3(Vec2(view.finalPrizeScaleFactor), 1));
    shown.SetLocalScale(shown.LocalScale() * view.finalPrizeScaleFactor);
    co_await views::Ask<bool>(views, view, views::Closes::NextFrame, {{view.Closed, true}});
}

}  // namespace features
