#include "game/match3/effects/spare/FigureTable.h"

#include "engine/base/Random.h"
#include "game/audio/Sounds.h"
#include "game/views/SkeletalRoutines.h"

namespace match3 {

using engine::GlobalRandom, engine::SkeletalAnimation;
using views::Figure, views::PlayLoopBetweenEvents, views::PlayUntilEvent;

void FigureTable::Enabled() {
    auto& figure = *GetObject().Get<SkeletalAnimation>();
    if (!rest.empty()) figure.GetTracks().Set(0, rest, true);
    if (startTimes.y > 0) figure.Step(GlobalRandom::Float(startTimes.x, startTimes.y));
}

const FigureTable::Reaction* FigureTable::Find(const std::string& to, int amount) const {
    std::vector<const Reaction*> suitable;
    for (auto& reaction : reactions)
        if (reaction.to == to && (reaction.amount < 0 || reaction.amount == amount)) suitable.push_back(&reaction);
    if (suitable.empty()) return nullptr;
    return suitable[static_cast<size_t>(GlobalRandom::Int(0, static_cast<int>(suitable.size())))];
}

bool FigureTable::React(const std::string& to, int amount) {
    const Reaction* reaction = Find(to, amount);
    if (!reaction) return false;
    auto& tracks = GetObject().Get<SkeletalAnimation>()->GetTracks();
    if (const auto playing = tracks.Current(0);
        reaction->once && playing && playing->animation->name == reaction->animation)
        return true;
    if (!reaction->sound.empty()) audio::Sounds::Play(reaction->sound);
    looping.Terminate();
    if (!reaction->loopStart.empty()) {
        looping.Start(Loop(*reaction));
        return true;
    }
    const auto entry = tracks.Set(0, reaction->animation, reaction->loops);
    if (entry && reaction->from > 0) entry->SetTime(reaction->from);  // else its first moment tells its events too
    if (!rest.empty() && !reaction->loops) tracks.Add(0, rest, true);
    return true;
}

void FigureTable::ShowEnd(const std::string& to, int amount) {
    const Reaction* reaction = Find(to, amount);
    if (!reaction) return;
    auto& figure = *GetObject().Get<SkeletalAnimation>();
    if (const auto entry = figure.GetTracks().Set(0, reaction->animation, false)) entry->SetTime(entry->Duration());
    figure.GetSkeleton().SetToSetupPose();
    figure.Step(0);
}

void FigureTable::ShowColor(const std::string& color) {
    const auto skin = skins.find(color);
    if (skin != skins.end()) GetObject().Get<SkeletalAnimation>()->GetSkeleton().SetSkin(skin->second);
}

Routine<> FigureTable::Loop(Reaction reaction) {
    const Figure figure = GetObject().Get<SkeletalAnimation>();
    co_await PlayUntilEvent(figure, reaction.animation, reaction.loopStart);
    co_await PlayLoopBetweenEvents(figure, reaction.animation, reaction.loopStart, reaction.loopEnd);
}

}  // namespace match3
