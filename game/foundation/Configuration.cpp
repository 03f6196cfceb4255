#include "game/foundation/Configuration.h"

#include "engine/assets/Resources.h"
#include "engine/base/Digest.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"

namespace foundation {

namespace {

const Category logCategory = "Configuration";

Json ReadBuiltIn() {
    constexpr const char* path = "Configuration/configuration";
    if (auto text = Resources::ReadFile(path, ".json")) return Json::Parse(*text, path);
    Log::Error(logCategory, "There is no built-in configuration");
    return Json(Json::Object());
}

// Builds of one version may differ in what comes with them.
std::string DigestOf(const Json& builtIn) { return engine::Md5(builtIn.Write()); }

// What can't be read counts as nothing.
Json Parsed(const std::string& text) {
    try {
        return text.empty() ? Json() : Json::Parse(text);
    } catch (const JsonError& error) {
        Log::Warning(logCategory, "What is stored can't be read, the built-in values serve: {}", error.what());
        return {};
    }
}

}  // namespace

ConfigurationService::ConfigurationService(ILocalStorageString& storedConfiguration,
                                           ILocalStorageString& storedBundleVersion, int versionCode,
                                           bool didCompleteBootPreviousSession)
    : storedConfiguration(storedConfiguration),
      storedBundleVersion(storedBundleVersion),
      versionCode(versionCode),
      builtIn(ReadBuiltIn()) {
    if (!didCompleteBootPreviousSession && storedConfiguration.Exists()) {
        Log::Info(logCategory, "Deleting problematic configuration...");
        ResetRepository();
    }
    if (IsStored()) stored = Parsed(storedConfiguration.Load());
    if (stored.Entries().empty()) Save(builtIn);
    PopulateRepository(stored);
}

bool ConfigurationService::IsStored() const {
    const Json saved = storedBundleVersion.Exists() ? Parsed(storedBundleVersion.Load()) : Json();
    return saved["BundleVersion"].Int() == versionCode && saved["BuiltIn"].Text() == DigestOf(builtIn);
}

void ConfigurationService::Save(Json rawConfiguration) {
    stored = std::move(rawConfiguration);
    storedConfiguration.Save(stored.Write());
    storedBundleVersion.Save(
        Json(Json::Object{{"BundleVersion", versionCode}, {"BuiltIn", DigestOf(builtIn)}}).Write());
}

void ConfigurationService::ResetRepository() {
    storedConfiguration.Delete();
    storedBundleVersion.Delete();
    stored = {};
}

void ConfigurationService::Update(const Json& rawConfiguration) {
    Json merged = stored.IsNull() ? builtIn : stored;  // what is stored is always complete
    for (auto& [name, module] : rawConfiguration.Entries()) merged[name] = module;
    Save(std::move(merged));
    PopulateRepository(rawConfiguration);
}

void ConfigurationService::PopulateRepository(const Json& rawConfiguration) {
    ConfigurationConflicts conflicts;
    for (const Type* type : Type::Marked("Config")) {
        const std::string name(type->Find("Config")->Text());
        const Json* module = rawConfiguration.Find(name);
        auto& instance = instances[type];
        if (!module && instance) continue;
        if (!module) module = builtIn.Find(name);  // newer than what is stored

        std::shared_ptr<void> made = type->Create();
        if (module && module->IsObject()) {
            try {
                JsonSerializer::ApplyObject(*type, made.get(), *module);
            } catch (const std::exception& error) {
                Log::Warning(logCategory, "{} can't be read, the built-in one serves: {}", name, error.what());
                const Json& fallback = builtIn[name];
                conflicts.push_back({name, *module, fallback, error.what()});
                made = type->Create();
                if (fallback.IsObject()) JsonSerializer::ApplyObject(*type, made.get(), fallback);
            }
        }
        if (instance) replaced.push_back(std::move(instance));
        instance = std::move(made);
    }
    if (!conflicts.empty()) ConfigurationConflict.Raise(conflicts);
    version = static_cast<int>(rawConfiguration["Version"].Int());
    ConfigurationUpdated.Raise();
}

const void* ConfigurationService::Find(const Type& module) const {
    auto found = instances.find(&module);
    return found == instances.end() ? nullptr : found->second.get();
}

}  // namespace foundation
