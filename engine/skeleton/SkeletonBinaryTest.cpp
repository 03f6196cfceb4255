/*
 * Builds a small figure as bytes and reads it back, so no exported file is needed. The writer's
 * methods mirror the reader's and return the object, so that a chain of calls lists the fields in
 * file order. One figure serves all the tests, whole, with its skin moved, cut short or with a
 * byte changed; whoever changes it must adjust the numbers expected below.
 */
#include "engine/skeleton/Skeleton.h"

namespace engine {
namespace {

// Writes what the older drawing tool exports.
struct Bytes : std::string {
    Bytes& Number(uint32_t number) {
        // The cast keeps the lowest eight bits, seven of them the number's and the top one set as
        // the sign that more follows: 300 becomes AC 02.
        for (; number > 127; number >>= 7) push_back(static_cast<char>(number | 0x80));
        push_back(static_cast<char>(number));
        return *this;
    }
    Bytes& Text(std::string_view text) {
        // Counts bytes where the reader counts characters, so texts here must be plain ASCII.
        Number(text.empty() ? 0 : static_cast<uint32_t>(text.size()) + 1);
        append(text);
        return *this;
    }
    Bytes& Word(uint32_t word) {
        for (int shift : {24, 16, 8, 0}) push_back(static_cast<char>(word >> shift));
        return *this;
    }
    template <class... R> Bytes& Reals(R... reals) {
        (Word(std::bit_cast<uint32_t>(static_cast<float>(reals))), ...);
        return *this;
    }
    Bytes& Byte(int byte) {
        push_back(static_cast<char>(byte));
        return *this;
    }
};

Bytes Figure(std::string_view version = "3.3.07", bool hasDefaultSkin = true) {
    Bytes file;
    file.Text("hash").Text(version).Reals(100, 50).Byte(0);
    file.Number(2);  // bones
    // Place, scale, angle and length, then whether scale and rotation are inherited. Parent 0 is
    // none; the arm's 1 is the root.
    file.Text("root").Number(0).Reals(0, 0, 1, 1, 0, 0).Byte(1).Byte(1);
    file.Text("arm").Number(1).Reals(10, 20, 1, 1, 45, 30).Byte(1).Byte(0);
    file.Number(0);  // constraints
    file.Number(2);  // slots
    file.Text("back").Number(0).Word(0xFFFFFFFF).Text("").Number(0);
    file.Text("front").Number(1).Word(0xFF800040).Text("sleeve").Number(1);
    // Leaves the default skin empty and announces one other skin, whose content is what follows.
    // The count of other skins is thus already written and must not come again below.
    if (!hasDefaultSkin) file.Number(0).Number(1).Text("summer");
    file.Number(1).Number(1).Number(2);   // a skin: one slot, two attachments
    file.Text("label").Text("").Byte(4);  // of a type that is not known
    file.Text("sleeve").Text("").Byte(2).Text("pictures/sleeve");
    file.Number(6).Reals(0, 0, 1, 0, 1, 1);
    // Three corners of two bytes each: 0, 1, 2.
    file.Number(3).Byte(0).Byte(0).Byte(0).Byte(1).Byte(0).Byte(2);
    file.Number(6).Reals(0, 0, 8, 0, 8, 8).Word(0xFFFFFFFF).Number(3);
    if (hasDefaultSkin) file.Number(0);                          // other skins
    // The 6 is a signed number and reads as 3.
    file.Number(1).Text("Hello").Number(6).Reals(0.5).Text("");  // event
    file.Number(1).Text("Wave");
    // Type 0 is a scale, which slots don't have. Three keys are announced and none written, as the
    // reader expects of such a type.
    file.Number(1).Number(0).Number(1).Byte(0).Number(3);    // slots: a timeline that is not known
    file.Number(1).Number(1).Number(1).Byte(1).Number(2);    // the arm turns
    // Time and angle, the ease, then time and angle of the last key, which has no ease.
    file.Reals(0, 0).Byte(1).Reals(1.5, 90);                 // stepped
    file.Number(0);                                          // constraints
    // The skin's index is 0 in both variants: the default skin, or "summer" where the default one
    // is empty.
    file.Number(1).Number(0).Number(1).Number(1).Number(1);  // the sleeve bends
    // One key at time 0 that moves two values from the third on, by 1 and 2.
    file.Text("sleeve").Number(1).Reals(0).Number(2).Number(2).Reals(1, 2);
    // Slot 0 moves up by one; the time comes last.
    file.Number(1).Number(1).Number(0).Number(1).Reals(0.2);  // the back slot comes in front
    // The signed 3 is -2, and the 1 says that a text of its own follows.
    file.Number(1).Reals(0.7).Number(0).Number(3).Reals(0).Byte(1).Text("Bye");
    return file;
}

TEST(SkeletonBinary, ReadsAFigure) {
    const auto figure = SkeletonData::ReadBinary(Figure(), "Figure.skel", 2);
    ASSERT_EQ(figure->bones.size(), 2u);
    EXPECT_EQ(figure->bones[1].position, Vec2(20, 40));
    EXPECT_FALSE(figure->bones[1].inheritsRotation);
    EXPECT_EQ(figure->slots[1].blend, SlotBlend::Additive);
    EXPECT_NEAR(figure->slots[1].color.g, 128 / 255.0f, 1e-5f);
    auto* sleeve = figure->skins[0].Find(1, "sleeve");
    ASSERT_TRUE(sleeve);
    EXPECT_EQ(sleeve->sprite, "pictures/sleeve");
    // The unknown type is left out, while the sleeve after it is still read from the right byte.
    EXPECT_FALSE(figure->skins[0].Find(1, "label"));
    EXPECT_EQ(sleeve->vertices, (std::vector<float>{0, 0, 16, 0, 16, 16}));
    EXPECT_EQ(figure->events[0].number, 3);

    auto* wave = figure->FindAnimation("Wave");
    ASSERT_TRUE(wave);
    EXPECT_EQ(wave->duration, 1.5f);
    // The arm, the sleeve, the drawing order and the event; the slot timeline without keys is
    // gone, so the arm's comes first.
    ASSERT_EQ(wave->timelines.size(), 4u);
    EXPECT_EQ(wave->timelines[0].keys[0].ease.kind, Ease::Kind::Stepped);
    // The third and fourth values were 16 and 0 after scaling; the offsets 1 and 2 are scaled by 2
    // as well and add 2 and 4.
    EXPECT_EQ(wave->timelines[1].keys[0].values, (std::vector<float>{0, 0, 18, 4, 16, 16}));
    EXPECT_EQ(wave->timelines[2].keys[0].order, (std::vector<int>{1, 0}));
    EXPECT_EQ(wave->timelines[3].keys[0].event.number, -2);
    EXPECT_EQ(wave->timelines[3].keys[0].event.text, "Bye") << "the last bytes of the file";
}

// An empty default skin has no number, and the next one has its.
TEST(SkeletonBinary, FindsWhatBendsWhereThereIsNoDefaultSkin) {
    const auto figure = SkeletonData::ReadBinary(Figure("3.3.07", false), "Figure.skel");
    auto* sleeve = figure->FindSkin("summer")->Find(1, "sleeve");
    ASSERT_TRUE(sleeve);
    // Compares addresses: the timeline must refer to the very attachment in the skin, not to an
    // equal one.
    EXPECT_EQ(figure->FindAnimation("Wave")->timelines[1].deformed, sleeve);
}

TEST(SkeletonBinary, RefusesOtherVersionsAndDamage) {
    for (const char* version : {"3.4.02", "2.1.27", "4.0", ""})
        EXPECT_THROW(SkeletonData::ReadBinary(Figure(version), "F"), std::runtime_error) << version;
    // Without a minor number it counts as 3.0.
    EXPECT_NO_THROW(SkeletonData::ReadBinary(Figure("3"), "F"));
    const Bytes whole = Figure();
    // The last value ends with the last byte, so any shorter piece must fail.
    for (size_t length = 0; length < whole.size(); ++length)
        EXPECT_THROW(SkeletonData::ReadBinary(std::string_view(whole).substr(0, length), "F"), std::runtime_error);
    // Whatever a byte is changed to, it ends with a figure or an error.
    for (size_t place = 0; place < whole.size(); ++place)
        for (int value : {0, 1, 0x7F, 0x80, 0xFF}) {
            // A fresh copy, so that one byte at a time differs from the whole figure.
            Bytes damaged = whole;
            damaged[place] = static_cast<char>(value);
            try {
                // The figure itself doesn't matter here. An exception of another kind is not
                // caught and fails the test.
                SkeletonData::ReadBinary(damaged, "F");
            } catch (const std::runtime_error&) {
            }
        }
}

}  // namespace
}  // namespace engine
