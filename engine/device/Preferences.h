#pragma once

// Small values that outlive the program, by key. Reads see the latest write at once.
//
// What a frame has changed is written as one transaction after the game's own saves, on another thread: a process that
// is killed opens with the state at the end of some frame, never with half of one. The disk itself is told every few
// seconds, when the game goes to the background and when it quits, so that a dead battery costs seconds at most.

#include "engine/base/Json.h"

namespace engine {

class Preferences {
public:
    static void Set(const std::string& key, std::string text);
    static void Set(const std::string& key, int number);
    static void Set(const std::string& key, float number);

    // A value of another kind counts as missing.
    static std::string GetText(const std::string& key, std::string missing = {});
    static int GetInt(const std::string& key, int missing = 0);
    static float GetFloat(const std::string& key, float missing = 0);

    static bool Has(const std::string& key);
    static void Delete(const std::string& key);
    static void DeleteAll();
    static Json ToJson();

    static void EndFrame();  // hands over what has changed; the frame loop calls it
    static void Flush();     // the same, and waits until the disk has it

    // Other values than those of the data folder. Without a file they last as long as the program, which is also what
    // a run on a virtual clock starts with. Throws if another program has the file open.
    static void Open(const std::string& file);
};

}  // namespace engine
