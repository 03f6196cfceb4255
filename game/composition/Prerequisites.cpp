#include "game/composition/Prerequisites.h"

#include "engine/types/Type.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/FeatureGuard.h"

namespace composition {

namespace {
std::type_index KindOf(const Prerequisite& prerequisite) { return typeid(prerequisite); }
}  // namespace

void Prerequisites::RegisterResolver(std::type_index kind, IPrerequisiteResolver& resolver) {
    if (!resolvers.emplace(kind, &resolver).second)
        throw std::logic_error("A prerequisite type has a resolver already");
}

void Prerequisites::RegisterProvider(std::function<PrerequisiteList()> provider) {
    providers.push_back(Guarded(std::move(provider)));
}

IPrerequisiteResolver& Prerequisites::ResolverOf(const Prerequisite& prerequisite) const {
    auto found = resolvers.find(KindOf(prerequisite));
    if (found != resolvers.end()) return *found->second;
    throw std::logic_error(fmt::format("No resolver has been registered for prerequisite type {} ({})",
                                       Type::Of(prerequisite).Name(), prerequisite.identifier));
}

PrerequisiteList Prerequisites::GetUnresolvedPrerequisites(const PrerequisiteList& prerequisites) const {
    PrerequisiteList unresolved;
    for (auto& one : prerequisites)
        if (!ResolverOf(*one).IsResolved(*one)) unresolved.push_back(one);
    return unresolved;
}

bool Prerequisites::ArePrerequisitesResolved(const PrerequisiteList& prerequisites) const {
    return GetUnresolvedPrerequisites(prerequisites).empty();
}

float Prerequisites::GetProgressForPrerequisites(const PrerequisiteList& prerequisites) const {
    const PrerequisiteList unresolved = GetUnresolvedPrerequisites(prerequisites);
    if (unresolved.empty()) return 1;
    float sum = static_cast<float>(prerequisites.size() - unresolved.size());
    for (auto& one : unresolved)
        if (auto reported = progress.find(one->identifier); reported != progress.end()) sum += reported->second;
    return sum / static_cast<float>(prerequisites.size());
}

bool Prerequisites::IsAnyBeingResolved(const PrerequisiteList& prerequisites) const {
    return std::ranges::any_of(prerequisites, [&](auto& one) { return beingResolved.contains(one->identifier); });
}

// Only what is being fetched just now is kept from other runs: who needs one thing does not wait for all the rest of a long one.
Routine<> Prerequisites::ResolvePrerequisites(PrerequisiteList prerequisites) {
    for (auto& one : prerequisites) {
        auto& resolver = ResolverOf(*one);
        if (resolver.IsResolved(*one) || beingResolved.contains(one->identifier)) continue;
        beingResolved.insert(one->identifier);
        OnExit ended{[&] { beingResolved.erase(one->identifier); }};  // also when the run is given up
        co_await resolver.Resolve(one, [this, one](float value) { progress[one->identifier] = value; });
    }
}

Routine<> Prerequisites::ResolveAllProviders() {
    PrerequisiteList unique;
    std::set<std::pair<std::type_index, std::string>> known;
    std::map<std::type_index, size_t> groups;  // one kind after the other, in the order in which they first occur
    for (auto& provider : providers) {
        for (auto& one : provider()) {
            const std::type_index kind = KindOf(*one);
            groups.emplace(kind, groups.size());
            if (known.emplace(kind, one->identifier).second) unique.push_back(one);
        }
    }
    std::ranges::stable_sort(unique, {}, [&](auto& one) { return groups.at(KindOf(*one)); });
    co_await ResolvePrerequisites(std::move(unique));
}

PrerequisiteResolvement::PrerequisiteResolvement(Prerequisites& prerequisites, ApplicationLifeCycleEvents& life)
    : prerequisites(prerequisites),
      boot(life.BootCompleted, [this] { Resolve(); }),
      foreground(life.ApplicationWillEnterForeground, [this] { Resolve(); }) {}

void PrerequisiteResolvement::Resolve() {
    if (fiber.IsTerminated()) fiber.Start(prerequisites.ResolveAllProviders());
}

}  // namespace composition
