#pragma once

// A task as a writer writes it: a file such as "2a-Bench.task" in the bundle of its chapter, Story_Main_01.
//
//     task "Mend the bench" stars=2 map=Main
//     Zoom at=Bench duration=1.2
//     Move who=Odrin by=Bench dontWait                 # the next line begins at once
//     Odrin: I used to read here every evening.
//     Pemmet happy: Then let's make room for two!       # the mood of the face
//     Juno to Odrin sad: Who sat there with you?        # he is seen listening, also before his first word
//     Choose prop=Bench
//     MultiTap prompt="Where is his hat?"               # Choices.h tells more
//         Tap by=Bench isCorrect "Odrin happy: There it is!"
//
// The first line tells of the task itself; "intro" in it makes one that plays by itself and costs nothing. A day's last
// task waits until the next day has opened, unless "requiresNextDay=false" stands there. A line with a colon after a name
// is said by that person. Every other line is an action: its class without MapAction, then fields. What follows a # with a blank
// on both sides is a remark.
//
// The file's name begins with the task's place in the chapter: rows follow one another, and letters stand side by side
// in a row. A task comes after those above it: "4a-Lamp" after 3a, "4ab-Table" after 3a and 3b, but not after 3c. One without
// a letter is as wide as the chapter; the last one must be.
//
//     play 1 Bench            in the console: plays it at once

#include "engine/base/Json.h"
#include "game/story/Tasks.h"

namespace story {

// As a template; throws a JsonError with each line that is wrong.
Json ReadTask(std::string_view text, const std::string& file);

}  // namespace story
