#pragma once

#include "game/composition/Container.h"

namespace testtypes {

using namespace composition;

struct IClock {
    virtual ~IClock() = default;
    virtual int Now() = 0;
};
struct IWallet {
    virtual ~IWallet() = default;
    virtual std::string Name() = 0;
};
struct INothing {
    virtual ~INothing() = default;
};

inline std::string built;

class Clock final : public IClock {
public:
    Clock() { built += "clock "; }
    int Now() override { return 7; }
};
class Wallet : public IWallet {
public:
    Wallet(IClock& clock, std::string name, INothing* nothing)
        : name(name + std::to_string(clock.Now()) + (nothing ? "?" : "")) {
        built += "wallet ";
    }
    std::string Name() override { return name; }
    std::string name;
};
struct Bank {
    IWallet& wallet;
};
struct BankSystem : SystemComposer {
    struct Needs {
        IWallet& wallet;
        IClock& clock;
    } needs;
    Step started{[] { built += "bank "; }};
    PROVIDES Bank bank{needs.wallet};
    PROVIDES std::unique_ptr<IClock> second = std::make_unique<Clock>();
};
struct WalletSystem : SystemComposer {
    PROVIDES std::unique_ptr<IClock> clock = std::make_unique<Clock>();
};
struct ClockSystem : SystemComposer {
    PROVIDES Clock clock;
};
struct BankReport : SystemComposer {
    struct Needs {
        Bank& bank;
    } needs;
    PROVIDES int Length = static_cast<int>(needs.bank.wallet.Name().size());
};
struct Pair : SystemComposer {
    struct Needs {
        int first;
        int second;
    } needs;
    PROVIDES long Both = needs.first * 10 + needs.second;
};
struct Chooser {
    explicit Chooser(std::vector<IWallet*> all, IWallet& first) : all(all), first(first) {}
    std::vector<IWallet*> all;
    IWallet& first;
};
class OtherWallet : public IWallet {
public:
    OtherWallet() = default;
    std::string Name() override { return "other"; }
};
struct BorrowedWallet : StandIn, IWallet {
    std::string Name() override { return "borrowed"; }
};
struct BorrowedSystem : StandIn, SystemComposer {
    PROVIDES BorrowedWallet wallet;
};
struct NeedyA : SystemComposer {
    struct Needs {
        INothing& nothing;
    } needs;
};
struct NeedyB : SystemComposer {
    struct Needs {
        INothing& nothing;
    } needs;
};
template <class T> struct IStore {
    virtual ~IStore() = default;
    virtual T Load() = 0;
};
template <class T> struct FileStore : IStore<T> {
    T Load() override { return 12; }
};
struct StoreSystem : SystemComposer {
    PROVIDES FileStore<int> store;
    PROVIDES std::unique_ptr<INothing> nothing;  // left empty
};
struct StoreReader : SystemComposer {
    struct Needs {
        IStore<int>& store;
    } needs;
    PROVIDES long Read = needs.store.Load();
};
struct NeedsNothing {
    explicit NeedsNothing(INothing&) {}
};
struct NoWay {  // has no constructor
    NoWay() = delete;
    NoWay(const NoWay&) = delete;
};
inline DIContainer* asked = nullptr;
struct Impatient : INothing {  // asks for itself while it is built
    Impatient() { asked->Resolve<IWallet>(); }
};
struct Lonely {
    explicit Lonely(INothing&) {}
};
struct Breaks {
    Breaks() { throw std::runtime_error("no"); }
};
struct NeedsBroken {
    explicit NeedsBroken(Breaks&) {}
};
struct CycleB;
struct CycleA {
    explicit CycleA(CycleB&) {}
};
struct CycleB {
    explicit CycleB(CycleA&) {}
};

}  // namespace testtypes
