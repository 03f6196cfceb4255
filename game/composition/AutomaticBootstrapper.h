#pragma once

// Composes a short, explicit list of systems without a container, for tools and small programs. Whoever lacks something
// waits until the others have been built:
//
//     AutomaticBootstrapper bootstrapper;
//     bootstrapper.AddComposerTypes({&TypeOf<PiggyBankSystem>, &TypeOf<LifeCycleSystem>});
//     bootstrapper.AddBuildResult(storage);                                       // there already
//     bootstrapper.UseValue<PiggyBankSystem>(std::string("coins"));               // for a parameter of this type
//     bootstrapper.UseImplementor<PiggyBankSystem, IWallet, CoinWallet>();        // which of several wallets
//     bootstrapper.Boot();
//     bootstrapper.GetBuildResult<PiggyBank>()

#include "engine/types/Type.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Constants.h"

namespace composition {

class BootstrapException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

class AutomaticBootstrapper {
public:
    AutomaticBootstrapper();
    ~AutomaticBootstrapper();  // the latest built goes first
    AutomaticBootstrapper(const AutomaticBootstrapper&) = delete;

    void AddComposerTypes(const std::vector<const Type*>& types);
    template <class T> void AddBuildResult(T& object) { Publish(TypeOf<T>, &object); }

    // Several values for one type are given to its parameters in this order.
    template <class Composer, class... T> void UseValue(T... values) {
        (rules.push_back({&TypeOf<Composer>, &TypeOf<T>, nullptr, std::make_shared<T>(std::move(values))}), ...);
    }
    template <class Composer, class Abstraction, class Implementation> void UseImplementor() {
        static_assert(std::is_abstract_v<Abstraction>,
                      "Please provide a abstract type or an interface type as an abstraction");
        static_assert(!std::is_abstract_v<Implementation>, "Please provide the type of an implementation");
        rules.push_back({&TypeOf<Composer>, &TypeOf<Abstraction>, &TypeOf<Implementation>, nullptr, [](void* object) {
                             return typeid(*static_cast<Abstraction*>(object)) == typeid(Implementation);
                         }});
    }

    void Boot(const std::function<void(float)>& onProgress = {});

    template <class T> T& GetBuildResult() const {
        if (void* found = Find(TypeOf<T>)) return *static_cast<T*>(found);
        throw std::logic_error(fmt::format("Could not find build result of type {}", TypeOf<T>.FullName()));
    }
    // The one stored under this type, or else the only one that can serve as it; throws if there is none or several.
    std::pair<const Type*, void*> GetOnlyBuildResult(const Type& type) const;
    const std::vector<const Type*>& GetOrderAfterBuild() const { return order; }

private:
    struct Rule {
        const Type *composer, *wanted, *implementation;
        std::shared_ptr<void> value;
        bool (*isImplementation)(void* abstraction) = nullptr;
    };
    void* Implementor(const Rule& rule) const;
    void Publish(const Type& type, void* object);
    void* Find(const Type& type) const;
    std::vector<std::pair<const Type*, void*>> FindAll(const Type& base) const;
    void* Argument(const Type& wanted, const Type& composer, size_t occurrence) const;
    std::vector<void*> Arguments(const Type& composer) const;
    bool TryToBuild(const Type& composer);
    std::string Explain(const std::vector<const Type*>& waiting) const;

    std::vector<const Type*> composers, order;
    std::vector<Rule> rules;
    std::vector<std::pair<const Type*, void*>> results;
    std::vector<void*> built;
    ConstantsProvider constants;
};

}  // namespace composition
