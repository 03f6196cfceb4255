/*
 * Turns what happens on a board into sounds. Events of the logic world look up the piece's entry
 * in the setup and hand a sound's name to PlayLater, which puts it into `heard` after its delay;
 * removed visual pieces are gathered in `gone`. VisualStep empties both once a frame: it plays
 * each name a single time and lets pieces without a sound of their own pop one after another. A
 * few sounds, such as those of landing or of a finished goal, skip this and play directly.
 */
#include "game/audio/BoardSounds.h"

#include "game/match3/Attacks.h"
#include "game/match3/Clicks.h"
#include "game/match3/Collectables.h"
#include "game/match3/ColorChangers.h"
#include "game/match3/Goals.h"
#include "game/match3/Health.h"
#include "game/match3/HittableSpawners.h"
#include "game/match3/SwitchCollectables.h"
#include "game/match3/visual/CollectGoals.h"
#include "game/match3/visual/PieceMotion.h"

namespace audio {

// Handlers keep the pointer it gives, so `pieces` must not change while a board listens.
const BoardSoundSetup::PieceSounds* BoardSoundSetup::Find(const std::string& piece) const {
    const auto found = std::ranges::find(pieces, piece, &PieceSounds::piece);
    return found == pieces.end() ? nullptr : &*found;
}

BoardSounds::BoardSounds()
    : VisualSystem(match3::MaskOf<match3::Identifiable, match3::BoardPosition>(),
                   match3::MaskOf<match3::Transform2d, match3::Renderable>()) {}

void BoardSounds::LogicInitialize() {
    const auto listen = [this](auto& event, auto handler) { subscriptions.push_back(On(event, std::move(handler))); };
    listen(LogicWorld().Find<match3::ClickSystem>().LocationClicked, [this] { pops.Restart(); });
    listen(LogicWorld().Find<match3::ClickPieceMergerSystem>().EntityCreatedFromMerge, [this](Entity& created) {
        // What lies there until it is tapped: two power pieces go off as one, and are heard as that.
        if (created.HasComponent<match3::Clickable>()) Runner().Run([] { Sounds::Play("PowerPiece"); });
    });
    const Object& board = *GetObject().Parent();
    if (auto* wobbler = board.FindBelow<match3::PieceClickWobblerSystem>())
        listen(wobbler->Wobbled, [] { Sounds::Play("NoMatch"); });
    if (auto* shuffler = board.FindBelow<match3::VisualShufflerAnimator>())
        listen(shuffler->ShuffleAnimationStarted, [] { Sounds::Play("Shuffle"); });
    if (auto* goals = board.FindBelow<match3::CollectGoalAnimator>()) {
        listen(goals->PieceLanded, [] { Sounds::Play("Goal"); });
        listen(goals->GoalCompleted, [this] {  // the last ones are the level's end, which has its own
            if (!LogicWorld().Find<match3::CollectSlotAssignSystem>().IsGoalComplete()) Sounds::Play("GoalDone");
        });
    }
    // Goes through `heard`, so several pieces teleporting in one frame are heard once.
    if (auto* gravity = board.FindBelow<match3::BlastVisualGravitySystem>())
        listen(gravity->PieceTeleportingInAt, [this] { heard.insert("Teleport"); });
}

void BoardSounds::PlayLater(const std::string& sound, float delay) {
    if (!sound.empty()) Runner().Run([this, sound] { heard.insert(sound); }, delay);
}

void BoardSounds::LogicEntityAdded(match3::Entity& piece) {
    const auto* sounds = setup->Find(piece.Id());
    if (!sounds) return;
    if (Runner().LogicStep > 0) PlayLater(sounds->appears, sounds->delay);
    if (auto* health = piece.GetComponent<match3::Health>()) {
        Listen(piece, health->Damaged, [this, sounds](match3::Health& damaged, bool) {
            // Clamped at 0 first, since a negative number would turn into a huge index. With three
            // entries in `healths`, 2 points left plays healths[2] and 5 left plays `hit`; with no
            // entries, 0 left is silent here, and the sound of the removal comes from VisualStep.
            const auto left = static_cast<size_t>(std::max(damaged.Hitpoints(), 0));
            if (left < sounds->healths.size())
                PlayLater(sounds->healths[left], sounds->delay);
            else if (left > 0)
                PlayLater(sounds->hit, sounds->delay);
        });
        // `before` lives in the handler and follows every change, also while the board is laid, so
        // from 1 to 2 points heals but from 2 to 1 does not.
        Listen(piece, health->HealthChanged, [this, sounds, before = health->Hitpoints()](match3::Health& now) mutable {
            const bool heals = now.Hitpoints() > before && Runner().LogicStep > 0;  // not as the board is laid
            before = now.Hitpoints();
            if (heals) PlayLater(sounds->heals, sounds->delay);
        });
        // A lamp takes no harm until all on its string are lit; then it is heard to go.
        auto* blocker = piece.GetComponent<match3::DamageBlocker>();
        auto* hittable = piece.GetComponent<match3::Hittable>();
        if (blocker && hittable)
            Listen(piece, hittable->Hitted, [this, sounds, health, blocker] {
                if (!blocker->IsBlockingDamage) return;
                Runner().Run(
                    [this, sounds, health] {
                        // Asked when the delay is over, not at the hit: a piece with no points
                        // left by then gives no sound of a hit.
                        if (health->Hitpoints() > 0) heard.insert(sounds->hit);
                    },
                    sounds->delay);
            });
    } else if (auto* hittable = piece.GetComponent<match3::Hittable>()) {
        Listen(piece, hittable->Hitted, [this, sounds] { PlayLater(sounds->hit, sounds->delay); });
    }
    if (auto* clickable = piece.GetComponent<match3::Clickable>())
        Listen(piece, clickable->Clicked, [this, sounds] { PlayLater(sounds->tapped, sounds->delay); });
    if (auto* attacker = piece.GetComponent<match3::Attacker>())
        Listen(piece, attacker->Attacked, [this, sounds](match3::Attacker& attacking, float time) {
            // Three times add up: with a Delay of 0.1, a time of 0.2 and a setup delay of 0.05 it
            // is heard after 0.35.
            if (!attacking.PowerAttackDisabled) PlayLater(sounds->attacks, attacking.Delay + time + sounds->delay);
        });
    if (auto* spawner = piece.GetComponent<match3::HittableSpawner>())
        Listen(piece, spawner->EntitySpawned, [this, sounds] { PlayLater(sounds->spawns, sounds->delay); });
    if (auto* gatherer = piece.GetComponent<match3::Gatherer>())
        Listen(piece, gatherer->OnHitted, [this, sounds] { heard.insert(sounds->gathers); });
    if (auto* counter = piece.GetComponent<match3::Counter>())
        Listen(piece, counter->CounterChanged, [this, sounds](match3::Counter& changed) {
            const auto count = static_cast<size_t>(changed.CurrentCount());
            if (count < sounds->counts.size()) PlayLater(sounds->counts[count], sounds->delay);
        });
    if (auto* switched = piece.GetComponent<match3::SwitchCollectable>()) {
        Listen(piece, switched->ActiveStateChanged, [this, sounds](bool isActive) {
            if (isActive && Runner().LogicStep > 0) PlayLater(sounds->opens, sounds->delay);
        });
        Listen(piece, switched->TurnsLeftToSwitch, [this, sounds](int turns) {
            if (turns == 1) PlayLater(sounds->shakes, sounds->delay);
        });
        const bool isOfLevel = Runner().LogicStep == 0;  // and open from the start, if it is among the last
        Listen(piece, switched->IsLastActivesLeft, [this, sounds, wasLast = isOfLevel](bool isLast) mutable {
            // Sounds only on the change from false to true. A piece of the level starts with
            // wasLast true, so a first true is silent, but false and then true is heard.
            if (!std::exchange(wasLast, isLast) && isLast) PlayLater(sounds->opens, sounds->delay);
        });
    }
}

void BoardSounds::VisualEntityAdded(Entity& twin) {
    if (auto* landable = twin.GetComponent<match3::GravityLandable>())
        landings[&twin] = On(landable->Landed, [this] {
            // Silent landings reset the time too: after a pause, landings at 0, 0.1 and 0.2 give
            // one sound, since no later gap exceeds 0.12.
            if (sinceLanding > 0.12f) Sounds::Play("Land");
            sinceLanding = 0;
        });
}

void BoardSounds::VisualEntityRemoved(Entity& twin) {
    landings.erase(&twin);
    const auto& look = *twin.GetComponent<match3::Renderable>();
    const bool isOvergrown = look.SortingOrder < 0;
    // Not what a lock has covered while the board was laid.
    if (Runner().LogicStep > 0 && !isOvergrown) gone.push_back(look.TemplateId);
}

// A board that is cleared has no further step, and so makes no noise.
void BoardSounds::VisualStep(float dt) {
    sinceLanding += dt;
    for (auto& piece : std::exchange(gone, {})) {
        // An entry with `attacks` but no `gone` puts in an empty name, which is skipped below, so
        // it neither pops nor sounds here; with both empty it pops.
        if (const auto* sounds = setup->Find(piece); sounds && !(sounds->gone.empty() && sounds->attacks.empty()))
            heard.insert(sounds->gone);
        else
            ++waitingPops;
    }
    for (auto& sound : std::exchange(heard, {}))
        if (!sound.empty()) Sounds::Play(sound);
    // Runs below zero while nothing waits, so the first pop after a pause comes at once.
    untilNextPop -= dt;
    if (waitingPops == 0 || untilNextPop > 0) return;
    // With 10 waiting, one plays now and 5 stay, so 6 are heard unless more pieces go meanwhile.
    waitingPops = std::min(waitingPops, 6) - 1;  // a large cluster is a run, not a rattle
    untilNextPop = setup->pauseBetweenPops;
    pops.PlaySequential();
}

}  // namespace audio
