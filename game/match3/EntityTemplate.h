#pragma once

// Kinds of pieces. A piece's template is a file of entity JSON (EntityJson.h) that lists its components with their
// values; a level, a snapshot or another piece refers to it by id and may adjust it.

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
    // Refuses damaged text and unknown names with an exception; the file's name is for its message.
    static EntityTemplate FromJson(std::string_view text, std::string_view file = {});

    void AddToEntity(Entity& entity) const;
    // The template's own component: its values are those that every new piece starts with.
    template <class T> const T* GetLogicComponent() const { return values->GetComponent<T>(); }
    template <class T> bool HasComponent() const { return values->HasComponent<T>(); }
    const Entity& Values() const { return *values; }

private:
    std::unique_ptr<Entity> values;
};

class RayMovementTimings;
class TargetEvaluatorSetup;

// All pieces, the ways in which some of them choose their targets (TargetEvaluation.h), and how their rays move.
class EntityTemplateDatabase {
public:
    // Every .json in Pieces and TargetEvaluators; the file's name is the id. Of the game's resources, or of a folder.
    static EntityTemplateDatabase FromResources();
    static EntityTemplateDatabase FromFolder(const std::string& path);

    EntityTemplateDatabase();

    void AddPiece(std::string id, std::string_view json);
    void AddEvaluators(std::string name, std::string_view json);
    void SetRays(std::string_view json);
    const EntityTemplate* FindTemplate(std::string_view id) const;            // or none
    const TargetEvaluatorSetup* FindEvaluators(std::string_view name) const;  // or none
    const std::map<std::string, EntityTemplate, std::less<>>& Templates() const { return templates; }
    const RayMovementTimings& Rays() const { return *rays; }
    // It has a template of its own in Board/Pieces, which shows it in one size only.
    bool HasOwnLook(std::string_view id) const { return ownLooks.contains(id); }

    // Pieces that an entity's components refer to and that do not exist.
    std::vector<std::string> UnknownPieces(const Entity& entity) const;
    // What is wrong with the pieces, one line each.
    std::vector<std::string> Check() const;

    template <class T> std::vector<std::string> GetPieceTypesWithComponent() const {
        std::vector<std::string> ids;
        for (auto& [id, found] : templates)
            if (found.template HasComponent<T>()) ids.push_back(id);
        return ids;
    }

private:
    std::map<std::string, EntityTemplate, std::less<>> templates;
    std::map<std::string, std::shared_ptr<const TargetEvaluatorSetup>, std::less<>> evaluators;
    std::shared_ptr<const RayMovementTimings> rays;
    std::set<std::string, std::less<>> ownLooks;
};

}  // namespace match3
