/*
 * Decodes the bytes in a single pass from front to back: header, bones, constraints, slots, skins,
 * events, animations. Small readers of numbers, texts and lists advance one shared position, so a
 * field that is not wanted must still be read, or whatever follows is misread. The order also
 * carries the checks: an index is compared with a list that an earlier section has filled. Two
 * facts learnt on the way, whether drawing details are present and whether the default skin has a
 * number, decide how later parts are read. A failure throws, and the half-built figure goes with
 * the reader.
 */
#include "engine/skeleton/Skeleton.h"

// Reads figures that an older drawing tool has exported as bytes, versions 3.0 to 3.3. All numbers in the file are
// checked: a damaged one is refused with the place at which it stops making sense.

namespace engine {

namespace {

// Good for one file and one Read, which moves the data out. It keeps a view of the bytes and a
// reference to the file name, so both must outlive it.
class SkeletonBinary {
public:
    SkeletonBinary(std::string_view bytes, const std::string& file, float scale)
        : bytes(bytes), file(file), scale(scale) {}

    std::unique_ptr<SkeletonData> Read() {
        Text();  // a hash of the drawing
        const std::string version = Text();
        if (!IsSupported(version)) Fail("version '" + version + "' is not supported");
        Real(), Real();  // width and height
        hasDetails = Byte();
        if (hasDetails) Text();  // where the pictures lay

        ForEach([&] { Bone(); });
        ForEach([&] { Constraint(); });
        ForEach([&] { Slot(); });
        data->skins.push_back({"default"});
        // Our default skin stands at index 0 even if the file's is empty; the result tells whether
        // the file's own numbering includes it, which the deform timelines need.
        countsDefaultSkin = ReadSkin(data->skins.front());
        ForEach([&] {
            data->skins.push_back({Text()});
            ReadSkin(data->skins.back());
        });
        ForEach([&] {
            // Braces evaluate from left to right, so the name is read before the number.
            SkeletonEvent event{Text(), Signed()};
            event.real = Real();
            event.text = Text();
            data->events.push_back(std::move(event));
        });
        ForEach([&] { Animation(); });
        return std::move(data);
    }

private:
    // The values are compared with the type byte in the file, for slots and bones alike, so their
    // order must not change.
    enum { ScaleLine, RotateLine, TranslateLine, AttachmentLine, ColorLine, FlipXLine, FlipYLine };

    static bool IsSupported(const std::string& version) {
        // What sscanf can't read stays 0: an empty version is 0.0 and refused, "3" counts as 3.0
        // and passes, "3.3.07" gives 3 and 3.
        int major = 0, minor = 0;
        std::sscanf(version.c_str(), "%d.%d", &major, &minor);
        return major == 3 && minor <= 3;
    }

    // ---- Values ----

