#include "game/composition/FoundationSystems.h"

#include "engine/base/Files.h"
#include "game/composition/Container.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace composition;

TEST(FoundationSystemsTest, TheContainerBuildsThem) {
    struct Activity : IActivityEvents {
        Event<> resumed;
        Event<>& Resumed() override { return resumed; }
    } activity;
    struct Transition : IFullScreenTransition {
        Routine<> TransitionOut() override { co_return; }
        Routine<> TransitionIn() override { co_return; }
        void FullyOut() override {}
    } transition;
    MemoryStorage storage;

    DIContainer container({&TypeOf<FlowStackSystem>, &TypeOf<FullScreenSystem>, &TypeOf<ApplicationLifeCycleSystem>,
                           &TypeOf<ConfigurationSystem>, &TypeOf<LocalizationSystem>, &TypeOf<PrerequisitesSystem>,
                           &TypeOf<PrerequisiteClientSystem>});
    auto all = container.ForAll();
    all.WhenInjecting<ILocalStorage>().UseObject<ILocalStorage>(&storage);
    all.WhenInjecting<IActivityEvents>().UseObject<IActivityEvents>(&activity);
    all.WhenInjecting<IFullScreenTransition>().UseObject<IFullScreenTransition>(&transition);
    all.WhenInjecting<int>("versionCode").UseObject(7);
    all.WhenInjecting<StringFormattingOptions>().UseObject(StringFormattingOptions{' '});
    all.WhenInjecting<DeviceLanguage>().UseObject(DeviceLanguage{"German", "DE"});

    container.Resolve<ConfigurationSystem>();
    container.Resolve<LocalizationSystem>();
    container.Resolve<FlowStackSystem>();
    container.Resolve<FullScreenSystem>();
    container.Resolve<PrerequisiteClientSystem>();
    EXPECT_EQ(L::FormatNumber(1234), "1 234");
    SetLanguage(LanguageCode::JA);
    EXPECT_TRUE(storage.texts.contains("LocalizationLanguageOverridePersistentState")) << "it holds at the next start";
    EXPECT_TRUE(storage.texts.contains("ConfigurationLastStoredBundleVersion"));
    EXPECT_TRUE(storage.texts.contains("ApplicationLifeCycleBootSession"));
    EXPECT_TRUE(container.Find<FullScreenManager>());
}

TEST(FoundationSystemsTest, TheMarkOfABrokenStartIsOnTheDiskBeforeAnythingCanBreakIt) {
    struct Disk : MemoryStorage {
        std::map<std::string, std::string> written;
        void Flush() override { written = texts; }
    } disk;
    struct Activity : IActivityEvents {
        Event<> resumed;
        Event<>& Resumed() override { return resumed; }
    } activity;
    DIContainer container({&TypeOf<ApplicationLifeCycleSystem>});
    container.ForAll().WhenInjecting<ILocalStorage>().UseObject<ILocalStorage>(&disk);
    container.ForAll().WhenInjecting<IActivityEvents>().UseObject<IActivityEvents>(&activity);
    container.Resolve<ApplicationLifeCycleSystem>();
    EXPECT_TRUE(disk.written["ApplicationLifeCycleBootSession"].contains("\"CurrentSessionCompletedBoot\":false"));
}

TEST(FoundationSystemsTest, WhatIsFixedForTheBuild) {
    engine::Files::SetAssetFolder("assets");
    DIContainer container({&TypeOf<ConstantsSystem>, &TypeOf<BuildSupportSystem>, &TypeOf<ConstantsProvider>});
    EXPECT_EQ(container.Resolve<IConstantsProvider>().GetConstantValue("GAME_ID"), "hollow-mere");
    EXPECT_EQ(container.Resolve<IBuildProperties>().GetBuildId(), -1);
    engine::Files::SetAssetFolder("");
}
