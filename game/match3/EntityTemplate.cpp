#include "game/match3/EntityTemplate.h"

#include <filesystem>
#include <fstream>

#include "engine/assets/Resources.h"
#include "game/match3/TargetEvaluation.h"

namespace match3 {

std::unique_ptr<Entity> EntityType::GetDeserializedEntity() const {
    if (data.empty()) return nullptr;
    auto entity = std::make_unique<Entity>();
    DeserializeComponentsFromJson(*entity, data, true);
    return entity;
}

std::unique_ptr<Entity> EntityType::GetEntity() const {
    auto entity = std::make_unique<Entity>();
    DeserializeComponentsFromJson(*entity, data, true);
    if (!entity->HasComponent<Identifiable>()) entity->AddComponent<Identifiable>()->Id = id;
    return entity;
}

EntityTemplate EntityTemplate::FromJson(std::string_view text, std::string_view file) {
    const Json json = Json::Parse(text, file);
    if (auto unknown = UnknownNames(json); !unknown.empty()) {
        throw JsonError(fmt::format("{}: nothing is called {}", file, fmt::join(unknown, ", ")));
    }
    EntityTemplate made;
    made.values = std::make_unique<Entity>();
    DeserializeComponentsFromJson(*made.values, text, true);
    return made;
}

void EntityTemplate::AddToEntity(Entity& entity) const { entity.CloneAllComponents(*values); }

void EntityTemplateDatabase::AddPiece(std::string id, std::string_view json) {
    templates.insert_or_assign(id, EntityTemplate::FromJson(json, "Pieces/" + id + ".json"));
}

void EntityTemplateDatabase::AddEvaluators(std::string name, std::string_view json) {
    evaluators.insert_or_assign(name, TargetEvaluatorSetup::FromJson(json, "TargetEvaluators/" + name + ".json"));
}

const EntityTemplate* EntityTemplateDatabase::FindTemplate(std::string_view id) const {
    auto found = templates.find(id);
    return found == templates.end() ? nullptr : &found->second;
}

const TargetEvaluatorSetup* EntityTemplateDatabase::FindEvaluators(std::string_view name) const {
    auto found = evaluators.find(name);
    return found == evaluators.end() ? nullptr : found->second.get();
}

EntityTemplateDatabase EntityTemplateDatabase::FromResources() {
    EntityTemplateDatabase database;
    auto text = [](const std::string& path) { return Resources::ReadFile(path, ".json").value_or(""); };
    auto name = [](const std::string& path) { return path.substr(path.rfind('/') + 1); };
    for (auto& path : Resources::List("Pieces")) database.AddPiece(name(path), text(path));
    for (auto& path : Resources::List("TargetEvaluators")) database.AddEvaluators(name(path), text(path));
    return database;
}

EntityTemplateDatabase EntityTemplateDatabase::FromFolder(const std::string& path) {
    EntityTemplateDatabase database;
    auto forEach = [&](const char* folder, auto add) {
        for (auto& entry : std::filesystem::directory_iterator(std::filesystem::path(path) / folder)) {
            if (entry.path().extension() != ".json") continue;
            std::ifstream file(entry.path(), std::ios::binary);
            add(entry.path().stem().string(), std::string(std::istreambuf_iterator<char>(file), {}));
        }
    };
    forEach("Pieces", [&](auto id, auto text) { database.AddPiece(std::move(id), text); });
    forEach("TargetEvaluators", [&](auto name, auto text) { database.AddEvaluators(std::move(name), text); });
    return database;
}

}  // namespace match3
