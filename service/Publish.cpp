/*
 * Packs the content of this build into bundles and writes them into a world's content folder, with
 * a list that says which file is current for each name. Every group of files is first gathered in
 * memory as names and bytes, then packed, named by its digest and entered in the list. The list is
 * written at the very end, so a failure on the way leaves the former one in force. The story's
 * manifest is compared with the one published before, to warn of tasks that players would lose.
 */
#include "service/Publish.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/scene/Object.h"
#include "game/content/ContentManifest.h"
#include "game/content/ListedBundles.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Translations.h"
#include "game/mergeboard/Content.h"
#include "game/platform/SystemInfo.h"

namespace service {

using content::BundleLocator;
using engine::Bundle;
using engine::Files;
using engine::Resources;
using mergeboard::MergeFiles;

using Entries = std::vector<std::pair<std::string, std::string>>;  // files of a bundle, and what they hold

// 16 hex digits are the first 64 bits of the hash. Equal bytes give equal names, so content that
// hasn't changed keeps its file name.
static std::string DigestOf(std::string_view bytes) { return engine::ToHex(engine::Sha256(bytes)).substr(0, 16); }

// Throws where the resource is missing, which ends the publishing before the list is replaced.
static std::string ReadResource(const std::string& path, const char* extension = ".json") {
    if (auto text = Resources::ReadFile(path, extension)) return std::move(*text);
    throw std::runtime_error(fmt::format("This build has no '{}'", path));
}

// Each language as a list, in the order of the keys; empty where a text is not translated.
static Entries Texts() {
    // All faults are told at once, one on each line, and nothing is packed while there are any.
    if (const auto faults = CheckTranslations(); !faults.empty())
        throw std::runtime_error(fmt::format("{}", fmt::join(faults, "\n")));
    // Sorted by key, and that order is the only link between Keys.json and the languages. With the
    // keys A and B and a German text for B alone, the German list is an empty text, then B's.
    std::map<std::string, std::map<std::string, std::string>> texts;  // by key and language
    // English gets a list even if no translation names it.
    std::set<std::string> languages{"EN"};
    ForEachTranslation([&](const std::string&, const std::string& key, const Json::Object& translations) {
        for (auto& [language, text] : translations) {
            texts[key][language] = text.Text();
            languages.insert(language);
        }
    });
    Json keys{Json::Array{}};
    for (auto& [key, _] : texts) keys.Append(key);
    Entries entries{{"Keys.json", keys.Write()}};
    for (auto& language : languages) {
        Json list{Json::Array{}};
        for (auto& [_, translations] : texts) {
            const auto found = translations.find(language);
            // The gap has to be filled, or all later texts of this language would move up to the
            // wrong keys.
            list.Append(found == translations.end() ? "" : found->second);
        }
        entries.emplace_back(language + ".json", list.Write());
    }
    return entries;
}

// A level that can't be read stops the publishing, while a tutorial without a .json file is passed
// over.
static Entries Levels() {
    Entries entries{{"Mainleveldatabase.json", ReadResource("Mainleveldatabase")}};
    for (auto& path : Resources::List("Levels")) entries.emplace_back(path + ".json", ReadResource(path));
    // What they explain goes by their places, which may have changed.
    for (auto& path : Resources::List("Tutorials"))
        if (auto lesson = Resources::ReadFile(path, ".json")) entries.emplace_back(path + ".json", std::move(*lesson));
    return entries;
}

static Entries MergeBoard() {
    Entries entries;
    for (const std::string path : MergeFiles::Packed) entries.emplace_back(path + ".json", ReadResource(path));
    const std::string atlas = MergeFiles::Atlas;
    // The atlas is two files of one name, its description and its texture; they travel in the same
    // bundle so that they fit each other.
    for (auto* extension : {".json", ".texture"})
        entries.emplace_back(atlas + extension, ReadResource(atlas, extension));
    return entries;
}

static std::string PackagedFile(const content::AssetBundleDatabaseEntry& bundle) {
    return Bundle::Packaged(content::AssetIdentifierUrlGetter::GetLocalUrl(bundle.Filename));
}

// All that the story's manifest leads to.
static std::vector<content::AssetBundleDatabaseEntry> Content() {
    auto all = content::AssetBundleUrlDatabase::Load("AutomaticAssetBundleUrlDatabase").Entries();
    // The embedded bundle isn't copied as a file: Manifest unpacks it and packs its files anew
    // with the list of places.
    std::erase_if(all, [](auto& bundle) { return PackagedFile(bundle).ends_with(BundleLocator::EmbeddedBundle); });
    return all;
}

// The game's own, and where the bundles lie that belong to it.
static Entries Manifest() {
    const auto own = Bundle::Open(Bundle::Packaged(BundleLocator::EmbeddedBundle));
    if (!own) throw std::runtime_error("This build has no story");
    Entries entries = own->ReadAll();
    Json places{Json::Array{}};
    for (auto& bundle : Content())
        places.Append(Json::Object{{"AssetId", bundle.AssetId}, {"Filename", bundle.Filename}});
    entries.emplace_back("AssetBundleUrlDatabase.json",
                         Json(Json::Object{{"class", "AssetBundleUrlDatabase"}, {"entries", places}}).Write());
    // The revision comes from the names and digests of all files so far, the list of places among
    // them. It has to be computed before its own file is added, and it changes as soon as one of
    // these files does.
    std::string all;
    for (auto& [name, bytes] : entries) all += name + DigestOf(bytes);
    entries.emplace_back("ManifestRevisionAsset.json",
                         fmt::format(R"({{"class": "ManifestRevisionAsset", "revision": "{}"}})", DigestOf(all)));
    return entries;
}

// As a set, so that two databases can be compared whatever the order of their tasks.
static std::set<std::string> TasksIn(std::string_view database) {
    std::set<std::string> ids;
    const Json json = Json::Parse(database);
    for (auto& task : json["tasks"].Items()) ids.insert(task["ID"].Text());
    return ids;
}

// Players keep what they have done by the ids of the tasks.
static void TellOfLostTasks(const std::string& formerManifest, const Entries& manifest) {
    const std::string database = "TaskInfoDatabase";
    // With no former bundle, or no database on either side, there is nothing to compare and the
    // function returns silently.
    const auto former = Files::Exists(formerManifest) ? Bundle::Open(formerManifest) : nullptr;
    const auto before = former ? former->ReadFile(database, ".json") : std::nullopt;
    const auto now = std::ranges::find(manifest, database + ".json", &Entries::value_type::first);
    if (!before || now == manifest.end()) return;
    // Only ids that are gone matter: with a and b before, and b and c now, the warning names a.
    // New tasks pass without a word.
    const auto there = TasksIn(now->second);
    for (auto& id : TasksIn(*before))
        if (!there.contains(id))
            Log::Warning(
                "Publish",
                "The task {0} is gone. If its file has a new name, whoever has done it pays for it anew: write "
                "id={0} into its first line, and publish again",
                id);
}

// A file that is there already is left alone, going by its name only. One that the package lacks
// makes value() throw.
void KeepContent(const std::string& folder) {
    for (auto& bundle : Content())
        if (const std::string place = folder + "/content/" + bundle.Filename; !Files::Exists(place))
            Files::Write(place, Files::Read(PackagedFile(bundle)).value());
}

void Publish(const std::string& folder) {
    // Asked before anything is written, so a wrong folder gets no content.
    if (!Files::Exists(folder + "/world.db")) throw std::runtime_error("There is no world in " + folder);
    const std::string content = folder + "/content/";
    for (const char* half : {"*.new", "*.new.??????"})  // of one that was killed
        for (auto& file : Files::List(content, half)) Files::Delete(content + file);
    // Before the manifest is published, so that every bundle it leads to can be fetched by then.
    KeepContent(folder);
    PublishedContent published{.Version = platform::SystemInfo::GetVersionCode()};
    // Packed under a passing name first, because the final one needs the digest of the packed
    // file. For version 120 the levels become Main_levels_120_, then 16 hex digits, then
    // .assetbundle. The rename puts the whole file in place in one step.
    auto list = [&](const std::string& id, const Entries& entries, const std::string& mark = ".") {
        const std::string packed = content + id + ".new";
        engine::PackBundle(packed, entries);
        const std::string file = fmt::format("{}{}{}.assetbundle", id, mark, DigestOf(Files::Read(packed).value()));
        Files::Rename(packed, content + file);
        published.Bundles[id] = file;
    };
    list(content::LocalizationClientSystem::Bundle, Texts());
    list("Main", Levels(), fmt::format("_levels_{}_", published.Version));  // by this number games tell which they have
    list(MergeFiles::Bundle, MergeBoard());
    const Entries manifest = Manifest();
    // Has to be read before the new list overwrites it. At the first publishing, or if the old
    // list can't be decoded, the comparison is left out.
    if (const auto former = Files::Read(content + PublishedContent::file))
        if (const auto known = JsonSerializer::Decode<PublishedContent>(*former))
            if (const auto file = known->Bundles.find(BundleLocator::DownloadedBundle); file != known->Bundles.end())
                TellOfLostTasks(content + file->second, manifest);
    list(BundleLocator::DownloadedBundle, manifest);
    // The last step: from now on games hear of it.
    Files::Write(content + PublishedContent::file, JsonSerializer::Encode(published));
}

}  // namespace service
