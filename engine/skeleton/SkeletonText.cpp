#include "engine/assets/AssetSource.h"
#include "engine/base/Collections.h"
#include "engine/skeleton/Skeleton.h"

// Reads *.skeleton files; Skeleton.h shows their form. Words are separated by blanks; statements by line ends or ';',
// what stands in braces and brackets by line ends or ','.

namespace engine {

namespace {

class SkeletonText {
public:
    SkeletonText(std::string_view text, const std::string& file) : text(text), file(file) {}

    std::unique_ptr<SkeletonData> Read() {
        data->skins.push_back({"default"});
        Next();
        while (!word.empty()) {
            if (Take(";") || Take("\n")) continue;
            Statement();
        }
        if (data->bones.empty()) data->bones.push_back({"root"});
        for (auto& [slot, statement] : slotsWithoutBone) {
            const int bone = data->FindBone(data->slots[slot].name);
            data->slots[slot].bone = std::max(bone, 0);
        }
        for (auto& read : animations) Animation(read);
        return std::move(data);
    }

private:
    [[noreturn]] void Fail(const std::string& message) const {
        throw std::runtime_error(fmt::format("{}:{}: {}", file, line, message));
    }
    void PassOver(const std::string& unknown) {
        if (!AssetSource::PassesOver(unknown)) Fail(unknown);
        Next();
    }

    void Next() {
        if (word == "\n") ++line;
        while (place < text.size() && (text[place] == ' ' || text[place] == '\t' || text[place] == '\r')) ++place;
        if (place < text.size() && text[place] == '#' && (place + 1 == text.size() || !isxdigit(text[place + 1]))) {
            place = std::min(text.size(), text.find('\n', place));
        }
        const size_t start = place;
        if (place < text.size() && text[place] == '"') {
            place = std::min(text.size(), text.find('"', place + 1) + 1);
            if (place <= start) Fail("a text has no end");
        } else if (place < text.size()) {
            constexpr std::string_view marks = "\n;,{}[]=";
            ++place;
            if (!marks.contains(text[start]))
                while (place < text.size() && !isspace(static_cast<unsigned char>(text[place])) &&
                       !marks.contains(text[place]))
                    ++place;
        }
        word = text.substr(start, place - start);
    }
    bool Take(std::string_view wanted) {
        if (word != wanted) return false;
        Next();
        return true;
    }
    void Expect(std::string_view wanted) {
        if (!Take(wanted))
            Fail(fmt::format("expected '{}', found '{}'", wanted, word == "\n" ? "the line's end" : word));
    }
    bool IsEnd() const {
        return word.empty() || word == "\n" || word == ";" || word == "," || word == "}" || word == "]";
    }
    std::string Name() {
        if (IsEnd()) Fail("expected a name");
        const std::string name(word);
        Next();
        return name;
    }
    bool IsNumber() const {
        float number;
        return std::from_chars(word.data(), word.data() + word.size(), number).ptr == word.data() + word.size() &&
               !word.empty();
    }
    float Number() {
        float number = 0;
        if (!IsNumber()) Fail(fmt::format("expected a number, found '{}'", word == "\n" ? "the line's end" : word));
        std::from_chars(word.data(), word.data() + word.size(), number);
        Next();
        return number;
    }
    Vec2 Pair() {
        const float x = Number();
        return {x, Number()};
    }
    Color Tint() {
        const std::string text = Name();
        unsigned bits = 0;
        if ((text.size() != 7 && text.size() != 9) || text[0] != '#' ||
            std::from_chars(text.data() + 1, text.data() + text.size(), bits, 16).ptr != text.data() + text.size())
            Fail(fmt::format("expected a colour such as #FFCB2B, found '{}'", text));
        if (text.size() == 7) bits = bits << 8 | 0xFF;
        return {(bits >> 24) / 255.f, (bits >> 16 & 255) / 255.f, (bits >> 8 & 255) / 255.f, (bits & 255) / 255.f};
    }
    int BoneNamed(const std::string& name) {
        const int bone = data->FindBone(name);
        if (bone < 0) Fail(fmt::format("there is no bone '{}' above", name));
        return bone;
    }
    int SlotNamed(const std::string& name) {
        const int slot = data->FindSlot(name);
        if (slot < 0) Fail(fmt::format("there is no slot '{}' above", name));
        return slot;
    }

