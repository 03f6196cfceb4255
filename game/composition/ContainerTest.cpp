#include "game/composition/Container.h"

#include "game/composition/ContainerTestTypes.h"

using namespace testtypes;

namespace {
template <class... T> std::vector<const foundation::Type*> Types() { return {&foundation::TypeOf<T>...}; }

std::string ErrorOf(DIContainer& container, const foundation::Type& type) {
    try {
        container.Resolve(type);
    } catch (const std::exception& error) {
        return error.what();
    }
    return "";
}
}  // namespace

TEST(ContainerTest, BuildsEachThingOnceWithWhatItNeeds) {
    built.clear();
    DIContainer container(Types<BankSystem, BankReport, Wallet, Clock>());
    container.For<Wallet>().WhenInjecting<std::string>("name").UseObject(std::string("w"));
    container.For<BankSystem>().WhenInjecting<IClock>().Use<Clock>();
    container.For<Wallet>().WhenInjecting<IClock>().Use<Clock>();
    EXPECT_EQ(container.Resolve<BankReport>().Length, 2);
    EXPECT_EQ(built, "clock wallet bank clock ");
    container.Resolve<BankSystem>();
    EXPECT_EQ(container.Count(), 4u);
    EXPECT_EQ(container.Get<Bank>().wallet.Name(), "w7");
    EXPECT_EQ(container.Find<INothing>(), nullptr);
}

TEST(ContainerTest, RulesChooseAmongSeveral) {
    DIContainer container(Types<Chooser, Wallet, OtherWallet, Clock>());
    container.ForAll().WhenInjecting<std::string>().UseObject(std::string("w"));
    EXPECT_TRUE(ErrorOf(container, foundation::TypeOf<IWallet>)
                    .contains("AmbiguityError: Multiple providers of IWallet wanted by : Possible candidates "
                              "are:\ntesttypes::Wallet\ntesttypes::OtherWallet"));
    container.For<Chooser>().WhenInjecting<std::vector<IWallet*>>().UseInstancesOfTypes(Types<OtherWallet, Wallet>());
    container.For<Chooser>().WhenInjecting<IWallet>("first").Use<OtherWallet>();
    auto& chooser = container.Resolve<Chooser>();
    EXPECT_EQ(chooser.first.Name(), "other");
    ASSERT_EQ(chooser.all.size(), 2u);
    EXPECT_EQ(chooser.all[0], &chooser.first);
    EXPECT_EQ(chooser.all[1]->Name(), "w7");
}

TEST(ContainerTest, AStandInServesOnlyWhileNobodyElseDoes) {
    DIContainer early(Types<BorrowedWallet>());
    EXPECT_EQ(early.Resolve<IWallet>().Name(), "borrowed");
    EXPECT_EQ(early.StandIns().front().second, Types<IWallet>());
    DIContainer later(Types<BorrowedWallet, OtherWallet>());
    EXPECT_EQ(later.Resolve<IWallet>().Name(), "other");
    EXPECT_TRUE(later.StandIns().front().second.empty());
}

TEST(ContainerTest, SaysWhatIsWrongAndWhere) {
    DIContainer container(Types<Lonely, Breaks, NeedsBroken, CycleA, CycleB>());
    EXPECT_EQ(ErrorOf(container, foundation::TypeOf<Lonely>),
              "1 Error in resolver:\nMissingCandidatesError: No candidates for INothing\n--Resolve Stack--:\nLonely "
              "[testtypes::INothing ] <-- <unresolved>\nResolving Lonely\n\n");
    const std::string broken = ErrorOf(container, foundation::TypeOf<NeedsBroken>);
    EXPECT_TRUE(broken.starts_with(
        "1 Error in resolver:\nConstructionError: Caught exception in Breaks :\n std::runtime_error: no"))
        << broken;
    EXPECT_TRUE(ErrorOf(container, foundation::TypeOf<CycleA>).starts_with("CycleA --> CycleB --> CycleA\n"));
    EXPECT_TRUE(ErrorOf(container, foundation::TypeOf<INothing>).contains("No candidates")) << "usable after a cycle";
}
