/*
 * Plays sounds through OpenAL, but takes the time of a source from the clock, so that Time and
 * IsPlaying need no device. A Sound keeps its Ogg bytes; a short one is decoded into one device
 * buffer that its sources share, while music gets a MusicStream for each source. UnPause takes a
 * voice and Pause gives it back, and Play, Stop and SetTime are built from these two. A source
 * started before Audio::Open has no voice until it is started again.
 */
#include "engine/audio/Audio.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <dlfcn.h>

#include "engine/assets/AssetSource.h"
#include "engine/assets/Resources.h"
#include "engine/audio/MusicStream.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"

namespace engine {

namespace {

ALCdevice* device = nullptr;
ALCcontext* context = nullptr;
const AudioSource* soloist = nullptr;
// So far back that no fade is under way at the start: at time 0 ten seconds have passed, which
// BesideSoloist clamps to 1.
double soloChanged = -10;
int silences = 0;

const bool reader = AssetSource::AddReader(TypeOf<Sound>, {".ogg"}, [](auto& bytes, auto& path) {
    auto sound = Sound::Decode(std::move(bytes));
    if (!sound) LogError("{} is no sound", path);
    return sound;
});

}  // namespace

Sound::Sound(int channels, int sampleRate, float length, std::string ogg)
    : channels(channels), sampleRate(sampleRate), ogg(std::move(ogg)), length(length) {}

Sound::~Sound() {
    // A sound can outlive Close, and without a context there is nothing to call.
    if (buffer && context) alDeleteBuffers(1, &buffer);
}

std::unique_ptr<Sound> Sound::Decode(std::string ogg) {
    const OggReader reader(ogg);
    // Bytes that can't be read leave channels at 0, so the length becomes 0 and the next line
    // refuses them.
    const float length = reader.channels ? reader.Length() : 0;
    if (reader.channels > 2 || length <= 0) return nullptr;
    return std::make_unique<Sound>(reader.channels, reader.sampleRate, length, std::move(ogg));
}

static unsigned MakeBuffer(const Sound& sound) {
    OggReader reader(sound.ogg);
    // Some room beyond the stated length: 2 seconds of stereo at 44100 give about 2 * 1.01 * 44100
    // + 4096 = 93178 for each channel. Only the count really read goes to the device.
    std::vector<int16_t> samples(static_cast<size_t>(sound.Length() * 1.01f * sound.sampleRate + 4096) *
                                 static_cast<size_t>(sound.channels));
    const size_t count = reader.Read(samples);
    unsigned buffer = 0;
    alGenBuffers(1, &buffer);
    alBufferData(buffer, sound.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, samples.data(),
                 static_cast<ALsizei>(count * 2), sound.sampleRate);
    return buffer;
}

static void SayNothing(const char*, int, const char*, int, const char*, ...) {}

// Without a sound device the system's libraries would say so in ten lines.
static void SilenceLibraries() {
    // The last 0 keeps a level that the environment has already set.
    setenv("ALSOFT_LOGLEVEL", "0", 0);
    if (auto* set = reinterpret_cast<int (*)(decltype(&SayNothing))>(dlsym(RTLD_DEFAULT, "snd_lib_error_set_handler")))
        set(SayNothing);
}

// Sounds are made with room for many at once; other games are as loud as this. What is too much the limiter takes back.
static void SetLoudness() { alListenerf(AL_GAIN, silences > 0 ? 0 : 1.8f); }

void Audio::Open() {
    if (device || Clock::IsVirtual()) return;
    SilenceLibraries();
    device = alcOpenDevice(nullptr);
    if (!device) return LogInfo("There is no sound device");
    // Headphones get what loudspeakers do, and not the sound of some in a room.
    constexpr std::array<ALCint, 5> plain{ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE, ALC_HRTF_SOFT, ALC_FALSE, 0};
    context = alcCreateContext(device, plain.data());
    // Close also gives back a device whose context failed, so afterwards both are there or neither
    // is.
    if (!context || !alcMakeContextCurrent(context)) return Close();
    SetLoudness();
}

void Audio::Close() {
    if (context) {
        // A context must not be current when it is destroyed.
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(std::exchange(context, nullptr));
    }
    if (device) alcCloseDevice(std::exchange(device, nullptr));
}

void Audio::SetSolo(const AudioSource* source) {
    // Only a change between some and none starts a fade; when one soloist follows another, the
    // rest stay as quiet as they are.
    if (!soloist != !source) soloChanged = Clock::RealTime();
    soloist = source;
}

// How loud all others are.
static float BesideSoloist() {
    constexpr double fadesOut = 0.3, fadesIn = 1;  // seconds
    const double passed = Clock::RealTime() - soloChanged;
    // 0.15 seconds after a solo begins the others are at 1 - 0.15 / 0.3 = 0.5; after it ends they
    // need 0.5 seconds to be there again.
    return static_cast<float>(std::clamp(soloist ? 1 - passed / fadesOut : passed / fadesIn, 0., 1.));
}

bool Audio::IsSilent() { return silences > 0; }

static void ChangeSilences(int by) {
    // Silences may overlap: when the first of two ends, one is left and nothing is heard yet. They
    // count without a context too, since Open sets the loudness by them.
    silences += by;
    if (context) SetLoudness();
}
Silence::Silence() { ChangeSilences(1); }
Silence::~Silence() { ChangeSilences(-1); }

// Music gets no more to play while the game is hidden, and goes on from there. So does what the device has of it already.
static double Now() {
    static double hiddenAt = 0, hidden = 0;
    // Made at the first call, which UnPause does before anything plays. Hidden from 10 to 40, a
    // source sees 50 - 30 = 20 at 50.
    static const On paused{Application::PauseChanged, [](bool isHidden) {
                               if (device) isHidden ? alcDevicePauseSOFT(device) : alcDeviceResumeSOFT(device);
                               if (isHidden)
                                   hiddenAt = Clock::RealTime();
                               else
                                   hidden += Clock::RealTime() - hiddenAt;
                           }};
    return Clock::RealTime() - hidden;
}

AudioSource::AudioSource() = default;
AudioSource::~AudioSource() { Stop(); }

void AudioSource::Play() {
    if (!sound) return;
    // Stop sets the offset to 0, so it is saved first. After a natural end isRunning is still
    // true, and Play begins at the start.
    const float from = isRunning ? 0 : offset;
    Stop();
    offset = from;
    UnPause();
}

void AudioSource::UnPause() {
    if (isRunning || !sound) return;
    // Set before the device is asked, so that time passes even if no voice can be had.
    isRunning = true;
    startedAt = Now();
    if (!context) return;
    if (!voice) alGenSources(1, &voice);
    if (!voice) return;  // all of them are taken
    if (sound->IsMusic()) {
        // Must be there before Apply, which then leaves AL_LOOPING alone: a voice that loops its
        // queue would never give back a buffer to refill.
        stream = std::make_unique<MusicStream>(*sound, voice, offset, loop);
        Apply();
        alSourcePlay(voice);
        return;
    }
    if (!sound->buffer) sound->buffer = MakeBuffer(*sound);
    alSourcei(voice, AL_BUFFER, static_cast<ALint>(sound->buffer));
    alSourcef(voice, AL_SEC_OFFSET, offset);
    Apply();
    alSourcePlay(voice);
}

void AudioSource::Pause() {
    if (!isRunning) return;
    // Time looks at isRunning, so it is read before that is cleared.
    offset = Time();
    isRunning = false;
    if (voice && context) {
        // The order matters: the stream takes its buffers off a stopped voice that must still
        // exist.
        alSourceStop(voice);
        stream = nullptr;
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
    const float time = offset + (isRunning ? static_cast<float>(Now() - startedAt) * pitch : 0);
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
    // Time multiplies all that has passed since startedAt by the present pitch, so what was played
    // at the old one moves into offset first.
    if (isRunning) {
        offset = Time();
        startedAt = Now();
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
    const bool isSet = stream || loop;  // again and again; the volume of others is theirs to the end
    // Loops and music fade beside a soloist, while a short sound goes straight to 0.
    const float beside = soloist == this ? 1.f : isSet ? BesideSoloist() : soloist ? 0.f : 1.f;
    alSourcef(voice, AL_GAIN, std::clamp(volume, 0.0f, 1.0f) * beside);
    alSourcef(voice, AL_PITCH, pitch);
    if (!stream) alSourcei(voice, AL_LOOPING, loop);
}

}  // namespace engine
