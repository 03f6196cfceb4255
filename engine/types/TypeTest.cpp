/*
 * Checks the run-time type tables against small classes made for the purpose: lookup by name,
 * reading and writing of members, casts, and calls through untyped addresses. Arguments and
 * results travel as void pointers, so a test keeps the real values in locals and passes where they
 * are. The functions and the constructor at the top and between the tests are the bodies of what
 * the test header declares; the tables call them.
 */
#include "engine/types/Type.h"

#include "engine/types/TypeTestTypes.h"

using namespace engine;
using namespace testtypes;

int testtypes::Double(int number) { return 2 * number; }

// The length adds up its parts, so that a lost argument shows: "abc", "de" and a call that adds
// one give 3 + 2 + 101 = 106. A null call counts as 0, but the text must not be null, since strlen
// reads it.
Awkward::Awkward(std::string&& moved, const char* text, std::function<void()>, std::unique_ptr<Purse> owned,
                 const std::vector<int>&, int (*call)(int), std::span<const int>, std::initializer_list<int>)
    : owned(std::move(owned)), length(std::string(std::move(moved)).size() + strlen(text) + (call ? call(100) : 0)) {}

TEST(TypeTest, ClassesAreKnownWithoutRegistration) {
    const Type* type = Type::FindByName("testtypes::Wallet");
    ASSERT_EQ(type, &TypeOf<Wallet>);
    EXPECT_EQ(Type::FindByName("Wallet"), type);
    EXPECT_EQ(Type::FindByName("Pocketbook"), type);
    EXPECT_EQ(type->Namespace(), "testtypes");
    EXPECT_EQ(type->Find("BoardComponent")->Number(), 34);
    EXPECT_EQ(type->Find("JsonType")->Text(), "wallet");
    EXPECT_EQ(TypeOf<std::vector<Phase>>.Name(), "std::vector<testtypes::Phase>") << "also without a table";
    // The interface itself is missing from the expected list: it is abstract and can't be made.
    EXPECT_EQ(Type::Implementing(TypeOf<IWallet>), std::vector{type});
    EXPECT_TRUE(TypeOf<IWallet>.IsAbstract());
    EXPECT_EQ(TypeOf<Phase>.ValueOf("Late"), -7);
    EXPECT_EQ(TypeOf<Phase>.NameOf(2), "Early");
    EXPECT_EQ(TypeOf<Phase>.NameOf(3), "");
}

int testtypes::inner::Count(const Purse& purse) { return static_cast<int>(purse.Notes.size()); }

TEST(TypeTest, AShortNameIsLookedUpAmongTheTypesOfItsMark) {
    EXPECT_EQ(Type::FindByName("Purse", "Record"), &TypeOf<inner::Purse>);
    EXPECT_EQ(Type::FindByName("testtypes::Purse"), &TypeOf<Purse>);
    // A full name doesn't outweigh the mark: this Purse exists but is no Record, so nothing is
    // found.
    EXPECT_EQ(Type::FindByName("testtypes::Purse", "Record"), nullptr);
    try {
        Type::FindByName("Purse");
        ADD_FAILURE();
    } catch (const std::logic_error& error) {
        EXPECT_STREQ(error.what(), "'Purse' may be testtypes::Purse or testtypes::inner::Purse: name it in full");
    }
}

