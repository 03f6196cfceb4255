#include "game/audio/BoardSounds.h"

#include "game/match3/Clicks.h"
#include "game/match3/visual/CollectGoals.h"
#include "game/match3/visual/PieceMotion.h"

namespace audio {

BoardSounds::BoardSounds() : VisualSystem({}, match3::MaskOf<match3::Transform2d, match3::Renderable>()) {}

void BoardSounds::LogicInitialize() {
    const auto listen = [this](auto& event, auto handler) { subscriptions.push_back(On(event, std::move(handler))); };
    listen(LogicWorld().Find<match3::ClickSystem>().LocationClicked, [this] { pops.Restart(); });
    listen(LogicWorld().Find<match3::ClickPieceMergerSystem>().EntityCreatedFromMerge,
           [this] { Runner().Run([] { Sounds::Play("PowerPiece"); }); });
    const Object& board = *GetObject().Parent();
    if (auto* wobbler = board.FindBelow<match3::PieceClickWobblerSystem>())
        listen(wobbler->Wobbled, [] { Sounds::Play("NoMatch"); });
    if (auto* shuffler = board.FindBelow<match3::VisualShufflerAnimator>())
        listen(shuffler->ShuffleAnimationStarted, [] { Sounds::Play("Shuffle"); });
    if (auto* goals = board.FindBelow<match3::CollectGoalAnimator>())
        listen(goals->PieceLanded, [] { Sounds::Play("Goal"); });
}

void BoardSounds::VisualEntityAdded(Entity& twin) {
    if (auto* landable = twin.GetComponent<match3::GravityLandable>())
        landings[&twin] = On(landable->Landed, [this] {
            if (sinceLanding > 0.12f) Sounds::Play("Land");
            sinceLanding = 0;
        });
}

void BoardSounds::VisualEntityRemoved(Entity& twin) {
    landings.erase(&twin);
    gone.push_back(twin.GetComponent<match3::Renderable>()->TemplateId);
}

// A board that is cleared has no further step, and so makes no noise.
void BoardSounds::VisualStep(float dt) {
    sinceLanding += dt;
    std::set<std::string> played;
    for (auto& piece : std::exchange(gone, {})) {
        const auto found = std::ranges::find(setup->destroyed, piece, &BoardSoundSetup::PieceSound::piece);
        if (found == setup->destroyed.end()) {
            ++waitingPops;
        } else if (played.insert(found->sound).second) {
            Sounds::Play(found->sound);
        }
    }
    untilNextPop -= dt;
    if (waitingPops == 0 || untilNextPop > 0) return;
    waitingPops = std::min(waitingPops, 6) - 1;  // a large cluster is a run, not a rattle
    untilNextPop = setup->pauseBetweenPops;
    pops.PlaySequential();
}

}  // namespace audio
