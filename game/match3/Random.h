#pragma once

// All chance on the board comes from one seeded generator, so that a level plays out the same for the same seed and the
// same taps. Draw number n is a pure function of n and the seed. Whoever draws for another purpose, or once more or
// less than before, changes every later result.

#include "engine/base/Collections.h"
#include "game/match3/Entity.h"

namespace match3 {

class Random {
public:
    explicit Random(int seed = 0) { Reset(seed); }

    void Reset(int newSeed) {  // a negative seed counts as 0
        seed = newSeed < 0 ? 0 : static_cast<uint32_t>(newSeed);
        position = 0;
    }

    uint32_t NextValue();
    float Value() { return static_cast<float>(NextValue() / 4294967295.0); }  // 0 to 1, both ends included
    // Draws also when the range is empty, and gives its start then.
    int Range(int minInclusive, int maxExclusive);

    template <class T> void ShuffleList(std::vector<T>& list) {
        for (int i = 0; i + 1 < static_cast<int>(list.size()); ++i) {
            std::swap(list[i], list[Range(i, static_cast<int>(list.size()))]);
        }
    }

    // Seed and position, little-endian.
    std::array<uint8_t, 8> StoreState() const;
    bool RestoreState(std::span<const uint8_t> state);  // false, and unchanged, when shorter than 8 bytes

private:
    uint32_t seed = 0;
    uint32_t position = 0;
};

// Chooses an item by weight; one just chosen has weight 0 and regains it as others are chosen.
template <class T> class SmartRandomPicker {
public:
    explicit SmartRandomPicker(Random& random) : random(&random) {}

    // An item takes the place that was freed last, if there is one. The places' order decides what is drawn.
    void Add(T item) {
        if (IsPartOfGroup(item)) return;
        if (free.empty()) {
            slots.push_back({item});
        } else {
            slots[free.back()] = {item};
            free.pop_back();
        }
    }
    void Remove(T item) {
        for (size_t i = 0; i < slots.size(); ++i) {
            if (!slots[i].used || slots[i].item != item) continue;
            slots[i].used = false;
            free.push_back(i);
        }
    }
    bool IsPartOfGroup(T item) const {
        return std::ranges::any_of(slots, [&](const Slot& slot) { return slot.used && slot.item == item; });
    }
    int Count() const { return static_cast<int>(slots.size() - free.size()); }

    // At least one item must be left that is not in invalid.
    T PickRandomFromGroup(std::span<const T> invalid = {}) {
        auto valid = [&](const Slot& slot) { return slot.used && !Contains(invalid, slot.item); };
        float total = 0;
        for (const Slot& slot : slots)
            if (valid(slot)) total += slot.weight;
        const int whole = static_cast<int>(total);
        const float drawn = whole > 0 ? static_cast<float>(whole) * random->Value() : 0.0f;

        Slot* chosen = nullptr;
        float start = 0;
        for (Slot& slot : slots) {
            if (!valid(slot)) continue;
            if (!chosen) chosen = &slot;  // when rounding lets the drawn number miss every range
            const float end = start + slot.weight;
            if (start <= drawn && drawn <= end) {
                chosen = &slot;
                break;
            }
            start = end;
        }
        const float regained = 1.0f / static_cast<float>(Count());
        for (Slot& slot : slots) slot.weight = &slot == chosen ? 0.0f : std::clamp(slot.weight + regained, 0.0f, 1.0f);
        return chosen->item;
    }

private:
    struct Slot {
        T item;
        float weight = 1;
        bool used = true;
    };
    Random* random;
    std::vector<Slot> slots;
    std::vector<size_t> free;
};

// An ordering number: the lowest comes first.
class BOARDCOMPONENT(44) Priority : public Component<Priority> {
public:
    KEY("priorityNumber") int PriorityNumber = 0;
};

// Groups components by the Priority of their entities and chooses from the group that comes first.
template <class T> class PriorityPicker {
public:
    explicit PriorityPicker(Random& random, int maxActiveComponents = 1)
        : MaxActiveComponents(maxActiveComponents), random(&random) {}

    // An override of 0 or more takes the place of the entity's own number.
    void Add(T* item, int overridePriority = -1) {
        groups.try_emplace(Number(item, overridePriority), *random).first->second.Add(item);
    }
    void Remove(T* item, int overridePriority = -1) {
        auto group = groups.find(Number(item, overridePriority));
        if (group == groups.end()) return;
        group->second.Remove(item);
        if (group->second.Count() == 0) groups.erase(group);
    }

    // The current one is not chosen again while others wait.
    T* PickPrioritizedComponent(T* current) {
        if (groups.empty()) return nullptr;
        auto best = groups.begin();
        auto next = std::next(best);
        const bool onlyCurrent = best->second.Count() == 1 && current && best->second.IsPartOfGroup(current);
        return (onlyCurrent && next != groups.end() ? next : best)->second.PickRandomFromGroup();
    }

    // From the first group that has an item left beside the invalid ones.
    T* PickPrioritizedComponent(std::span<T* const> invalid) {
        for (auto& [number, group] : groups) {
            const auto taken = std::ranges::count_if(invalid, [&](T* item) { return group.IsPartOfGroup(item); });
            if (group.Count() > taken) return group.PickRandomFromGroup(invalid);
        }
        return nullptr;
    }

    // Chooses up to MaxActiveComponents items, those given included; items of the choice before are passed over.
    const std::vector<T*>& PickPrioritizedComponentGroup(const std::vector<T*>& given = {}) {
        std::vector<T*> invalid = given;
        auto exclude = [&](T* item) {
            if (!Contains(invalid, item)) invalid.push_back(item);
        };
        std::ranges::for_each(active, exclude);
        active = given;
        for (int i = static_cast<int>(given.size()); i < MaxActiveComponents; ++i) {
            T* picked = PickPrioritizedComponent(std::span<T* const>(invalid));
            if (!picked) break;
            active.push_back(picked);
            exclude(picked);
        }
        return active;
    }
    void OverridePrioritizedComponents(std::vector<T*> items) { active = std::move(items); }

    int MaxActiveComponents;

private:
    static int Number(const T* item, int overridePriority) {
        if (overridePriority >= 0) return overridePriority;
        auto* priority = item->entity->template GetComponent<Priority>();
        return priority ? std::clamp(priority->PriorityNumber, 0, 0x7FFFFFFE) : 0;
    }

    Random* random;
    std::map<int, SmartRandomPicker<T*>> groups;
    std::vector<T*> active;
};

template <class T> using MultiPriorityPicker = PriorityPicker<T>;

}  // namespace match3
