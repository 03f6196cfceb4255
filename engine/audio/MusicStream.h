#pragma once

// Music is long: a part of a second is decoded at a time, while the last ones are heard.

#include <vorbis/vorbisfile.h>

#include "engine/audio/Audio.h"
#include "engine/base/Event.h"

namespace engine {

class OggReader {
public:
    explicit OggReader(std::string_view ogg);  // has no channels if that can't be read
    OggReader(const OggReader&) = delete;
    ~OggReader();

    int channels = 0, sampleRate = 0;
    float Length() const;                     // seconds
    size_t Read(std::span<int16_t> samples);  // so many; fewer at the end
    void Seek(float seconds);

private:
    struct Memory {
        std::string_view bytes;
        size_t place = 0;
    } memory;
    static const ov_callbacks readMemory;
    mutable OggVorbis_File file{};
};

// Feeds one voice of the device, for as long as it lives.
class MusicStream {
public:
    MusicStream(const Sound& music, unsigned voice, float from, bool loop);
    MusicStream(const MusicStream&) = delete;
    ~MusicStream();

private:
    void Step();
    bool Fill(unsigned buffer);

    OggReader reader;
    const unsigned voice;
    const bool loop;
    std::array<unsigned, 4> buffers{};
    On frame;
};

}  // namespace engine
