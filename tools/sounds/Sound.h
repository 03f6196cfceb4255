#pragma once

// A sound is a list of notes, played by a few instruments: `Mallet` (wood), `Bell`, `Pop` (a drop of water), `Harp`,
// `Flute`, `Pad`, `Bass`, and noise that is swept through a filter. Times are seconds. Notes are named C4 to B7, and all in
// C major, so that whatever plays together fits.

#include <cmath>
#include <cstdint>
#include <functional>
#include <numbers>
#include <numeric>
#include <string>
#include <vector>

inline constexpr int rate = 44100;
inline constexpr double turn = 2 * std::numbers::pi;

double Pitch(const std::string& note);
std::vector<std::string> Words(const std::string& text);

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
    // A string that is plucked: noise in a loop that softens it.
    void Harp(double at, double pitch, double loud = 1) {
        std::vector<float> line(static_cast<size_t>(rate / pitch));
        uint32_t seed = 777;
        float smooth = 0;
        for (float& sample : line) {
            seed = seed * 1664525 + 1013904223;
            smooth += 0.25f * (static_cast<float>(seed >> 8) / 8388608.f - 1 - smooth);
            sample = smooth;
        }
        const float middle = std::accumulate(line.begin(), line.end(), 0.0f) / static_cast<float>(line.size());
        for (float& sample : line) sample -= middle;  // it would stay when all else has died away
        Add(at, 1.8, [=, i = size_t(0)](double t) mutable {
            float& slot = line[i % line.size()];
            const float next = line[(i + 1) % line.size()], heard = slot;
            slot = 0.4985f * (slot + next);
            ++i;
            return loud * Attack(t, 0.001) * std::min((1.8 - t) / 0.2, 1.) * heard * 0.9;
        });
    }
    void Flute(double at, double pitch, double seconds, double loud = 1) {
        Add(at, seconds + 0.12, [=](double t) {
            const double shape = std::min(t / 0.06, 1.) * (t < seconds ? 1 : 1 - (t - seconds) / 0.12);
            const double phase = pitch * t + 0.0009 * pitch * std::sin(turn * 5.2 * t) * std::min(t / 0.4, 1.);
            return loud * shape *
                   (0.42 * std::sin(turn * phase) + 0.09 * std::sin(turn * 2 * phase) +
                    0.03 * std::sin(turn * 3 * phase));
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
    // An animal's: its pitch glides from one to the next, the rougher the more overtones.
    void Voice(double at, double seconds, double from, double middle, double to, double rough, double loud = 1) {
        Add(at, seconds, [=, phase = 0.](double t) mutable {
            const double part = t / seconds,
                         pitch = part < 0.5 ? std::lerp(from, middle, 2 * part) : std::lerp(middle, to, 2 * part - 1);
            phase += pitch / rate;
            double sum = 0;
            for (int i = 1; i < 7; ++i) sum += std::sin(turn * i * phase) * std::pow(rough, i - 1);
            return loud * 0.5 * std::pow(std::sin(std::numbers::pi * part), 0.7) * sum;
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

    // What still rings at the end dies away, and is not cut off.
    void FadeOut(double seconds) {
        const auto count = std::min(static_cast<size_t>(seconds * rate), samples.size());
        for (size_t i = 0; i < count; ++i) samples[samples.size() - 1 - i] *= static_cast<float>(i) / count;
    }

    double Length() const { return static_cast<double>(samples.size()) / rate; }
    void Write(const std::string& file, float peak, float quality);
    // Music is made equally loud, so that one tune does not shout after another.
    void WriteMusic(const std::string& file, float loudness);

    bool loops = false;

private:
    static double Attack(double t, double seconds) { return std::min(t / seconds, 1.); }
    std::vector<float> samples;
};
