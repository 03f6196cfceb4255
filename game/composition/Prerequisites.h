#pragma once

// What must be on the device before a feature may show: bundles, map areas, cached files.
//
//     struct AreaPrerequisite : Prerequisite { using Prerequisite::Prerequisite; };         // one class for each kind
//     prerequisites.RegisterResolver<AreaPrerequisite>(areaDownloads);            // who knows how to fetch it
//     prerequisites.RegisterProvider([this] { return NextChapter(); });           // what is needed now
//
//     auto missing = prerequisites.GetUnresolvedPrerequisites(needed);
//     fiber.Start(prerequisites.ResolvePrerequisites(missing));
//     prerequisites.GetProgressForPrerequisites(missing);     // meanwhile; what is still missing afterwards has failed
//
// Two prerequisites are the same when their class and identifier are.

#include "game/foundation/Routine.h"

namespace composition {

class ApplicationLifeCycleEvents;

class Prerequisite {
public:
    explicit Prerequisite(std::string identifier) : identifier(std::move(identifier)) {}
    virtual ~Prerequisite() = default;
    const std::string identifier;
};
using PrerequisiteList = std::vector<std::shared_ptr<Prerequisite>>;

class IPrerequisiteResolver {
public:
    virtual ~IPrerequisiteResolver() = default;
    virtual bool Exists(const Prerequisite&) const { return true; }  // false: nobody can fetch it
    virtual bool IsResolved(const Prerequisite& prerequisite) const = 0;
    // Ends when the fetch has ended, also without success. Reports 0 to 1.
    virtual Routine<> Resolve(std::shared_ptr<Prerequisite> prerequisite, std::function<void(float)> onProgress) = 0;
};

class Prerequisites {
public:
    // For exactly this class, not for those derived from it.
    template <class T> void RegisterResolver(IPrerequisiteResolver& resolver) { RegisterResolver(typeid(T), resolver); }
    void RegisterProvider(std::function<PrerequisiteList()> provider);

    bool ArePrerequisitesResolved(const PrerequisiteList& prerequisites) const;
    PrerequisiteList GetUnresolvedPrerequisites(const PrerequisiteList& prerequisites) const;
    float GetProgressForPrerequisites(const PrerequisiteList& prerequisites) const;  // 0 to 1
    bool Exists(const Prerequisite& one) const { return ResolverOf(one).Exists(one); }
    bool IsAnyBeingResolved(const PrerequisiteList& prerequisites) const;

    // Fetches one after the other what is missing and not being fetched by another run.
    Routine<> ResolvePrerequisites(PrerequisiteList prerequisites);
    Routine<> ResolveAllProviders();

private:
    void RegisterResolver(std::type_index kind, IPrerequisiteResolver& resolver);
    IPrerequisiteResolver& ResolverOf(const Prerequisite& prerequisite) const;

    std::map<std::type_index, IPrerequisiteResolver*> resolvers;
    std::vector<std::function<PrerequisiteList()>> providers;
    std::map<std::string, float> progress;     // the last one reported, by identifier
    std::multiset<std::string> beingResolved;  // identifiers
};
using IPrerequisites = Prerequisites;

// Works on everything that is needed whenever the application becomes active; one run at a time.
class PrerequisiteResolvement {
public:
    PrerequisiteResolvement(Prerequisites& prerequisites, ApplicationLifeCycleEvents& life);
    void Resolve();  // also at each pass of the cloud synchronisation

private:
    Prerequisites& prerequisites;
    Fiber fiber;
    On boot, foreground;
};

}  // namespace composition
