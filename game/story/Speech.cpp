#include "game/story/Speech.h"

#include "game/foundation/Localization.h"
#include "game/map/Map.h"
#include "game/map/Speakers.h"

namespace story {

using map::MapSpeaker;

static Routine<> Speak(const MapActionSpeak* action, const TaskRunContext* run, Handle<MapSpeaker> speaker) {
    if (!speaker) co_return;
    const bool stops = action->AutoStopTime > 0;
    if (run->IsSkipping) co_return speaker->HideSpeechBubbleInstantly();
    const int line = speaker->LinesSaid() + 1;  // he may say something more before this one's time is over
    const auto isHeard = [=] { return speaker && speaker->LinesSaid() == line; };
    OnTerminate cutOff{[=] {
        if (isHeard()) speaker->HideSpeechBubbleInstantly();
    }};
    co_await speaker->Speak(L::Get(action->Text, run->Task.TextContext()), run->Map.GetUI().UICamera());
    if (!stops) co_return;
    co_await foundation::Wait{action->AutoStopTime};
    if (isHeard()) co_await speaker->HideSpeechBubble();
}

static Routine<> StopSpeaking(Handle<MapSpeaker> speaker) {
    if (!speaker) co_return;
    OnTerminate cutOff{[speaker] {
        if (speaker) speaker->HideSpeechBubbleInstantly();
    }};
    co_await speaker->HideSpeechBubble();
}

StorySpeech::StorySpeech(MapActionLogicRegistry& logics, map::MapAreasService& areas, StoryEvents& events)
    : ended(events.TaskEnded, [&areas] {
          for (auto* speaker : areas.IterateComponents<MapSpeaker>()) speaker->HideSpeechBubbleInstantly();
      }) {
    logics.Add<MapActionSpeak>([&areas](auto& action, auto& run) {
        return Speak(&action, &run, areas.GetMapComponent<MapSpeaker>(action.SpeakerId));
    });
    logics.Add<MapActionStopSpeak>(
        [&areas](auto& action) { return StopSpeaking(areas.GetMapComponent<MapSpeaker>(action.SpeakerId)); });
}

}  // namespace story
