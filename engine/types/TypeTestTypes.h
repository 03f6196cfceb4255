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

class JSONTYPE("wallet") COMPONENT(34) Wallet : public Purse, public Keeper<std::string>, public IWallet {
public:
    explicit Wallet(int coins = 1) : coins(coins) {}
    int Coins() const override { return coins; }

    KEY("p") Phase GetPhase() const { return phase; }
    void SetGetPhase(Phase value) { phase = value; }
    KEY("list") std::vector<std::optional<Purse>> Purses;
    KEY("map") std::map<std::string, float> Map;

    HANDLER void Add(int amount) { coins += amount; }

    double notMarkedButPublic = 0;

private:
    KEY("c") int coins;
    Phase phase = Phase::Early;
};

using Pocketbook = Wallet;

struct Composer {
    struct Needs {
        IWallet& wallet;
        std::string title;
    } needs;
    PROVIDES int Sum = needs.wallet.Coins();
};

COMMAND("double", "Doubles a number") int Double(int number);

}  // namespace testtypes
