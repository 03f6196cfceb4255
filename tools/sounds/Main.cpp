// Makes the game's sounds and music: short, soft, and all in C major, so that whatever plays together fits.
//
//     sounds FOLDER        writes one Ogg file for each
//
// A sound is a list of notes played by a few instruments: `mallet` (wood), `bell`, `pop` (a drop of water), `pad`,
// `bass`, and noise that is swept through a filter. Notes are named C4 to B7; times are seconds.

#include <vorbis/vorbisenc.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <map>
#include <numbers>
#include <sstream>
#include <string>
#include <vector>

namespace {

constexpr int rate = 44100;
constexpr double turn = 2 * std::numbers::pi;

double Pitch(const std::string& note) {
    static const std::map<char, int> steps{{'C', 0}, {'D', 2}, {'E', 4}, {'F', 5}, {'G', 7}, {'A', 9}, {'B', 11}};
    const int step = steps.at(note[0]) + (note[1] == '#');
    return 440 * std::pow(2, (step - 9) / 12. + note.back() - '4');
}

class Sound {
public:
    explicit Sound(double seconds) : samples(static_cast<size_t>(seconds * rate)) {}

    // Adds wave(seconds since the start) from `at` on; what lies beyond the end comes in again at the start, so that
    // music can loop.
    void Add(double at, double seconds, const std::function<double(double)>& wave) {
        const auto first = static_cast<size_t>(at * rate), count = static_cast<size_t>(seconds * rate);
        for (size_t i = 0; i < count; ++i) {
            if (first + i >= samples.size() && !loops) return;
            samples[(first + i) % samples.size()] += static_cast<float>(wave(static_cast<double>(i) / rate));
        }
    }

    void Mallet(double at, double pitch, double loud = 1) {
        Add(at, 0.9, [=](double t) {
            return loud * Attack(t, 0.003) *
                   (0.62 * std::sin(turn * pitch * t) * std::exp(-6.5 * t) +
                    0.16 * std::sin(turn * pitch * 3.93 * t) * std::exp(-26 * t) +
                    0.05 * std::sin(turn * pitch * 9.2 * t) * std::exp(-70 * t));
        });
    }
    void Bell(double at, double pitch, double loud = 1, double decay = 3.2) {
        Add(at, 2.2, [=](double t) {
            return loud * Attack(t, 0.002) *
                   (0.4 * std::sin(turn * pitch * t) * std::exp(-decay * t) +
                    0.2 * std::sin(turn * pitch * 2.001 * t) * std::exp(-decay * 1.7 * t) +
                    0.1 * std::sin(turn * pitch * 3.01 * t) * std::exp(-decay * 2.8 * t) +
                    0.05 * std::sin(turn * pitch * 5.43 * t) * std::exp(-decay * 5 * t));
        });
    }
    // Rises in pitch like a bubble that opens.
    void Pop(double at, double pitch, double loud = 1) {
        Add(at, 0.16, [=](double t) {
            const double phase = pitch * (t + 2.4 * t * t);
            return loud * Attack(t, 0.002) * 0.75 * std::sin(turn * phase) * std::exp(-30 * t);
        });
    }
    void Bass(double at, double pitch, double seconds, double loud = 1) {
        Add(at, seconds + 0.3, [=](double t) {
            const double held = t < seconds ? std::exp(-1.2 * t) : std::exp(-1.2 * seconds - 14 * (t - seconds));
            return loud * Attack(t, 0.008) * held *
                   (0.5 * std::sin(turn * pitch * t) + 0.12 * std::sin(turn * 2 * pitch * t));
        });
    }
    void Pad(double at, double pitch, double seconds, double loud = 1) {
        Add(at, seconds + 0.8, [=](double t) {
            const double swell = std::min(t / 0.7, 1.) * (t < seconds ? 1 : std::max(0., 1 - (t - seconds) / 0.8));
            double sum = 0;
            for (double detune : {0.997, 1.0, 1.0035})
                sum += std::sin(turn * pitch * detune * t) + 0.25 * std::sin(turn * 2 * pitch * detune * t);
            return loud * swell * 0.1 * sum;
        });
    }
    // Noise through a band that moves from one pitch to another.
    void Noise(double at, double seconds, double from, double to, double loud = 1, double width = 0.8,
               double rise = 0.1) {
        double low = 0, band = 0;
        uint32_t seed = 12345;
        Add(at, seconds, [=](double t) mutable {
            seed = seed * 1664525 + 1013904223;
            const double white = (seed >> 8) / 8388608. - 1, part = t / seconds;
            const double f = 2 * std::sin(std::numbers::pi * std::min(from * std::pow(to / from, part), 9000.) / rate);
            low += f * band;
            band += f * (white - low - width * band);
            const double shape = part < rise ? part / rise : std::pow(1 - (part - rise) / (1 - rise), 2);
            return loud * shape * band * 0.7;
        });
    }
    // A soft thud: a low tone that falls.
    void Thud(double at, double pitch, double seconds, double loud = 1) {
        Add(at, seconds, [=](double t) {
            const double phase = pitch * (t + (1 - std::exp(-22 * t)) / 22 * 1.6);
            return loud * Attack(t, 0.002) * 0.85 * std::sin(turn * phase) * std::exp(-5 * t / seconds);
        });
    }

