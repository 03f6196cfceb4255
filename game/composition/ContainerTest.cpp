#include "game/composition/Container.h"

#include "engine/types/Tables.h"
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

    DIContainer ruled(Types<Chooser, Wallet, OtherWallet, Clock>());
    ruled.ForAll().WhenInjecting<IWallet>().Use<OtherWallet>();
    ruled.For<Chooser>().WhenInjecting<std::vector<IWallet*>>().UseInstancesOfTypes(Types<OtherWallet, IWallet>());
    OtherWallet mine;
    ruled.For<std::vector<IWallet*>>().WhenInjecting<IWallet>().UseObject(&mine);
    EXPECT_EQ(ruled.Resolve<Chooser>().all[1], &mine) << "a rule for what is in the list";
    EXPECT_NE(&ruled.Get<Chooser>().first, &mine);
}

TEST(ContainerTest, AComposerIsPreferredAndTwoAreAmbiguous) {
    DIContainer one(Types<Clock, WalletSystem>());
    EXPECT_EQ(&one.Resolve<IClock>(), one.Resolve<WalletSystem>().clock.get());
    DIContainer two(Types<WalletSystem, ClockSystem>());
    EXPECT_TRUE(ErrorOf(two, foundation::TypeOf<IClock>).contains("testtypes::WalletSystem\ntesttypes::ClockSystem\n"));
    EXPECT_EQ(two.Resolve<Clock>().Now(), 7) << "only one offers the class itself";
}

TEST(ContainerTest, AStandInServesOnlyWhileNobodyElseDoes) {
    DIContainer early(Types<BorrowedWallet>());
    EXPECT_EQ(early.Resolve<IWallet>().Name(), "borrowed");
    EXPECT_EQ(early.StandIns().front().second, Types<IWallet>());
    DIContainer later(Types<BorrowedWallet, OtherWallet>());
    EXPECT_EQ(later.Resolve<IWallet>().Name(), "other");
    EXPECT_TRUE(later.StandIns().front().second.empty());
}

TEST(ContainerTest, OffersOfTemplatesAndDependants) {
    DIContainer container(Types<StoreReader, StoreSystem>());
    container.ResolveDependantSystemsWhenResolving<IStore<int>>();
    container.Resolve<StoreSystem>();
    ASSERT_EQ(container.Count(), 2u) << "the reader was built too";
    EXPECT_EQ(container.Get<StoreReader>().Read, 12);
    auto report = container.Report();
    EXPECT_TRUE(report[0].explicitly && report[0].implicitly);
    EXPECT_TRUE(report[1].implicitly && !report[1].explicitly) << "nobody asked for the reader";
    EXPECT_EQ(report[0].consumers, Types<StoreReader>());
    EXPECT_EQ(report[1].dependencies, Types<StoreSystem>());
    EXPECT_EQ(container.PrintListOfRemainingSystemBuildersNotBooted(), "");
}

TEST(ContainerTest, BuildsTheSystemsThatNobodyHasAskedFor) {
    DIContainer container(Types<Wallet, BankReport, BankSystem, Clock, BorrowedSystem, Pair>());
    container.ForAll().WhenInjecting<std::string>().UseObject(std::string("w"));
    container.ForAll().WhenInjecting<IClock>().Use<Clock>();
    EXPECT_EQ(container.RemainingSystems(), (Types<BankReport, BankSystem, Pair>())) << "no plain class, no stand-in";
    container.ResolveRemainingSystems();
    EXPECT_EQ(container.Get<BankReport>().Length, 2);
    EXPECT_EQ(container.PrintListOfRemainingSystemBuildersNotBooted(), "");
    EXPECT_EQ(container.Report().back().dependencies, Types<BankReport>()) << "once, for both of its numbers";

    DIContainer lacking(Types<BankReport, WalletSystem, NeedyA, NeedyB>());
    try {
        lacking.ResolveRemainingSystems();
        ADD_FAILURE();
    } catch (const ResolveException& error) {
        EXPECT_EQ(error.Errors.size(), 3u) << error.what();
        EXPECT_TRUE(std::string_view(error.what()).contains("No candidates for Bank\n")) << error.what();
        EXPECT_TRUE(std::string_view(error.what()).contains("NeedyB [testtypes::INothing nothing]")) << error.what();
    }
    EXPECT_TRUE(lacking.Find<WalletSystem>()) << "the others are built";
    EXPECT_EQ(lacking.PrintListOfRemainingSystemBuildersNotBooted(),
              "\ntesttypes::BankReport\ntesttypes::NeedyA\ntesttypes::NeedyB");
}

TEST(ContainerTest, RecordsWhichRequestCausedWhich) {
    DIContainer::ResolveStep root;
    DIContainer container(Types<StoreReader, StoreSystem, CycleA, CycleB, BankReport>());
    container.ResolveDependantSystemsWhenResolving<IStore<int>>();
    container.Record(root);
    container.Resolve<StoreSystem>();
    EXPECT_THROW(container.Resolve<CycleA>(), CyclicDependencyException);
    container.Resolve<StoreSystem>();

    std::string text;
    auto print = [&](this auto& self, const DIContainer::ResolveStep& step) -> void {
        double inner = 0;
        for (auto& one : step.steps) {
            text += fmt::format("{}:{}(", one.wanted->Name(), one.producer ? one.producer->Name() : "");
            self(one);
            text += ") ";
            inner += one.milliseconds;
        }
        if (&step != &root) EXPECT_GE(step.milliseconds, inner);
        EXPECT_GT(step.milliseconds, 0);
    };
    print(root);
    EXPECT_EQ(text,
              "StoreSystem:StoreSystem(StoreReader:StoreReader(testtypes::IStore<int>:StoreSystem() ) ) "
              "CycleA:(CycleB:(CycleA:() ) ) StoreSystem:StoreSystem() ");
    EXPECT_EQ(container.PrintListOfRemainingSystemBuildersNotBooted(), "\ntesttypes::BankReport");
}

