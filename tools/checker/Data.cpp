/*
 * Looks through the game's data files, saved records and views for mistakes, and logs what it
 * finds with the file and mostly the line. The checks of data read JSON through ReadJson and walk
 * it with recursive functions, which hand each finding to a callback that knows the file's name.
 * CheckView also notes the names it meets in the shared "seen", which CheckLessons compares with,
 * so the views have to be checked before the lessons. Lists that many checks need, such as the
 * translated texts or the story bundles, are gathered at the first use and kept, so files changed
 * later in the same run go unnoticed.
 */
#include "tools/checker/Data.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "game/economy/Items.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Mistakes.h"
#include "game/map/Baking.h"
#include "game/map/Props.h"
#include "game/persistence/Saved.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/View.h"
#include "service/Schedule.h"
#include "service/Service.h"

namespace checker {

using namespace engine;
using foundation::FindDoubles;
using foundation::FindMistakes;
using foundation::KeyedMembers;
using foundation::MistakeFound;

namespace {

// Those that the service hands out.
void FindMissingPictures(const Json& json, const MistakeFound& tell) {
    if (json.IsArray())
        for (auto& item : json.Items()) FindMissingPictures(item, tell);
    if (json.IsObject())
        for (auto& [_, value] : json.Entries()) FindMissingPictures(value, tell);
    // The text begins with a slash itself, so it is joined to the asset folder as it is:
    // "/pictures/a.png" is looked for at the folder's path plus "/pictures/a.png". The callback
    // gets the innermost value, so the line told is that of the text and not of the entry around
    // it.
    if (json.IsText() && json.Text().starts_with("/pictures/") && !Files::Exists(Files::AssetFolder() + json.Text()))
        tell(fmt::format("there is no picture for '{}' in assets/pictures", json.Text()), json);
}

// Tells sentences from mere numbers and signs, which need no translation: "x2" has words, "100 %"
// has none. The sign is taken as unsigned because std::isalpha is undefined for negative values,
// which the bytes of UTF-8 beyond ASCII would be where char is signed.
bool HasWords(std::string_view text) {
    return std::ranges::any_of(text, [](unsigned char sign) { return std::isalpha(sign); });
}

void CollectTexts(const Json& texts, std::set<std::string>& all) {
    for (auto& [text, translations] : texts.Entries()) {
        if (text.starts_with('@')) CollectTexts(translations, all);  // a context has texts of its own
        // The key of a context gets in as well, beside the texts found below it. As contexts are
        // flattened into one set, a text counts as translated whichever context it stands in.
        all.insert(text);
    }
}

// None for a file that can't be read: whoever reads all of them tells that.
std::optional<Json> ReadJson(const std::string& path) {
    try {
        // Where ReadFile gives nothing, an empty object is parsed instead, so the result is none
        // just for malformed JSON. Callers that must tell the two apart, as IsTranslated does,
        // rely on this.
        return Json::Parse(Resources::ReadFile(path, ".json").value_or("{}"), path);
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

// An offer without its price is never shown.
void FindMissingProducts(const Json& json, const MistakeFound& tell) {
    static const Json store = ReadJson("Configuration/configuration").value_or(Json::Object{});
    if (json.IsArray())
        for (auto& item : json.Items()) FindMissingProducts(item, tell);
    if (!json.IsObject()) return;
    for (auto& [key, value] : json.Entries()) {
        FindMissingProducts(value, tell);
        // Small "iap" counts at the beginning alone, as it can turn up inside other words:
        // "iapKey", "offerIAP" and "specialIapId" are of the store, "diaper" is not.
        const bool isOfStore = key.contains("IAP") || key.contains("Iap") || key.starts_with("iap");
        // An empty text passes, and so does a value that isn't text; anything else has to equal
        // the "Identifier" of one of the store's products, letter for letter.
        if (isOfStore && value.IsText() && !value.Text().empty() &&
            !engine::Contains(store["IAPConfig"]["InAppProducts"].Items(), value.Text(),
                              [](auto& one) { return one["Identifier"].Text(); }))
            tell(fmt::format("{}: nothing in the store is called '{}'", key, value.Text()), value);
    }
}

// Whose amount was forgotten.
void FindEmptyGifts(const Json& json, const MistakeFound& tell) {
    static const auto items = economy::InventoryItemIds();
    // Unlike in the functions above, the kind isn't asked first: both loops run for any value and
    // count on Items() and Entries() being empty where they don't apply.
    for (auto& item : json.Items()) FindEmptyGifts(item, tell);
    for (auto& [_, value] : json.Entries()) FindEmptyGifts(value, tell);
    const std::string& item = json["Type"].Text();
    // Many objects may have a "Type", so it has to be the id of an inventory item before an amount
    // is expected. 1 is the least that passes; 0 and negative amounts are told.
    if (!item.empty() && json["Amount"].Int() < 1 && engine::Contains(items, item))
        tell(fmt::format("how many? {} needs an \"Amount\"", item), json);
}

bool IsTranslated(const std::string& text) {
    static const auto all = []() -> std::optional<std::set<std::string>> {
        std::set<std::string> found;
        for (auto& path : Resources::List("Localization")) {
            const auto texts = ReadJson(path);
            if (!texts) return std::nullopt;  // it may be in there
            CollectTexts(*texts, found);
        }
        return found;
    }();
    // If a single localization file couldn't be parsed, there is no set at all and every text
    // passes. Otherwise one broken file would bring a false message for each text that stands in
    // it.
    return !all || all->contains(text);
}

// What players read of data: the files' names begin so, and the texts stand under these keys.
const std::vector<std::pair<std::string, std::set<std::string_view>>> textsInData{
    {"CatalogItemMetaData/", {"title", "description"}},
    {"Definitions/", {"name", "caption"}},
    {"InventoryItemsDefinition/", {"Title", "Description"}},
    {"LocationHub/", {"name", "description"}},
    {"MergeBoard/Pieces", {"name", "about"}},
    {"Nameables/", {"defaultName"}},
    {"Schedule/schedule", {"notificationDisplayName", "seasonName", "RewardText"}},
    {"Tutorials", {"message"}},  // and the TutorialsDatabase
};

void FindUntranslated(const Json& json, const std::set<std::string_view>& keys, const MistakeFound& tell) {
    for (auto& item : json.Items()) FindUntranslated(item, keys, tell);
    for (auto& [key, value] : json.Entries()) {
        FindUntranslated(value, keys, tell);
        // The keys count at any depth, since the walk goes down into each value first. In a file
        // under "Nameables/", a "defaultName" of "Old Oak" is told unless "Old Oak" is itself a
        // key in the localization files.
        if (keys.contains(key) && HasWords(value.Text()) && !IsTranslated(value.Text()))
            tell(fmt::format("'{}' has no translations in resources/Localization", value.Text()), value);
    }
}

// Of all that CheckView has seen.
struct Seen {
    // "views" has the names of root objects with a UIView, "objects" those of the roots and of
    // everything below them. With std::less<> a name can be looked up as a string_view, without
    // making a string of it.
    std::set<std::string, std::less<>> views, objects;
    void Add(const Object& object) {
        objects.insert(object.name);
        for (auto& child : object.Children()) Add(*child);
    }
} seen;

// The result is glued to the end of a sentence: it starts with a blank if another atlas has the
// picture, and is empty if none has. The first atlas that fits is named and the rest aren't looked
// at.
std::string OtherAtlasWith(const std::string& picture) {
    for (auto& path : Resources::List("Atlases"))
        if (auto atlas = Resources::Load<ui::UIAtlas>(path); atlas && atlas->GetSprite(picture))
            return fmt::format(" in its atlas, but there is one in atlas={}", path);
    return "";
}

// What a press looks for.
bool Handles(const Object& receiver, std::string_view message) {
    const auto hasHandler = [&](const Type& type) {
        const auto isHandler = [&](auto& function) { return function.name == message && function.Find("Handler"); };
        // For an event the message is compared with the text given to its "Button" mark, not with
        // the member's own name, so renaming the member changes nothing here while renaming the
        // mark does.
        const auto isEvent = [&](auto& member) {
            auto* button = member.Find("Button");
            return button && button->Text() == message;
        };
        return std::ranges::any_of(type.Functions(), isHandler) || std::ranges::any_of(type.OwnMembers(), isEvent);
    };
    // One component that handles the message is enough. Each type is asked for its own members
    // alone, so the bases are asked too, or a handler inherited from a base would be told as
    // missing.
    return std::ranges::any_of(receiver.Components(), [&](auto& component) {
        const Type& type = Type::Of(*component);
        return hasHandler(type) || std::ranges::any_of(type.Bases(), [&](auto* base) { return hasHandler(*base); });
    });
}

// What a component says by itself: the fields "mainText", "unlocksIn1DayMessage", "promotionTitle" and their like.
std::vector<std::string> OwnSentences(Component& component) {
    std::vector<std::string> texts;
    const Type& type = Type::Of(component);
    for (auto* member : type.Members()) {
        auto& name = member->name;
        const bool isSentence = name.ends_with("Text") || name.ends_with("Message") || name.ends_with("Title");
        // The type has to be std::string exactly, as the address is cast to that below. The
        // endings are case-sensitive, so a label's "text" isn't taken here, and its dontLocalize
        // keeps its effect in CheckView.
        if (isSentence && member->type == &TypeOf<std::string> && member->Find("Field") && !member->IsProperty())
            texts.push_back(*static_cast<std::string*>(type.MemberAddress(Type::Whole(component), *member)));
    }
    return texts;
}

// A turn of it, as phones get it at that time: what comes each year has the dates of that one. None once all are over.
std::optional<Json> MetaAt(int64_t now, const std::string& name, const Json& entry) {
    // The schedule is made of this one entry, so that others can't influence the result. An entry
    // it can't make sense of ends in std::invalid_argument, which CheckEvent catches and turns
    // into a message.
    const service::Schedule alone(Json::Object{{name, entry}});
    auto list = alone.List(now, now, {.AcceptedVersions = {{entry["type"].Text(), 1}}});
    // What is on at that time goes before what is still to come. The list is a local one, so its
    // data can be moved out.
    for (auto* features : {&list.Available, &list.Upcoming})
        if (!features->empty()) return std::move(features->front().Meta);
    return std::nullopt;
}

// While a day of a story that doesn't exist is open, nobody gets on in the one that does.
void CheckOpenedDays(const Json& days, const MistakeFound& tell) {
    static const auto stories = [] {
        std::map<std::string, int> found;  // with how many days each has
        // Each bundle counts as one day, and the story's name is what stands between "Story_" and
        // the last underscore. With "Story_Harbor_1.assetbundle" to "Story_Harbor_3.assetbundle",
        // the name is the 6 letters from position 6 up to the underscore at 12, and "Harbor" ends
        // up with 3 days. The last underscore is taken so that a name may contain some itself.
        for (auto& file : Files::List(Files::AssetFolder() + "/bundles", "Story_*.assetbundle"))
            ++found[file.substr(strlen("Story_"), file.rfind('_') - strlen("Story_"))];
        return found;
    }();
    for (auto& day : days.Items()) {
        const Json &story = day["StoryId"], &number = day["MaxAvailableChapter"];
        const auto found = stories.find(story.Text());
        // Without any bundles in the folder there is nothing to compare with, so no story is told
        // as unknown then.
        if (!stories.empty() && found == stories.end())
            tell(fmt::format("there is no story '{}', but: {}", story.Text(),
                             fmt::join(std::views::keys(stories), ", ")),
                 story);
        // Days count from 1. For a story with 3 bundles, 1 to 3 pass while 0 and 4 are told. A
        // missing number falls back to 1 and passes, and for an unknown story there is no upper
        // end to test.
        if (number.Int(1) < 1 || (found != stories.end() && number.Int() > found->second))
            tell(fmt::format("no day has the number {}", number.Int()), number);
    }
}

// False if it can't come at all.
bool CheckEvent(const std::string& name, const Json& entry, const MistakeFound& tell) {
    // One record may read several types of feature: it is entered once for each argument of its
    // "Scheduled" mark.
    static const auto records = [] {
        std::map<std::string_view, const Type*> found;
        for (auto* type : Type::Marked("Scheduled"))
            for (auto& written : type->Find("Scheduled")->arguments) found[written.text] = type;
        return found;
    }();
    FindMistakes(TypeOf<service::ScheduledFeature>, entry, tell);
    FindMissingPictures(entry, tell);
    FindMissingProducts(entry, tell);
    FindEmptyGifts(entry, tell);
    CheckOpenedDays(entry["meta"]["MaxChapterForStories"], tell);
    bool canCome = true;
    Json meta = entry["meta"];
    // Time 0 is 1970, when the dates of later events are all still ahead. So an event that is over
    // by now still yields a turn whose data can be checked; if there is none, the data is taken as
    // written.
    try {
        meta = MetaAt(0, name, entry).value_or(meta);
    } catch (const std::invalid_argument& error) {
        tell(error.what(), entry);
        // This alone makes the result false. Other mistakes are told, but leave an entry that a
        // schedule can be built from.
        canCome = false;
    }
    const auto& type = entry["type"].Text();
    const auto record = records.find(type);
    if (record == records.end()) {
        tell(fmt::format("there is no feature '{0}'; mark the record that reads its \"meta\" SCHEDULED(\"{0}\")", type),
             entry["type"]);
    } else if (!entry.Has("metaVersion")) {  // of an older version: the game lifts it
        FindMistakes(*record->second, meta, tell);
    }
    return canCome;
}

// Players have one day of the story after the other, each until it ends.
void CheckStory(const Json& entries, const Json& changes, const MistakeFound& tell) {
    // Nothing catches an exception here, so both callers come here only once CheckEvent has
    // returned true for each entry it was given.
    const service::Schedule schedule(entries);
    for (auto& [name, entry] : entries.Entries()) {
        if (entry["type"].Text() != "vistel-release") continue;
        const auto tellOfBoth = [&](const std::string& other, const std::string& what) {
            // A message should point to a line in the file being checked. The later day is
            // preferred, then the earlier one, and if neither stands in the changes, the changes
            // as a whole. For the packaged schedule entries and changes are the same, so it is the
            // later day.
            const std::string& changed =
                changes.Has(name) ? name : other;  // neither, if one between them was taken out
            tell(what + ": let that one end when it begins", changes.Has(changed) ? changes[changed] : changes);
        };
        // The two questions are opposites: this one finds days that overlap, the next one a gap
        // between them. Moving a date to settle one can bring about the other.
        if (const auto earlier = schedule.FindEarlier(name))
            tellOfBoth(*earlier, fmt::format("{} doesn't open while {} is on", name, *earlier));
        if (const auto over = schedule.FindEndedBefore(name))
            tellOfBoth(*over, fmt::format("{} begins some time after {}, whose day is shut meanwhile", name, *over));
    }
}

// Whoever copies a day's file forgets its number, and the new day stays closed.
void CheckDays(const Json& entries, const MistakeFound& tell) {
    std::map<std::string, std::string> opened;
    for (auto& [name, entry] : entries.Entries()) {
        if (entry["type"].Text() != "vistel-release") continue;
        // The written JSON serves as the key, so two entries clash if they open exactly the same
        // days of the same stories. emplace leaves an existing entry alone, so a third one is
        // compared with the first as well.
        const auto [first, isNew] = opened.emplace(entry["meta"]["MaxChapterForStories"].Write(), name);
        if (!isNew)
            tell(fmt::format("{} opens the same day as {}: one of them needs another MaxAvailableChapter", name,
                             first->second),
                 entry);
    }
}

MistakeFound TellIn(const std::string& file) {
    // The name is captured by value, because the callback outlives the call and some callers pass
    // a temporary such as path + ".json".
    return [file](const std::string& what, const Json& at) { LogError("{}:{}: {}", file, at.Line(), what); };
}

}  // namespace

void CheckSigns(const std::string& file, std::string_view text) {
    int number = 0;
    for (const auto part : std::views::split(text, '\n')) {
        const std::string_view line(part);
        ++number;
        // Bytes that aren't UTF-8 come back from the way to UTF-16 and back as the replacement
        // sign U+FFFD. A file that contains this sign itself is told too. Both checks return at
        // once, so a file gets one message at most.
        if (ToUtf8(ToUtf16(line)).contains("\uFFFD")) return LogError("{}:{}: it is not saved as UTF-8", file, number);
        const size_t word = line.find_first_not_of(" \t");
        // Just the indentation counts: a tab after the first word is fine, and a line of nothing
        // but blanks and tabs is passed over, as it has no word.
        if (file.ends_with(".view") && word != line.npos && line.substr(0, word).contains('\t'))
            return LogError("{}:{}: a tab counts as one blank: indent with blanks", file, number);
    }
}

void CheckRecords() {
    for (auto* type : persistence::SavedTypes())
        if (!type->Find("Record"))
            LogError("{}: {} is saved, but has no RECORD(\"…\")", type->IsKnown() ? type->Header() : "somewhere",
                     type->Name());
    for (auto* type : Type::All()) {
        // The set is new for each type, so two types may use the same key. An empty key isn't put
        // in, so two members without one are each told for that and not as doubles.
        std::set<std::string_view> keys;
        for (auto* member : KeyedMembers(*type)) {
            const auto key = member->Find("Key")->Text();
            if (key.empty())
                LogError("{}: {}::{} needs a key in quotes", type->Header(), type->Name(), member->name);
            else if (!keys.insert(key).second)
                LogError("{}: two members of {} are saved as '{}'", type->Header(), type->Name(), key);
            if (member->type->GetKind() == Type::Kind::Class && member->type->FullName().starts_with("std::"))
                LogError("{}: {}::{} is saved without what it holds: make it a list or a map", type->Header(),
                         type->Name(), member->name);
        }
    }
}

void CheckConfiguration() {
    const std::string path = "Configuration/configuration";
    std::map<std::string_view, const Type*> modules;
    for (auto* type : Type::Marked("Config")) modules[type->Find("Config")->Text()] = type;
    const Json json = ReadJson(path).value_or(Json::Object{});
    for (auto& [name, settings] : json.Entries()) {
        const auto tell = [&](const std::string& what, const Json& at) {
            LogError("{}.json:{}: {}", path, at.Line(), what);
        };
        // A module's settings are compared with the type whose "Config" mark has the same name.
        // "Version" is the one entry that may stand there without such a type.
        if (const auto module = modules.find(name); module != modules.end()) {
            FindMistakes(*module->second, settings, tell);
            FindEmptyGifts(settings, tell);
        } else if (name != "Version") {
            tell(fmt::format("nobody reads a module '{}'", name), settings);
        }
    }
}

void CheckSchedule() {
    const Json entries = ReadJson("Schedule/schedule").value_or(Json::Object{});
    const auto tell = TellIn("Schedule/schedule.json");
    bool canAllCome = true;
    // With &= CheckEvent runs for each entry even after one has failed, so all their mistakes are
    // told in one go; && would stop calling it.
    for (auto& [name, entry] : entries.Entries()) canAllCome &= CheckEvent(name, entry, tell);
    // CheckStory builds a schedule of all entries, which one bad entry would prevent. CheckDays
    // merely compares what is written and runs in any case.
    if (canAllCome) CheckStory(entries, entries, tell);
    CheckDays(entries, tell);
}

void CheckSchedule(const std::string& file, const Json& changes) {
    const auto tell = TellIn(file);
    FindDoubles(changes, tell);
    bool canAllCome = true;
    for (auto& [name, entry] : changes.Entries()) {
        if (entry.IsNull()) continue;  // taken out
        if (!CheckEvent(name, entry, tell)) {
            // MetaAt isn't guarded here, so it is asked only after CheckEvent got through its own
            // call. The schedule counts in seconds, hence the division. An event that is over is
            // worth a warning but is no error.
            canAllCome = false;
        } else if (!MetaAt(Clock::UtcMilliseconds() / 1000, name, entry)) {
            LogWarning("{}:{}: {} was over on {}", file, entry.Line(), name, entry["end"].Text());
        }
    }
    // The story is checked as it will be with the changes laid over the packaged entries, since a
    // changed day may clash with one that wasn't touched. The changes are passed along so that the
    // messages point into their file.
    const Json entries = service::WithChanges(service::PackagedFiles("Schedule/schedule"), changes);
    if (canAllCome) CheckStory(entries, changes, tell);
}

// A file is chosen by how its path begins, and a malformed one counts as empty here.
void CheckTexts() {
    for (auto& path : Resources::List(""))
        for (auto& [start, keys] : textsInData)
            if (path.starts_with(start))
                FindUntranslated(ReadJson(path).value_or(Json()), keys, TellIn(path + ".json"));
}

void CheckLessons() {
    const std::string path = "TutorialsDatabase";
    const auto tell = TellIn(path + ".json");
    const Json lessons = ReadJson(path).value_or(Json());
    for (auto& lesson : lessons["tutorialDefinitions"].Items())
        for (auto& step : lesson["steps"].Items()) {
            const Json &view = step["viewName"], &target = step["target"];
            if (!seen.views.contains(view.Text())) tell(fmt::format("there is no view '{}'", view.Text()), step);
            // The way to it may only be there in the game.
            std::string name = target.Text().substr(target.Text().rfind('/') + 1);
            // Just the last part of the path is compared. Without a slash rfind gives npos, and
            // npos + 1 is 0, so the whole text stays. "Panel/List/Item(Clone)" becomes
            // "Item(Clone)" and then "Item", as copies made in the game get that ending and the
            // object in the view doesn't have it.
            if (const size_t copy = name.find("(Clone)"); copy != name.npos) name.resize(copy);
            // A step without a target passes.
            if (!name.empty() && !seen.objects.contains(name))
                tell(fmt::format("nothing in any view is called '{}'", name), target);
        }
}

void CheckView(const std::string& path, std::string_view source, const Object& view) {
    // This comes before any return, so that lessons may also refer to views whose texts and
    // buttons aren't checked below.
    seen.Add(view);
    if (view.Get<views::UIView>()) seen.views.insert(view.name);
    // The line is found by looking the word up in the source, so it has to be passed as it stands
    // there.
    const auto tell = [&](std::string_view word, const std::string& what) {
        LogError("{}:{}: {}", path, map::LineOf(source, word), what);
    };
    for (auto* sprite : view.FindAllBelow<ui::UISprite>(Inactive::Include))
        if (const auto& name = sprite->SpriteName; !name.empty() && !sprite->Sprite())
            tell(name, fmt::format("there is no picture '{}'{}", name, OtherAtlasWith(name)));
    if (path.starts_with("Devtools/") || path.starts_with("Scenes/Trial")) return;  // no player sees them
    const bool isPart = path.contains("Kinds/");  // whose buttons may speak to the view that it is in
    // Inactive objects are included, as they may be shown later. A button without a receiver or a
    // method name is left alone.
    for (auto* button : view.FindAllBelow<ui::UIButton>(Inactive::Include))
        if (const auto& method = button->methodName;
            !isPart && button->receiver && !method.empty() && !Handles(*button->receiver, method))
            tell(method, fmt::format("nothing on '{}' handles '{}' of the button '{}'", button->receiver->name, method,
                                     button->GetObject().name));
    const auto checkText = [&](const std::string& text) {
        if (HasWords(text) && !IsTranslated(text))
            tell(text, fmt::format("'{}' has no translations in resources/Localization", text));
    };
    for (auto* label : view.FindAllBelow<ui::UILabel>(Inactive::Include))
        if (!label->dontLocalize) checkText(label->text);
    // A prop's "question" has none of the endings that OwnSentences looks for, so it needs a loop
    // of its own.
    for (auto* prop : view.FindAllBelow<map::MapProp>(Inactive::Include)) checkText(prop->question);
    for (auto* component : view.FindAllBelow<Component>(Inactive::Include))
        for (auto& text : OwnSentences(*component)) checkText(text);
}

}  // namespace checker
