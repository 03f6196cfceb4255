#pragma once

// Small steps with lists and maps that the standard library has in a longer form, or not at all.
//
//     IncreaseSafely(won, "Coin", 50);                                  // also the first of them
//     auto names = Map(offers, [](const Offer& offer) { return offer.name; });

#include "engine/base/Collections.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Random.h"

namespace foundation {

template <class T> const T& Last(const std::vector<T>& list) {
    if (list.empty()) throw std::out_of_range("Trying to call Last on an empty collection.");
    return list.back();
}

// Elements in place of indexes; without one of the two nothing happens.
template <class T> void Swap(std::vector<T>& list, const T& one, const T& other) {
    const auto first = std::ranges::find(list, one), second = std::ranges::find(list, other);
    if (first != list.end() && second != list.end()) std::iter_swap(first, second);
}

template <class T, class F> std::vector<T> Filter(std::vector<T> list, F isWanted) {
    std::erase_if(list, [&](const T& item) { return !isWanted(item); });
    return list;
}
template <class T, class F> auto Map(const std::vector<T>& list, F convert) {
    std::vector<std::decay_t<std::invoke_result_t<F&, const T&>>> converted;
    for (const T& item : list) converted.push_back(convert(item));
    return converted;
}

inline std::vector<int> Range(int start, int count) {
    if (count < 0) throw std::invalid_argument("a range of less than nothing");
    std::vector<int> numbers(count);
    std::iota(numbers.begin(), numbers.end(), start);
    return numbers;
}

template <class T> float Average(const std::vector<T>& numbers) {  // not a number for none
    return std::accumulate(numbers.begin(), numbers.end(), 0.f) / static_cast<float>(numbers.size());
}

template <class K, class V> V GetValueOrDefault(const std::map<K, V>& map, const std::type_identity_t<K>& key) {
    const auto found = map.find(key);
    return found == map.end() ? V() : found->second;
}
template <class K> void IncreaseSafely(std::map<K, int>& map, const std::type_identity_t<K>& key, int amount) {
    map[key] += amount;
}

template <class T> void ShuffleNoSameIndices(std::vector<T>& list) {
    EngineRandom random;
    ShuffleNoSameIndices(list, random);
}
inline std::vector<int> RandomIntegerList(int count, int min, int maxExclusive) {
    std::vector<int> drawn(count);
    for (int& number : drawn) number = GlobalRandom::Int(min, maxExclusive);
    return drawn;
}
// Of these characters, in place of letters and digits.
inline std::string RandomString(int minLength, int maxLengthExclusive, std::string_view characterPool) {
    std::string text(GlobalRandom::Int(minLength, maxLengthExclusive), ' ');
    for (char& c : text) c = characterPool[GlobalRandom::Int(0, static_cast<int>(characterPool.size()))];
    return text;
}

// For a player without a picture: the same seed gives the same one, -1 gives any.
template <class T> T RandomPortrait(const std::vector<T>& portraits, int seed = -1) {
    if (portraits.empty()) {
        Log::Warning("RuntimeTools", "A list of portraits hasn't been provided to the RandomHelper");
        return {};
    }
    if (seed == -1) seed = GlobalRandom::Int(0, 1000);
    return portraits[std::abs(seed % static_cast<int>(portraits.size()))];
}

}  // namespace foundation
