#pragma once

// Builds every system of the game from the others that it needs. It knows two shapes:
//
//     struct PiggyBankSystem : SystemComposer { … };                     // a composer: see SystemComposer.h
//     class Wallet : public IWallet {                                    // any other class: by its first constructor
//     public:
//         Wallet(IClock& clock, std::string name);
//     };
//
// Parameters are filled by type. Where that is not enough, rules say where a value comes from:
//
//     container.For<Wallet>().WhenInjecting<std::string>("name").UseObject(std::string("coins"));
//     container.ForAll().WhenInjecting<IWallet>().Use<Wallet>();
//
// Each thing is built once and lives as long as the container; a pointer parameter may be none, a reference must be
// there. A composer, or a composer's member, is preferred to a plain class that offers the same type.

#include "engine/types/Type.h"
#include "game/composition/SystemComposer.h"

namespace composition {

// The types of a composer's PROVIDES members, and where they are in this object; pointers stand for what they hold.
std::vector<std::pair<const Type*, void*>> OffersOf(const Type& composer, void* object = nullptr);

// What the container gave or failed to give, in the order in which it happened.
class ResolveException : public std::runtime_error {
public:
    struct Error {
        std::string kind;  // MissingCandidatesError, AmbiguityError, ProductHavingNullError, ConstructionError
        std::string message;
        std::string stack;
    };
    explicit ResolveException(std::vector<Error> errors);
    const std::vector<Error> Errors;
};
class CyclicDependencyException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

class DIContainer {
public:
    // Over all classes of the program, or over the given ones.
    DIContainer();
    explicit DIContainer(std::vector<const Type*> classes);
    ~DIContainer();  // the latest built goes first
    DIContainer(const DIContainer&) = delete;

    // ---- Rules ----
    struct Target;
    class Rules {
    public:
        template <class T> Target WhenInjecting(std::string argumentName = {});

    private:
        friend class DIContainer;
        DIContainer* container;
        const Type* consumer;  // none: for all
    };
    template <class T> Rules For() { return For(TypeOf<T>); }
    Rules For(const Type& consumer);
    Rules ForAll();
    // Once what offers T has been built, all composers that need a T are built too.
    template <class T> void ResolveDependantSystemsWhenResolving() { dependantTypes.push_back(&TypeOf<T>); }

    // ---- Building ----
    // Builds what is missing; throws a ResolveException for all that failed on the way.
    template <class T> T& Resolve() { return *static_cast<T*>(Present(Resolve(TypeOf<T>), TypeOf<T>)); }
    void* Resolve(const Type& type);  // none if its provider left it empty, or has failed in this batch
    // The same as if `consumer` asked, whose rules apply.
    void* ResolveIntoDependantType(const Type& type, const Type& consumer);
    bool CanResolve(const Type& type) const;
    void ResolveRemainingSystems();  // all composers that nobody has asked for, by module and place in its header
    void BeginResolveBatch();        // errors wait for the end of the batch
    void EndResolveBatch();

    // ---- What has been built ----
    template <class T> T& Get() const { return *static_cast<T*>(Get(TypeOf<T>)); }
    template <class T> T* Find() const { return static_cast<T*>(Find(TypeOf<T>)); }
    void* Get(const Type& type) const;   // throws if there is none
    void* Find(const Type& type) const;  // the first that was finished
    size_t Count() const;                // with those that have failed
    template <class... A> void Invoke(void (*function)(A&...)) const { function(Get<A>()...); }