    void Statement() {
        const std::string first = Name();
        if (first == "atlas") {
            try {
                data->AddAtlas(Name());
            } catch (const std::exception& error) {
                Fail(error.what());
            }
        } else if (first == "scale") {
            data->scale = Number();
        } else if (first == "mix") {
            data->defaultMix = Number();
        } else if (first == "bone") {
            do BoneStatement();
            while (Take(","));
        } else if (first == "slot") {
            SlotStatement();
        } else if (first == "picture") {
            PictureStatement();
        } else if (first == "skin") {
            do SkinNamed(Name());
            while (Take(","));
        } else if (first == "ik") {
            IkStatement();
        } else {
            AnimationStatement(first);
        }
        if (!word.empty() && word != "\n" && word != ";") Fail(fmt::format("'{}' is not understood here", word));
    }

    void BoneStatement() {
        BoneData bone{Name()};
        if (data->FindBone(bone.name) >= 0) Fail(fmt::format("there is another bone '{}'", bone.name));
        bone.parent = data->bones.empty() ? -1 : 0;
        while (!IsEnd()) {
            if (Take("in"))
                bone.parent = BoneNamed(Name());
            else if (Take("at"))
                bone.position = Pair();
            else if (Take("turn"))
                bone.rotation = Number();
            else if (Take("size"))
                bone.scale = Pair();
            else if (Take("length"))
                bone.length = Number();
            else
                PassOver(fmt::format("bones have no '{}'", word));
        }
        data->bones.push_back(bone);
    }

    // What slots and pictures have in common.
    bool PictureWord(Attachment& picture) {
        if (Take("at"))
            picture.position = Pair();
        else if (Take("turn"))
            picture.rotation = Number();
        else if (Take("size"))
            picture.scale = Pair();
        else if (Take("of"))
            picture.sprite = Name();
        else
            return false;
        return true;
    }
    void AddPicture(Skin& skin, int slot, Attachment picture) {
        const std::string& sprite = picture.sprite.empty() ? picture.name : picture.sprite;
        if (!data->sprites.empty() && !data->sprites.contains(sprite))
            Fail(fmt::format("the atlas has no '{}'", sprite));
        skin.attachments[{slot, picture.name}] = std::make_shared<Attachment>(picture);
    }

    void SlotStatement() {
        SlotData slot{Name()};
        Attachment picture;
        bool hasBone = false;
        while (!IsEnd()) {
            if (Take("on"))
                slot.bone = BoneNamed(Name()), hasBone = true;
            else if (Take("shows"))
                slot.attachment = picture.name = Name();
            else if (Take("tint"))
                slot.color = Tint();
            else if (Take("additive"))
                slot.blend = SlotBlend::Additive;
            else if (Take("multiply"))
                slot.blend = SlotBlend::Multiply;
            else if (Take("screen"))
                slot.blend = SlotBlend::Screen;
            else if (!PictureWord(picture))
                PassOver(fmt::format("slots have no '{}'", word));
        }
        const int index = static_cast<int>(data->slots.size());
        if (!hasBone) slotsWithoutBone.emplace_back(index, 0);
        data->slots.push_back(slot);
        if (!picture.name.empty()) AddPicture(data->skins.front(), index, picture);
    }

    void PictureStatement() {
        Attachment picture;
        picture.name = Name();
        int slot = -1;
        size_t skin = 0;
        while (!IsEnd()) {
            if (Take("on"))
                slot = SlotNamed(Name());
            else if (Take("skin"))
                skin = SkinNamed(Name());
            else if (!PictureWord(picture))
                PassOver(fmt::format("pictures have no '{}'", word));
        }
        if (slot < 0) Fail("a picture needs a slot: on NAME");
        AddPicture(data->skins[skin], slot, picture);
    }

    size_t SkinNamed(const std::string& name) {
        if (auto* skin = data->FindSkin(name)) return skin - data->skins.data();
        data->skins.push_back({name});
        return data->skins.size() - 1;
    }

    void IkStatement() {
        IkData ik{Name()};
        while (word != "to" && !IsEnd()) ik.bones.push_back(BoneNamed(Name()));
        Expect("to");
        ik.target = BoneNamed(Name());
        while (!IsEnd()) {
            if (Take("mix"))
                ik.mix = Number();
            else if (Take("bend"))
                ik.bend = Number() < 0 ? -1 : 1;
            else
                PassOver(fmt::format("'{}' is not understood here", word));
        }
        if (ik.bones.empty() || ik.bones.size() > 2 ||
            (ik.bones.size() == 2 && data->bones[ik.bones[1]].parent != ik.bones[0]))
            Fail("it takes one bone, or a bone and its child");
        data->constraints.push_back(ik);
    }

