#pragma once

// What the standard library lacks for lists.
//
//     if (Contains(rewards, "Coin", &Reward::Item)) …

namespace engine {

template <class L, class T, class P = std::identity> bool Contains(const L& list, const T& item, P projection = {}) {
    return std::ranges::find(list, item, projection) != std::ranges::end(list);
}

}  // namespace engine
