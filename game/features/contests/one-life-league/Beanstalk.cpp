#include "game/features/contests/one-life-league/Beanstalk.h"

#include "game/views/SkeletalRoutines.h"

namespace features::contests {

int Beanstalk::StageForRank(int rank) {
    return rank < 1 ? 0 : std::clamp(static_cast<int>(std::ceil(static_cast<float>(51 - rank) / 5)), 1, 10);
}

std::string Beanstalk::GetStageEventName(int stage, bool goesUp) {
    if (stage == 10) return "Stage_10_Down";
    if (stage == 0) return "Stage_01_Up";
    return fmt::format("Stage_{:02}_{}", goesUp ? stage + 1 : stage, goesUp ? "Up" : "Down");
}

void Beanstalk::Stop(Handle<engine::SkeletalAnimation> figure, int stage) const {
    views::PlayStartingFromEvent(figure, AnimationName, GetStageEventName(stage, true));
    figure->GetTracks().timeScale = 0;
}

void Beanstalk::Show(int blueprintStage, int stage) const {
    Stop(blueprint, blueprintStage);
    Stop(stalk, stage);
}

Routine<> Beanstalk::Grow(Handle<engine::SkeletalAnimation> figure, int from, int to) const {
    if (from == to) co_return;
    const bool goesUp = GoesUp(from, to);
    const Handle<const Beanstalk> self = this;
    figure->GetTracks().timeScale = 1;
    co_await views::PlayTimeline(figure, AnimationName, GetStageEventName(from, goesUp), GetStageEventName(to, goesUp),
                                 Duration);
    if (self && figure) Stop(figure, to);
}

Routine<> Beanstalk::Celebrate(int stage) const {
    stalk->GetTracks().timeScale = 1;
    co_await views::PlayUntilEnd(stalk, fmt::format("{}_St{:02}_Finish", AnimationName, std::max(stage, 1)));
}

}  // namespace features::contests
