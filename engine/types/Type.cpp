/*
 * Keeps the program's one registry of types and functions and answers questions from it. LoadTypes
 * enters a module's generated tables: it hangs shapes and facts on the Type objects themselves and
 * puts names, ids and functions into the registry. Questions about a single type then read its own
 * facts and shape, either of which may be absent, while the static searches go through the
 * registry. Nothing here locks, so loading must not run beside lookups on other threads.
 */
#include "engine/types/Type.h"

#include "engine/types/Modules.h"
#include "engine/types/Tables.h"

namespace engine {

namespace {

// The keys are views and the values pointers into the generated tables, so these must outlive the
// registry. Short names and aliases may be shared by several types, hence the multimaps;
// FindByName sorts that out.
struct Registry {
    std::vector<const Type*> all;
    std::unordered_map<std::string_view, const Type*> byFullName;
    std::unordered_multimap<std::string_view, const Type*> byName, byAlias;
    // By the address of a type_info, which is one for each class in a program without shared libraries of its own;
    // hashing its name, as type_index does, costs ten times as much.
    std::unordered_map<const std::type_info*, const Type*> byId;
    std::unordered_set<const types::Module*> loaded;
    std::vector<const Function*> functions;
    std::unordered_map<const Function*, std::string_view> modules;

    // Built at the first call, so it is ready even for a caller that runs before main.
    static Registry& Get() {
        static Registry registry;
        return registry;
    }
};

// Returned by reference where no type is found, so that callers need no null check.
const Type unknownType;

}  // namespace

bool LoadTypes(const types::Module& module) {
    auto& registry = Registry::Get();
    // Entered before the modules it uses are loaded, so that a circle of uses ends here. A
    // repeated load changes nothing and succeeds too.
    if (!registry.loaded.insert(&module).second) return true;
    for (auto* used : module.uses) LoadTypes(*used);
    // Only the types added from here on are sorted below; those of modules loaded earlier, the
    // used ones included, keep their places in front.
    const size_t before = registry.all.size();
    for (auto* part : module.parts) {
        for (auto& [type, shape] : part->shapes) type->shape = shape;
        for (auto& function : part->functions) {
            registry.functions.push_back(&function);
            registry.modules.emplace(&function, module.name);
        }
        for (auto& facts : part->facts) {
            if (facts.type->facts) continue;  // an instance of a template that two modules use
            facts.type->facts = &facts;
            registry.all.push_back(facts.type);
            registry.byFullName.emplace(facts.fullName, facts.type);
            registry.byName.emplace(facts.name, facts.type);
            if (facts.id) registry.byId.emplace(facts.id, facts.type);
        }
        for (auto& [name, type] : part->aliases) {
            // emplace leaves an existing entry alone, so an alias does not displace a class
            // already entered under that full name.
            registry.byFullName.emplace(name, type);
            registry.byAlias.emplace(name.substr(name.rfind(':') + 1), type);
        }
    }
    // A module's parts are filled by chance, and a new header changes it.
    std::ranges::stable_sort(registry.all.begin() + static_cast<ptrdiff_t>(before), registry.all.end(), {},
                             &Type::Header);
    return true;
}

// A property without a setter ignores the value silently, and so does a plain member whose type
// has no assignment.
void Member::Write(void* object, const void* value) const {
    if (!IsProperty()) return type->Assign(Address(object), value);
    if (set) set(object, value);
}

Type::Kind Type::GetKind() const {
    if (shape) return shape->kind;
    return !facts ? Kind::Unknown : facts->isEnumeration ? Kind::Enumeration : Kind::Class;
}
// A name with template arguments stays whole, because the last colon may stand inside them:
// "std::vector<engine::Bone>" would become "Bone>".
std::string_view Type::Name() const {
    if (facts) return facts->name;
    const std::string_view name = FullName();
    return name.contains('<') ? name : name.substr(name.rfind(':') + 1);  // npos + 1 is 0
}
std::string_view Type::FullName() const { return facts ? facts->fullName : written ? written() : std::string_view(); }
std::string_view Type::Namespace() const {
    auto name = FullName();
    // The 2 is for the "::" between: "engine::types::Module" has 21 characters, less 6 and 2
    // leaves 13, "engine::types".
    return name.size() > Name().size() ? name.substr(0, name.size() - Name().size() - 2) : std::string_view();
}
std::string_view Type::Module() const { return facts ? facts->module : std::string_view(); }
std::string_view Type::Header() const { return facts ? facts->header : std::string_view(); }
bool Type::IsAbstract() const { return facts && facts->isAbstract; }
bool Type::IsPolymorphic() const { return facts && facts->id; }
size_t Type::Size() const { return shape ? shape->size : 0; }

const Mark* Type::Find(std::string_view mark) const { return facts ? Marks{facts->marks}.Find(mark) : nullptr; }
std::span<const Mark> Type::AllMarks() const { return facts ? facts->marks : std::span<const Mark>(); }
std::span<const Member> Type::OwnMembers() const { return facts ? facts->members : std::span<const Member>(); }
std::span<const Constructor> Type::Constructors() const {
    return facts ? facts->constructors : std::span<const Constructor>();
}
std::span<const Function> Type::Functions() const { return facts ? facts->functions : std::span<const Function>(); }
std::span<const Enumerator> Type::Enumerators() const {
    return facts ? facts->enumerators : std::span<const Enumerator>();
}

std::vector<const Member*> Type::Members() const {
    std::vector<const Member*> members;
    if (!facts) return members;
    // Bases are listed nearest first; walking them backwards puts the members of the farthest base
    // first and the type's own last.
    for (auto base = facts->bases.rbegin(); base != facts->bases.rend(); ++base)
        for (auto& member : base->type->OwnMembers()) members.push_back(&member);
    for (auto& member : facts->members) members.push_back(&member);
    return members;
}

// Searches the other way round from Members: the type's own first, then the nearest base, so that
// a redeclared name hides the inherited one.
const Member* Type::FindMember(std::string_view name) const {
    if (!facts) return nullptr;
    for (auto& member : facts->members)
        if (member.name == name) return &member;
    for (auto& base : facts->bases)
        for (auto& member : base.type->OwnMembers())
            if (member.name == name) return &member;
    return nullptr;
}

void* Type::MemberAddress(void* object, const Member& member) const {
    // A member counts its address from the start of the class that declares it, so the object is
    // cast to that class first. Null if the object is null or the owner is no base of this type.
    void* owner = Cast(object, *member.owner);
    return owner ? member.Address(owner) : nullptr;
}

std::optional<long long> Type::ValueOf(std::string_view name) const {
    for (auto& enumerator : Enumerators())
        if (enumerator.name == name) return enumerator.value;
    return std::nullopt;
}

// The first enumerator wins where two share a value. A combination of flags, such as 3 made of 1
// and 2, gives an empty name unless it has an enumerator itself.
std::string_view Type::NameOf(long long value) const {
    for (auto& enumerator : Enumerators())
        if (enumerator.value == value) return enumerator.name;
    return {};
}

bool Type::Overrides(std::string_view function) const {
    // Without facts or a type id nothing is known about overrides, so the answer is the cautious
    // one: true means "perhaps" here.
    if (!facts || !facts->id) return true;
    return facts->overrides.contains(fmt::format(" {} ", function));  // "Update" is not "LateUpdate"
}

std::vector<const Type*> Type::Bases() const {
    std::vector<const Type*> bases;
    if (facts)
        for (auto& base : facts->bases) bases.push_back(base.type);
    return bases;
}

bool Type::Is(const Type& base) const {
    if (this == &base) return true;
    // The facts list indirect bases as well, so one pass is enough.
    return facts && std::ranges::any_of(facts->bases, [&](auto& entry) { return entry.type == &base; });
}

void* Type::Cast(void* object, const Type& base) const {
    // A null object must stop here, as adding an offset would turn it into an address that looks
    // valid.
    if (this == &base || !object) return object;
    if (facts)
        for (auto& entry : facts->bases)
            if (entry.type == &base) return entry.cast ? entry.cast(object) : static_cast<char*>(object) + entry.offset;
    return nullptr;
}

// The reverse of Cast: with an offset of 16, a base at 1016 belongs to an object at 1000. A base
// found only by a cast function cannot be traced back and gives null. Whether the object really is
// of this type is not checked; the caller must know.
void* Type::FromBase(void* object, const Type& base) const {
    if (this == &base) return object;
    if (facts)
        for (auto& entry : facts->bases)
            if (entry.type == &base && !entry.cast) return static_cast<char*>(object) - entry.offset;
    return nullptr;
}

bool Type::CanCreate() const { return shape && shape->create; }
void* Type::New() const { return CanCreate() ? shape->create() : nullptr; }
std::shared_ptr<void> Type::Create() const {
    // The deleter goes along because a pointer to void does not know how to destroy what it holds.
    return CanCreate() ? std::shared_ptr<void>(shape->create(), shape->destroy) : nullptr;
}
void Type::Destroy(void* object) const {
    if (!object) return;
    if (shape && shape->destroy) {
        shape->destroy(object);
    } else if (facts && !facts->constructors.empty()) {
        // A type with marked constructors but no shape is destroyed through the first of them.
        facts->constructors.front().destroy(object);
    }
}
void Type::Assign(void* to, const void* from) const {
    if (shape && shape->assign) shape->assign(to, from);
}

const Type& Type::Element() const { return shape && shape->element ? *shape->element : unknownType; }
const Type& Type::KeyType() const { return shape && shape->key ? *shape->key : unknownType; }

// Tries the full name, then short class names, then aliases, so a class is preferred to an alias
// of the same short name. A type without the wanted mark is passed over at each stage and cannot
// make a name ambiguous.
const Type* Type::FindByName(std::string_view name, std::string_view mark) {
    auto& registry = Registry::Get();
    auto fits = [&](const Type& type) { return mark.empty() || type.Find(mark); };
    if (auto found = registry.byFullName.find(name); found != registry.byFullName.end() && fits(*found->second))
        return found->second;
    for (auto* names : {&registry.byName, &registry.byAlias}) {
        const Type* only = nullptr;
        for (auto [at, end] = names->equal_range(name); at != end; ++at) {
            // The same type entered twice under one name is no conflict; only two different ones
            // throw.
            if (!fits(*at->second) || at->second == only) continue;
            if (only)
                throw std::logic_error(fmt::format("'{}' may be {} or {}: name it in full", name,
                                                   std::min(only->FullName(), at->second->FullName()),
                                                   std::max(only->FullName(), at->second->FullName())));
            only = at->second;
        }
        if (only) return only;
    }
    return nullptr;
}

const std::vector<const Type*>& Type::All() { return Registry::Get().all; }

std::vector<const Type*> Type::Marked(std::string_view mark) {
    std::vector<const Type*> types;
    for (auto* type : All())
        if (type->Find(mark)) types.push_back(type);
    return types;
}

std::vector<const Type*> Type::Implementing(const Type& base) {
    std::vector<const Type*> types;
    // Leaves out the base itself and abstract types, which have no objects of their own.
    for (auto* type : All())
        if (type != &base && !type->IsAbstract() && type->Is(base)) types.push_back(type);
    return types;
}

std::vector<const Function*> Type::FunctionsMarked(std::string_view mark) {
    std::vector<const Function*> functions;
    for (auto* function : Registry::Get().functions)
        if (function->Find(mark)) functions.push_back(function);
    return functions;
}

std::string_view types::ModuleOf(const Function& function) {
    const auto& modules = Registry::Get().modules;
    // Found by address, so the function must be the table's own entry and not a copy of it.
    const auto found = modules.find(&function);
    return found == modules.end() ? std::string_view() : found->second;
}

const Type& Type::OfId(const std::type_info& id) {
    auto& registry = Registry::Get();
    // Classes without a virtual function have no id in the tables and come out as the unknown
    // type.
    auto found = registry.byId.find(&id);
    return found != registry.byId.end() ? *found->second : unknownType;
}

}  // namespace engine
