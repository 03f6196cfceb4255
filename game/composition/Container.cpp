#include "game/composition/Container.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "engine/types/Tables.h"
#include "game/foundation/FeatureGuard.h"

namespace composition {

using engine::Constructor;
using engine::Parameter;

struct DIContainer::Producer {
    const Type* type;
    const Constructor* constructor;
    bool isComposer, isStandIn;
    Product* product = nullptr;
    bool wasTried = false;
    std::vector<const Type*> offers;  // of a composer: the types of its marked members
    bool explicitly = false, implicitly = false;
    std::vector<const Type*> dependencies, consumers;

    std::string Name() const { return std::string(type->Name()); }
};

struct DIContainer::Product {
    Producer* producer;
    void* object;
    double milliseconds;
    std::vector<std::pair<const Type*, void*>> instances;  // the object itself first, then what it provides
};

namespace {

constexpr size_t deepest = 100;

std::string Join(const std::vector<ResolveException::Error>& errors) {
    std::string text = fmt::format("{} {} in resolver:\n", errors.size(), errors.size() == 1 ? "Error" : "Errors");
    for (auto& error : errors) text += error.kind + ": " + error.message + "\n" + error.stack + "\n";
    return text;
}

}  // namespace

std::vector<std::pair<const Type*, void*>> OffersOf(const Type& composer, void* object) {
    std::vector<std::pair<const Type*, void*>> offers;
    for (auto* member : composer.Members()) {
        if (!member->Find("Provides")) continue;
        const bool isPointer = member->type->GetKind() == Type::Kind::Pointer;
        auto& offer = offers.emplace_back(isPointer ? &member->type->Element() : member->type, nullptr);
        if (object)
            member->Read(composer.Cast(object, *member->owner), [&](const void* value) {
                offer.second = isPointer ? member->type->Operations().held(value) : const_cast<void*>(value);
            });
    }
    return offers;
}

ResolveException::ResolveException(std::vector<Error> errors)
    : std::runtime_error(Join(errors)), Errors(std::move(errors)) {}

DIContainer::DIContainer() {
    std::vector<const Type*> classes;
    for (auto* type : Type::All()) {
        if (type->Module().starts_with("engine/") || type->Is(TypeOf<engine::Tracked>)) continue;
        if (std::ranges::any_of(std::array{"Record", "Config", "Event", "Key"},
                                [&](auto* mark) { return type->Find(mark); }))
            continue;
        classes.push_back(type);
    }
    Scan(classes);
}

DIContainer::DIContainer(std::vector<const Type*> classes) { Scan(classes); }

DIContainer::~DIContainer() {
    while (!products.empty()) {
        auto product = std::move(products.back());
        products.pop_back();
        product->producer->type->Destroy(product->object);
    }
}

void DIContainer::Scan(const std::vector<const Type*>& classes) {
    FeatureGuard::StartAnew();
    for (auto* type : classes) {
        if (type->IsAbstract() || type->Constructors().empty()) continue;
        auto producer = std::make_unique<Producer>(type, &type->Constructors().front(),
                                                   type->Is(TypeOf<SystemComposer>), type->Is(TypeOf<StandIn>));
        if (producer->isComposer)
            for (auto& offer : OffersOf(*type)) producer->offers.push_back(offer.first);
        auto& index = candidates[producer->isStandIn];
        auto add = [&](const Type& offered) {
            auto into = [&](std::vector<Producer*>& list) {
                if (list.empty() || list.back() != producer.get()) list.push_back(producer.get());
            };
            into(index[&offered].asItself);
            into(index[&offered].all);
            for (auto* base : offered.Bases()) into(index[base].all);
        };
        add(*type);
        for (auto* offer : producer->offers) add(*offer);
        producers.push_back(std::move(producer));
    }
}

const std::vector<DIContainer::Producer*>& DIContainer::FindProducers(const Type& type) const {
    auto& real = FindProducers(type, false);
    return real.empty() ? FindProducers(type, true) : real;
}

// All that can answer for a type: for an interface whoever has it, but a class that is offered as itself is not answered
// by classes derived from it.
const std::vector<DIContainer::Producer*>& DIContainer::FindProducers(const Type& type, bool standIns) const {
    static const std::vector<Producer*> none;
    auto found = candidates[standIns].find(&type);
    if (found == candidates[standIns].end()) return none;
    return found->second.asItself.empty() || type.IsAbstract() ? found->second.all : found->second.asItself;
}

std::vector<std::pair<const Type*, std::vector<const Type*>>> DIContainer::StandIns() const {
    std::vector<std::pair<const Type*, std::vector<const Type*>>> all;
    for (auto& producer : producers) {
        if (!producer->isStandIn) continue;
        auto offers = producer->offers;
        for (auto* base : producer->type->Bases())
            if (base != &TypeOf<StandIn> && base != &TypeOf<SystemComposer>) offers.push_back(base);
        std::erase_if(offers, [&](auto* offer) { return !FindProducers(*offer, false).empty(); });
        all.emplace_back(producer->type, std::move(offers));
    }
    return all;
}

bool DIContainer::CanResolve(const Type& type) const { return !FindProducers(type).empty(); }

// ---- Rules ----

DIContainer::Rules DIContainer::For(const Type& consumer) {
    Rules made;
    made.container = this;
    made.consumer = &consumer;
    return made;
}
DIContainer::Rules DIContainer::ForAll() {
    Rules made;
    made.container = this;
    made.consumer = nullptr;
    return made;
}

void DIContainer::AddRule(const Type* consumer, const Type* wanted, std::string label, Rule rule) {
    rules[{consumer, wanted, std::move(label)}] = std::make_unique<Rule>(std::move(rule));
}

// Objects win over lists, and lists over types; within each, the consumer's own rules win over those for all. A rule
// with the parameter's name hides the nameless one of the same consumer, whatever the kinds.
const DIContainer::Rule* DIContainer::FindRule(const Request& request) const {
    auto in = [&](const Type* consumer) -> const Rule* {
        auto found = rules.find({consumer, request.type, request.label});
        if (found == rules.end()) found = rules.find({consumer, request.type, ""});
        return found == rules.end() ? nullptr : found->second.get();
    };
    const Type* asking = request.list ? request.list : request.consumer ? request.consumer->type : nullptr;
    const Rule* own = asking ? in(asking) : nullptr;
    const Rule* global = in(nullptr);
    for (auto kind : {Rule::Object, Rule::List, Rule::Use})
        for (auto* rule : {own, global})
            if (rule && rule->kind == kind) return rule;
    return nullptr;
}

void DIContainer::Target::UseInstancesOfTypes(std::vector<const Type*> types) {
    if (wanted->GetKind() != Type::Kind::List)
        throw std::invalid_argument("Only IEnumerables can be configured using UseInstancesOfTypes");
    if (wanted->Element().GetKind() != Type::Kind::Pointer || wanted->Element().Operations().owns)
        throw std::invalid_argument("The container owns what it builds: the list must hold plain pointers");
    Add({.kind = Rule::List, .list = std::move(types)});
}

// ---- Building ----

void DIContainer::Report(const char* kind, std::string message) {
    batch->push_back({kind, std::move(message), DumpStack()});
}

std::string DIContainer::DumpStack() const {
    std::string text = "--Resolve Stack--:\n";
    for (auto request = stack.rbegin(); request != stack.rend(); ++request) {
        const std::string name = request->chosen ? request->chosen->Name() : "<unresolved>";
        text += request->consumer ? fmt::format("{} [{} {}] <-- {}\n", request->consumer->Name(),
                                                request->type->FullName(), request->label, name)
                                  : fmt::format("Resolving {}\n", name);
    }
    return text;
}

DIContainer::Producer* DIContainer::ChooseUnasked(const Type& wanted) const {
    auto& found = FindProducers(wanted);
    if (found.size() == 1) return found.front();
    const auto composers = std::ranges::count_if(found, &Producer::isComposer);
    return composers == 1 ? *std::ranges::find_if(found, &Producer::isComposer) : nullptr;
}

const Type* DIContainer::WhoGives(const Type& type) const {
    auto* chosen = ChooseUnasked(type);
    return chosen ? chosen->type : nullptr;
}

DIContainer::Producer* DIContainer::Choose(const Request& request, const Type& wanted) {
    if (auto* chosen = ChooseUnasked(wanted)) return chosen;
    auto& found = FindProducers(wanted);
    if (found.empty()) {
        Report("MissingCandidatesError", fmt::format("No candidates for {}", request.type->Name()));
        return nullptr;
    }
    std::string names;
    for (auto* candidate : found) names += std::string(candidate->type->FullName()) + "\n";
    Report("AmbiguityError",
           fmt::format("Multiple providers of {} wanted by {}: Possible candidates are:\n{}", request.type->Name(),
                       request.consumer ? request.consumer->Name() : "", names));
    return nullptr;
}

void* DIContainer::Answer(const Request& wanted) {
    for (size_t i = 0; i < stack.size(); ++i) {
        if (stack[i].consumer != wanted.consumer) continue;
        std::string chain;
        for (size_t k = i; k < stack.size(); ++k)
            chain += (stack[k].consumer ? stack[k].consumer->Name() : "") + " --> ";
        throw CyclicDependencyException(chain + (wanted.consumer ? wanted.consumer->Name() : "") + "\n" + DumpStack());
    }
    if (stack.size() > deepest)
        throw std::overflow_error(fmt::format("Dependency depth exceeded {}. Suspicious behavior.", deepest));
    stack.push_back(wanted);

    struct Recorded {
        ResolveStep*& innermost;
        ResolveStep* outer;
        double started;
        ~Recorded() {
            innermost->milliseconds = (engine::Clock::Stopwatch() - started) * 1000;
            innermost = outer;
        }
    };
    std::optional<Recorded> recorded;
    if (ResolveStep* outer = recording) {
        recording = &outer->steps.emplace_back(wanted.type);
        recorded.emplace(recording, outer, engine::Clock::Stopwatch());
    }

    const Rule* rule = FindRule(wanted);
    void* answer = nullptr;
    Product* built = nullptr;
    if (rule && rule->kind == Rule::Object) {
        answer = rule->type->Cast(rule->object.get(), *wanted.type);
    } else if (Producer* producer = Choose(wanted, rule && rule->kind == Rule::Use ? *rule->type : *wanted.type)) {
        stack.back().chosen = producer;
        if (!producer->wasTried) built = Build(*producer);
        if (producer->product) {
            (stack.size() > 1 ? producer->implicitly : producer->explicitly) = true;
            // Once, though it may need several things of this producer.
            if (wanted.consumer && !Contains(producer->consumers, wanted.consumer->type)) {
                wanted.consumer->dependencies.push_back(producer->type);
                producer->consumers.push_back(wanted.consumer->type);
            }
            if (recording) recording->producer = producer->type;
            for (auto& [type, object] : producer->product->instances)
                if (!answer && object) answer = type->Cast(object, *wanted.type);
            if (!answer && wanted.consumer)
                Report("ProductHavingNullError", fmt::format("{} is returning NULL when asked for {}. Check that it is "
                                                             "initialized when constructed or built.",
                                                             producer->Name(), wanted.type->Name()));
        }
    }
    stack.pop_back();

    if (built)
        for (auto* type : dependantTypes)
            if (!Contains(enqueuedTypes, type) &&
                std::ranges::any_of(built->instances, [&](auto& instance) { return instance.first->Is(*type); }))
                enqueuedTypes.push_back(type);
    if (stack.empty()) BuildDependants();
    return answer;
}

std::shared_ptr<void> DIContainer::MakeList(const Parameter& parameter, const std::vector<const Type*>& types,
                                            Producer& consumer) {
    auto list = parameter.type->Create();
    auto& shape = parameter.type->Operations();
    const Type& pointer = parameter.type->Element();
    shape.resize(list.get(), types.size());
    for (size_t i = 0; i < types.size(); ++i) {
        void* one = Answer({types[i], std::string(types[i]->Name()), &consumer, parameter.type});
        pointer.Operations().take(shape.at(list.get(), i), types[i]->Cast(one, pointer.Element()));
    }
    return list;
}

DIContainer::Product* DIContainer::Build(Producer& producer) {
    std::vector<void*> arguments;
    std::vector<std::shared_ptr<void>> lists;
    std::string lacks;
    const size_t errorsBefore = batch->size();
    for (const Parameter& parameter : producer.constructor->parameters) {
        Request request{parameter.type, std::string(parameter.name), &producer};
        const Rule* rule = FindRule(request);
        const bool isOffered = rule || !FindProducers(*parameter.type).empty();
        if (!isOffered && parameter.isOptional) break;  // its default serves
        void* answer = nullptr;
        if (rule && rule->kind == Rule::List) {
            answer = lists.emplace_back(MakeList(parameter, rule->list, producer)).get();
        } else if (isOffered || parameter.form != Parameter::Form::Pointer) {
            answer = Answer(request);
        }
        if (!answer && parameter.form != Parameter::Form::Pointer) lacks += fmt::format(" {}", parameter.type->Name());
        arguments.push_back(answer);
    }
    producer.wasTried = true;
    if (!lacks.empty()) {  // which has been reported, unless it failed in an earlier batch
        if (batch->size() == errorsBefore)
            Report("ConstructionError", fmt::format("{} can't be built without{}", producer.Name(), lacks));
        return nullptr;
    }
    const double started = engine::Clock::Stopwatch();
    void* object = nullptr;
    try {
        const FeatureGuard::Building building(producer.type->Module());
        object = producer.constructor->make(arguments.data(), static_cast<int>(arguments.size()));
    } catch (...) {
        Report("ConstructionError",
               fmt::format("Caught exception in {} :\n {}", producer.Name(), engine::CurrentExceptionText()));
        return nullptr;
    }
    auto product = std::make_unique<Product>(&producer, object, (engine::Clock::Stopwatch() - started) * 1000);
    product->instances.emplace_back(producer.type, object);
    for (auto& offer : OffersOf(*producer.type, object)) product->instances.push_back(offer);
    producer.product = product.get();
    products.push_back(std::move(product));
    return producer.product;
}

void DIContainer::BuildDependants() {
    for (auto* type : std::exchange(enqueuedTypes, {}))
        for (auto& producer : producers)
            if (producer->isComposer && !producer->wasTried &&
                std::ranges::any_of(producer->constructor->parameters,
                                    [&](auto& parameter) { return parameter.type == type; })) {
                Answer({producer->type, "", nullptr});
                producer->explicitly = false;  // it comes along, nobody has asked for it
                producer->implicitly = true;
            }
}

void* DIContainer::Resolve(const Type& type) { return ResolveFor(type, nullptr); }

void* DIContainer::ResolveIntoDependantType(const Type& type, const Type& consumer) {
    auto& asking = FindProducers(consumer);
    return ResolveFor(type, asking.empty() ? nullptr : asking.front());
}

void* DIContainer::ResolveFor(const Type& type, Producer* consumer) {
    const bool ownBatch = !batch;
    const size_t depth = stack.size();  // not 0 if a constructor asks, which Answer refuses
    if (ownBatch) BeginResolveBatch();
    void* answer = nullptr;
    try {
        answer = Answer({&type, "", consumer});
    } catch (...) {  // a cycle, or too deep: this request is over
        stack.erase(stack.begin() + depth, stack.end());
        if (ownBatch) batch.reset();
        throw;
    }
    if (ownBatch) EndResolveBatch();
    return answer;
}

void DIContainer::ResolveRemainingSystems() {
    BeginResolveBatch();
    try {
        for (auto* system : RemainingSystems()) Resolve(*system);
    } catch (...) {
        batch.reset();
        throw;
    }
    EndResolveBatch();
}

void DIContainer::BeginResolveBatch() {
    if (batch) throw std::logic_error("Cannot start a resolve batch within an existing batch.");
    batch.emplace();
    batchStarted = engine::Clock::Stopwatch();
}

void DIContainer::EndResolveBatch() {
    if (!batch) throw std::logic_error("No resolve batch to end.");
    auto errors = std::move(*batch);
    batch.reset();
    if (recording) recording->milliseconds = (engine::Clock::Stopwatch() - batchStarted) * 1000;
    if (!errors.empty()) throw ResolveException(std::move(errors));
}

// ---- Looking up ----

void* DIContainer::Find(const Type& type) const {
    for (auto& product : products)
        for (auto& [instanceType, object] : product->instances)
            if (object && instanceType->Is(type)) return instanceType->Cast(object, type);
    return nullptr;
}

size_t DIContainer::Count() const { return std::ranges::count_if(producers, &Producer::wasTried); }

void* DIContainer::Get(const Type& type) const { return Present(Find(type), type); }

void* DIContainer::Present(void* found, const Type& type) {
    if (!found) throw std::logic_error(fmt::format("No instance in DI cache for type {}", type.FullName()));
    return found;
}

// ---- For diagnosis ----

std::vector<DIContainer::Built> DIContainer::Report() const {
    std::vector<Built> report;
    for (auto& product : products) {
        auto& from = *product->producer;
        report.push_back(
            {from.type, product->milliseconds, from.explicitly, from.implicitly, from.dependencies, from.consumers});
    }
    return report;
}

std::vector<const Type*> DIContainer::RemainingSystems() const {
    std::vector<const Type*> systems;
    for (auto& producer : producers)
        if (producer->isComposer && !producer->isStandIn && !producer->wasTried) systems.push_back(producer->type);
    return systems;
}

std::string DIContainer::PrintListOfRemainingSystemBuildersNotBooted() const {
    std::string names;
    for (auto& producer : producers)
        if (producer->isComposer && !producer->isStandIn && !producer->product)
            names += fmt::format("\n{}", producer->type->FullName());
    return names;
}

}  // namespace composition