TEST(TypeTest, MembersAreReadAndWrittenBasesFirst) {
    Wallet wallet(5);
    std::string keys;
    for (const Member* member : TypeOf<Wallet>.Members())
        if (auto* key = member->Find("Key")) keys += std::string(key->Text()) + " ";
    // Members without a key, such as notMarkedButPublic, add nothing here. The private coins is
    // listed, since its mark counts and not its access.
    EXPECT_EQ(keys, "kept n p list map c ");

    // Notes is declared in the base Purse, so its address is asked of Wallet's type, which is
    // given the whole object.
    auto& notes = *TypeOf<Wallet>.FindMember("Notes");
    *static_cast<int*>(TypeOf<Wallet>.MemberAddress(&wallet, notes)) = 8;
    EXPECT_EQ(wallet.Notes, 8);

    // A property has no address. Its getter returns by value, so Read hands the value to a
    // callback, and the pointer is good only within it.
    auto& phase = *TypeOf<Wallet>.FindMember("GetPhase");
    Phase late = Phase::Late;
    phase.Write(&wallet, &late);
    phase.Read(&wallet, [](const void* value) { EXPECT_EQ(*static_cast<const Phase*>(value), Phase::Late); });

    auto& list = *TypeOf<Wallet>.FindMember("Purses");
    EXPECT_EQ(list.type->GetKind(), Type::Kind::List);
    EXPECT_EQ(list.type->Element().GetKind(), Type::Kind::Optional);
    EXPECT_EQ(&list.type->Element().Element(), &TypeOf<Purse>);
    EXPECT_EQ(TypeOf<Wallet>.FindMember("coins")->access, Access::Private);
}

TEST(TypeTest, ObjectsAreMadeCastAndCalled) {
    // One number serves three calls: the wallet starts with 9, Add makes it 9 + 9 = 18, and Double
    // gives 2 * 9 = 18.
    int coins = 9;
    void* arguments[] = {&coins};
    auto& constructor = TypeOf<Wallet>.Constructors().front();
    EXPECT_EQ(constructor.parameters[0].name, "coins");
    EXPECT_TRUE(constructor.parameters[0].isOptional);
    std::unique_ptr<Wallet> wallet(static_cast<Wallet*>(constructor.make(arguments, 1)));
    IWallet& asInterface = *wallet;
    EXPECT_EQ(&Type::Of(asInterface), &TypeOf<Wallet>);
    EXPECT_EQ(TypeOf<Wallet>.Cast(Type::Whole(asInterface), TypeOf<IWallet>), &asInterface);
    EXPECT_EQ(TypeOf<Wallet>.Cast(wallet.get(), TypeOf<Phase>), nullptr);

    TypeOf<Wallet>.Functions()[0].call(wallet.get(), arguments, nullptr);
    EXPECT_EQ(wallet->Coins(), 18);

    std::string title = "rich";
    // A reference in Needs is passed as the address of what it refers to, here the IWallet part
    // and not the Wallet pointer.
    void* needs[] = {&asInterface, &title};
    auto& composer = TypeOf<Composer>.Constructors().front();
    EXPECT_TRUE(composer.fromNeeds);
    EXPECT_EQ(composer.parameters[1].name, "title");
    std::unique_ptr<Composer> made(static_cast<Composer*>(composer.make(needs, 2)));
    EXPECT_EQ(made->Sum, 18);
    // The caller's string must survive the call, so it may not be moved from.
    EXPECT_EQ(title, "rich");

    int result = 0;
    // inner::Count bears the same mark; front() is Double only as long as that one is listed
    // first.
    Type::FunctionsMarked("Command").front()->call(nullptr, arguments, &result);
    EXPECT_EQ(result, 18);
    const auto& ofNoWallet = TypeOf<Wallet>.Functions()[1];
    EXPECT_TRUE(ofNoWallet.Find("Static"));
    ofNoWallet.call(nullptr, nullptr, &result);
    EXPECT_EQ(result, 99);
}

TEST(TypeTest, ConstructorsWithUnusualParameters) {
    std::string moved = "abc";
    char text[] = "de";
    std::function<void()> run;
    auto owned = std::make_unique<Purse>();
    std::vector<int> list;
    int (*call)(int) = [](int number) { return number + 1; };
    // The text goes in as the address of its characters, while the function pointer goes in as the
    // address of the variable. Six of eight parameters are given; the last two take their
    // defaults.
    void* arguments[] = {&moved, text, &run, &owned, &list, &call};
    std::unique_ptr<Awkward> made(static_cast<Awkward*>(TypeOf<Awkward>.Constructors().front().make(arguments, 6)));
    EXPECT_EQ(made->length, 106u);
    EXPECT_TRUE(made->owned);
}