    // A small room: a few echoes that thicken each other.
    void Room(double wet) {
        std::vector<float> echo(samples.size());
        for (const int delay : {1557, 1617, 1491, 1422}) {
            std::vector<float> line(delay);
            float damped = 0;
            for (int pass = loops ? 0 : 1; pass < 2; ++pass)  // a loop's end echoes in its start
                for (size_t i = 0; i < samples.size(); ++i) {
                    float& slot = line[i % delay];
                    damped = slot * 0.7f + damped * 0.3f;
                    if (pass == 1) echo[i] += slot / 4;
                    slot = samples[i] + damped * 0.74f;
                }
        }
        for (size_t i = 0; i < samples.size(); ++i) samples[i] += static_cast<float>(wet) * echo[i];
    }

    void Write(const std::string& file, float peak, float quality);

    bool loops = false;

private:
    static double Attack(double t, double seconds) { return std::min(t / seconds, 1.); }
    std::vector<float> samples;
};

void Sound::Write(const std::string& file, float peak, float quality) {
    float loudest = 1e-6f;
    for (float sample : samples) loudest = std::max(loudest, std::abs(sample));
    const size_t fade = loops ? 0 : std::min<size_t>(samples.size(), rate / 50);
    for (size_t i = 0; i < samples.size(); ++i) {
        samples[i] *= peak / loudest;
        if (i + fade >= samples.size()) samples[i] *= static_cast<float>(samples.size() - i) / fade;
    }
    vorbis_info info;
    vorbis_info_init(&info);
    if (vorbis_encode_init_vbr(&info, 1, rate, quality) != 0) throw std::runtime_error("no Vorbis encoder");
    vorbis_comment comment;
    vorbis_comment_init(&comment);
    vorbis_dsp_state state;
    vorbis_analysis_init(&state, &info);
    vorbis_block block;
    vorbis_block_init(&state, &block);
    ogg_stream_state stream;
    ogg_stream_init(&stream, 1);  // always the same number, so that equal sounds give equal files
    ogg_packet packet, packets[3];
    vorbis_analysis_headerout(&state, &comment, &packets[0], &packets[1], &packets[2]);
    for (auto& header : packets) ogg_stream_packetin(&stream, &header);
    std::ofstream out(file, std::ios::binary);
    ogg_page page;
    auto write = [&](bool flush) {
        while (flush ? ogg_stream_flush(&stream, &page) : ogg_stream_pageout(&stream, &page)) {
            out.write(reinterpret_cast<const char*>(page.header), page.header_len);
            out.write(reinterpret_cast<const char*>(page.body), page.body_len);
        }
    };
    write(true);
    auto encode = [&](size_t start, size_t count) {  // a count of 0 ends the stream
        if (count > 0) std::copy_n(&samples[start], count, vorbis_analysis_buffer(&state, static_cast<int>(count))[0]);
        vorbis_analysis_wrote(&state, static_cast<int>(count));
        while (vorbis_analysis_blockout(&state, &block) == 1) {
            vorbis_analysis(&block, nullptr);
            vorbis_bitrate_addblock(&block);
            while (vorbis_bitrate_flushpacket(&state, &packet)) {
                ogg_stream_packetin(&stream, &packet);
                write(false);
            }
        }
    };
    for (size_t start = 0; start < samples.size(); start += 1024)
        encode(start, std::min<size_t>(1024, samples.size() - start));
    encode(0, 0);
    write(true);
    ogg_stream_clear(&stream);
    vorbis_block_clear(&block);
    vorbis_dsp_clear(&state);
    vorbis_comment_clear(&comment);
    vorbis_info_clear(&info);
}

std::vector<std::string> Words(const std::string& text) {
    std::istringstream stream(text);
    std::vector<std::string> words;
    for (std::string word; stream >> word;) words.push_back(word);
    return words;
}

struct Tune {
    double beatsAMinute;
    std::string chords;  // one for each bar of four beats
    std::string melody;  // eight to a bar; - rests
    bool isLively;
};

Sound Play(const Tune& tune) {
    static const std::map<std::string, std::vector<std::string>> chords{
        {"C", {"C3", "E4", "G4", "C5"}}, {"Am", {"A2", "E4", "A4", "C5"}}, {"F", {"F2", "F4", "A4", "C5"}},
        {"G", {"G2", "D4", "G4", "B4"}}, {"Em", {"E3", "E4", "G4", "B4"}}, {"Dm", {"D3", "F4", "A4", "D5"}}};
    const auto bars = Words(tune.chords), notes = Words(tune.melody);
    const double half = 30 / tune.beatsAMinute;  // an eighth
    Sound sound(bars.size() * 8 * half);
    sound.loops = true;
    for (size_t bar = 0; bar < bars.size(); ++bar) {
        const auto& chord = chords.at(bars[bar]);
        const double start = bar * 8 * half;
        for (int i = 1; i < 4; ++i) sound.Pad(start, Pitch(chord[i]), 8 * half - 0.3, tune.isLively ? 0.22 : 0.34);
        sound.Bass(start, Pitch(chord[0]), 3 * half, 0.5);
        sound.Bass(start + 4 * half, Pitch(chord[0]) * (tune.isLively ? 1.5 : 1), 3 * half, 0.4);
        // A broken chord below the melody, a little softer off the beat.
        static const int order[] = {1, 2, 3, 2, 1, 2, 3, 2};
        for (int i = 0; i < 8; ++i)
            sound.Mallet(start + i * half, Pitch(chord[order[i]]), (i % 2 ? 0.13 : 0.18) * (tune.isLively ? 1.3 : 1));
        if (tune.isLively)
            for (int i = 0; i < 8; ++i)
                sound.Noise(start + i * half, 0.05, 7000, 6000, i % 4 == 2 ? 0.16 : 0.07, 1.2, 0.05);
    }
    for (size_t i = 0; i < notes.size(); ++i)
        if (notes[i] != "-") {
            sound.Bell(i * half, Pitch(notes[i]), 0.42, 2.6);
            if (!tune.isLively) sound.Mallet(i * half, Pitch(notes[i]) / 2, 0.12);
        }
    sound.Room(0.5);
    return sound;
}

using Maker = std::function<void(Sound&)>;

struct Effect {
    std::string name;
    double seconds;
    Maker make;
    float peak = 0.6f;
};

std::vector<Effect> Effects() {
    std::vector<Effect> all;
    auto add = [&](std::string name, double seconds, float peak, Maker make) {
        all.push_back({std::move(name), seconds, std::move(make), peak});
    };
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
    add("Denied", 0.4, 0.4f, [](Sound& s) { s.Mallet(0, Pitch("E4")), s.Mallet(0.11, Pitch("C4")); });
    add("ViewOpen", 0.45, 0.35f, [](Sound& s) {
        s.Noise(0, 0.3, 500, 2600, 0.8, 0.9, 0.5), s.Mallet(0.14, Pitch("C5"), 0.4), s.Mallet(0.2, Pitch("G5"), 0.4);
    });
    add("ViewClose", 0.4, 0.3f,
        [](Sound& s) { s.Noise(0, 0.28, 2400, 500, 0.8, 0.9, 0.3), s.Mallet(0.05, Pitch("G4"), 0.3); });
    add("Message", 1.4, 0.45f, [=](Sound& s) { run(s, "G5 C6", 0.12, 0.7, true); });
    add("Count", 0.12, 0.3f, [](Sound& s) { s.Pop(0, Pitch("C6")); });

    // The board. Each pop of a chain is one step higher.
    int step = 0;
    for (auto& note : Words("C5 D5 E5 G5 A5 C6 D6 E6 G6 A6")) {
        const double pitch = Pitch(note);
        add("Pop" + std::to_string(++step), 0.45, 0.5f,
            [=](Sound& s) { s.Pop(0, pitch / 2), s.Mallet(0.012, pitch, 0.8); });
    }
    add("NoMatch", 0.35, 0.4f, [](Sound& s) { s.Mallet(0, Pitch("D4"), 0.8), s.Mallet(0.07, Pitch("C4"), 0.8); });
    add("Land", 0.14, 0.3f, [](Sound& s) { s.Thud(0, 130, 0.12), s.Mallet(0, Pitch("C4"), 0.15); });
    add("PowerPiece", 1.0, 0.5f, [=](Sound& s) { run(s, "C5 E5 G5 C6", 0.055, 0.7, true); });
    add("Rocket", 0.8, 0.5f, [](Sound& s) { s.Noise(0, 0.75, 700, 5200, 1, 0.5, 0.12), s.Thud(0, 170, 0.2, 0.4); });
    add("Bomb", 1.0, 0.65f, [](Sound& s) { s.Thud(0, 62, 0.75, 1), s.Noise(0, 0.8, 1500, 130, 0.9, 0.9, 0.01); });
    add("BigBomb", 1.5, 0.75f,
        [](Sound& s) { s.Thud(0, 48, 1.2, 1), s.Noise(0, 1.3, 1800, 90, 1, 0.9, 0.01), s.Thud(0.09, 70, 0.6, 0.5); });
    add("Magic", 1.8, 0.5f, [=](Sound& s) {
        run(s, "C5 G5 E6 C6 G6 E6 C7 G6 E7", 0.06, 0.5, true), s.Noise(0, 1.1, 2500, 7500, 0.2, 0.6, 0.6);
    });
    add("MagicRay", 0.5, 0.4f,
        [](Sound& s) { s.Bell(0, Pitch("G6"), 0.5, 8), s.Noise(0, 0.3, 3000, 7000, 0.3, 0.5, 0.2); });
    add("Bee", 0.9, 0.3f, [](Sound& s) {
        s.Add(0, 0.85, [](double t) {
            const double phase = 196 * t + 3 * std::sin(turn * 2.2 * t), shape = std::sin(std::numbers::pi * t / 0.85);
            return shape *
                   (std::sin(turn * phase) + 0.6 * std::sin(turn * 2 * phase) + 0.3 * std::sin(turn * 3 * phase)) *
                   (0.8 + 0.2 * std::sin(turn * 31 * t));
        });
    });
    add("Shuffle", 0.9, 0.45f, [](Sound& s) {
        for (int i = 0; i < 7; ++i) s.Mallet(i * 0.075, Pitch(Words("G4 C5 A4 E5 C5 G5 E5")[i]), 0.5);
        s.Noise(0, 0.6, 900, 2200, 0.4, 0.9, 0.4);
    });
    add("Wood", 0.25, 0.5f, [](Sound& s) {
        s.Mallet(0, 310, 0.7), s.Mallet(0.004, 473, 0.5), s.Noise(0, 0.07, 1900, 900, 0.6, 0.7, 0.01);
    });
    add("WoodBreak", 0.5, 0.55f, [](Sound& s) {
        s.Mallet(0, 250, 0.7), s.Mallet(0.03, 391, 0.5), s.Mallet(0.08, 330, 0.4),
            s.Noise(0, 0.3, 2300, 600, 0.9, 0.7, 0.01);
    });
    add("Stone", 0.35, 0.5f, [](Sound& s) { s.Thud(0, 140, 0.14, 0.8), s.Noise(0, 0.22, 2900, 1000, 0.7, 0.5, 0.01); });
    add("Glass", 0.9, 0.4f, [](Sound& s) {
        s.Bell(0, 2093, 0.5, 9), s.Bell(0.03, 2637, 0.4, 9), s.Bell(0.07, 3136, 0.4, 9), s.Bell(0.12, 2349, 0.3, 9);
    });
    add("Bubble", 0.25, 0.45f, [](Sound& s) { s.Pop(0, 520), s.Pop(0.05, 780, 0.6); });
    add("Splash", 0.5, 0.4f,
        [](Sound& s) { s.Noise(0, 0.4, 1600, 700, 1, 0.8, 0.05), s.Pop(0.04, 420, 0.4), s.Pop(0.12, 560, 0.3); });
    add("Leaves", 0.4, 0.3f,
        [](Sound& s) { s.Noise(0, 0.16, 4200, 5600, 0.8, 0.9, 0.3), s.Noise(0.12, 0.24, 5200, 3800, 0.7, 0.9, 0.3); });
    add("Key", 0.8, 0.45f,
        [](Sound& s) { s.Bell(0, Pitch("E6"), 0.5, 9), s.Bell(0.07, Pitch("A6"), 0.5, 7), s.Mallet(0.16, 300, 0.6); });
    add("Switch", 0.25, 0.45f, [](Sound& s) { s.Mallet(0, 260, 0.7), s.Mallet(0.06, 390, 0.7); });
    add("Teleport", 0.7, 0.4f, [](Sound& s) {
        s.Add(0, 0.6,
              [](double t) {
                  return std::sin(turn * (400 * t + 700 * t * t)) * std::sin(std::numbers::pi * t / 0.6) * 0.5;
              }),
            s.Bell(0.3, Pitch("C6"), 0.4, 6);
    });
    add("Goal", 0.6, 0.4f, [](Sound& s) { s.Bell(0, Pitch("E6"), 0.6, 7), s.Pop(0, Pitch("E5"), 0.6); });
    add("GoalDone", 1.4, 0.5f, [=](Sound& s) { run(s, "G5 C6 E6", 0.09, 0.7, true); });
    add("FewMoves", 0.9, 0.45f, [=](Sound& s) { run(s, "A4 - A4", 0.13, 0.9, false); });
    add("ExtraMoves", 1.1, 0.5f, [=](Sound& s) { run(s, "C5 E5 G5 - C6", 0.07, 0.8, false); });

    // Winning and losing, and what one gets
    add("Win", 3.2, 0.65f, [=](Sound& s) {
        run(s, "C5 - E5 G5 - C6 - - G5 - C6 E6", 0.1, 0.7, true),
            run(s, "C5 - E5 G5 - C6 - - G5 - C6 E6", 0.1, 0.5, false);
        for (auto* note : {"C4", "E4", "G4", "C5"}) s.Pad(1.1, Pitch(note), 1.1, 0.5);
        s.Bass(0, Pitch("C3"), 0.5, 0.7), s.Bass(1.1, Pitch("C3"), 1.2, 0.7);
    });
    add("Lose", 2.4, 0.5f, [=](Sound& s) {
        run(s, "E5 - D5 - C5 - - A4", 0.15, 0.8, false);
        for (auto* note : {"A3", "C4", "E4"}) s.Pad(0.9, Pitch(note), 0.8, 0.5);
    });
    step = 0;
    for (auto* note : {"C6", "E6", "G6"}) {
        const double pitch = Pitch(note);
        add("Star" + std::to_string(++step), 1.5, 0.55f,
            [=](Sound& s) { s.Bell(0, pitch, 0.8), s.Bell(0.05, pitch * 1.5, 0.4), s.Thud(0, 150, 0.14, 0.4); });
    }
    add("Coin", 0.7, 0.4f, [](Sound& s) { s.Bell(0, Pitch("B6"), 0.4, 14), s.Bell(0.06, Pitch("E7"), 0.5, 7); });
    add("Coins", 1.3, 0.45f, [](Sound& s) {
        for (int i = 0; i < 9; ++i) s.Bell(i * 0.065, Pitch(Words("E6 B6 G6 E7 B6 E7 G6 B6 E7")[i]), 0.4, 12);
    });
    add("Life", 1.0, 0.45f, [=](Sound& s) { run(s, "E5 A5", 0.1, 0.8, false), s.Bell(0.1, Pitch("A6"), 0.3, 6); });
    add("LifeLost", 1.0, 0.45f,
        [=](Sound& s) { s.Noise(0, 0.12, 3200, 1200, 0.7, 0.6, 0.01), run(s, "A4 F4 D4", 0.12, 0.8, false); });
    add("Chest", 1.8, 0.55f, [=](Sound& s) {
        s.Mallet(0, 230, 0.7), s.Noise(0.05, 0.35, 500, 1500, 0.5, 0.5, 0.5), s.Bell(0.4, Pitch("C6"), 0.6),
            s.Bell(0.48, Pitch("E6"), 0.6), s.Bell(0.56, Pitch("G6"), 0.6);
    });
    add("Present", 1.6, 0.5f,
        [=](Sound& s) { s.Noise(0, 0.25, 3500, 1500, 0.6, 0.8, 0.2), run(s, "- - G5 B5 D6 G6", 0.08, 0.6, true); });
    add("Firework", 1.4, 0.45f, [](Sound& s) {
        s.Add(0, 0.4, [](double t) { return 0.25 * std::sin(turn * (500 * t + 900 * t * t)) * (1 - t / 0.4); }),
            s.Thud(0.4, 80, 0.4, 0.7), s.Noise(0.4, 0.9, 5000, 2000, 0.6, 0.9, 0.01);
    });
    add("Task", 1.8, 0.55f,
        [=](Sound& s) { run(s, "G5 - G5 A5 B5 - D6", 0.075, 0.6, true), s.Bass(0, Pitch("G3"), 0.5, 0.6); });
    return all;
}

}  // namespace

