#pragma once

// Pieces as text. A piece's template lists its components with their values; a level, a snapshot or another piece
// refers to a template by id and adjusts it with JSON of the same form, one member per component:
//
//     {"BoardPosition": {"x": 3, "y": 4}, "Colorable": {"Color": "Blue"}}
//
// What such a text does not set, or sets to something that does not convert, keeps the template's value. The reader is
// forgiving: commas may be missing or doubled, numbers may be written as text, names of unknown components are ignored.

#include "game/match3/Entity.h"

namespace match3 {

// A kind of piece: a template id, and entity JSON that adjusts the template.
struct EntityType {
    KEY("id") std::string id;
    KEY("d") std::string data;

    bool IsValid() const { return !id.empty(); }
    friend bool operator==(const EntityType&, const EntityType&) = default;

    // The components that data names, on an entity that is in no world; none for empty data.
    std::unique_ptr<Entity> GetDeserializedEntity() const;
    // The same with the id as Identifiable, also for empty data.
    std::unique_ptr<Entity> GetEntity() const;
};

class EntityTemplate {
public:
    struct ComponentInfo {
        std::string Name;
        std::string Json;
    };

    // Of entity JSON. An unknown component or text that is no JSON is refused with an exception that names it.
    static EntityTemplate FromJson(std::string_view text);

    void AddToEntity(Entity& entity) const;
    // The template's own component: its values are those that every new piece starts with.
    template <class T> const T* GetLogicComponent() const { return values->GetComponent<T>(); }
    template <class T> bool HasComponent() const { return values->HasComponent<T>(); }

    const std::vector<ComponentInfo>& Components() const { return components; }

private:
    std::vector<ComponentInfo> components;
    std::unique_ptr<Entity> values;
};

class EntityTemplateDatabase {
public:
    // Reads every piece file of a folder; the file's name is the piece's id. An error names the file.
    static EntityTemplateDatabase FromFolder(const std::string& path);

    void Add(std::string id, EntityTemplate added);
    const EntityTemplate* FindTemplate(std::string_view id) const;  // or none
    const std::map<std::string, EntityTemplate, std::less<>>& Templates() const { return templates; }

    template <class T> std::vector<std::string> GetPieceTypesWithComponent() const {
        std::vector<std::string> ids;
        for (auto& [id, found] : templates)
            if (found.template HasComponent<T>()) ids.push_back(id);
        return ids;
    }

private:
    std::map<std::string, EntityTemplate, std::less<>> templates;
};

using IEntityTemplateDatabase = EntityTemplateDatabase;

// The entity's components as JSON, in the order of their numbers; Identifiable is left out, as the id stands beside.
std::string ToJson(const Entity& entity, bool pretty = false);

// Overwrites what the JSON names. Components that the entity lacks are added first, if that is allowed.
void DeserializeComponentsFromJson(Entity& entity, std::string_view json, bool addMissing);

}  // namespace match3
