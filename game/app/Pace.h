#pragma once

// How long frames take, for a script's "pace".

namespace app {

class Pace {
public:
    void Measure(size_t line);  // once a frame
    std::string Tell();         // of those since the last time

private:
    struct Moment {
        double clock = 0, work = 0;  // of the main thread; seconds
        size_t line = 0;             // of the script
    };
    Moment last;
    std::vector<Moment> durations;  // of frames
};

}  // namespace app
