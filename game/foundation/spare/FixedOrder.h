#pragma once

// Sorts things by their classes, such as what shows itself when a view opens. Classes that the order does not name come last.
//
//     const FixedOrderTypeSorter<Opening> sorter({typeid(Scrolling), typeid(Filling)});
//     for (auto* opening : sorter.Sort(registered)) co_await opening->Play();

#include <typeindex>

namespace foundation {

template <class T> class FixedOrderTypeSorter {
public:
    explicit FixedOrderTypeSorter(std::vector<std::type_index> fixedOrder) : order(std::move(fixedOrder)) {}

    std::vector<T*> Sort(std::vector<T*> unsorted) const {
        std::ranges::stable_sort(
            unsorted, {}, [this](const T* one) { return std::ranges::find(order, typeid(*one)) - order.begin(); });
        return unsorted;
    }

private:
    const std::vector<std::type_index> order;
};

}  // namespace foundation