TEST(ContainerTest, SaysWhatIsWrongAndWhere) {
    DIContainer container(Types<Lonely, Breaks, NeedsBroken, CycleA, CycleB, NoWay>());
    EXPECT_EQ(ErrorOf(container, foundation::TypeOf<Lonely>),
              "1 Error in resolver:\nMissingCandidatesError: No candidates for INothing\n--Resolve Stack--:\nLonely "
              "[testtypes::INothing ] <-- <unresolved>\nResolving Lonely\n\n");
    const std::string broken = ErrorOf(container, foundation::TypeOf<NeedsBroken>);
    EXPECT_TRUE(broken.starts_with(
        "1 Error in resolver:\nConstructionError: Caught exception in Breaks :\n std::runtime_error: no"))
        << broken;
    EXPECT_THROW(container.Resolve<NeedsBroken>(), std::logic_error) << "not built again, and not there";
    EXPECT_TRUE(ErrorOf(container, foundation::TypeOf<NoWay>).contains("No candidates for NoWay\n"));
    EXPECT_TRUE(ErrorOf(container, foundation::TypeOf<std::string>).contains("No candidates for "));
    EXPECT_TRUE(ErrorOf(container, foundation::TypeOf<CycleA>).starts_with("CycleA --> CycleB --> CycleA\n"));
    EXPECT_TRUE(ErrorOf(container, foundation::TypeOf<INothing>).contains("No candidates")) << "usable after a cycle";
    EXPECT_THROW(container.For<Chooser>().WhenInjecting<std::string>().UseInstancesOfTypes({}), std::invalid_argument);
}

TEST(ContainerTest, WhatAComposerLeftEmpty) {
    DIContainer container(Types<StoreSystem, NeedsNothing>());
    EXPECT_EQ(container.Resolve(foundation::TypeOf<INothing>), nullptr);
    EXPECT_THROW(container.Resolve<INothing>(), std::logic_error);
    EXPECT_TRUE(
        ErrorOf(container, foundation::TypeOf<NeedsNothing>)
            .starts_with("1 Error in resolver:\nProductHavingNullError: StoreSystem is returning NULL when asked "
                         "for INothing. Check that it is initialized when constructed or built.\n"));
}

TEST(ContainerTest, ConstructorsMayNotAsk) {
    DIContainer container(Types<Impatient, OtherWallet>());
    asked = &container;
    EXPECT_TRUE(ErrorOf(container, foundation::TypeOf<INothing>).contains("Caught exception in Impatient"));
    EXPECT_EQ(container.Resolve<IWallet>().Name(), "other");
}

TEST(ContainerTest, ErrorsWaitForTheEndOfABatch) {
    DIContainer container(Types<Lonely, NeedsBroken, Breaks>());
    EXPECT_THROW(container.EndResolveBatch(), std::logic_error);
    container.BeginResolveBatch();
    EXPECT_THROW(container.BeginResolveBatch(), std::logic_error);
    EXPECT_EQ(container.Resolve(foundation::TypeOf<Lonely>), nullptr);
    EXPECT_EQ(container.Resolve(foundation::TypeOf<NeedsBroken>), nullptr);
    try {
        container.EndResolveBatch();
        ADD_FAILURE();
    } catch (const ResolveException& error) {
        EXPECT_TRUE(std::string(error.what()).starts_with("2 Errors in resolver:\n"));
        EXPECT_EQ(error.Errors.size(), 2u);
        EXPECT_EQ(container.Count(), 3u);
    }
}

namespace {

// A chain in which each class needs the one before; made by hand, since nobody wants to write 102 classes.
template <int I> struct Link {};
template <int I>
const engine::Parameter linkNeeds[] = {{"before", &engine::TypeOf<Link<I - 1>>, engine::Parameter::Form::Reference}};
template <int I>
const engine::Constructor linkMade[] = {{I > 1 ? std::span(linkNeeds<I>) : std::span<const engine::Parameter>(),
                                         [](void**, int) -> void* { return new Link<I>(); },
                                         [](void* link) { delete static_cast<Link<I>*>(link); }}};
template <int I>
const engine::types::Facts linkFacts{
    .type = &engine::TypeOf<Link<I>>, .fullName = "Link", .name = "Link", .constructors = linkMade<I>};

template <int... I> std::vector<const Type*> Chain(std::integer_sequence<int, I...>) {
    ((engine::TypeOf<Link<I + 1>>.facts = &linkFacts<I + 1>), ...);
    return {&engine::TypeOf<Link<I + 1>>...};
}

}  // namespace

TEST(ContainerTest, ChainsOfAHundredAndOne) {
    const auto chain = Chain(std::make_integer_sequence<int, 102>());
    DIContainer container(chain);
    EXPECT_EQ(ErrorOf(container, *chain[101]), "Dependency depth exceeded 100. Suspicious behavior.");
    EXPECT_EQ(ErrorOf(container, *chain[100]), "");
    EXPECT_EQ(container.Count(), 101u);
}
