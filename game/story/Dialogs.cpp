/*
 * Plays the lines of a dialog, with two figures before the map and a speech bubble.
 * DialogPlayer::Say waits for its turn, finds the people, picks or replaces the view and hands the
 * line to PlayLine; that casts both sides, lets the figures turn while the text types, and waits
 * for the player. isRunning keeps lines and closing apart, and WhileOpen ends a show once the view
 * is gone. An actor's pose and focus carry over from one line to the next.
 */
#include "game/story/Dialogs.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/audio/Sounds.h"
#include "game/foundation/Collections.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/story/DayContent.h"
#include "game/story/Staging.h"
#include "game/ui/Label.h"
#include "game/views/MultiLabel.h"
#include "game/views/Presentation.h"

namespace story {

using FiberAnimation::EvaluateNormalized;

std::string DialogCharacter::LocalizedName() const { return L::Get(Name, "Dialog Character Name"); }

DialogCharacter* DialogCharacterDatabase::Find(std::string_view name) {
    auto found = std::ranges::find(characters, name, &DialogCharacter::Name);
    return found == characters.end() ? nullptr : &*found;
}

bool DialogVariationConfig::ShouldUseMultiLabel(int day) const {
    return (UseMultiLabelSinceGivenStoryDay && day >= StoryDayToStartUsingMultiLabel) ||
           Contains(ExtraStoryDaysWithMultiLabel, day);
}

// ---- The picture ----

void DialogOverlayView::Write(std::string text) {
    if (richMessage) {
        richMessage->SetText(std::move(text));
        richMessage->UiMultiLabelTypewriter.SetNormalizedTypingProgress(0);
    } else {
        message->SetText(std::move(text));
        message->SetTypingProgress(0);
    }
}
bool DialogOverlayView::IsWritten() const {
    return (richMessage ? richMessage->UiMultiLabelTypewriter.NormalizedTypingProgress() : message->typingProgress) >=
           1;
}
void DialogOverlayView::WriteAll() {
    richMessage ? richMessage->UiMultiLabelTypewriter.ShowFullText() : message->SetTypingProgress(1);
}

Routine<> DialogOverlayView::Slide(int side, bool in) {
    constexpr float away = 420;
    const float direction = side ? 1 : -1;
    co_await FiberAnimation::Animate(characterRevealCurve.Length(), [&](float t) {
        // With the linear curve, halfway in on the right gives left = 0.5, so he stands 210 beyond
        // his place; going out runs the same way backwards.
        const float left = 1 - EvaluateNormalized(characterRevealCurve, in ? t : 1 - t);  // of his way
        const Vec3 aside(direction * away * left, 0, 0);
        Figure(side).GetTransform().SetLocalPosition(actors[side].place + aside);
    });
}

Routine<> DialogOverlayView::ShowBubble(bool shown) {
    silence->SetActive(!shown);
    co_await FiberAnimation::Animate(speechBoxScaleCurve.Length(), [&](float t) {
        const float size = EvaluateNormalized(speechBoxScaleCurve, shown ? t : 1 - t);
        bubble->transform.SetLocalScale({size, size, 1});
    });
}

Routine<> DialogOverlayView::Leave() {
    more->SetActive(false);
    std::vector<Routine<>> leaving;
    for (int side : {0, 1})
        if (actors[side].character) leaving.push_back(Slide(side, false));
    co_await FiberHelper::RunParallel(std::move(leaving));
    co_await ShowBubble(false);  // until then it covers where the figures end
}

// On a broad screen they are smaller: whoever stands on the map is seen above them.
float DialogOverlayView::Size() const {
    constexpr float feet = 95, height = 640;
    const float screen = CalculateViewSizeForScreen(engine::Device::ScreenSize()).y;
    // Where portraits * screen is 735 or more the size stays 1; at 415 it is (415 - 95) / 640 =
    // 0.5.
    return std::min((portraits * screen - feet) / height, 1.f);
}

// How far out its inner edge is, in the view's own measure.
float DialogOverlayView::NotchAt(int side) const {
    const Vec2 screen = engine::Device::ScreenSize();
    const Rect safe = ui::SafeArea::GetSafeArea();
    // Negative on the left and positive on the right, so adding it to x moves outwards on both
    // sides. 80 pixels on the left, with a screen 1000 high and a view 500 high, give -40.
    return (side ? screen.x - safe.Right() : -safe.x) * CalculateViewSizeForScreen(screen).y / screen.y;
}

// In a line that these two share. Whoever comes takes his own side if it is free, else the other one. If both are taken he
// takes his own, but never that of whom he talks with.
DialogOverlayView::Cast DialogOverlayView::CastWith(const DialogCharacter* speaker,
                                                    const DialogCharacter* listener) const {
    // Starts from who stands there now and changes nothing in the view, so LookFor can ask ahead
    // of the line.
    Cast cast{actors[0].character, actors[1].character};
    const auto place = [&](const DialogCharacter* who, const DialogCharacter* partner) {
        if (!who || Contains(cast, who)) return;
        const int own = static_cast<int>(who->side), other = 1 - own;
        // With a partner, his own side counts as taken just when the partner has it. If two
        // newcomers both belong on the left, the speaker is placed first and gets 0; the listener
        // finds him there and gets 1.
        const bool isOwnTaken = partner ? cast[own] == partner : cast[own] && !cast[other];
        cast[isOwnTaken ? other : own] = who;
    };
    place(speaker, listener);
    place(listener, speaker);
    return cast;
}

// Who listens stands back a little, in the shade.
void DialogOverlayView::SetFocus(int side, float focus) {
    // Needs a character on that side, so Turn sets him first. With Size 1, a scale of 1.75 and the
    // default curve, focus 0 gives 1.75 * 0.92 = 1.61 and focus 1 the full 1.75.
    actors[side].focus = focus;
    const float scale = Size() * actors[side].character->scale * EvaluateNormalized(characterFocusScaleCurve, focus);
    Figure(side).GetTransform().SetLocalScale({IsTurnedRound(side) ? -scale : scale, scale, scale});
    if (actors[side].character->skeleton)
        Figure(side).GetSkeleton().color = engine::Mix(CharacterUnfocusedColor, Color(), focus);
}

Routine<> DialogOverlayView::Focus(int side, bool speaks) {
    const float from = actors[side].focus, to = speaks ? 1 : 0;
    const auto turn = [&](float t) { SetFocus(side, from + (to - from) * t); };
    if (from != to) co_await FiberAnimation::Animate(characterFocusScaleCurve.Length(), turn);
}

// A figure may also have it as an event within some animation: that moment it keeps.
static void TakePose(engine::SkeletalAnimation& figure, const std::string& pose, bool fades) {
    if (!figure.data->FindAnimation(pose))
        for (auto& animation : figure.data->animations)
            for (auto* key : animation.Events()) {
                if (key->event.name != pose) continue;
                // Time scale 0 holds the animation at the event's time; below, the same 0 tells
                // that such a moment is on show.
                const auto moment = figure.GetTracks().Set(0, animation.name, false);
                moment->SetTime(key->time);
                moment->timeScale = 0;
                return;
            }
    const auto shown = figure.GetTracks().Current(0);
    const bool isMoment = shown && shown->timeScale == 0;  // the same animation would stay at it
    // Clearing the track also keeps the new pose from blending out of the old one where no fade is
    // wanted.
    if (isMoment || (!fades && figure.AnimationName() != pose)) figure.GetTracks().Clear(0);
    figure.SetAnimationName(pose);
}

Routine<> DialogOverlayView::Turn(int side, const DialogCharacter* character, std::string pose, bool speaks) {
    Actor& actor = actors[side];
    auto& figure = Figure(side);
    std::vector<Routine<>> movements;
    actor.pose = pose;
    // Home is read while nobody has stood here yet, and places are reckoned from it, so offsets do
    // not add up over the lines.
    if (!actor.character) actor.home = figure.GetTransform().LocalPosition();
    const bool isNew = actor.character != character;
    // The former one has to be out before the data is exchanged, for both are shown by the same
    // figure.
    if (isNew && actor.character) co_await Slide(side, false);
    const bool isAtEdge = character->ignoreSafeArea || engine::ToLower(pose) == "blank";
    const Vec2 offset = character->translationOffset;
    // The offset is meant for his own side and is mirrored on the other: x = 30 becomes -30.
    actor.place = actor.home + Vec3((static_cast<int>(character->side) == side ? offset.x : -offset.x) +
                                        (isAtEdge ? NotchAt(side) : 0),
                                    offset.y, 0);
    if (!isNew) figure.GetTransform().SetLocalPosition(actor.place);
    if (isNew || figure.data != character->skeleton) {  // he may have been given another one since
        actor.character = character;
        figure.data = character->skeleton;
        figure.Initialize(true);
        figure.GetObject().SetActive(static_cast<bool>(character->skeleton));  // else he is only heard
        // A newcomer begins in the shade and Focus brings him forward if he speaks. One who merely
        // got another skeleton keeps his focus, but needs scale and colour applied again.
        SetFocus(side, isNew ? 0 : actor.focus);
    }
    if (isNew) movements.push_back(Slide(side, true));
    if (character->skeleton) TakePose(figure, pose, character->enableXFade);
    movements.push_back(Focus(side, speaks));
    co_await FiberHelper::RunParallel(std::move(movements));
}

static std::string PoseNamed(std::string pose) {
    if (pose.empty()) return "Talk";
    pose[0] = static_cast<char>(toupper(pose[0]));
    return pose;
}

// Who has just talked closes his mouth, and nobody goes on laughing at a sad word; any other mood stays on his face.
std::string DialogOverlayView::PoseOfListener(const Actor& actor, const std::string& speakersPose) {
    // Someone with "Laugh" beside a "Sad" speaker goes to "Listen", or to "Idle" where his
    // skeleton lacks that; with "Worried" of his own he stays as he is.
    const bool isSad = speakersPose == "Sad" || speakersPose == "Worried";
    const bool isMerry = actor.pose == "Laugh" || actor.pose == "Happy";
    if (actor.pose != "Talk" && !(isSad && isMerry)) return actor.pose;
    return actor.character->skeleton && actor.character->skeleton->FindAnimation("Listen") ? "Listen" : "Idle";
}

Routine<> DialogOverlayView::PlayLine(const DialogCharacter* speaker, std::string pose, std::string text, bool isNamed,
                                      Listener listener, DialogOverlayResult* result) {
    bool isDismissed = false;  // before the end: then all of it is there at once
    On tapped{Dismissed, [&] { isDismissed = true; }};
    const auto isAnswered = [&] { return isDismissed || engine::Input::KeyWentDown(engine::Key::Space); };
    more->SetActive(false);
    const Cast cast = CastWith(speaker, listener.character);
    const int side = speaker && cast[1] == speaker;
    std::vector<Routine<>> turns;
    if (!actors[0].character && !actors[1].character) turns.push_back(ShowBubble(true));
    pose = PoseNamed(std::move(pose));
    if (speaker) turns.push_back(Turn(side, speaker, pose, true));
    for (int other : {0, 1}) {  // both listen to a voice from nowhere
        if (speaker && other == side) continue;
        // A copy, so a newcomer can be given a pose here while the actor still holds the one who
        // must leave first.
        Actor listening = actors[other];
        const bool isGiven = listener.character && listener.character == cast[other];
        // PoseOfListener turns this "Talk" into "Listen" or "Idle", unless the line gives a pose
        // for him.
        if (isGiven && listener.character != listening.character) listening = {listener.character, "Talk"};
        if (!listening.character) continue;
        const bool hasPose = isGiven && !listener.pose.empty();
        turns.push_back(Turn(other, listening.character,
                             hasPose ? PoseNamed(listener.pose) : PoseOfListener(listening, pose), false));
    }
    const bool isNewSpeaker = !speaker || nameLabel->text != speaker->LocalizedName();
    const bool wasNamed = namePlate->IsActive();
    if (isNewSpeaker) namePlate->SetActive(false);  // it rings when it comes
    namePlate->SetActive(speaker && isNamed);
    if (isNewSpeaker && wasNamed && !namePlate->IsActive()) audio::Sounds::Play("Bubble");  // and so does a mere voice
    if (speaker) {
        nameLabel->SetText(speaker->LocalizedName());
        auto& plate = namePlate->transform;
        const Vec3 place = plate.LocalPosition();
        plate.SetLocalPosition({side ? std::abs(place.x) : -std::abs(place.x), place.y, place.z});
    }
    // He speaks at once, while they still turn to each other.
    Fiber turning(FiberHelper::RunParallel(std::move(turns)), FiberBucket::Manual);
    Write(std::move(text));
    while (!isAnswered() && !IsWritten()) {
        turning.Step();
        co_await Frame{};
    }
    WriteAll();
    // Has to be read before isDismissed is cleared; it is false if the text typed itself to the
    // end without a press.
    result->WasSkipped = isAnswered();
    result->AllShown = engine::Clock::Time();
    more->SetActive(true);
    isDismissed = false;
    bool isTurning = true, talks = speaker && speaker->skeleton && pose == "Talk";
    // Goes on until the figures have come to rest and the player has answered; an answer given
    // while they still turn is kept.
    while (isTurning || !isDismissed) {
        co_await Frame{};
        isDismissed = isAnswered();  // a key counts also while they still turn
        isTurning = turning.Step();
        // Waits for the turning, as Turn may set the talking pose late, after a former figure has
        // left; the exchange makes it happen once. The actor's noted pose stays "Talk", so the
        // next line derives "Listen" or "Idle" from it again.
        if (!isTurning && std::exchange(talks, false))
            TakePose(Figure(side), PoseOfListener(actors[side], pose), speaker->enableXFade);
    }
    more->SetActive(false);
}

// ---- The player ----

Routine<> DialogPlayer::Say(const TaskRunContext* run, std::string speaker, std::string pose, std::string text,
                            bool isNamed, Listener listener, Handle<engine::Template> ownLook) {
    while (isRunning) co_await Frame{};
    // Nothing suspends between the end of the wait and this line, so of several waiting lines one
    // goes on.
    isRunning = true;
    isCut = false;
    DialogOverlayResult result;
    const double begun = engine::Clock::Time();
    OnExit done{[&] {
        isRunning = false;
        result.WasSkipped |= isCut;
        result.TotalDuration = engine::Clock::Time() - begun;
        // With a start at 10, all shown at 12 and an end at 15, SecondsWaited is 3 and
        // TotalDuration 5. A line cut before all of it was there keeps 0 seconds waited.
        if (result.AllShown) result.SecondsWaited = engine::Clock::Time() - *result.AllShown;
        LineEnded.Raise(run->Info, text, result);
    }};
    // It needs a fiber of its own, as this one is ending. CloseDialog first waits for isRunning to
    // be cleared, which the guard above does.
    OnTerminate skipped{[this] {
        if (isCut) leaving.Start(CloseDialog());  // what comes next may be long in coming
    }};
    const auto* who = FindSpeaker(speaker, run->Info);
    const auto* other = listener.name.empty() ? nullptr : FindSpeaker(listener.name, run->Info);
    // Chosen when a dialog opens and then kept, so the style of text does not change between its
    // lines.
    if (!view)
        usualLook = variation->ShouldUseMultiLabel(run->Info.Chapter) ? "Story/DialogOverlayViewMultiLabel"
                                                                      : "Story/DialogOverlayView";
    const auto wanted = ownLook ? ownLook : engine::Resources::Load<engine::Template>(LookFor(who, other));
    if (view && look != wanted) {
        co_await WhileOpen(view->Leave());
        Destroy();
    }
    if (!view) {
        look = wanted;
        view = &look->Create<DialogOverlayView>();
        views.ShowView(*view);
    }
    // Without text the line merely opens the dialog or changes its look; LineEnded is raised all
    // the same.
    if (text.empty()) co_return;
    co_await WhileOpen(view->PlayLine(who, std::move(pose), L::Get(text, run->Task.TextContext()), isNamed,
                                      {other, std::move(listener.pose)}, &result));
}

std::string DialogPlayer::LookFor(const DialogCharacter* speaker, const DialogCharacter* listener) const {
    // Looks at who will stand there during the line, so the heads-only look lasts while such a
    // figure remains, even if the other one talks.
    for (auto* seen : view ? view->CastWith(speaker, listener) : DialogOverlayView::Cast{speaker, listener})
        if (seen && seen->useCustomDialogUI) return "Story/DialogOverlayViewHeadsOnly";
    return usualLook;
}

const DialogCharacter* DialogPlayer::FindSpeaker(const std::string& name, const ITaskInfo& task) const {
    const auto people = assets.LoadAsset<DialogCharacterDatabase>();
    auto* found = people ? people->Find(name) : nullptr;
    // Stored in the database's entry, so later lines need no load; one that failed is tried again
    // next time.
    if (found && !found->skeleton)
        found->skeleton = days.Load<engine::SkeletonData>({task.StorylineId, task.Chapter}, found->figure);
    return found;
}

// They go as they came; who is cut off is gone at once.
Routine<> DialogPlayer::CloseDialog() {
    while (isRunning) co_await Frame{};
    if (!view) co_return;
    // Holds back new lines until the view is destroyed.
    isRunning = true;
    OnExit gone{[this] {
        isRunning = false;
        Destroy();
    }};
    co_await WhileOpen(view->Leave());
}

// Whoever takes the whole screen closes all that is on it.
Routine<> DialogPlayer::WhileOpen(Routine<> show) {
    // Destroy empties view, which ends the show here, since PlayLine and Leave work on the view's
    // own parts.
    return FiberHelper::RunWhile(std::move(show), [this] { return static_cast<bool>(view); });
}

void DialogPlayer::Destroy() {
    if (view) views.CloseAndDestroyView(*view);
    view = nullptr;
}

}  // namespace story