    [[noreturn]] void Fail(const std::string& message) const {
        // The position has already moved past the value that was refused, so the message names the
        // byte after it.
        throw std::runtime_error(fmt::format("{}: {} at byte {}", file, message, place));
    }
    uint8_t Byte() {
        if (place >= bytes.size()) Fail("the file ends too early");
        return static_cast<uint8_t>(bytes[place++]);
    }
    uint32_t Word() {
        uint32_t word = 0;
        // The highest byte comes first: 3F 80 00 00 gives 0x3F800000, which Real turns into 1.
        for (int i = 0; i < 4; ++i) word = word << 8 | Byte();
        return word;
    }
    float Real() {
        const float real = std::bit_cast<float>(Word());
        // Besides infinity this keeps out NaN, which would slip through range checks such as those
        // in Weights, as all its comparisons are false.
        if (!std::isfinite(real)) Fail("a number is none");
        return real;
    }
    float Length() { return Real() * scale; }
    Vec2 Place() {
        const float x = Length();
        return {x, Length()};
    }
    uint32_t Number() {
        uint32_t number = 0;
        // Seven bits to a byte, the lowest first, and a set top bit announces another byte: AC 02
        // is 0x2C + (2 << 7) = 300. The fifth byte is the last whatever its top bit says, and only
        // its lower four bits still fit.
        for (int shift = 0; shift < 35; shift += 7) {
            const uint8_t byte = Byte();
            number |= static_cast<uint32_t>(shift < 28 ? byte & 0x7F : byte) << shift;
            if (shift == 28 || !(byte & 0x80)) break;
        }
        return number;
    }
    int Signed() {
        const uint32_t number = Number();
        // The sign sits in the lowest bit, so that small negative numbers stay short: 6 is 3, and
        // 3 is 1 with all bits inverted, -2.
        return static_cast<int>(number >> 1 ^ -(number & 1));
    }
    // Every entry takes a byte at least, so no count exceeds what is left of the file.
    size_t Count() {
        const uint32_t count = Number();
        // The position never passes the end, so the subtraction can't wrap. The limit also keeps
        // the memory that Reals allocates in proportion to the file.
        if (count > bytes.size() - place) Fail(fmt::format("a list can't have {} entries", count));
        return count;
    }
    template <class List> int Index(const List& list) {
        const uint32_t index = Number();
        // An empty list refuses any index, as no unsigned number is below 0.
        if (index >= list.size()) Fail(fmt::format("{} is out of range", index));
        return static_cast<int>(index);
    }
    // Both 0 and 1 give an empty text. The length needs no check of its own: if it is too large,
    // Byte fails at the end of the file.
    std::string Text() {
        std::string text;
        for (uint32_t characters = Number(); characters > 1; --characters) {  // one more than there are
            const uint8_t lead = Byte();
            text += static_cast<char>(lead);
            // The length counts characters, not bytes, so the lead byte must tell how many more
            // belong to it: two from E0 to EF, one from C0 to DF, otherwise none. C3 A9 is thus
            // one character.
            for (int more = lead >= 0xE0 && lead < 0xF0 ? 2 : lead >= 0xC0 && lead < 0xE0 ? 1 : 0; more > 0; --more)
                text += static_cast<char>(Byte());
        }
        return text;
    }
    Color Tint() {
        const uint32_t color = Word();
        const auto part = [color](int shift) { return static_cast<float>(color >> shift & 0xFF) / 255; };
        return {part(24), part(16), part(8), part(0)};
    }
    std::vector<float> Reals(float factor) {
        std::vector<float> reals(Count());
        for (float& real : reals) real = Real() * factor;
        return reals;
    }
    template <class F> void ForEach(F read) {
        for (size_t count = Count(); count > 0; --count) read();
    }

    // ---- What a figure is made of ----

    void Bone() {
        BoneData bone{Text()};
        // Stored with one added, so that 0 means no parent and becomes -1. This bone is not in the
        // list yet, hence the largest number allowed is the bone just before it; a bone can be
        // neither its own parent nor an ancestor of an earlier one.
        const uint32_t parent = Number();
        if (parent > data->bones.size()) Fail("a bone's parent comes after it");
        bone.parent = static_cast<int>(parent) - 1;
        bone.position = Place();
        bone.scale.x = Real();
        bone.scale.y = Real();
        bone.rotation = Real();
        bone.length = Length();
        bone.inheritsScale = Byte();
        bone.inheritsRotation = Byte();
        if (hasDetails) Word();  // a colour for the drawing tool
        data->bones.push_back(std::move(bone));
    }

    void Constraint() {
        IkData ik{Text()};
        ForEach([&] { ik.bones.push_back(Index(data->bones)); });
        if (ik.bones.empty() || ik.bones.size() > 2) Fail("a constraint needs one or two bones");
        ik.target = Index(data->bones);
        ik.mix = Real();
        // The byte is signed: FF has to become -1, not 255.
        ik.bend = static_cast<int8_t>(Byte());
        data->constraints.push_back(std::move(ik));
    }

    void Slot() {
        SlotData slot{Text(), Index(data->bones)};
        slot.color = Tint();
        slot.attachment = Text();
        // Larger numbers become Screen, so the cast can't yield a value outside the enumeration.
        slot.blend = static_cast<SlotBlend>(std::min(Number(), 3u));
        data->slots.push_back(std::move(slot));
    }

