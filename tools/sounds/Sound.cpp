/*
 * Reads note names and word lists, and turns the samples of a Sound into a mono Ogg Vorbis file.
 * WriteMusic first evens the loudness and then hands over to Write, which scales, fades and
 * encodes. Both change the samples in place, so a second write starts from what the first one
 * left.
 */
#include "Sound.h"

#include <vorbis/vorbisenc.h>

#include <algorithm>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>

// Counts half tones from A4, 440 Hz; the last character is the octave, one digit. C5 gives (0 - 9)
// / 12 + 1 = 0.25, so 440 * 2^0.25, about 523 Hz. A letter outside A to G throws.
double Pitch(const std::string& note) {
    static const std::map<char, int> steps{{'C', 0}, {'D', 2}, {'E', 4}, {'F', 5}, {'G', 7}, {'A', 9}, {'B', 11}};
    const int step = steps.at(note[0]) + (note[1] == '#');
    return 440 * std::pow(2, (step - 9) / 12. + note.back() - '4');
}

std::vector<std::string> Words(const std::string& text) {
    std::istringstream stream(text);
    std::vector<std::string> words;
    for (std::string word; stream >> word;) words.push_back(word);
    return words;
}

void Sound::WriteMusic(const std::string& file, float loudness) {
    double sum = 0;
    for (float sample : samples) sum += sample * sample;
    const auto gain = static_cast<float>(loudness / std::sqrt(sum / static_cast<double>(samples.size())));
    float peak = 0;
    // tanh rounds off what the gain drives too high. The peak is taken afterwards, so that Write
    // scales by 1 and the loudness stays.
    for (float& sample : samples) peak = std::max(peak, std::abs(sample = std::tanh(sample * gain)));
    Write(file, peak, 0.05f);
}

void Sound::Write(const std::string& file, float peak, float quality) {
    // Not 0, as silence would then divide by zero below.
    float loudest = 1e-6f;
    for (float sample : samples) loudest = std::max(loudest, std::abs(sample));
    const size_t fade = loops ? 0 : std::min<size_t>(samples.size(), rate / 50);
    for (size_t i = 0; i < samples.size(); ++i) {
        samples[i] *= peak / loudest;
        // With a fade of 882 samples (20 ms) the factor falls from 882/882 to 1/882. With a fade
        // of 0 this is not reached, so nothing divides by it.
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
    // Flushed here because the audio has to begin on a page after the headers.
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
    // The block and the state go before the info that the state was set up with.
    ogg_stream_clear(&stream);
    vorbis_block_clear(&block);
    vorbis_dsp_clear(&state);
    vorbis_comment_clear(&comment);
    vorbis_info_clear(&info);
}
