#pragma once

#include "game/app/BootBase.h"

namespace apptest {

using namespace app;

struct IGreeter {
    virtual ~IGreeter() = default;
};
struct Greeter : IGreeter, IManager {
    int told = 0;
    void ManagersConstructed() override { ++told; }
};
struct IBell {
    virtual ~IBell() = default;
};
struct Bell : IBell {};

class COMPONENT() SmallBoot : public BootBase {
public:
    static inline std::string log;
    Greeter greeter;
    Bell bell;

protected:
    void InitializeCrashReporter() override { log += "crashes "; }
    void SetApplicationProperties() override {
        BootBase::SetApplicationProperties();
        log += "properties ";
    }
    Routine<> PreBoot() override {
        log += "before ";
        co_await Frame{};
    }
    std::vector<const Type*> GetTypesToBoot() override { return {}; }
    void ConfigureInjection(AutomaticBootstrapper& bootstrapper) override;
    void OnBootProgress(float progress) override { log += fmt::format("{} ", progress); }
    Routine<> RegisterManagers(ManagerRepository& repository, IApplicationLifeCycleEvents& life) override;
    void ReportBootResult(const BootResultEvent& event) override {
        log += event.DidCompleteBootstrappingPreviousSession ? "again " : "first ";
    }
    void BootCompleted() override { log += "done"; }
};

}  // namespace apptest
