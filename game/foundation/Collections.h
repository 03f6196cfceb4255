#pragma once

// Lists that are brought up to date, and the order in them.

#include "engine/base/Collections.h"
#include "game/foundation/Names.h"

namespace foundation {

// Makes the list hold what the new one holds: items that match a new one stay as they are, new ones are added behind.
template <class T, class F> void AddNewAndPruneOld(std::vector<T>& current, const std::vector<T>& newItems, F match) {
    std::vector<bool> isKept(current.size(), false);
    for (const T& item : newItems) {
        const auto found = std::ranges::find_if(current, [&](const T& one) { return match(one, item); });
        if (found == current.end()) {
            current.push_back(item);
            isKept.push_back(true);
        } else {
            isKept[found - current.begin()] = true;
        }
    }
    size_t i = 0;
    std::erase_if(current, [&](const T&) { return !isKept[i++]; });
}

template <class T, class F = std::equal_to<>>
std::vector<T> GetItemsNotIn(const std::vector<T>& superset, const std::vector<T>& subset, F equal = {}) {
    std::vector<T> items;
    for (const T& item : superset)
        if (std::ranges::none_of(subset, [&](const T& other) { return equal(item, other); })) items.push_back(item);
    return items;
}

// One place towards the front or the back; at the end nothing happens.
template <class T> void MoveUp(std::vector<T>& list, const T& item) {
    const auto place = std::ranges::find(list, item);
    if (place != list.end() && place != list.begin()) std::iter_swap(place, place - 1);
}
template <class T> void MoveDown(std::vector<T>& list, const T& item) {
    const auto place = std::ranges::find(list, item);
    if (place != list.end() && place + 1 != list.end()) std::iter_swap(place, place + 1);
}

}  // namespace foundation
