// The tunes that are played in the garden and in levels, three for each, that of the garden fair, and what is heard of the
// garden itself.

#include <array>
#include <filesystem>
#include <map>
#include <span>
#include <utility>

#include "Sound.h"

namespace {

// Lively adds ticks of noise, lets the bass step up and holds the pads back; Calm puts a soft
// mallet under the melody the first time through.
enum class Mood { Calm, Lively };

struct Tune {
    std::string name;
    // A beat is two eighths, so an eighth lasts 30 / beatsAMinute seconds: 0.357 at 84.
    double beatsAMinute;
    // Has to be 8 or 6, since PlayBar has a broken chord for these two.
    size_t eighths;  // in a bar
    Mood mood;
    // Names that chordNotes knows; another one throws in PlayBar.
    std::string chords;  // one for each bar
    // The place of a word is its time, so one word too many or too few shifts what follows against
    // the chords. 16 chords of 8 eighths take 128 words.
    std::string melody;  // as many notes as there are eighths; - goes on, or rests
};

const std::vector<Tune> tunes{
    {"Garden1", 84, 8, Mood::Calm, "C Am F G C Em F G Am F C G F G C C",
     "E5 - G5 - C6 - G5 -  A5 - - G5 E5 - - -  F5 - A5 - C6 - A5 -  G5 - - - D5 - - -  "
     "E5 - G5 - C6 - E6 -  D6 - - B5 G5 - - -  A5 - C6 - A5 - F5 -  G5 - - - - - B4 D5  "
     "C6 - - B5 A5 - E5 -  F5 - - A5 C6 - - -  G5 - - E5 G5 - C5 -  D5 - - - - - G5 -  "
     "A5 - C6 - F5 - A5 -  B5 - D6 - G5 - B5 -  C6 - - - G5 - E5 -  C5 - - - - - - -"},
    {"Garden2", 100, 6, Mood::Calm, "C Em F C Am Em F G C Em F C Dm G C C F C Dm Am F G C C",
     "E5 - - G5 - -  G5 - B5 - G5 -  A5 - - C6 - A5  G5 - - - - -  A5 - - C6 - -  B5 - G5 - E5 -  "
     "F5 - A5 - C6 -  D6 - - B5 - -  E5 - - G5 - -  G5 - B5 - D6 -  C6 - - A5 - F5  E5 - - G5 - -  "
     "F5 - - D5 - F5  G5 - F5 - D5 -  E5 - - C5 - -  - - - - G5 -  A5 - - - G5 F5  G5 - - E5 - -  "
     "F5 - - - E5 D5  E5 - - C5 - -  F5 - A5 - C6 -  B5 - D6 - B5 -  C6 - - - - -  - - - - - -"},
    {"Garden3", 76, 8, Mood::Calm, "Am F C G Am F C Em F G C Am Dm F G C",
     "- - E5 A5 C6 - B5 A5  C6 - - - A5 - F5 -  G5 - - E5 G5 - - -  - - D5 G5 B5 - A5 G5  "
     "- - E5 A5 C6 - D6 C6  A5 - - - C6 - A5 -  G5 - E5 - C5 - D5 -  E5 - - - - - - -  "
     "F5 - A5 - C6 - A5 -  B5 - - G5 D6 - B5 -  C6 - - - G5 - E5 -  A5 - C6 - E6 - C6 -  "
     "D6 - - C6 A5 - F5 -  A5 - - G5 F5 - - -  G5 - - A5 B5 - D5 -  C5 - - - - - - -"},
    {"Level1", 104, 8, Mood::Lively, "C F C G Am F Dm G C F Am G F G C G",
     "- - E5 G5 - E5 C5 -  - - F5 A5 - - - -  - - G5 E5 - C5 D5 -  E5 - D5 - - - - -  "
     "- - C5 E5 - A5 - -  - A5 G5 F5 - C5 - -  - - D5 F5 - A5 G5 -  G5 - - - - - - -  "
     "- - E5 G5 - C6 B5 -  A5 - - F5 - - - -  - - E5 A5 - C6 A5 -  B5 - G5 - - - D5 -  "
     "F5 - A5 - C6 - A5 -  G5 - B5 - D6 - - -  C6 - - G5 E5 - - -  D5 - - - - - - -"},
    {"Level2", 112, 8, Mood::Lively, "C C F G C Am F G Am Em F C Dm F G C",
     "G5 - E5 - G5 C6 - -  B5 - G5 - E5 - - -  A5 - F5 - A5 C6 - -  B5 - A5 - G5 - - -  "
     "E5 G5 C6 - E6 - C6 -  A5 - C6 - E6 - C6 -  F5 A5 C6 - D6 - C6 -  B5 - D6 - G5 - - -  "
     "C6 - B5 - A5 - E5 -  G5 - E5 - B4 - - -  A5 - G5 - F5 - C5 -  E5 - G5 - C5 - - -  "
     "D5 F5 A5 - D6 - A5 -  C6 - A5 - F5 - - -  G5 A5 B5 - D6 - B5 -  C6 - - - - - - -"},
    {"Level3", 132, 6, Mood::Lively, "F C F G Am Em F G C G Am F C G C C F C F G Am Em F G C G Am F C G C C",
     "A5 - C6 A5 - F5  G5 - E5 C5 - -  A5 - C6 D6 - C6  B5 - G5 D5 - -  C6 - A5 E5 - A5  B5 - G5 E5 - -  "
     "A5 - F5 C5 - F5  G5 - A5 B5 - -  C6 - G5 E5 - G5  B5 - G5 D5 - G5  A5 - C6 E6 - C6  A5 - - F5 - -  "
     "G5 - E5 C5 - E5  D5 - F5 B4 - D5  C5 - - - - -  - - - G5 - -  "
     "A5 - F5 - C6 -  G5 - - E5 - -  F5 - A5 - C6 -  D6 - - B5 - -  E6 - C6 A5 - C6  B5 - - G5 - -  "
     "C6 - A5 F5 - A5  B5 - G5 D5 - -  E5 - G5 C6 - G5  D5 - G5 B5 - G5  C5 - E5 A5 - E5  F5 - - A5 - -  "
     "G5 - C6 E5 - G5  F5 - D5 B4 - D5  C5 - - E5 - -  C5 - - - - -"},
    {"Fair", 138, 6, Mood::Lively, "C F C G C F G C Am Em F C Dm G C G C C F F G G F C",
     "G5 - E5 C6 - G5  A5 - F5 C6 - A5  G5 - E5 G5 - E5  D5 - - - - -  G5 - E5 C6 - G5  A5 - C6 F5 - A5  "
     "B5 - G5 A5 - B5  C6 - - - - -  E6 - C6 A5 - C6  B5 - G5 E5 - G5  A5 - F5 C6 - A5  G5 - - E5 - -  "
     "F5 - A5 D6 - A5  B5 - G5 D6 - B5  E6 - C6 G5 - C6  D6 - - G5 - -  C6 - G5 E5 - G5  C6 - G5 E6 - C6  "
     "A5 - F5 A5 - C6  A5 - - F5 - -  B5 - G5 B5 - D6  B5 - - G5 - -  A5 - C6 B5 - A5  G5 - E5 C5 - -"}};

// The first note is for the bass; the other three rise, and serve both the pad and the broken
// chord.
const std::map<std::string, std::array<std::string, 4>> chordNotes{
    {"C", {"C3", "E4", "G4", "C5"}}, {"Am", {"A2", "E4", "A4", "C5"}}, {"F", {"F2", "F4", "A4", "C5"}},
    {"G", {"G2", "D4", "G4", "B4"}}, {"Em", {"E3", "E4", "G4", "B4"}}, {"Dm", {"D3", "F4", "A4", "D5"}}};

// Mixes one bar into the sound. `start` is in seconds and `half` is the length of an eighth. Since
// notes are added to what is there, bars and melody may be played in either order.
void PlayBar(Sound& sound, const Tune& tune, const std::string& chord, double start, double half, bool isFull) {
    const auto& notes = chordNotes.at(chord);
    const bool isLively = tune.mood == Mood::Lively;
    const double length = half * static_cast<double>(tune.eighths);
    // A pad rings 0.8 seconds past its given length, so with 0.3 taken off it reaches 0.5 seconds
    // into the next bar and the chords melt together.
    for (int i = 1; i < 4; ++i) sound.Pad(start, Pitch(notes[i]), length - 0.3, isLively ? 0.18 : 0.34);
    sound.Bass(start, Pitch(notes[0]), length * 0.45, 0.5);
    // Times 1.5 is a fifth up: after C3 a lively tune plays about G3, a calm one C3 again.
    sound.Bass(start + length / 2, Pitch(notes[0]) * (isLively ? 1.5 : 1), length * 0.4, 0.36);
    // A broken chord below the melody, a little softer off the beat.
    static constexpr std::array four{1, 2, 3, 2, 1, 2, 3, 2};
    static constexpr std::array three{1, 2, 3, 2, 3, 2};
    // The order needs an entry for each eighth of the bar, as the loop below reads that many.
    const std::span<const int> order = tune.eighths == 8 ? std::span<const int>(four) : std::span<const int>(three);
    for (size_t i = 0; i < tune.eighths; ++i) {
        const double at = start + static_cast<double>(i) * half, loud = (i % 2 ? 0.13 : 0.18) * (isLively ? 1.3 : 1);
        isFull ? sound.Harp(at, Pitch(notes[order[i]]), loud * 1.1) : sound.Mallet(at, Pitch(notes[order[i]]), loud);
        // A tick of high noise. The louder one falls on eighths 2 and 6 of eight, counted from 0,
        // or on 2 and 5 of six.
        if (isLively) sound.Noise(at, 0.05, 7000, 6000, i % (tune.eighths / 2) == 2 ? 0.14 : 0.06, 1.2, 0.05);
    }
}

// Plays the whole melody from `start` on. The first time bells carry it, and when it is sung, a
// flute an octave lower does.
void PlayMelody(Sound& sound, const Tune& tune, double start, double half, bool isSung) {
    const auto notes = Words(tune.melody);
    for (size_t i = 0; i < notes.size(); ++i) {
        if (notes[i] == "-") continue;
        // A note takes in the dashes after it, up to six eighths in all; further dashes are a
        // rest. "C5 - - - - - - -" is held for 6 eighths of 8.
        size_t end = i + 1;
        while (end < notes.size() && notes[end] == "-" && end < i + 6) ++end;
        const double at = start + static_cast<double>(i) * half, seconds = static_cast<double>(end - i) * half;
        const double pitch = Pitch(notes[i]);
        if (isSung) {
            // The tone begins to fall a little early, so that a repeated note is heard as a new
            // one.
            sound.Flute(at, pitch / 2, seconds * 0.92, 0.23);
            // A bell marks the start of a bar, if a note begins there.
            if (i % tune.eighths == 0) sound.Bell(at, pitch, 0.2, 2.6);
        } else {
            // A bell rings for its own fixed time, however long the note is.
            sound.Bell(at, pitch, 0.42, 2.6);
            if (tune.mood == Mood::Calm) sound.Mallet(at, pitch / 2, 0.12);
        }
    }
}

// Two bars to come in, the tune twice, the second time sung by a flute, and a last chord that rings while the next tune
// begins.
Sound Play(const Tune& tune) {
    const auto bars = Words(tune.chords);
    const double half = 30 / tune.beatsAMinute, bar = half * static_cast<double>(tune.eighths);
    const auto count = static_cast<double>(bars.size());
    // Two bars, both rounds and 4 seconds for the last chord: Garden1 has 34 bars of 2.857
    // seconds, so about 101 in all. The sound does not loop, so what goes past this end is
    // dropped.
    Sound sound((2 + 2 * count) * bar + 4);
    double at = 0;
    for (size_t i = 0; i < 2; ++i, at += bar) PlayBar(sound, tune, "C", at, half, false);
    for (const bool isSecond : {false, true}) {
        // Has to come before the bars, because their loop moves `at` to the end of the round.
        PlayMelody(sound, tune, at, half, isSecond);
        // The exchange hands over the old time and moves `at` on by a bar.
        for (auto& chord : bars) PlayBar(sound, tune, chord, std::exchange(at, at + bar), half, isSecond);
    }
    // Strummed from low to high, 0.05 seconds apart. The last string starts at 0.3 and ends at 2.1
    // seconds, which leaves time for the echoes.
    for (auto* note : {"C3", "G3", "C4", "E4", "G4", "C5"}) sound.Harp(at += 0.05, Pitch(note), 0.35);
    // Comes last, since it gives echoes just to what is already in the samples.
    sound.Room(0.5);
    return sound;
}

// A light wind in leaves, which swells and falls. It begins where it ends.
Sound Breeze() {
    // 8 gusts, 3 seconds apart, fill the 24 seconds; change these numbers together.
    Sound sound(24);
    // Has to be set before the noise is added: the last gust starts at 21 and lasts 7.5 seconds,
    // so its final 4.5 seconds wrap round to the start.
    sound.loops = true;
    for (int gust = 0; gust < 8; ++gust) {
        // The remainders shuffle the pitches without chance, so each run gives the same wind: gust
        // * 5 % 7 goes 0, 5, 3, 1, 6, 4, 2, 0.
        const double from = 500 + 230 * (gust * 5 % 7), to = 600 + 260 * (gust * 3 % 7);
        sound.Noise(gust * 3., 7.5, from, to, 0.5 + 0.12 * (gust * 3 % 4), 1.4, 0.5);
        // A higher, fainter rustle that sets in a second after its gust.
        sound.Noise(gust * 3. + 1, 5, 3800 + 200 * (gust % 3), 4600, 0.16, 1.2, 0.5);
    }
    return sound;
}

}  // namespace

void WriteMusic(const std::string& assets) {
    const std::string folder = assets + "/resources/Audio/Music/";
    for (auto& tune : tunes) {
        const std::string bundle = assets + "/bundles/Music_" + tune.name + "/";  // if the tune has one of its own
        Play(tune).WriteMusic((std::filesystem::exists(bundle) ? bundle : folder) + tune.name + ".ogg", 0.1f);
    }
    // Less than a third as loud as the tunes, to stay in the background.
    Breeze().WriteMusic(folder + "Breeze.ogg", 0.03f);
}
