#pragma once

// People who call something out on the map, while the story goes on around them. A Dialog covers half the screen and waits for
// the player; this doesn't:
//
//     Speak who=Juno text="Over here!" seconds=2       # the next line begins after the 2 seconds
//     Speak who=Odrin text="Hm." dontWait
//     StopSpeak who=Odrin                              # else he is silent at the end of the task

#include "game/map/Areas.h"
#include "game/story/ActionLogic.h"
#include "game/story/Actions.h"

namespace story {

class COMPONENT() MapActionSpeak : public MapActionAlways {
public:
    FIELD("who") std::string SpeakerId;
    FIELD("text") std::string Text;           // in English
    FIELD("seconds") float AutoStopTime = 0;  // from its last letter on; 0: until StopSpeak
    std::vector<std::string> Names() const override { return {SpeakerId}; }
    std::vector<std::string> Texts() const override { return {Text}; }
};
class COMPONENT() MapActionStopSpeak : public MapActionAlways {
public:
    FIELD("who") std::string SpeakerId;
    std::vector<std::string> Names() const override { return {SpeakerId}; }
};

class StorySpeech {
public:
    StorySpeech(MapActionLogicRegistry& logics, map::MapAreasService& areas, StoryEvents& events);

private:
    const On ended;
};

}  // namespace story
