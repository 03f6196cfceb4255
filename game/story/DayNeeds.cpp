/*
 * Collects what a task asks of the game, and checks whether this game has it. AddNeeds walks a
 * task's JSON along the reflected types and notes words for classes, fields and enumeration
 * values, and the names of assets. AreKnown goes the other way and looks such words up with
 * IsKnown, the assets with IsInGame. Both ways share FindField and HeldBy, so a word is read by
 * the rules by which it was written.
 */
#include "game/story/DayNeeds.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "game/content/StreamingAsset.h"

namespace story {

using engine::Member;

namespace {

// A field also answers to the texts in its FIELD arguments, so content written with such a key
// still finds it.
const Member* FindField(const Type& type, std::string_view key) {
    for (auto* member : type.Members()) {
        auto* field = member->Find("Field");
        if (field && (member->name == key ||
                      std::ranges::any_of(field->arguments, [&](auto& former) { return former.text == key; })))
            return member;
    }
    return nullptr;
}

// What lists and optionals hold.
const Type& HeldBy(const Type& type) {
    const auto kind = type.GetKind();
    return kind == Type::Kind::List || kind == Type::Kind::Optional ? HeldBy(type.Element()) : type;
}

void AddFields(const Type& type, const std::string& name, const Json& fields, std::set<std::string>& words,
               std::set<std::string>& assets) {
    for (auto& [key, value] : fields.Entries()) {
        const auto* field = FindField(type, key);
        if (!field) continue;
        // The key goes in as written, even where the member has another name; FindField resolves
        // it again in IsKnown.
        const std::string word = name + "." + key;
        words.insert(word);
        const Type& held = HeldBy(*field->type);
        const bool isAsset = &held == &TypeOf<content::StreamingAsset> || held.GetKind() == Type::Kind::Pointer;
        for (auto& one : value.IsArray() ? value.Items() : Json::Array{value}) {
            if (one.IsObject()) AddFields(held, word, one, words, assets);
            if (!one.IsText()) continue;
            if (held.GetKind() == Type::Kind::Enumeration) words.insert(word + "=" + one.Text());
            if (isAsset) assets.insert(one.Text());
        }
    }
}

bool IsKnown(const std::string& word) {
    const size_t equals = word.find('=');
    std::istringstream parts(word.substr(0, equals));
    std::string part;
    std::getline(parts, part, '.');
    const Type* type = Type::FindByName(part, "Component");
    // Of "MapActionFade.to=FadeToBlack" the parts are MapActionFade and to. The type ends as that
    // of the field, which must then know FadeToBlack; a part that is not found ends the loop with
    // null, and the word is unknown.
    while (type && std::getline(parts, part, '.')) {
        const auto* field = FindField(*type, part);
        type = field ? &HeldBy(*field->type) : nullptr;
    }
    return type && (equals == word.npos || type->ValueOf(word.substr(equals + 1)));
}

}  // namespace

bool IsInGame(const std::string& asset) {
    const auto neighbours = engine::Resources::List(asset.substr(0, asset.rfind('/')));
    return Contains(neighbours, asset);
}

void AddNeeds(const Json& task, std::set<std::string>& words, std::set<std::string>& assets) {
    for (auto& component : task["components"].Items()) {
        const std::string& name = component["class"].Text();
        words.insert(name);
        if (auto* type = Type::FindByName(name, "Component")) AddFields(*type, name, component, words, assets);
    }
}

bool ChapterNeedsDatabase::AreKnown(const StorylineChapter& chapter) const {
    // A chapter without an entry counts as known. The answer is kept, so the lists are searched
    // once for a chapter.
    const auto [answer, isNew] = answers.try_emplace(chapter, true);
    if (!isNew) return answer->second;
    for (auto& one : chapters)
        if (StorylineChapter{one.storylineId, one.chapter} == chapter)
            answer->second = std::ranges::all_of(one.words, IsKnown) && std::ranges::all_of(one.assets, IsInGame);
    return answer->second;
}

}  // namespace story