    // Animations are read last, since they may come before the bones that they move.
    struct Place {
        std::string name;
        float duration;
        size_t place;
        int line;
    };
    void AnimationStatement(const std::string& name) {
        const float duration = Number();
        if (data->FindAnimation(name)) Fail(fmt::format("there is another animation '{}'", name));
        data->animations.push_back({name, duration});
        if (word != "{") return;
        animations.push_back({name, duration, place, line});
        while (word != "}") {
            if (word.empty()) Fail(fmt::format("'{}' has no end: }}", name));
            Next();
        }
        Next();
    }

    void Animation(const Place& from) {
        place = from.place;
        line = from.line;
        word = {};
        Next();
        std::vector<Timeline> timelines;
        Timeline events{Timeline::Kind::Event};
        while (word != "}") {
            if (Take("\n") || Take(",")) continue;
            const std::string name = Name();
            const size_t dot = name.rfind('.');
            if (word == "[" && dot != name.npos) {
                timelines.push_back(Keys(name.substr(0, dot), name.substr(dot + 1)));
                continue;
            }
            Timeline::Key key{Number()};
            key.event.name = name;
            if (Take("=")) {
                if (IsNumber()) {
                    key.event.real = Number();
                    key.event.number = static_cast<int>(key.event.real);
                } else {
                    key.event.text = Name();
                    if (key.event.text.starts_with('"'))
                        key.event.text = key.event.text.substr(1, key.event.text.size() - 2);
                }
            }
            if (!Contains(data->events, name, &SkeletonEvent::name)) data->events.push_back({name});
            events.keys.push_back(key);
        }
        if (!events.keys.empty()) timelines.push_back(events);
        auto& animation = *const_cast<SkeletonAnimation*>(data->FindAnimation(from.name));
        for (auto& timeline : timelines) {
            std::ranges::stable_sort(timeline.keys, {}, &Timeline::Key::time);
            if (timeline.keys.back().time > animation.duration)
                Fail(fmt::format("'{}' lasts {} s, and a key comes later", from.name, animation.duration));
        }
        animation.timelines = std::move(timelines);
    }

    Timeline Keys(const std::string& what, const std::string& how) {
        Timeline timeline;
        size_t count = 2;
        if (how == "turn")
            timeline.kind = Timeline::Kind::Rotate, count = 1;
        else if (how == "move")
            timeline.kind = Timeline::Kind::Translate;
        else if (how == "size")
            timeline.kind = Timeline::Kind::Scale;
        else if (how == "tint")
            timeline.kind = Timeline::Kind::Color;
        else if (how == "show")
            timeline.kind = Timeline::Kind::Attachment;
        else
            Fail(fmt::format("'{}' can't be animated; turn, move, size, tint and show can", how));
        const bool isOfSlot = timeline.kind == Timeline::Kind::Color || timeline.kind == Timeline::Kind::Attachment;
        timeline.index = isOfSlot ? SlotNamed(what) : BoneNamed(what);
        Expect("[");
        while (!Take("]")) {
            if (Take("\n") || Take(",")) continue;
            Timeline::Key key{Number()};
            if (timeline.kind == Timeline::Kind::Color) {
                const Color color = Tint();
                key.values = {color.r, color.g, color.b, color.a};
            } else if (timeline.kind == Timeline::Kind::Attachment) {
                key.attachment = Name();
                if (key.attachment == "-") key.attachment.clear();
            } else {
                for (size_t i = 0; i < count; ++i) key.values.push_back(Number());
            }
            key.ease.kind = Take("hold") ? Ease::Kind::Stepped : Take("even") ? Ease::Kind::Linear : Ease::Kind::Bezier;
            timeline.keys.push_back(key);
        }
        if (timeline.keys.empty()) Fail("expected keys");
        return timeline;
    }

    const std::string_view text;
    const std::string& file;
    size_t place = 0;
    int line = 1;
    std::string_view word;
    std::unique_ptr<SkeletonData> data = std::make_unique<SkeletonData>();
    std::vector<Place> animations;
    std::vector<std::pair<int, int>> slotsWithoutBone;
};

}  // namespace

std::unique_ptr<SkeletonData> SkeletonData::Parse(std::string_view text, const std::string& file) {
    return SkeletonText(text, file).Read();
}

}  // namespace engine
