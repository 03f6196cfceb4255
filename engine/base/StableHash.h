#pragma once

namespace engine {

// A text's number that is the same on every device and in every version, so that it may be written to files. It counts
// UTF-16 units; text of plain letters can be given as it is. Programs that read such numbers may want another seed.
template <class Unit> constexpr int32_t StableHash(std::basic_string_view<Unit> text, uint32_t seed = 352654597) {
    uint32_t sums[2] = {seed, seed};
    for (size_t i = 0; i < text.size(); ++i)
        sums[i % 2] = sums[i % 2] * 33 ^ static_cast<std::make_unsigned_t<Unit>>(text[i]);
    return static_cast<int32_t>(sums[0] + sums[1] * 1566083941);
}

}  // namespace engine