int main(int count, char** words) {
    if (count != 2) return std::cerr << "sounds FOLDER\n", 2;
    const std::string folder = words[1];
    std::filesystem::create_directories(folder + "/Music");
    for (auto& effect : Effects()) {
        Sound sound(effect.seconds + 0.15);
        effect.make(sound);
        sound.Room(0.22);
        sound.Write(folder + "/" + effect.name + ".ogg", effect.peak, 0.1f);
    }
    const Tune garden{84, "C Am F G C Em F G Am F C G F G C C",
                      "E5 - G5 - C6 - G5 -  A5 - - G5 E5 - - -  F5 - A5 - C6 - A5 -  G5 - - - D5 - - -  "
                      "E5 - G5 - C6 - E6 -  D6 - - B5 G5 - - -  A5 - C6 - A5 - F5 -  G5 - - - - - B4 D5  "
                      "C6 - - B5 A5 - E5 -  F5 - - A5 C6 - - -  G5 - - E5 G5 - C5 -  D5 - - - - - G5 -  "
                      "A5 - C6 - F5 - A5 -  B5 - D6 - G5 - B5 -  C6 - - - G5 - E5 -  C5 - - - - - - -",
                      false};
    const Tune level{104, "C F C G Am F Dm G C F Am G F G C G",
                     "- - E5 G5 - E5 C5 -  - - F5 A5 - - - -  - - G5 E5 - C5 D5 -  E5 - D5 - - - - -  "
                     "- - C5 E5 - A5 - -  - A5 G5 F5 - C5 - -  - - D5 F5 - A5 G5 -  G5 - - - - - - -  "
                     "- - E5 G5 - C6 B5 -  A5 - - F5 - - - -  - - E5 A5 - C6 A5 -  B5 - G5 - - - D5 -  "
                     "F5 - A5 - C6 - A5 -  G5 - B5 - D6 - - -  C6 - - G5 E5 - - -  D5 - - - - - - -",
                     true};
    Play(garden).Write(folder + "/Music/Garden.ogg", 0.5f, 0.05f);
    Play(level).Write(folder + "/Music/Level.ogg", 0.42f, 0.05f);
}