    // False: it is none.
    bool ReadSkin(Skin& skin) {
        const size_t slots = Count();
        for (size_t i = 0; i < slots; ++i) {
            const int slot = Index(data->slots);
            ForEach([&] {
                const std::string key = Text();
                // Filed under the key, by which slots and timelines ask for it, not under the name
                // of its picture. If a key comes twice for a slot, the later one stays.
                if (auto attachment = ReadAttachment(key)) skin.attachments[{slot, key}] = std::move(attachment);
            });
        }
        // Slots listed are what counts, even if all their attachments were of unknown types and
        // dropped.
        return slots > 0;
    }

    // None of a type that is not known: it has nothing more.
    std::shared_ptr<Attachment> ReadAttachment(const std::string& key) {
        auto attachment = std::make_shared<Attachment>();
        const std::string name = Text();
        attachment->name = key;
        // The sprite is the first of these that is not empty: the path read further down, the
        // name, the key.
        attachment->sprite = name.empty() ? key : name;
        // 0 is a region, 1 a box, 2 a mesh and 3 a weighted mesh. A box has no path, so it must be
        // dealt with before the path is read.
        const uint8_t type = Byte();
        if (type == 1) {
            attachment->kind = Attachment::Kind::BoundingBox;
            attachment->vertices = Reals(scale);
            return attachment;
        }
        if (type > 3) return nullptr;
        if (const std::string path = Text(); !path.empty()) attachment->sprite = path;
        if (type == 0) {
            attachment->position = Place();
            attachment->scale.x = Real();
            attachment->scale.y = Real();
            attachment->rotation = Real();
            attachment->size = Place();
            attachment->color = Tint();
            return attachment;
        }
        attachment->kind = Attachment::Kind::Mesh;
        attachment->uvs = Reals(1);
        const size_t corners = attachment->uvs.size() / 2;
        ForEach([&] {
            // High byte first. Two statements, because the operands of | may be evaluated in
            // either order, which could swap the bytes.
            const int corner = Byte() << 8;
            attachment->triangles.push_back(static_cast<uint16_t>(corner | Byte()));
            // Checked here, so that a triangle can be looked up in the uvs without going beyond
            // them.
            if (attachment->triangles.back() >= corners) Fail("a triangle has a corner too many");
        });
        if (type == 2) {
            attachment->vertices = Reals(scale);
            if (attachment->vertices.size() != attachment->uvs.size()) Fail("a mesh has corners without a place");
        } else {
            Weights(*attachment, corners);
        }
        attachment->color = Tint();
        attachment->hullLength = static_cast<int>(Number() * 2);
        // Nothing of this is kept, but it has to be stepped over to reach the next attachment.
        if (hasDetails) {
            ForEach([&] { Number(); });  // edges
            Place();
        }
        return attachment;
    }

    // For each corner a number of bones, then for each of them its index, a place and a weight: all as reals.
    void Weights(Attachment& mesh, size_t corners) {
        Number();  // of reals; the corners say the same
        for (size_t corner = 0; corner < corners; ++corner) {
            const float bones = Real();
            // The upper limit also keeps the cast to int in range. Fractions are cut off: 2.7
            // means two bones.
            if (bones < 1 || bones > 100) Fail("a corner hangs on no bone");
            mesh.bones.push_back(static_cast<int>(bones));
            for (int i = 0; i < static_cast<int>(bones); ++i) {
                const float bone = Real();
                if (bone < 0 || bone >= static_cast<float>(data->bones.size())) Fail("a corner hangs on no bone");
                mesh.bones.push_back(static_cast<int>(bone));
                const Vec2 at = Place();
                // The place has been scaled, the weight must not be. A corner on two bones thus
                // adds three entries to `bones`, the number and two indices, and six to
                // `vertices`.
                mesh.vertices.insert(mesh.vertices.end(), {at.x, at.y, Real()});
            }
        }
    }

    // ---- Animations ----

