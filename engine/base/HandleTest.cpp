/*
 * Checks that handles read as none once their thing is destroyed or forgotten, also those to one
 * of its interfaces.
 */
#include "engine/base/Handle.h"

using namespace engine;

namespace {
struct INamed {
    virtual ~INamed() = default;
    virtual int Number() = 0;
};
// INamed knows nothing of Tracked, so a handle to it has to find the slot by dynamic_cast.
struct Thing : Tracked, INamed {
    int Number() override { return 5; }
};
}  // namespace

TEST(HandleTest, ReadsAsNoneAfterTheThingHasGone) {
    auto thing = std::make_unique<Thing>();
    Handle<Thing> handle = thing.get();
    Handle<INamed> named = handle;
    std::unordered_map<Handle<Thing>, int> map{{handle, 1}};
    EXPECT_EQ(named->Number(), 5);
    // The local two and the key in the map.
    EXPECT_EQ(thing->HandleCount(), 3);

    thing.reset();
    EXPECT_FALSE(handle);
    EXPECT_EQ(named, nullptr);
#ifndef NDEBUG
    try {
        named->Number();
        ADD_FAILURE();
    } catch (const std::logic_error& error) {
        EXPECT_TRUE(std::string_view(error.what()).contains("INamed")) << error.what();
    }
#endif
    // The key is still found because its hash comes from the slot, which its handles keep alive.
    EXPECT_EQ(map.erase(handle), 1u);
}

TEST(HandleTest, AThingMayBeForgottenLongBeforeItGoes) {
    auto thing = std::make_unique<Thing>();
    {
        Handle<Thing> handle = thing.get();
        thing->Forget();
        EXPECT_FALSE(handle);
    }
    thing.reset();
}
