#pragma once

// What a figure with bones does when something happens to what it stands for: a table on its template.
//
//     figure body data=Skeletons/Snail +FigureTable reactions=[{"to":"Hit","animation":"Duck"},{"to":"Health","amount":1,"animation":"Shell","loopStart":"Shake","loopEnd":"Rest"}] skins={"Red":"red"}
//
//     snail.React("Health", 1);
//
// Of several rows that fit, chance takes one.

#include "engine/skeleton/SkeletalAnimation.h"
#include "game/foundation/Routine.h"

namespace match3 {

class COMPONENT() REQUIRES(engine::SkeletalAnimation) FigureTable : public engine::Component {
public:
    struct Reaction {
        FIELD() std::string to;   // "Hit", "Health", "Idle" …
        FIELD() int amount = -1;  // how much is left, which way it looks; -1: any
        FIELD() std::string animation;
        FIELD() std::string loopStart;  // between these events it goes on, until something else happens
        FIELD() std::string loopEnd;
        FIELD() bool loops = false;  // over and over as a whole
        FIELD() bool once = false;   // what comes while it plays doesn't begin it anew
        FIELD() float from = 0;      // seconds that are left out at its start
        FIELD() std::string sound;   // as it begins
    };
    FIELD() std::vector<Reaction> reactions;
    FIELD() std::string rest;                          // goes on when nothing happens
    FIELD() std::map<std::string, std::string> skins;  // by colour
    FIELD() Vec2 startTimes{0, 0};                     // the first animation begins somewhere between, in seconds

    bool React(const std::string& to, int amount = -1);    // false: nothing is meant for it
    void ShowEnd(const std::string& to, int amount = -1);  // as it stands when that has passed
    void ShowColor(const std::string& color);

protected:
    void Enabled() override;

private:
    const Reaction* Find(const std::string& to, int amount) const;
    Routine<> Loop(Reaction reaction);
    Fiber looping;
};

}  // namespace match3
