#include "game/composition/AutomaticBootstrapper.h"

#include "game/composition/ContainerTestTypes.h"
#include "game/composition/Managers.h"

using namespace testtypes;

TEST(AutomaticBootstrapperTest, BuildsInTheOrderThatTheyNeed) {
    OtherWallet wallet;
    Clock mine, other;
    AutomaticBootstrapper bootstrapper;
    bootstrapper.AddComposerTypes({&TypeOf<BankReport>, &TypeOf<BankSystem>});
    EXPECT_THROW(bootstrapper.AddComposerTypes({&TypeOf<Clock>}), std::invalid_argument);
    bootstrapper.AddBuildResult(wallet);
    bootstrapper.AddBuildResult<Clock>(mine);
    std::string progress;
    bootstrapper.Boot([&](float done) { progress += fmt::format("{} ", done); });
    EXPECT_EQ(progress, "0 0 0.5 ");
    EXPECT_EQ(bootstrapper.GetOrderAfterBuild(), (std::vector<const Type*>{&TypeOf<BankSystem>, &TypeOf<BankReport>}));
    EXPECT_EQ(&bootstrapper.GetBuildResult<Bank>().wallet, &wallet);
    EXPECT_EQ(bootstrapper.GetBuildResult<ConstantsProvider>().GetConstantValue("GAME_ID"), "hollow-mere");
}

TEST(AutomaticBootstrapperTest, NamesWhatNobodyOffers) {
    AutomaticBootstrapper bootstrapper;
    bootstrapper.AddComposerTypes({&TypeOf<BankReport>, &TypeOf<BankSystem>});
    Clock clock;
    bootstrapper.AddBuildResult(clock);
    try {
        bootstrapper.Boot();
        ADD_FAILURE();
    } catch (const BootstrapException& error) {
        EXPECT_STREQ(error.what(),
                     "Failed booting. The following objects was not provided by any booted composer, nor provided as "
                     "initialization objects:\n\ttesttypes::IWallet\nThe following composers failed booting due to "
                     "these missing objects:\n\ttesttypes::BankSystem, missing parameters:\n\t\ttesttypes::IWallet\n");
    }
}

TEST(AutomaticBootstrapperTest, RulesChooseAmongSeveral) {
    OtherWallet other;
    BorrowedWallet borrowed;
    Clock clock;
    auto boot = [&](bool withRule) {
        AutomaticBootstrapper bootstrapper;
        bootstrapper.AddComposerTypes({&TypeOf<BankSystem>});
        bootstrapper.AddBuildResult(other);
        bootstrapper.AddBuildResult(borrowed);
        bootstrapper.AddBuildResult(clock);
        if (withRule) bootstrapper.UseImplementor<BankSystem, IWallet, BorrowedWallet>();
        bootstrapper.Boot();
        return bootstrapper.GetBuildResult<Bank>().wallet.Name();
    };
    AutomaticBootstrapper values;
    values.AddComposerTypes({&TypeOf<Pair>});
    values.UseValue<Pair>(4, 2);
    values.Boot();
    EXPECT_EQ(values.GetBuildResult<long>(), 42);
    EXPECT_THROW(boot(false), std::logic_error);
    EXPECT_EQ(boot(true), "borrowed");

    AutomaticBootstrapper hidden;
    hidden.AddComposerTypes({&TypeOf<BankSystem>});
    hidden.AddBuildResult<IWallet>(borrowed);
    hidden.AddBuildResult(clock);
    hidden.UseImplementor<BankSystem, IWallet, BorrowedWallet>();
    hidden.Boot();
    EXPECT_EQ(hidden.GetBuildResult<Bank>().wallet.Name(), "borrowed") << "though it was offered as any wallet";
}

TEST(ManagerRepositoryTest, TheLatestAnswers) {
    struct Manager : IManager {
        bool told = false;
        void ManagersConstructed() override { told = true; }
    } manager;
    EXPECT_FALSE(ManagerRepository::Contains<Manager>());
    ManagerRepository first;
    first.Register(manager);
    EXPECT_THROW(first.Register(manager), std::logic_error);
    first.SetupManagers();
    EXPECT_TRUE(manager.told);
    EXPECT_EQ(&ManagerRepository::Get<Manager>(), &manager);
    ManagerRepository second;
    EXPECT_THROW(ManagerRepository::Get<Manager>(), std::logic_error);
}
