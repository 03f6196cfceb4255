#include "game/composition/AutomaticBootstrapper.h"

#include "engine/base/Collections.h"
#include "game/composition/Container.h"

namespace composition {

AutomaticBootstrapper::AutomaticBootstrapper() {
    constants.AddConstantRepositories(Type::Marked("Constants"));
    AddBuildResult(constants);
}

AutomaticBootstrapper::~AutomaticBootstrapper() {
    while (!built.empty()) {
        order[built.size() - 1]->Destroy(built.back());
        built.pop_back();
    }
}

void AutomaticBootstrapper::AddComposerTypes(const std::vector<const Type*>& types) {
    for (auto* type : types) {
        if (!type->Is(TypeOf<SystemComposer>))
            throw std::invalid_argument(
                fmt::format("Type {} does not implement ISystemBuilder or ISystemComposer!", type->Name()));
        composers.push_back(type);
    }
}

void AutomaticBootstrapper::Publish(const Type& type, void* object) {
    if (std::ranges::find(results, &type, &std::pair<const Type*, void*>::first) != results.end())
        throw std::logic_error(fmt::format("{} is already created!", type.FullName()));
    results.emplace_back(&type, object);
}

void* AutomaticBootstrapper::Find(const Type& type) const {
    for (auto& [key, object] : results)
        if (key == &type) return object;
    return nullptr;
}

std::vector<std::pair<const Type*, void*>> AutomaticBootstrapper::FindAll(const Type& base) const {
    auto all = results;
    std::erase_if(all, [&](auto& result) { return !result.second || !result.first->Is(base); });
    return all;
}

std::pair<const Type*, void*> AutomaticBootstrapper::GetOnlyBuildResult(const Type& type) const {
    if (void* exact = Find(type)) return {&type, exact};
    const auto all = FindAll(type);
    if (all.empty())
        throw std::logic_error(fmt::format(
            "{} does not exist as a build result. Are you sure you are building all the required composers?",
            type.FullName()));
    if (all.size() > 1)
        throw std::logic_error(
            fmt::format("{} has several build results. This is not allowed. Figure out why more "
                        "than one build results exists for this type.",
                        type.FullName()));
    return all[0];
}

// Also one that is only known as the abstraction.
void* AutomaticBootstrapper::Implementor(const Rule& rule) const {
    if (void* found = Find(*rule.implementation)) return rule.implementation->Cast(found, *rule.wanted);
    for (auto& [type, object] : FindAll(*rule.wanted))
        if (void* found = type->Cast(object, *rule.wanted); rule.isImplementation(found)) return found;
    return nullptr;
}

void* AutomaticBootstrapper::Argument(const Type& wanted, const Type& composer, size_t occurrence) const {
    size_t value = 0, implementation = 0;
    for (auto& rule : rules) {
        if (rule.composer != &composer || rule.wanted != &wanted) continue;
        if (rule.value && value++ == occurrence) return rule.value.get();
    }
    for (auto& rule : rules) {
        if (rule.composer != &composer || rule.wanted != &wanted || !rule.implementation) continue;
        if (implementation++ == occurrence) return Implementor(rule);
    }
    const bool isOffered = Contains(results, &wanted, &std::pair<const Type*, void*>::first);
    if (isOffered || !wanted.IsAbstract()) return Find(wanted);  // none while its system has left it empty
    const auto all = FindAll(wanted);
    if (all.size() > 1)
        throw std::logic_error(fmt::format(
            "Found more than one build result implementing from type {} for usage as parameter for a {}. Use "
            "InjectionConfiguration to specify the type to use.",
            wanted.FullName(), composer.FullName()));
    return all.empty() ? nullptr : all[0].first->Cast(all[0].second, wanted);
}

// One for each parameter, none for what is not there yet.
std::vector<void*> AutomaticBootstrapper::Arguments(const Type& composer) const {
    if (composer.Constructors().empty())
        throw std::logic_error(fmt::format("Composers must have a constructor: {}", composer.FullName()));
    if (composer.Constructors().size() > 1) throw std::logic_error("Composers can not have more than 1 constructor");
    std::vector<void*> arguments;
    std::map<const Type*, size_t> occurrences;
    for (auto& parameter : composer.Constructors().front().parameters)
        arguments.push_back(Argument(*parameter.type, composer, occurrences[parameter.type]++));
    return arguments;
}

bool AutomaticBootstrapper::TryToBuild(const Type& composer) {
    auto arguments = Arguments(composer);
    if (Contains(arguments, nullptr)) return false;
    void* object = composer.Constructors().front().make(arguments.data(), static_cast<int>(arguments.size()));
    built.push_back(object);
    order.push_back(&composer);
    for (auto& [type, offered] : OffersOf(composer, object)) Publish(*type, offered);
    return true;
}

void AutomaticBootstrapper::Boot(const std::function<void(float)>& onProgress) {
    std::deque<const Type*> waiting(composers.begin(), composers.end());
    size_t inVain = 0;
    while (!waiting.empty()) {
        if (onProgress)
            onProgress(static_cast<float>(composers.size() - waiting.size()) / static_cast<float>(composers.size()));
        const Type* next = waiting.front();
        waiting.pop_front();
        if (TryToBuild(*next)) {
            inVain = 0;
            continue;
        }
        waiting.push_back(next);
        if (++inVain == waiting.size()) throw BootstrapException(Explain({waiting.begin(), waiting.end()}));
    }
}

// Names what nobody offers, and who needs it; not what only waits for others that wait.
std::string AutomaticBootstrapper::Explain(const std::vector<const Type*>& waiting) const {
    std::string missing, who;
    for (auto* composer : waiting) {
        std::string its;
        const auto arguments = Arguments(*composer);
        for (size_t i = 0; i < arguments.size(); ++i) {
            const Type* type = composer->Constructors().front().parameters[i].type;
            if (arguments[i] || std::ranges::any_of(waiting, [&](auto* other) {
                    return std::ranges::any_of(OffersOf(*other, nullptr),
                                               [&](auto& offer) { return offer.first == type; });
                }))
                continue;
            missing += fmt::format("\t{}\n", type->FullName());
            its += fmt::format("\t\t{}\n", type->FullName());
        }
        if (!its.empty()) who += fmt::format("\t{}, missing parameters:\n{}", composer->FullName(), its);
    }
    return "Failed booting. The following objects was not provided by any booted composer, nor provided as "
           "initialization objects:\n" +
           missing + "The following composers failed booting due to these missing objects:\n" + who;
}

}  // namespace composition
