// Makes the game's sounds and music: short, soft, and all in C major, so that whatever plays together fits.
//
//     sounds ASSETS        writes one Ogg file for each

#include <filesystem>
#include <iostream>

#include "Sound.h"

// Builds a list of short effects and writes each as an Ogg file, then has the music written.
// Effects() only collects recipes: a name, a length, a peak and a function that plays notes and
// noises into a Sound. main() goes through that list, gives each recipe a fresh Sound, adds room
// and a fade-out, and writes it under its name. As the recipes run after Effects() has returned,
// they must hold copies of whatever they use from it.
void WriteMusic(const std::string& assets);  // Tunes.cpp

namespace {

using Maker = std::function<void(Sound&)>;

// One file to be made. The name becomes the file's name, so it must occur only once in the list,
// or the later effect replaces the earlier.
struct Effect {
    std::string name;
    // How long the effect itself lasts; main() adds 0.15 for the tail.
    double seconds;
    Maker make;
    // The level before main() lowers it by its headroom: 0.6 is written as 0.45.
    float peak = 0.6f;
};

std::vector<Effect> Effects() {
    std::vector<Effect> all;
    // Takes the peak before the function, unlike the fields of Effect, so that the long lambdas
    // stand last in each call.
    auto add = [&](std::string name, double seconds, float peak, Maker make) {
        all.push_back({std::move(name), seconds, std::move(make), peak});
    };
    // Plays notes at even steps, on bells or mallets. A "-" is a rest: it sounds nothing but still
    // takes its step, so "A4 - A4" with a step of 0.13 plays at 0 and 0.26.
    auto run = [](Sound& s, const std::string& notes, double step, double loud, bool bells) {
        double at = 0;
        for (auto& note : Words(notes)) {
            if (note != "-") bells ? s.Bell(at, Pitch(note), loud) : s.Mallet(at, Pitch(note), loud);
            at += step;
        }
    };

    // Screens
    add("Button", 0.25, 0.4f, [](Sound& s) { s.Mallet(0, Pitch("G5"), 0.7), s.Pop(0, Pitch("G4")); });
    add("ButtonBack", 0.25, 0.4f, [](Sound& s) { s.Mallet(0, Pitch("C5"), 0.7), s.Pop(0, Pitch("C4")); });
    add("Toggle", 0.2, 0.35f, [](Sound& s) { s.Pop(0, Pitch("E5")), s.Pop(0.06, Pitch("A5"), 0.7); });
    // Two falling notes, E and C, each doubled an octave higher.
    add("Denied", 0.4, 0.45f, [](Sound& s) {
        s.Mallet(0, Pitch("E4"), 0.6), s.Mallet(0.11, Pitch("C4"), 0.6);
        s.Mallet(0, Pitch("E5"), 0.5), s.Mallet(0.11, Pitch("C5"), 0.5);
    });
    add("ViewOpen", 0.45, 0.35f, [](Sound& s) {
        s.Noise(0, 0.3, 500, 2600, 0.8, 0.9, 0.5), s.Mallet(0.14, Pitch("C5"), 0.4), s.Mallet(0.2, Pitch("G5"), 0.4);
    });
    // Roughly ViewOpen turned round: the noise gets 2400 and 500 where that one has 500 and 2600.
    add("ViewClose", 0.4, 0.3f,
        [](Sound& s) { s.Noise(0, 0.28, 2400, 500, 0.8, 0.9, 0.3), s.Mallet(0.05, Pitch("G4"), 0.3); });
    // `run` is captured by copy, here and below, because the original is gone when main() calls
    // this.
    add("Message", 1.4, 0.45f, [=](Sound& s) { run(s, "G5 C6", 0.12, 0.7, true); });
    // Three bells climb at 0, 0.07 and 0.14; the highest follows at 0.26 together with the noise.
    add("Bought", 1.3, 0.45f, [=](Sound& s) {
        run(s, "C6 E6 G6", 0.07, 0.6, true), s.Bell(0.26, Pitch("C7"), 0.8),
            s.Noise(0.26, 0.2, 5000, 7000, 0.2, 0.5, 0.05);
    });
    add("Count", 0.12, 0.3f, [](Sound& s) { s.Pop(0, Pitch("C6")); });

    add("WheelTick", 0.09, 0.3f,
        [](Sound& s) { s.Pop(0, Pitch("G5"), 0.8), s.Noise(0, 0.03, 2500, 900, 1, 0.9, 0.2); });
    add("Curtain", 0.9, 0.3f, [](Sound& s) {
        s.Noise(0, 0.8, 700, 1900, 0.9, 0.9, 0.5), s.Mallet(0.1, Pitch("C5"), 0.4), s.Mallet(0.25, Pitch("E5"), 0.4),
            s.Mallet(0.4, Pitch("G5"), 0.5);
    });

    // The board. Each pop of a chain is one step higher.
    int step = 0;
    // Five notes an octave, without F and B, over two octaves. They make Pop1 to Pop10, and
    // another note here makes another file.
    for (auto& note : Words("C5 D5 E5 G5 A5 C6 D6 E6 G6 A6")) {
        // Worked out now and copied as a number, so the lambda doesn't hold on to `note`, which
        // lives only for this round.
        const double pitch = Pitch(note);
        add("Pop" + std::to_string(++step), 0.45, 0.5f,
            [=](Sound& s) { s.Pop(0, pitch / 2), s.Mallet(0.012, pitch, 0.8); });
    }
    add("NoMatch", 0.35, 0.4f, [](Sound& s) {
        s.Mallet(0, Pitch("D4"), 0.6), s.Mallet(0.07, Pitch("C4"), 0.6);
        s.Mallet(0, Pitch("D5"), 0.4), s.Mallet(0.07, Pitch("C5"), 0.4);
    });
    add("Land", 0.14, 0.3f, [](Sound& s) { s.Thud(0, 130, 0.12, 0.5), s.Pop(0, Pitch("D5"), 0.8); });
    add("PowerPiece", 1.0, 0.5f, [=](Sound& s) { run(s, "C5 E5 G5 C6", 0.055, 0.7, true); });
    add("Rocket", 0.8, 0.5f, [](Sound& s) { s.Noise(0, 0.75, 700, 5200, 1, 0.5, 0.12), s.Thud(0, 170, 0.2, 0.4); });
    add("Bomb", 1.0, 0.7f, [](Sound& s) {
        s.Thud(0, 62, 0.75, 0.8), s.Noise(0, 0.8, 1500, 130, 0.9, 0.9, 0.01),
            s.Noise(0, 0.5, 2400, 500, 1.6, 0.7, 0.01);
    });
    add("BigBomb", 1.5, 0.75f, [](Sound& s) {
        s.Thud(0, 48, 1.2, 0.8), s.Noise(0, 1.3, 1800, 90, 1, 0.9, 0.01), s.Thud(0.09, 70, 0.6, 0.4);
        s.Noise(0, 0.9, 2600, 450, 1.8, 0.7, 0.01);
    });
    // Nine notes, the last of which starts at 8 * 0.06 = 0.48.
    add("Magic", 1.8, 0.45f, [=](Sound& s) {
        run(s, "C5 G5 E6 C6 G6 E6 C7 G6 E7", 0.06, 0.5, true), s.Noise(0, 1.1, 2500, 7500, 0.2, 0.6, 0.6);
    });
    add("Bee", 0.9, 0.3f, [](Sound& s) {
        s.Add(0, 0.85, [](double t) {
            // The sine of `shape` is 0 at both ends and 1 in the middle, so the buzz swells and
            // fades without a click. Its 0.85 must stay equal to the length given to Add.
            const double phase = 196 * t + 3 * std::sin(turn * 2.2 * t), shape = std::sin(std::numbers::pi * t / 0.85);
            // All three partials are multiples of one phase and so waver together. The last factor
            // moves between 0.6 and 1.
            return shape *
                   (0.6 * std::sin(turn * phase) + 0.6 * std::sin(turn * 2 * phase) +
                    0.5 * std::sin(turn * 4 * phase)) *
                   (0.8 + 0.2 * std::sin(turn * 31 * t));
        });
    });
    add("Shuffle", 0.9, 0.45f, [](Sound& s) {
        // The count must match the words: seven notes for i from 0 to 6, the last at 0.45.
        for (int i = 0; i < 7; ++i) s.Mallet(i * 0.075, Pitch(Words("G4 C5 A4 E5 C5 G5 E5")[i]), 0.5);
        s.Noise(0, 0.6, 900, 2200, 0.4, 0.9, 0.4);
    });
    add("Hammer", 0.8, 0.65f, [](Sound& s) {  // swings, and strikes with its picture
        // What belongs to the blow starts at 0.42, or just behind it at 0.424. If the picture
        // strikes at another time, all of these have to move together.
        s.Noise(0.12, 0.3, 500, 2600, 0.5, 0.8, 0.8), s.Thud(0.42, 120, 0.25, 0.7), s.Mallet(0.42, 290, 0.7),
            s.Mallet(0.424, 647, 0.6), s.Noise(0.42, 0.1, 2200, 900, 1.4, 0.7, 0.01);
    });
    add("Rake", 1.6, 0.35f, [](Sound& s) {  // hops along a row, and down a column
        // Fourteen hops, one each 0.1, the last at 1.3. The noise repeats over three hops with
        // 2400, 2700 and 3000, the mallet over two, so the pattern recurs only after six.
        for (int i = 0; i < 14; ++i)
            s.Noise(i * 0.1, 0.09, 2400 + 300 * (i % 3), 4600, 0.8, 0.6, 0.3),
                s.Mallet(i * 0.1, i % 2 ? 520 : 590, 0.2);
    });
    // Plain numbers instead of Pitch() here, so the knock isn't tied to a note of the scale.
    add("Wood", 0.25, 0.5f, [](Sound& s) {
        s.Mallet(0, 310, 0.7), s.Mallet(0.004, 473, 0.5), s.Noise(0, 0.07, 1900, 900, 0.6, 0.7, 0.01);
    });
    add("Swing", 2.1, 0.3f, [](Sound& s) {  // there and back, and its ropes creak at both ends
        for (double at : {0., 1.1}) {
            s.Noise(at, 0.8, 500, 1500, 0.7, 0.9, 0.6);
            // Seven quick taps from 0.6 after each swing begins, each 25 higher: 700 to 850 on the
            // way there, 620 to 770 on the way back.
            for (int i = 0; i < 7; ++i) s.Mallet(at + 0.6 + 0.035 * i, (at > 0 ? 620 : 700) + 25 * i, 0.12);
        }
    });
    add("WoodBreak", 0.5, 0.55f, [](Sound& s) {
        s.Mallet(0, 250, 0.7), s.Mallet(0.03, 391, 0.5), s.Mallet(0.08, 330, 0.4),
            s.Noise(0, 0.3, 2300, 600, 0.9, 0.7, 0.01);
    });
    add("Stone", 0.35, 0.5f, [](Sound& s) { s.Thud(0, 140, 0.14, 0.8), s.Noise(0, 0.22, 2900, 1000, 0.7, 0.5, 0.01); });
    // The pitches are close to C7, E7, G7 and D7, so even breaking glass stays in the key.
    add("Glass", 0.9, 0.4f, [](Sound& s) {
        s.Bell(0, 2093, 0.5, 9), s.Bell(0.03, 2637, 0.4, 9), s.Bell(0.07, 3136, 0.4, 9), s.Bell(0.12, 2349, 0.3, 9);
    });
    // The second pop is 1.5 times as high, a fifth above the first; Drop and Switch use the same
    // interval.
    add("Bubble", 0.25, 0.45f, [](Sound& s) { s.Pop(0, 520), s.Pop(0.05, 780, 0.6); });
    add("BubbleGone", 0.2, 0.25f, [](Sound& s) { s.Pop(0, 390, 0.6); });
    add("Splash", 0.5, 0.4f,
        [](Sound& s) { s.Noise(0, 0.4, 1600, 700, 1, 0.8, 0.05), s.Pop(0.04, 420, 0.4), s.Pop(0.12, 560, 0.3); });
    add("Leaves", 0.4, 0.3f,
        [](Sound& s) { s.Noise(0, 0.16, 4200, 5600, 0.8, 0.9, 0.3), s.Noise(0.12, 0.24, 5200, 3800, 0.7, 0.9, 0.3); });
    add("Twig", 0.2, 0.35f, [](Sound& s) { s.Mallet(0, 620, 0.5), s.Noise(0, 0.12, 3600, 2400, 0.7, 0.7, 0.02); });
    add("Chip", 0.2, 0.4f, [](Sound& s) { s.Thud(0, 210, 0.07, 0.5), s.Noise(0, 0.1, 3800, 1900, 0.6, 0.5, 0.01); });
    add("Clink", 0.4, 0.35f, [](Sound& s) { s.Bell(0, 2637, 0.5, 13), s.Bell(0.02, 3520, 0.25, 16); });
    add("Drop", 0.3, 0.5f, [](Sound& s) { s.Pop(0, 330), s.Pop(0.07, 495, 0.5); });
    add("Wings", 0.5, 0.3f, [](Sound& s) {
        // Five beats 0.07 apart, each 200 higher than the one before; the last starts at 0.28.
        for (int i = 0; i < 5; ++i) s.Noise(i * 0.07, 0.09, 1500 + 200 * i, 2600 + 200 * i, 0.8, 0.9, 0.4);
    });
    add("Gathered", 0.45, 0.4f, [](Sound& s) { s.Mallet(0, Pitch("A5"), 0.6), s.Pop(0, Pitch("A4"), 0.6); });
    add("Key", 0.8, 0.45f,
        [](Sound& s) { s.Bell(0, Pitch("E6"), 0.5, 9), s.Bell(0.07, Pitch("A6"), 0.5, 7), s.Mallet(0.16, 300, 0.6); });
    add("Switch", 0.25, 0.45f, [](Sound& s) { s.Mallet(0, 520, 0.7), s.Mallet(0.06, 780, 0.7); });
    add("Teleport", 0.7, 0.22f, [](Sound& s) {
        s.Add(0, 0.6,
              [](double t) {
                  // The t * t makes the tone rise: its pitch is the slope of the phase, 400 + 1400
                  // * t, so it goes from 400 to 1240 in 0.6. The second sine fades it in and out
                  // over the same 0.6.
                  return std::sin(turn * (400 * t + 700 * t * t)) * std::sin(std::numbers::pi * t / 0.6) * 0.5;
              }),
            s.Bell(0.3, Pitch("C6"), 0.4, 6);
    });
    add("Goal", 0.6, 0.4f, [](Sound& s) { s.Bell(0, Pitch("E6"), 0.6, 7), s.Pop(0, Pitch("E5"), 0.6); });
    add("GoalDone", 1.4, 0.5f, [=](Sound& s) { run(s, "G5 C6 E6", 0.09, 0.7, true); });
    // The rest between the two notes makes them a double knock, 0.26 apart.
    add("FewMoves", 0.9, 0.45f, [=](Sound& s) { run(s, "A4 - A4", 0.13, 0.9, false); });
    add("ExtraMoves", 1.1, 0.5f, [=](Sound& s) { run(s, "C5 E5 G5 - C6", 0.07, 0.8, false); });

    // Winning and losing, and what one gets
    add("Win", 3.2, 0.8f, [=](Sound& s) {
        run(s, "C5 - E5 G5 - C6 - - G5 - C6 E6", 0.1, 0.7, true),
            run(s, "C5 - E5 G5 - C6 - - G5 - C6 E6", 0.1, 0.5, false);
        // Twelve steps of 0.1 put the last note of the tune at 1.1, and the chord and the second
        // bass note enter with it. A change of the step or the notes moves that moment.
        for (auto* note : {"C4", "E4", "G4", "C5"}) s.Pad(1.1, Pitch(note), 1.1, 0.5);
        s.Bass(0, Pitch("C3"), 0.5, 0.7), s.Bass(1.1, Pitch("C3"), 1.2, 0.7);
    });
    add("Lose", 2.4, 0.5f, [=](Sound& s) {
        run(s, "E5 - D5 - C5 - - A4", 0.15, 0.8, false);
        // A minor, entering at 0.9, shortly before the tune's last note at 7 * 0.15 = 1.05.
        for (auto* note : {"A3", "C4", "E4"}) s.Pad(0.9, Pitch(note), 0.8, 0.5);
    });
    // Used for the pops before; starting over makes the names Star1 to Star3.
    step = 0;
    for (auto* note : {"C6", "E6", "G6"}) {
        const double pitch = Pitch(note);
        // The second, softer bell rings a fifth higher, 0.05 later.
        add("Star" + std::to_string(++step), 1.5, 0.55f,
            [=](Sound& s) { s.Bell(0, pitch, 0.8), s.Bell(0.05, pitch * 1.5, 0.4), s.Thud(0, 150, 0.14, 0.4); });
    }
    add("Coin", 0.7, 0.32f, [](Sound& s) { s.Bell(0, Pitch("B6"), 0.4, 14), s.Bell(0.06, Pitch("E7"), 0.5, 7); });
    // Coin plays B6 and then E7; here they fall from E7 to B6.
    add("CoinsSpent", 0.6, 0.35f, [](Sound& s) {
        s.Noise(0, 0.25, 3200, 1300, 0.4, 0.8, 0.2), s.Bell(0.05, Pitch("E7"), 0.35, 12),
            s.Bell(0.13, Pitch("B6"), 0.4, 9);
    });
    add("Coins", 1.3, 0.35f, [](Sound& s) {
        // As in Shuffle, the count and the words belong together: nine notes, the last at 0.52.
        for (int i = 0; i < 9; ++i) s.Bell(i * 0.065, Pitch(Words("E6 B6 G6 E7 B6 E7 G6 B6 E7")[i]), 0.4, 12);
    });
    add("Life", 1.0, 0.45f, [=](Sound& s) { run(s, "E5 A5", 0.1, 0.8, false), s.Bell(0.1, Pitch("A6"), 0.3, 6); });
    add("LifeLost", 1.0, 0.45f,
        [=](Sound& s) { s.Noise(0, 0.12, 3200, 1200, 0.7, 0.6, 0.01), run(s, "A4 F4 D4", 0.12, 0.8, false); });
    add("Chest", 1.8, 0.55f, [=](Sound& s) {
        s.Mallet(0, 230, 0.7), s.Noise(0.05, 0.35, 500, 1500, 0.5, 0.5, 0.5), s.Bell(0.4, Pitch("C6"), 0.6),
            s.Bell(0.48, Pitch("E6"), 0.6), s.Bell(0.56, Pitch("G6"), 0.6);
    });
    // The two rests at the start leave room for the noise: the first bell comes at 0.16, the last
    // at 0.4.
    add("Present", 1.6, 0.5f,
        [=](Sound& s) { s.Noise(0, 0.25, 3500, 1500, 0.6, 0.8, 0.2), run(s, "- - G5 B5 D6 G6", 0.08, 0.6, true); });
    add("Firework", 1.4, 0.45f, [](Sound& s) {
        // A whistle that climbs from 500 to 500 + 1800 * 0.4 = 1220 while it fades to nothing at
        // 0.4, which is when the thud and the second noise begin.
        s.Add(0, 0.4, [](double t) { return 0.25 * std::sin(turn * (500 * t + 900 * t * t)) * (1 - t / 0.4); }),
            s.Thud(0.4, 80, 0.4, 0.7), s.Noise(0.4, 0.9, 5000, 2000, 0.6, 0.9, 0.01);
    });
    for (int bird = 1; bird <= 3; ++bird)  // two or three short whistles, far away
        add("Bird" + std::to_string(bird), 1.1, 0.22f, [=](Sound& s) {
            // Bird1 has two whistles, Bird2 three and Bird3 four, since i starts at 0 and includes
            // `bird`.
            for (int i = 0; i <= bird; ++i) {
                // Every other whistle is 420 higher, and the bends alternate: Bird1 first rises by
                // 2 * 2600 * 0.11 = 572, then falls by 418.
                const double pitch = 2300 + 350 * bird + (i % 2 ? 420 : 0), bend = (i + bird) % 2 ? 2600 : -1900;
                // The longest case must fit into the 1.1 of the effect: Bird3's last whistle
                // starts at 3 * 0.25 = 0.75 and ends at 0.86.
                s.Add(i * (0.13 + 0.04 * bird), 0.11, [=](double t) {
                    return std::sin(turn * (pitch * t + bend * t * t)) *
                           std::pow(std::sin(std::numbers::pi * t / 0.11), 2);
                });
            }
        });
    // Whoever is tapped in the garden answers.
    add("Hello", 0.6, 0.3f,
        [](Sound& s) { s.Flute(0, Pitch("E5"), 0.09, 0.8), s.Flute(0.12, Pitch("G5"), 0.14, 0.8); });
    add("Meow", 0.6, 0.3f,
        [](Sound& s) { s.Voice(0, 0.14, 480, 620, 760, 0.35, 0.7), s.Voice(0.1, 0.4, 740, 700, 430, 0.5); });
    add("Bark", 0.45, 0.35f, [](Sound& s) {
        // Two barks, each a voice with a short noise at the same moment.
        for (double at : {0., 0.2}) s.Voice(at, 0.11, 330, 420, 230, 0.65), s.Noise(at, 0.06, 1400, 700, 0.5, 0.8, 0.1);
    });
    add("Cluck", 0.6, 0.3f, [](Sound& s) {
        for (double at : {0., 0.12, 0.24}) s.Voice(at, 0.07, 620, 760, 520, 0.55, 0.8);
        s.Voice(0.36, 0.16, 640, 980, 700, 0.55);
    });
    add("Squeak", 0.3, 0.2f,
        [](Sound& s) { s.Voice(0, 0.07, 1500, 1900, 2100, 0.2), s.Voice(0.1, 0.1, 1600, 2200, 1900, 0.2); });
    add("Wind", 2.8, 0.3f, [](Sound& s) {
        s.Noise(0, 1.5, 300, 950, 0.8, 0.8, 0.7), s.Noise(1.0, 1.7, 1000, 260, 0.9, 0.8, 0.3);
        s.Noise(1.3, 0.9, 4200, 5600, 0.25, 0.9, 0.5);  // leaves in it
    });
    // Two voices lead up to it at 0 and 0.3, and at 0.64 noise and voice burst out together.
    add("Sneeze", 1.3, 0.4f, [](Sound& s) {
        s.Voice(0, 0.16, 250, 300, 350, 0.3, 0.5), s.Voice(0.3, 0.2, 290, 370, 470, 0.35, 0.6);
        s.Noise(0.64, 0.34, 4600, 1500, 1, 0.8, 0.02), s.Voice(0.64, 0.3, 560, 430, 210, 0.5, 0.9);
    });
    // The tune ends on D6 at 6 * 0.075 = 0.45, over a G in the bass.
    add("Task", 1.8, 0.55f,
        [=](Sound& s) { run(s, "G5 - G5 A5 B5 - D6", 0.075, 0.6, true), s.Bass(0, Pitch("G3"), 0.5, 0.6); });
    return all;
}

}  // namespace

int main(int count, char** words) {
    constexpr float headroom = 0.75f;  // several are heard at once, and music below them
    // The comma prints the usage first and then returns 2.
    if (count != 2) return std::cerr << "sounds ASSETS\n", 2;
    const std::string assets = words[1], folder = assets + "/resources/Audio";
    // Creates Audio too, as its parent, so the effects have their folder before the first is
    // written.
    std::filesystem::create_directories(folder + "/Music");
    for (auto& effect : Effects()) {
        // The added 0.15 is as long as the fade-out below, so the two numbers should change
        // together.
        Sound sound(effect.seconds + 0.15);
        effect.make(sound);
        // Before the fade-out, so that what the room adds is faded as well.
        sound.Room(0.22);
        sound.FadeOut(0.15);
        sound.Write(folder + "/" + effect.name + ".ogg", effect.peak * headroom, 0.1f);
    }
    WriteMusic(assets);
}
