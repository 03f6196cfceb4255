/*
 * Turns entity JSON into entities and keeps the parsed piece templates, evaluator setups and ray
 * timings in one database that can check the references between them. EntityType reads its text
 * leniently, while EntityTemplate::FromJson refuses doubled names and slips before it reads. In
 * both cases DeserializeComponentsFromJson fills an entity that is in no world, and AddToEntity
 * later clones a template's components into a piece. References to other pieces or evaluators are
 * not looked up while loading, so the order of the files doesn't matter; Check finds the broken
 * ones once everything is in.
 */
#include "game/match3/EntityTemplate.h"

#include <filesystem>
#include <fstream>

#include "engine/assets/Resources.h"
#include "engine/scene/Fields.h"
#include "engine/types/Tables.h"
#include "game/foundation/Mistakes.h"
#include "game/match3/LockAndKey.h"
#include "game/match3/TargetEvaluation.h"

namespace match3 {

// Null stands for "nothing adjusted", so callers must test for it. Data of "{}" is not empty and
// gives an entity without components.
std::unique_ptr<Entity> EntityType::GetDeserializedEntity() const {
    if (data.empty()) return nullptr;
    auto entity = std::make_unique<Entity>();
    DeserializeComponentsFromJson(*entity, data, true);
    return entity;
}

std::unique_ptr<Entity> EntityType::GetEntity() const {
    auto entity = std::make_unique<Entity>();
    DeserializeComponentsFromJson(*entity, data, true);
    // Must come after the reading: an Identifiable named in the data wins over id, and adding a
    // second one would replace it.
    if (!entity->HasComponent<Identifiable>()) entity->AddComponent<Identifiable>()->Id = id;
    return entity;
}

// The reader skips unknown names and values that don't convert, so both checks must run before it.
// The first parse serves them and knows the lines; the reader then parses the text again by
// itself.
EntityTemplate EntityTemplate::FromJson(std::string_view text, std::string_view file) {
    const Json json = Json::Parse(text, file);
    foundation::FindDoubles(
        json, [&](auto& what, auto& at) { throw JsonError(fmt::format("{}:{}: {}", file, at.Line(), what)); });
    // Only the first slip is told, as in "Mole.json:2: 'Health.Hitpoints' must be a whole number,
    // not "two"".
    if (auto slips = FindSlips(json); !slips.empty())
        throw JsonError(fmt::format("{}:{}: '{}' {}", file, slips[0].line, slips[0].member, slips[0].fault));
    EntityTemplate made;
    made.values = std::make_unique<Entity>();
    DeserializeComponentsFromJson(*made.values, text, true);
    return made;
}

void EntityTemplate::AddToEntity(Entity& entity) const { entity.CloneAllComponents(*values); }

// Rays() dereferences its pointer without a test, so there must be timings from the start. An
// empty object names no field and leaves the defaults.
EntityTemplateDatabase::EntityTemplateDatabase() { SetRays("{}"); }

// The new timings are filled and finished apart and put in place last, so an exception leaves the
// former ones in use. References taken from Rays() before may dangle afterwards.
void EntityTemplateDatabase::SetRays(std::string_view json) {
    const std::string file = "RayMovementTimings.json";
    auto read = std::make_shared<RayMovementTimings>();
    FieldReader(file).ReadFields(TypeOf<RayMovementTimings>, read.get(), Json::Parse(json, file), {"class"});
    read->AfterLoad();
    rays = std::move(read);
}

// A known id is replaced, but only after its text was accepted. Pointers from FindTemplate then
// show the new values, while pointers to the old template's components dangle.
void EntityTemplateDatabase::AddPiece(std::string id, std::string_view json) {
    templates.insert_or_assign(id, EntityTemplate::FromJson(json, "Pieces/" + id + ".json"));
}

void EntityTemplateDatabase::AddEvaluators(std::string name, std::string_view json) {
    evaluators.insert_or_assign(name, TargetEvaluatorSetup::FromJson(json, "TargetEvaluators/" + name + ".json"));
}

// The pointer leads into the map, where adding other pieces doesn't move it.
const EntityTemplate* EntityTemplateDatabase::FindTemplate(std::string_view id) const {
    auto found = templates.find(id);
    return found == templates.end() ? nullptr : &found->second;
}

const TargetEvaluatorSetup* EntityTemplateDatabase::FindEvaluators(std::string_view name) const {
    auto found = evaluators.find(name);
    return found == evaluators.end() ? nullptr : found->second.get();
}

// Walks a value by its reflected type and gathers the id of each EntityType in it, through lists
// and keyed members; other kinds end the walk. The adjusting JSON in an EntityType's data is not
// searched.
static void CollectPieceIds(const void* value, const Type& type, std::vector<std::string>& ids) {
    if (&type == &TypeOf<EntityType>) {
        ids.push_back(static_cast<const EntityType*>(value)->id);
    } else if (type.GetKind() == Type::Kind::List) {
        auto& list = type.Operations();
        for (size_t i = 0; i < list.count(value); ++i) {
            CollectPieceIds(list.at(const_cast<void*>(value), i), type.Element(), ids);
        }
    } else if (type.GetKind() == Type::Kind::Class) {
        for (const Member* member : type.Members()) {
            if (!member->Find("Key")) continue;
            // An inherited member belongs to a base class, so the pointer is first cast to the
            // part of the object that owns it. The const_cast only satisfies the signatures;
            // nothing is written.
            member->Read(type.Cast(const_cast<void*>(value), *member->owner),
                         [&](const void* held) { CollectPieceIds(held, *member->type, ids); });
        }
    }
}

std::vector<std::string> EntityTemplateDatabase::UnknownPieces(const Entity& entity) const {
    std::vector<std::string> ids;
    for (const IComponent* component : entity.GetComponents()) {
        CollectPieceIds(Type::Whole(*component), ComponentHelper::TypeAt(component->TypeIndex()), ids);
    }
    // An empty id means that no piece is referred to, which is no fault. An id that is named twice
    // is also reported twice.
    std::erase_if(ids, [this](const std::string& id) { return id.empty() || FindTemplate(id); });
    return ids;
}

std::vector<std::string> EntityTemplateDatabase::Check() const {
    std::vector<std::string> faults;
    for (auto& [id, piece] : templates) {
        const Entity& values = piece.Values();
        auto add = [&](std::string fault) { faults.push_back(fmt::format("Pieces/{}.json:1: {}", id, fault)); };
        for (const std::string& unknown : UnknownPieces(values)) add(fmt::format("there is no piece '{}'", unknown));
        if (auto* merger = values.GetComponent<PieceMerger>()) {
            for (auto& entry : merger->TypesToSpawn) {
                const EntityTemplate* made = FindTemplate(entry.PieceToSpawn.id);
                // No template is no fault here: the id may be empty, and missing pieces are the
                // business of UnknownPieces.
                if (made && !made->HasComponent<CellElement>()) add(entry.PieceToSpawn.id + " can't lie in a cell");
            }
        }
        auto* lock = values.GetComponent<LockAndKey>();
        const EntityTemplate* placeholder = lock ? FindTemplate(lock->ReplacementPiece.id) : nullptr;
        // Unlike above, an empty or unknown id is a fault here too, as a lock can't do without its
        // placeholder.
        if (lock && (!placeholder || !placeholder->HasComponent<ReplacementPiece>()))
            add("a lock needs a placeholder, 'pts'");
        if (auto* attacker = values.GetComponent<Attacker>()) {
            for (auto& group : attacker->Groups()) {
                auto* evaluated = dynamic_cast<const EvaluatedTargetGroup*>(group.get());
                if (evaluated && !FindEvaluators(evaluated->EvaluatorName)) {
                    add(fmt::format("there are no evaluators '{}'", evaluated->EvaluatorName));
                }
            }
        }
    }
    return faults;
}

EntityTemplateDatabase EntityTemplateDatabase::FromResources() {
    EntityTemplateDatabase database;
    auto text = [](const std::string& path) { return Resources::ReadFile(path, ".json").value_or(""); };
    // Without a slash rfind gives npos, and npos + 1 is 0, so the whole path is the name.
    auto name = [](const std::string& path) { return path.substr(path.rfind('/') + 1); };
    for (auto& path : Resources::List("Pieces")) database.AddPiece(name(path), text(path));
    for (auto& path : Resources::List("TargetEvaluators")) database.AddEvaluators(name(path), text(path));
    if (auto rays = Resources::ReadFile("RayMovementTimings", ".json")) database.SetRays(*rays);
    for (auto& path : Resources::List("Board/Pieces")) database.ownLooks.insert(name(path));
    return database;
}

// Pieces and TargetEvaluators must exist, as directory_iterator throws otherwise. The timings and
// Board/Pieces may be missing; the constructor's timings then stay.
EntityTemplateDatabase EntityTemplateDatabase::FromFolder(const std::string& path) {
    EntityTemplateDatabase database;
    const std::filesystem::path root(path);
    auto read = [](const std::filesystem::path& path) {
        std::ifstream file(path, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    auto forEach = [&](const char* folder, auto add) {
        for (auto& entry : std::filesystem::directory_iterator(root / folder))
            if (entry.path().extension() == ".json") add(entry.path().stem().string(), read(entry.path()));
    };
    forEach("Pieces", [&](auto id, auto text) { database.AddPiece(std::move(id), text); });
    forEach("TargetEvaluators", [&](auto name, auto text) { database.AddEvaluators(std::move(name), text); });
    if (const auto rays = root / "RayMovementTimings.json"; exists(rays)) database.SetRays(read(rays));
    if (const auto looks = root / "Board/Pieces"; exists(looks))
        for (auto& entry : std::filesystem::directory_iterator(looks))
            database.ownLooks.insert(entry.path().stem().string());
    return database;
}

}  // namespace match3