    void Animation() {
        SkeletonAnimation animation{Text()};
        const auto add = [&](Timeline timeline) {
            // Types that are not shown arrive here without keys and are dropped, which also means
            // that back() below has a key to return.
            if (timeline.keys.empty()) return;
            // The timeline that ends last sets the duration.
            animation.duration = std::max(animation.duration, timeline.keys.back().time);
            animation.timelines.push_back(std::move(timeline));
        };
        ForEach([&] {
            const int slot = Index(data->slots);
            ForEach([&] { add(SlotTimeline(slot)); });
        });
        ForEach([&] {
            const int bone = Index(data->bones);
            ForEach([&] { add(BoneTimeline(bone)); });
        });
        ForEach([&] {
            const int constraint = Index(data->constraints);
            add(Eased(Timeline::Kind::Ik, constraint, [this](auto& key) {
                const float mix = Real();
                // As in Constraint, the bend is a signed byte; it goes through int8_t before it
                // becomes a float.
                key.values = {mix, static_cast<float>(static_cast<int8_t>(Byte()))};
            }));
        });
        ForEach([&] {
            // If the file's default skin is empty, its numbers start with the next skin. Leaving
            // out our own first one makes index 0 mean skins[1], and Index checks against the
            // shortened list.
            const auto skins = std::span(data->skins).subspan(countsDefaultSkin ? 0 : 1);
            const Skin& skin = skins[static_cast<size_t>(Index(skins))];
            ForEach([&] {
                const int slot = Index(data->slots);
                ForEach([&] { add(DeformTimeline(skin, slot)); });
            });
        });
        add(Keys(Timeline::Kind::DrawOrder, 0, [this](auto& key) {
            // Here the time comes after the content, unlike in the other timelines.
            key.order = DrawOrder();
            key.time = Real();
        }));
        add(Keys(Timeline::Kind::Event, 0, [this](auto& key) {
            key.time = Real();
            // Starts as a copy of the event's definition; number and real are then replaced, the
            // text only if the flag is set.
            key.event = data->events[static_cast<size_t>(Index(data->events))];
            key.event.number = Signed();
            key.event.real = Real();
            if (Byte()) key.event.text = Text();
        }));
        data->animations.push_back(std::move(animation));
    }

    template <class F> Timeline Keys(Timeline::Kind kind, int index, F read) {
        Timeline timeline{kind, index};
        ForEach([&] { read(timeline.keys.emplace_back()); });
        return timeline;
    }
    // Each key with its time first, and but for the last one with the way to the next.
    template <class F> Timeline Eased(Timeline::Kind kind, int index, F read) {
        Timeline timeline{kind, index};
        for (size_t left = Count(); left > 0; --left) {
            auto& key = timeline.keys.emplace_back();
            key.time = Real();
            read(key);
            // No ease follows the last key; reading one would swallow the first byte of what comes
            // next.
            if (left == 1) break;
            switch (Byte()) {
                case 1:
                    key.ease.kind = Ease::Kind::Stepped;
                    break;
                case 2:
                    // Sets x1 along with the kind; the other three follow in the order of the
                    // file. Any other byte than 1 or 2 leaves the ease linear and has no more
                    // data.
                    key.ease = {Ease::Kind::Bezier, Real()};
                    key.ease.y1 = Real();
                    key.ease.x2 = Real();
                    key.ease.y2 = Real();
                    break;
                default:
                    break;
            }
        }
        return timeline;
    }

    // It says how many keys it would have, and has none.
    Timeline OfOtherType() {
        // Read to step over it; the empty timeline is then dropped by `add`.
        Number();
        return {};
    }

    Timeline SlotTimeline(int slot) {
        const uint8_t type = Byte();
        if (type == AttachmentLine)
            return Keys(Timeline::Kind::Attachment, slot, [this](auto& key) {
                key.time = Real();
                key.attachment = Text();
            });
        if (type != ColorLine) return OfOtherType();
        return Eased(Timeline::Kind::Color, slot, [this](auto& key) {
            const Color color = Tint();
            key.values = {color.r, color.g, color.b, color.a};
        });
    }

