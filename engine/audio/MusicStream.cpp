/*
 * Decodes Ogg Vorbis from memory and keeps a voice supplied with it. OggReader only views the
 * bytes, so their owner must outlive it. MusicStream fills its buffers when it is made, and Step,
 * called through Application::Drawing, refills those that have been heard. The voice belongs to
 * the caller, who starts it and must stop it before the stream goes.
 */
#include "engine/audio/MusicStream.h"

#include <AL/al.h>

#include "engine/scene/Application.h"

namespace engine {

const ov_callbacks OggReader::readMemory{
    [](void* to, size_t size, size_t count, void* source) -> size_t {
        auto& memory = *static_cast<Memory*>(source);
        const size_t read = std::min(size * count, memory.bytes.size() - memory.place);
        std::memcpy(to, memory.bytes.data() + memory.place, read);
        memory.place += read;
        // Counts whole items as fread does; a size of 0 must not divide.
        return size ? read / size : 0;
    },
    [](void* source, ogg_int64_t offset, int from) {
        auto& memory = *static_cast<Memory*>(source);
        const ogg_int64_t base = from == SEEK_SET   ? 0
                                 : from == SEEK_CUR ? static_cast<ogg_int64_t>(memory.place)
                                                    : static_cast<ogg_int64_t>(memory.bytes.size());
        // The end itself is a valid place, since vorbisfile goes there to learn the length. A
        // refused seek leaves the place as it was.
        if (base + offset < 0 || base + offset > static_cast<ogg_int64_t>(memory.bytes.size())) return -1;
        memory.place = static_cast<size_t>(base + offset);
        return 0;
    },
    nullptr, [](void* source) { return static_cast<long>(static_cast<Memory*>(source)->place); }};

OggReader::OggReader(std::string_view ogg) : memory{ogg} {
    if (ov_open_callbacks(&memory, &file, nullptr, 0, readMemory) != 0) return;
    channels = ov_info(&file, -1)->channels;
    sampleRate = static_cast<int>(ov_info(&file, -1)->rate);
}
OggReader::~OggReader() { ov_clear(&file); }

float OggReader::Length() const { return static_cast<float>(std::max(ov_time_total(&file, -1), 0.0)); }
void OggReader::Seek(float seconds) {
    // Counted for each channel: 30 seconds at 44100 are sample 1323000, in mono and stereo alike.
    const auto sample = static_cast<ogg_int64_t>(seconds * static_cast<float>(sampleRate));
    ov_pcm_seek(&file, std::clamp<ogg_int64_t>(sample, 0, ov_pcm_total(&file, -1)));
}

size_t OggReader::Read(std::span<int16_t> samples) {
    size_t count = 0;
    int section = 0;
    // ov_read may give less than it was asked for, so it is called until the span is full. Here
    // the samples of both channels count, at 2 bytes each; 0 is the end and less than 0 an error,
    // and both stop the loop.
    while (count < samples.size()) {
        const long read =
            ov_read(&file, reinterpret_cast<char*>(&samples[count]),
                    static_cast<int>(std::min<size_t>(samples.size() - count, 8192) * 2), 0, 2, 1, &section);
        if (read <= 0) break;
        count += static_cast<size_t>(read) / 2;
    }
    return count;
}

MusicStream::MusicStream(const Sound& music, unsigned voice, float from, bool loop)
    : reader(music.ogg), voice(voice), loop(loop), frame(Application::Drawing, [this] { Step(); }) {
    reader.Seek(from);
    alGenBuffers(static_cast<ALsizei>(buffers.size()), buffers.data());
    for (unsigned& buffer : buffers)
        if (Fill(buffer)) alSourceQueueBuffers(voice, 1, &buffer);
}

MusicStream::~MusicStream() {
    // Takes the whole queue off the voice; buffers that are still queued can't be deleted.
    alSourcei(voice, AL_BUFFER, 0);
    alDeleteBuffers(static_cast<ALsizei>(buffers.size()), buffers.data());
}

bool MusicStream::Fill(unsigned buffer) {
    std::array<int16_t, 24000> samples;  // half a second, or a quarter of one in stereo
    size_t count = reader.Read(samples);
    // Only a read that gives nothing goes back to the start, so the last piece before it may be a
    // shorter buffer.
    if (count == 0 && loop) {
        reader.Seek(0);
        count = reader.Read(samples);
    }
    if (count > 0)
        alBufferData(buffer, reader.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, samples.data(),
                     static_cast<ALsizei>(count * 2), reader.sampleRate);
    return count > 0;
}

void MusicStream::Step() {
    ALint played = 0, queued = 0, state = 0;
    alGetSourcei(voice, AL_BUFFERS_PROCESSED, &played);
    for (; played > 0; --played) {
        unsigned buffer = 0;
        alSourceUnqueueBuffers(voice, 1, &buffer);
        // At the end without a loop nothing is queued again, so the voice runs out.
        if (Fill(buffer)) alSourceQueueBuffers(voice, 1, &buffer);
    }
    // After a frame that took seconds the device has run dry.
    alGetSourcei(voice, AL_SOURCE_STATE, &state);
    alGetSourcei(voice, AL_BUFFERS_QUEUED, &queued);
    // With an empty queue the music is over, and must not be started again.
    if (state == AL_STOPPED && queued > 0) alSourcePlay(voice);
}

}  // namespace engine
