#pragma once

// Sources of chance behind one interface, and what is drawn from them.
//
//     SeededRandom random(eventSeed);                       // the same seed, the same sequence
//     Shuffle(offers, random);
//     Lottery<std::string> prize;                           // draws from the program's shared source
//     prize.Add(3, "coins"), prize.Add(1, "booster");
//     if (auto won = prize.PickRandomItem()) …

#include "engine/base/Random.h"
#include "game/foundation/Names.h"

namespace foundation {

class IRandom {
public:
    virtual ~IRandom() = default;
    virtual float GetNextFloat() = 0;  // 0 to 1
    virtual int Range(int minValue, int maxExclusive) = 0;
    virtual float RangeFloat(float minValue, float maxValue) = 0;
};

// Draw number n of a seed is the same on every device, whatever the draws before it were for.
class NoiseRNG : public IRandom {
public:
    explicit NoiseRNG(int seed = 0) : seed(static_cast<uint32_t>(seed)) {}
    uint32_t GetNextValue() { return Value(++position, seed); }
    float GetNextFloat() override { return static_cast<float>(GetNextValue() / 4294967295.0); }  // may be 1
    int Range(int minInclusive, int maxExclusive) override;  // an empty range gives its start, and is a draw too
    float RangeFloat(float minInclusive, float maxInclusive) override;

    static uint32_t Value(uint32_t position, uint32_t seed);
    static int IntInRange(uint32_t value, int minInclusive, int maxExclusive);

private:
    const uint32_t seed;
    uint32_t position = 0;
};

class SeededRandom : public IRandom {
public:
    explicit SeededRandom(int seed) : source(static_cast<uint32_t>(seed)) {}
    float GetNextFloat() override { return static_cast<float>(source() / 4294967296.0); }
    int Range(int minValue, int maxExclusive) override;
    float RangeFloat(float minValue, float maxValue) override;

private:
    std::mt19937 source;
};

// The program's shared source.
class EngineRandom : public IRandom {
public:
    explicit EngineRandom(int seed = 0) {
        if (seed != 0) throw std::invalid_argument("EngineRandom does not support seeds");
    }
    float GetNextFloat() override { return GlobalRandom::Float(); }
    int Range(int minValue, int maxExclusive) override { return GlobalRandom::Int(minValue, maxExclusive); }
    float RangeFloat(float minValue, float maxValue) override { return GlobalRandom::Float(minValue, maxValue); }
};

class IRandomFactory {
public:
    virtual ~IRandomFactory() = default;
    virtual std::unique_ptr<IRandom> MakeRandom(int seed) = 0;
};
template <class T> class RandomFactory : public IRandomFactory {
public:
    std::unique_ptr<IRandom> MakeRandom(int seed) override { return std::make_unique<T>(seed); }
};
using EngineRandomFactory = RandomFactory<EngineRandom>;

// n - 1 draws for n elements.
template <class T> void Shuffle(std::vector<T>& list, IRandom& random) {
    const int count = static_cast<int>(list.size());
    for (int i = 0; i + 1 < count; ++i) std::swap(list[i], list[random.Range(i, count)]);
}
template <class T> void Shuffle(std::vector<T>& list) {
    EngineRandom random;
    Shuffle(list, random);
}
// No element stays where it was.
template <class T> void ShuffleNoSameIndices(std::vector<T>& list, IRandom& random) {
    const int count = static_cast<int>(list.size());
    for (int i = 0; i + 1 < count; ++i) std::swap(list[i], list[random.Range(i + 1, count)]);
}

template <class T> T GetRandom(const std::vector<T>& list, IRandom& random) {  // an empty list gives a new value
    return list.empty() ? T() : list[random.Range(0, static_cast<int>(list.size()))];
}
template <class T> T GetRandom(const std::vector<T>& list) {
    EngineRandom random;
    return GetRandom(list, random);
}

// Draws one of its items, with a chance in proportion to its weight. If all weigh nothing, the first one.
template <class T> class Lottery {
public:
    Lottery() = default;
    Lottery(const Lottery& other) : tickets(other.tickets) {}  // not its ChanceModifier
    void operator=(const Lottery&) = delete;
    explicit Lottery(const std::vector<T>& items) {
        for (auto& item : items) Add(1, item);
    }

    std::function<float(const T&, float)> ChanceModifier;  // the weight to take instead

    void Add(float weightedChance, T item) { tickets.push_back({std::move(item), weightedChance}); }
    void Remove(const T& item) {  // the first of its tickets
        auto ticket = Find(item);
        if (ticket != tickets.end()) tickets.erase(ticket);
    }
    bool Contains(const T& item) { return Find(item) != tickets.end(); }
    int Count() const { return static_cast<int>(tickets.size()); }
    void Clear() { tickets.clear(); }
    void CopyFromOther(const Lottery& other) { tickets = other.tickets; }  // keeps its own ChanceModifier

    // None from an empty lottery.
    std::optional<T> PickRandomItem(IRandom& random, bool remove = false) {
        const float drawn = random.GetNextFloat();
        float total = 0, sum = 0;
        for (auto& ticket : tickets) total += Weight(ticket);
        const float target = drawn * total;
        for (auto& ticket : tickets) {
            sum += Weight(ticket);
            if (target > sum) continue;
            T item = ticket.item;
            if (remove) tickets.erase(tickets.begin() + (&ticket - tickets.data()));
            return item;
        }
        return std::nullopt;
    }
    std::optional<T> PickRandomItem(bool remove = false) {
        EngineRandom random;
        return PickRandomItem(random, remove);
    }

private:
    struct Ticket {
        T item;
        float weightedChance;
    };
    float Weight(const Ticket& ticket) const {
        return ChanceModifier ? ChanceModifier(ticket.item, ticket.weightedChance) : ticket.weightedChance;
    }
    auto Find(const T& item) {
        return std::ranges::find_if(tickets, [&](const Ticket& ticket) { return ticket.item == item; });
    }
    std::vector<Ticket> tickets;
};

// A placeholder for a player without a name. The same seed gives the same name; -1 gives any.
const std::string& RandomName(int seed = -1);

// Letters and digits.
std::string RandomString(int minLength = 5, int maxLengthExclusive = 10);

}  // namespace foundation
