/*
 * Holds the classes that the type tables are tried on, each with cases of its own: a template and
 * an interface among the bases, a property, a private member with a mark, a static method, and one
 * short name in two namespaces. The tests compare names, mark arguments, default values and the
 * order of declarations, so a change here can call for new expected values there.
 */
#pragma once

#include "engine/base/Handle.h"
#include "engine/types/Marks.h"
#include "engine/types/Type.h"

namespace testtypes {

enum class Phase { Early = 2, Late = -7 };

struct IWallet {
    virtual ~IWallet() = default;
    virtual int Coins() const = 0;
};

struct Purse {
    KEY("n") int Notes = 3;
};

template <class T> struct Keeper {
    KEY("kept") T Kept{};
};

class JSONTYPE("wallet") BOARDCOMPONENT(34) Wallet : public Purse, public Keeper<std::string>, public IWallet {
public:
    explicit Wallet(int coins = 1) : coins(coins) {}
    int Coins() const override { return coins; }

    KEY("p") Phase GetPhase() const { return phase; }
    // The setter's name is "Set" before the whole name of the getter, so the property is GetPhase
    // and not Phase.
    void SetGetPhase(Phase value) { phase = value; }
    KEY("list") std::vector<std::optional<Purse>> Purses;
    KEY("map") std::map<std::string, float> Map;

    HANDLER void Add(int amount) { coins += amount; }
    HANDLER static int Room() { return 99; }

    double notMarkedButPublic = 0;

private:
    KEY("c") int coins;
    Phase phase = Phase::Early;
};

using Pocketbook = Wallet;

// Whatever a constructor may take must not break the tables.
class COMPONENT() Awkward {
public:
    explicit Awkward(std::string&& moved, const char* text = "", std::function<void()> run = {},
                     std::unique_ptr<Purse> owned = nullptr, const std::vector<int>& list = {},
                     int (*call)(int) = nullptr, std::span<const int> view = {},
                     std::initializer_list<int> numbers = {});
    template <class T> explicit Awkward(T, T) {}
    explicit operator bool() const { return true; }
    KEY("u") std::unique_ptr<Purse> owned;
    size_t length;
};

struct Composer {
    struct Needs {
        IWallet& wallet;
        std::string title;
    } needs;
    // Must stay below needs: members are initialised in order of declaration, and this one already
    // calls the wallet.
    PROVIDES int Sum = needs.wallet.Coins();
};

COMMAND("double", "Doubles a number") int Double(int number);

// A namespace within another, and a short name that is taken already.
namespace inner {
struct RECORD("purse") Purse {
    KEY("notes") std::vector<testtypes::Purse> Notes;
    KEY("p") Phase Counted = Phase::Late;
    // Enumerators compare by number, so of Early (2) and Late (-7) Early wins.
    void MergeFromOther(const Purse& newest, const Purse*) { Counted = std::max(Counted, newest.Counted); }
};
COMMAND("count", "Counts notes") int Count(const Purse& purse);
}  // namespace inner

}  // namespace testtypes
