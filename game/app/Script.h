#pragma once

// Plays the game as a person would, from a file of lines:
//
//   tap NAME           presses and releases what has this name or path, once it rests on the screen; waits up to 10 s. What lies
//                      over it takes the tap: on the map, "calm" comes before
//   tap X Y            the same at a place, in parts of the screen from the lower left: tap 0.5 0.1
//   hold …             the same, but releases after a while
//   dismiss NAME       taps it again and again until it is gone, such as a talk
//   leave NAME         presses the phone's back key until it is gone, such as a hint
//   calm               closes all that comes up over the map, until nothing more comes
//   advance N          plays and wins the next N levels, from the map and back to it
//   follow FOLDER      plays the story as far as the stars reach: reads all that is said, and takes the first look that is
//                      offered; without a folder it takes no pictures
//   drag X Y X2 Y2
//   touch 2 NAME       a finger of this number goes down there, or moves there; also at a place: touch 2 0.5 0.1
//   lift 2             and leaves the screen. No frame passes in either, so several can do so at once
//   type TEXT
//   key escape         or return, space, tab, up, down
//   step N             frames
//   wait SECONDS       game time
//   until NAME         is there and active
//   gone NAME          is not there any more
//   shot FILE.png      a picture of the next frame; also tells which of its texts are too small to read
//   pace               says how long the frames took since the last "pace", and in which line the main thread's slowest was
//   quit
//   # a remark
//
// Any other line is a command of the console, such as: phone battery 0.1. With " => " and a text behind it the answer must
// contain that text: item Coin 0 => Coin 120
//
// A line that fails tells what was on screen, and the script goes on.

#include "engine/base/Math.h"
#include "game/app/Pace.h"

namespace engine {
class Object;
}

namespace app {

class Script {
public:
    static Script Load(const std::string& file);
    static Script Read(const std::string& text);
    bool BeforeFrame();  // false at the end
    void AfterFrame();
    bool WantsPicture() const { return !picture.empty() || measures; }  // of this frame
    bool HasFailed() const { return !complaint.empty(); }
    const std::string& Complaint() const { return complaint; }  // the first: file, line, and what went wrong
    std::string pictures;                                       // stands before the name of each, such as a folder

private:
    // Each of these does its part of a line in this frame, and gives true when the line is done.
    bool Run(const std::string& line);
    bool Tap(const std::string& name, engine::Vec2 at, int heldFrames);
    bool Dismiss(const std::string& name);
    bool Leave(const std::string& name);
    bool Calm();
    void MakeWay();
    bool Advance(int levels);
    bool Follow(const std::string& folder);
    bool Drag(engine::Vec2 from, engine::Vec2 to) const;
    bool Touch(int64_t number, const std::string& where);
    bool GiveUp();  // complains, once it has waited long enough

    void Ask(const std::string& line);                    // the console
    engine::Vec2 RestingPlaceOf(engine::Object* object);  // on the screen; what is on its way would be missed
    void Complain(const std::string& what);
    std::string file = "script";
    std::vector<std::string> lines;
    size_t next = 0;
    int frames = 0;  // since the line began
    double started = 0, calmSince = 0;
    std::string picture;
    bool measures = false;  // how long frames take: so all have to be drawn
    engine::Vec2 place{0, 0}, seenAt{-1, -1};
    std::map<int64_t, engine::Vec2> touches;
    struct {
        int pictures = 0;
        double drawnAt = 0, busyUntil = 0;
        std::optional<engine::Vec2> tapped;
        bool isOver = false;                  // for today, or for want of stars
    } story;                                  // that it follows
    std::string complaint, takenTap;          // takenTap: by what lay over the thing that was to have it
    std::unique_ptr<Script> level, clearing;  // on the way through it, and what has to go before that
    Pace pace;
};

}  // namespace app