    Timeline BoneTimeline(int bone) {
        const uint8_t type = Byte();
        if (type == RotateLine)
            return Eased(Timeline::Kind::Rotate, bone, [this](auto& key) { key.values = {Real()}; });
        if (type == TranslateLine || type == ScaleLine) {
            // Movements are lengths and follow the figure's scale; scales are mere factors.
            const float factor = type == TranslateLine ? scale : 1;
            return Eased(type == TranslateLine ? Timeline::Kind::Translate : Timeline::Kind::Scale, bone,
                         [this, factor](auto& key) {
                             const float x = Real() * factor;
                             key.values = {x, Real() * factor};
                         });
        }
        if (type != FlipXLine && type != FlipYLine) return OfOtherType();
        // One real and one byte for each key, with no ease in between.
        ForEach([&] { Real(), Byte(); });  // flips are not shown any more
        return {};
    }

    Timeline DeformTimeline(const Skin& skin, int slot) {
        const std::string name = Text();
        // Looks in this skin alone, without falling back on the default one.
        const auto found = skin.attachments.find({slot, name});
        if (found == skin.attachments.end()) Fail("nothing called '" + name + "' can be deformed");
        const Attachment& attachment = *found->second;
        const bool isMesh = attachment.kind == Attachment::Kind::Mesh;
        Timeline timeline = Eased(Timeline::Kind::Deform, slot, [&](auto& key) {
            // A mesh's key starts as a copy of its own vertices, and the file's offsets are added
            // to that, so it holds whole places.
            key.values = isMesh ? attachment.vertices : std::vector<float>(attachment.vertices.size());
            const size_t count = Count();
            // With nothing moved, not even a start is written, and the key keeps its initial
            // values.
            if (count == 0) return;
            const size_t start = Number();
            // The start is compared first, so the subtraction after it can't wrap.
            if (start > key.values.size() || count > key.values.size() - start) Fail("more is moved than there is");
            for (size_t i = start; i < start + count; ++i) key.values[i] += Real() * scale;
        });
        // Points into the skin's shared attachment, which stays where it is when the list of skins
        // or the figure's owner moves.
        timeline.deformed = &attachment;
        return timeline;
    }

    // The file names the slots that move and by how far; the rest fill the gaps in their old
    // order. Of four slots, 0 moved by 2 takes place 2, and 1, 2, 3 go to the free places 0, 1, 3,
    // which gives 1, 2, 0, 3. If nothing moves, the result is the plain sequence.
    std::vector<int> DrawOrder() {
        const size_t moved = Count(), slots = data->slots.size();
        std::vector<int> order(slots, -1), unchanged;
        size_t next = 0;
        for (size_t i = 0; i < moved; ++i) {
            const auto slot = static_cast<size_t>(Index(data->slots));
            // Slots must come in ascending order, as those passed over on the way are noted as
            // unchanged.
            if (slot < next) Fail("a slot moves twice");
            while (next < slot) unchanged.push_back(static_cast<int>(next++));
            // `next` equals the slot here. A move backwards is stored as a 32-bit two's complement
            // number; the cast to int32_t extends its sign, and the sum wraps round to the right
            // place. One below 0 becomes huge and fails the next check.
            const size_t to = next++ + static_cast<size_t>(static_cast<int32_t>(Number()));
            if (to >= slots || order[to] != -1) Fail("a slot moves out of the figure");
            order[to] = static_cast<int>(slot);
        }
        while (next < slots) unchanged.push_back(static_cast<int>(next++));
        // Each moved slot has taken a place of its own, so there are exactly as many gaps as
        // unchanged slots.
        for (auto free = unchanged.begin(); int& place : order)
            if (place == -1) place = *free++;
        return order;
    }

    const std::string_view bytes;
    const std::string& file;
    const float scale;
    // Moved on by Byte alone, through which all reading goes.
    size_t place = 0;
    bool hasDetails = false, countsDefaultSkin = false;
    std::unique_ptr<SkeletonData> data = std::make_unique<SkeletonData>();
};

}  // namespace

std::unique_ptr<SkeletonData> SkeletonData::ReadBinary(std::string_view bytes, const std::string& file, float scale) {
    // The reader lives until the end of this statement, well within the life of both arguments.
    return SkeletonBinary(bytes, file, scale).Read();
}

}  // namespace engine
