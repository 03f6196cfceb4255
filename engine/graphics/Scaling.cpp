/*
 * Resizes pictures and reads the size of PNG and JPEG files from their headers without decoding
 * them. Scaled works out once per axis which source pixels each result pixel needs, then mixes
 * rows first and columns second, with the rows shared out among threads. SidesOf and LargestSideOf
 * stand apart from this and need only the file's bytes.
 */
#include "engine/graphics/Scaling.h"

namespace engine {

namespace {

// Along one axis, which source pixels a result pixel is mixed of. The weights of each add up to 1.
struct Mix {
    int first = 0;
    std::vector<float> weights;
};

// Both lengths must be at least 1. The pixels named by a mix lie within the source, so Scaled
// reads them without further checks.
std::vector<Mix> MixesOf(int from, int to, Scaling scaling) {
    constexpr float pi = std::numbers::pi_v<float>;
    constexpr float window = 3;
    const float ratio = static_cast<float>(from) / static_cast<float>(to);
    std::vector<Mix> mixes(to);
    for (int i = 0; i < to; ++i) {
        Mix& mix = mixes[i];
        if (scaling == Scaling::Point) {
            // From 4 to 2 pixels this takes 0 and 2. The limit keeps a rounded product from going
            // past the last pixel.
            mix = {std::min(static_cast<int>(static_cast<float>(i) * ratio), from - 1), {1}};
        } else if (scaling == Scaling::Bilinear) {
            const float place = static_cast<float>(i) * static_cast<float>(from - 1) / static_cast<float>(to);
            mix.first = static_cast<int>(place);
            const float part = place - static_cast<float>(mix.first);
            // A source of one pixel has no right neighbour, so that pixel gets the whole weight.
            mix.weights = mix.first + 1 < from ? std::vector{1 - part, part} : std::vector{1.f};
        } else {
            // A Lanczos filter, with pixel centres at halves. When shrinking, it widens with the
            // ratio so that no source pixel is skipped: from 4 to 2, pixel 0 has its centre at 0.5
            // and a width of 2, and would reach from -5.5 to 6.5, which the borders cut to 0 to 3.
            const float center = (static_cast<float>(i) + 0.5f) * ratio - 0.5f, width = std::max(ratio, 1.f);
            mix.first = std::max(0, static_cast<int>(std::ceil(center - window * width)));
            const int last = std::min(from - 1, static_cast<int>(std::floor(center + window * width)));
            float sum = 0;
            for (int k = mix.first; k <= last; ++k) {
                const float d = std::abs(static_cast<float>(k) - center) / width;
                // The formula would divide zero by zero at the centre, where its limit is 1.
                const float weight = d < 0.0001f ? 1
                                     : d < window
                                         ? window * std::sin(pi * d) * std::sin(pi * d / window) / (pi * pi * d * d)
                                         : 0;
                mix.weights.push_back(weight);
                sum += weight;
            }
            // Cut off at a border, the weights would no longer add up to 1, and the picture's
            // edges would change in brightness.
            for (float& weight : mix.weights) weight /= sum;
        }
    }
    return mixes;
}

// Adding a half rounds to the nearest. The clamp comes before the cast because Lanczos weights can
// be negative and push sums below 0 or above 255.
uint8_t ToByte(float value) { return static_cast<uint8_t>(std::clamp(value + 0.5f, 0.f, 255.f)); }

}  // namespace

std::unique_ptr<Texture> Scaled(const Texture& source, int width, int height, Scaling scaling) {
    auto result = std::make_unique<Texture>(width, height);
    result->name = source.name;
    const auto columns = MixesOf(source.width, width, scaling), rows = MixesOf(source.height, height, scaling);
    result->Change(0, height, [&](std::vector<Pixel>& pixels) {
        const auto scaleRows = [&](int from, int to) {
            // Each call has its own line, so threads share no scratch memory. It holds the mix of
            // source rows for one result row, still at the source's width.
            std::vector<Vec4> line(source.width);
            for (int y = from; y < to; ++y) {
                std::ranges::fill(line, Vec4(0));
                for (size_t k = 0; k < rows[y].weights.size(); ++k) {
                    const Pixel* above = &source.Pixels()[(rows[y].first + k) * source.width];
                    for (int x = 0; x < source.width; ++x)
                        line[x] += rows[y].weights[k] * Vec4(above[x].b, above[x].g, above[x].r, above[x].a);
                }
                for (int x = 0; x < width; ++x) {
                    Vec4 sum(0);
                    for (size_t k = 0; k < columns[x].weights.size(); ++k)
                        sum += columns[x].weights[k] * line[columns[x].first + k];
                    // Premultiplied colours must stay within alpha, but a sharpening filter can
                    // overshoot in one channel more than in another.
                    const uint8_t alpha = ToByte(sum.w);  // a colour never exceeds it
                    pixels[static_cast<size_t>(y) * width + x] = {std::min(ToByte(sum.x), alpha),
                                                                  std::min(ToByte(sum.y), alpha),
                                                                  std::min(ToByte(sum.z), alpha), alpha};
                }
            }
        };
        // The number of processors may be given as 0 if it is unknown; more threads than rows
        // would have nothing to do.
        const int threads = std::clamp<int>(std::thread::hardware_concurrency(), 1, height);
        std::vector<std::jthread> workers;
        // Bands meet without overlap, so no lock is needed: 10 rows on 4 threads are 0-2, 2-5, 5-7
        // and 7-10, each without its end. This thread takes the first, and the workers are joined
        // when the vector goes, before Change returns.
        for (int i = 1; i < threads; ++i)
            workers.emplace_back(scaleRows, height * i / threads, height * (i + 1) / threads);
        scaleRows(0, height / threads);
    });
    return result;
}

std::pair<int, int> SidesOf(std::string_view file) {
    auto word = [&](size_t at) { return static_cast<uint8_t>(file[at]) << 8 | static_cast<uint8_t>(file[at + 1]); };
    if (file.starts_with("\x89PNG") && file.size() > 24) {
        // PNG sides have four bytes, high ones first. If either upper half is set, the side is at
        // least 65,536, and both are given as the largest int.
        const bool isHuge = word(16) > 0 || word(20) > 0;
        constexpr int most = std::numeric_limits<int>::max();
        return isHuge ? std::pair(most, most) : std::pair(word(18), word(22));
    }
    // Walks the JPEG segments after the two opening bytes. A segment's length counts its own two
    // bytes but not the two of its mark, hence the 2 added.
    for (size_t at = 2; at + 9 < file.size() && file[at] == '\xFF'; at += 2 + word(at + 2)) {
        const int mark = static_cast<uint8_t>(file[at + 1]);
        // Marks C0 to CF start a frame, which holds height before width, except these three: C4
        // and CC bring tables and C8 is reserved.
        const bool isFrame = mark >= 0xC0 && mark <= 0xCF && mark != 0xC4 && mark != 0xC8 && mark != 0xCC;
        if (isFrame) return {word(at + 7), word(at + 5)};
    }
    // Both sides are 0 if no size was found, and so is the result of LargestSideOf.
    return {};
}

int LargestSideOf(std::string_view file) {
    const auto [width, height] = SidesOf(file);
    return std::max(width, height);
}

}  // namespace engine
