#include "game/match3/EntityTemplate.h"

#include <filesystem>
#include <fstream>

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

void EntityTemplateDatabase::Add(std::string id, EntityTemplate added) {
    templates.emplace(std::move(id), std::move(added));
}

const EntityTemplate* EntityTemplateDatabase::FindTemplate(std::string_view id) const {
    auto found = templates.find(id);
    return found == templates.end() ? nullptr : &found->second;
}

EntityTemplateDatabase EntityTemplateDatabase::FromFolder(const std::string& path) {
    EntityTemplateDatabase database;
    for (auto& entry : std::filesystem::directory_iterator(path)) {
        if (entry.path().extension() != ".json") continue;
        std::ifstream file(entry.path(), std::ios::binary);
        const std::string text(std::istreambuf_iterator<char>(file), {});
        database.Add(entry.path().stem().string(), EntityTemplate::FromJson(text, entry.path().string()));
    }
    return database;
}

}  // namespace match3
