#include "engine/audio/Audio.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <vorbis/vorbisfile.h>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"

namespace engine {

namespace {

ALCdevice* device = nullptr;
ALCcontext* context = nullptr;

struct Memory {
    std::string_view bytes;
    size_t place = 0;
};

const ov_callbacks readMemory{
    [](void* to, size_t size, size_t count, void* source) -> size_t {
        auto& memory = *static_cast<Memory*>(source);
        const size_t read = std::min(size * count, memory.bytes.size() - memory.place);
        std::memcpy(to, memory.bytes.data() + memory.place, read);
        memory.place += read;
        return size ? read / size : 0;
    },
    [](void* source, ogg_int64_t offset, int from) {
        auto& memory = *static_cast<Memory*>(source);
        const ogg_int64_t base = from == SEEK_SET   ? 0
                                 : from == SEEK_CUR ? static_cast<ogg_int64_t>(memory.place)
                                                    : static_cast<ogg_int64_t>(memory.bytes.size());
        if (base + offset < 0 || base + offset > static_cast<ogg_int64_t>(memory.bytes.size())) return -1;
        memory.place = static_cast<size_t>(base + offset);
        return 0;
    },
    nullptr, [](void* source) { return static_cast<long>(static_cast<Memory*>(source)->place); }};

const bool reader = Resources::AddReader(TypeOf<Sound>, {".ogg"}, [](auto& bytes, auto& path) {
    auto sound = Sound::Decode(bytes);
    if (!sound) LogError("{} is no sound", path);
    return sound;
});

}  // namespace

Sound::Sound(int channels, int sampleRate, std::vector<int16_t> samples)
    : channels(channels), sampleRate(sampleRate), samples(std::move(samples)) {}

Sound::~Sound() {
    if (buffer && context) alDeleteBuffers(1, &buffer);
}

float Sound::Length() const { return static_cast<float>(samples.size()) / static_cast<float>(channels * sampleRate); }

std::unique_ptr<Sound> Sound::Decode(std::string_view ogg) {
    constexpr size_t longest = 100'000'000;  // samples
    Memory memory{ogg};
    OggVorbis_File file;
    if (ov_open_callbacks(&memory, &file, nullptr, 0, readMemory) != 0) return nullptr;
    const vorbis_info info = *ov_info(&file, -1);
    std::vector<int16_t> samples;
    std::array<char, 16384> part;
    int section = 0;
    for (long read; (read = ov_read(&file, part.data(), part.size(), 0, 2, 1, &section)) > 0;) {
        const size_t count = static_cast<size_t>(read) / 2, before = samples.size();
        if (before + count > longest) break;
        samples.resize(before + count);
        std::memcpy(samples.data() + before, part.data(), count * 2);
    }
    ov_clear(&file);
    if (samples.empty() || info.channels < 1 || info.channels > 2) return nullptr;
    return std::make_unique<Sound>(info.channels, static_cast<int>(info.rate), std::move(samples));
}

void Audio::Open() {
    if (device || Clock::IsVirtual() || !(device = alcOpenDevice(nullptr))) return;
    context = alcCreateContext(device, nullptr);
    if (!context || !alcMakeContextCurrent(context)) Close();
}

void Audio::Close() {
    if (context) {
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(std::exchange(context, nullptr));
    }
    if (device) alcCloseDevice(std::exchange(device, nullptr));
}

void Audio::SetMuted(bool muted) {
    if (context) alListenerf(AL_GAIN, muted ? 0.0f : 1.0f);
}

void AudioSource::Play() {
    if (!sound) return;
    const float from = isRunning ? 0 : offset;
    Stop();
    offset = from;
    UnPause();
}

void AudioSource::UnPause() {
    if (isRunning || !sound) return;
    isRunning = true;
    startedAt = Clock::RealTime();
    if (!context) return;
    if (!sound->buffer) {
        alGenBuffers(1, &sound->buffer);
        alBufferData(sound->buffer, sound->channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, sound->samples.data(),
                     static_cast<ALsizei>(sound->samples.size() * 2), sound->sampleRate);
    }
    if (!voice) alGenSources(1, &voice);
    if (!voice) return;  // all of them are taken
    alSourcei(voice, AL_BUFFER, static_cast<ALint>(sound->buffer));
    alSourcef(voice, AL_SEC_OFFSET, offset);
    Apply();
    alSourcePlay(voice);
}

void AudioSource::Pause() {
    if (!isRunning) return;
    offset = Time();
    isRunning = false;
    if (voice && context) {
        alSourceStop(voice);
        alDeleteSources(1, &voice);
    }
    voice = 0;
}

void AudioSource::Stop() {
    Pause();
    offset = 0;
}

bool AudioSource::IsPlaying() const { return isRunning && sound && (loop || Time() < sound->Length()); }

float AudioSource::Time() const {
    if (!sound) return 0;
    const float time = offset + (isRunning ? static_cast<float>(Clock::RealTime() - startedAt) * pitch : 0);
    return loop ? std::fmod(time, sound->Length()) : std::min(time, sound->Length());
}

void AudioSource::SetTime(float seconds) {
    const bool wasRunning = isRunning;
    Pause();
    offset = seconds;
    if (wasRunning) UnPause();
}

void AudioSource::SetVolume(float value) {
    volume = value;
    Apply();
}

void AudioSource::SetPitch(float value) {
    if (isRunning) {
        offset = Time();
        startedAt = Clock::RealTime();
    }
    pitch = value;
    Apply();
}

void AudioSource::SetLoop(bool value) {
    loop = value;
    Apply();
}

void AudioSource::Apply() {
    if (!voice || !context) return;
    alSourcef(voice, AL_GAIN, std::clamp(volume, 0.0f, 1.0f));
    alSourcef(voice, AL_PITCH, pitch);
    alSourcei(voice, AL_LOOPING, loop);
}

}  // namespace engine