    // ---- For diagnosis ----
    const Type* WhoGives(const Type& type) const;  // where no rule says otherwise; none if nobody can, or several could
    struct Built {
        const Type* type;
        double milliseconds;          // in its own constructor
        bool explicitly, implicitly;  // asked for from outside, needed by others
        std::vector<const Type*> dependencies, consumers;
    };
    std::vector<Built> Report() const;  // in the order in which they were built
    // A request with those that it caused.
    struct ResolveStep {
        const Type* wanted = nullptr;
        const Type* producer = nullptr;  // whose product answered; none for an object of a rule, or a failure
        double milliseconds = 0;         // with all that it caused; of the root: the latest batch
        std::vector<ResolveStep> steps;
    };
    // Every request from now on is taken down below `root`, which must outlive the container.
    void Record(ResolveStep& root) { recording = &root; }
    // The composers that nobody has asked for; a stand-in waits until it is needed.
    std::vector<const Type*> RemainingSystems() const;
    // The full names of these and of those that have failed, each after a line break.
    std::string PrintListOfRemainingSystemBuildersNotBooted() const;
    // Each with what it stands for; nothing if real classes have come for all of that.
    std::vector<std::pair<const Type*, std::vector<const Type*>>> StandIns() const;

private:
    struct Producer;
    struct Product;
    struct Rule;
    struct Request;

    void Scan(const std::vector<const Type*>& classes);
    const std::vector<Producer*>& FindProducers(const Type& type) const;
    const std::vector<Producer*>& FindProducers(const Type& type, bool standIns) const;
    const Rule* FindRule(const Request& request) const;
    void AddRule(const Type* consumer, const Type* wanted, std::string label, Rule rule);
    void* ResolveFor(const Type& type, Producer* consumer);
    void* Answer(const Request& request);  // the object to inject, or none
    std::shared_ptr<void> MakeList(const Parameter& parameter, const std::vector<const Type*>& types,
                                   Producer& consumer);
    static void* Present(void* found, const Type& type);  // throws if there is none
    Product* Build(Producer& producer);
    Producer* Choose(const Request& request, const Type& wanted);
    Producer* ChooseUnasked(const Type& wanted) const;
    void Report(const char* kind, std::string message);
    std::string DumpStack() const;
    void BuildDependants();

    std::vector<std::unique_ptr<Producer>> producers;
    struct Candidates {
        std::vector<Producer*> asItself, all;
    };
    std::unordered_map<const Type*, Candidates> candidates[2];  // the second for stand-ins
    std::vector<std::unique_ptr<Product>> products;
    std::map<std::tuple<const Type*, const Type*, std::string>, std::unique_ptr<Rule>> rules;
    std::vector<const Type*> dependantTypes, enqueuedTypes;
    std::vector<Request> stack;
    std::optional<std::vector<ResolveException::Error>> batch;
    double batchStarted = 0;
    ResolveStep* recording = nullptr;  // the innermost running step
};

// Adds the rules of one feature.
class IDIConfigurator {
public:
    virtual ~IDIConfigurator() = default;
    virtual void Configure(DIContainer& container) = 0;
};

struct DIContainer::Rule {
    enum Kind { Object, List, Use } kind;
    const Type* type = nullptr;  // that of the object, or the one whose provider is to be taken
    std::shared_ptr<void> object;
    std::vector<const Type*> list;  // one of each
};

struct DIContainer::Request {
    const Type* type;
    std::string label;
    Producer* consumer;
    const Type* list = nullptr;  // if it is for one: its rules apply, and not the consumer's
    Producer* chosen = nullptr;
};

struct DIContainer::Target {
    DIContainer& container;
    const Type* consumer;
    const Type* wanted;
    std::string label;

    template <class T> void Use() { Use(TypeOf<T>); }
    void Use(const Type& type) { Add({Rule::Use, &type}); }
    template <class T> void UseObject(T object) {
        Add({Rule::Object, &TypeOf<T>, std::make_shared<T>(std::move(object))});
    }
    template <class T> void UseObject(T* object) {  // someone else owns it
        Add({Rule::Object, &TypeOf<T>, std::shared_ptr<void>(std::shared_ptr<void>(), object)});
    }
    // For a std::vector of pointers. Rules for those that are in it stand under its own type.
    void UseInstancesOfTypes(std::vector<const Type*> types);

private:
    void Add(Rule rule) { container.AddRule(consumer, wanted, label, std::move(rule)); }
};

template <class T> DIContainer::Target DIContainer::Rules::WhenInjecting(std::string argumentName) {
    return {*container, consumer, &TypeOf<T>, std::move(argumentName)};
}

}  // namespace composition
