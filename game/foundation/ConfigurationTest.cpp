#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/ConfigurationTestTypes.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace foundation;
using namespace foundationtest;

namespace {

struct ConfigurationTest : testing::Test {
    const std::string folder = testing::TempDir() + "configuration";
    MemoryString stored, bundleVersion;
    std::optional<ConfigurationService> service;
    int updates = 0;
    ConfigurationConflicts conflicts;
    On updated, conflict;

    ConfigurationTest() {
        Build(R"({"Version": 5, "A": {"x": 1}, "B": {"y": 1}})");
        Start();
    }
    ~ConfigurationTest() override {
        Files::Delete(folder);
        Files::SetAssetFolder("");
        Resources::Reset();
    }
    void Build(const char* builtIn) {
        Files::Write(folder + "/resources/Configuration/configuration.json", builtIn);
        Files::SetAssetFolder(folder);
        Resources::Reset();
    }
    void Start(int versionCode = 3, bool didBoot = true) {
        service.emplace(stored, bundleVersion, versionCode, didBoot);
        updated = On(service->ConfigurationUpdated, [this] { ++updates; });
        conflict = On(service->ConfigurationConflict, [this](auto& found) { conflicts = found; });
    }
    std::string Values() const {
        return fmt::format("v{} {} {} {}", service->GetVersion(), service->GetConfiguration<ConfigA>()->X,
                           service->GetConfiguration<ConfigB>()->Y, service->GetConfiguration<ConfigC>()->Z);
    }
    void Update(const char* text) { service->Update(Json::Parse(text)); }
};

}  // namespace

TEST_F(ConfigurationTest, UpdatesReplaceWholeModulesAndAreKept) {
    EXPECT_EQ(Values(), "v5 1 1 9");
    auto getter = service->GetConfiguration<ConfigA>();
    const ConfigA& before = *getter;
    const ConfigB* b = &*service->GetConfiguration<ConfigB>();
    Update(R"({"Version": 7, "A": {"x": 2}})");
    EXPECT_EQ(Values(), "v7 2 1 9");
    EXPECT_EQ(getter->X, 2);
    EXPECT_EQ(before.X, 1) << "who still reads it must not fall";
    EXPECT_EQ(&*service->GetConfiguration<ConfigB>(), b);
    EXPECT_EQ(updates, 1);

    Start();
    EXPECT_EQ(Values(), "v7 2 1 9") << "kept";
    Start(4);
    EXPECT_EQ(Values(), "v5 1 1 9") << "a new application starts from its own";
    Update(R"({"Version": 8, "A": {"x": 3}})");
    Start(4, false);
    EXPECT_EQ(Values(), "v5 1 1 9") << "it may have been the reason why the last start failed";
    Build(R"({"Version": 5, "A": {"x": 4}, "B": {"y": 1}})");
    Start(4);
    EXPECT_EQ(Values(), "v5 4 1 9") << "another build of the same version";
    EXPECT_THROW((void)service->GetConfiguration<int>().Get(), std::logic_error);
}

TEST_F(ConfigurationTest, WhatCannotBeRead) {
    Update(R"({"Version": 7, "A": {"x": {"two": 2}}, "B": null})");
    EXPECT_EQ(Values(), "v7 1 -1 9") << "the built-in module, and a new one";
    ASSERT_EQ(conflicts.size(), 1u);
    EXPECT_EQ(conflicts[0].module, "A");
    EXPECT_EQ(conflicts[0].fallback["x"].Int(), 1);
    EXPECT_EQ(updates, 1);

    // A record that was damaged must not leave all modules without values.
    stored.Save("{damaged");
    Start();
    EXPECT_EQ(Values(), "v5 1 1 9");

    service->ResetRepository();
    Update(R"({"Version": 9, "A": {"x": 4}})");
    Start();
    EXPECT_EQ(Values(), "v9 4 1 9") << "what is stored is complete, also after a reset";
}
