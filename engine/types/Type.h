#pragma once

// What the game knows about its own classes at run time. The tables are made from the headers during the build.
//
//     const Type& type = TypeOf<PiggyBankState>;
//     for (const Member& member : type.Members())                    // bases first, each in declaration order
//         if (auto* key = member.Find("Key")) Write(key->Text(), *member.type, member.Address(&state));
//
//     for (const Type* component : Type::Marked("Component")) …      // all classes with a mark, in a fixed order
//     if (void* clickable = Type::Of(*object).Cast(object, TypeOf<IClickable>)) …
//     std::shared_ptr<void> made = Type::FindByName("match3::Health")->Create();
//
// TypeOf<T> exists for every type and is its identity; names, members and operations are there for types that a header
// of a module defines, or that one of its marked members has.

namespace engine {

class Type;

namespace types {
struct Facts;
struct Shape;
struct Module;
}  // namespace types

// An argument of a mark.
struct Argument {
    enum class Kind { Text, Number, Real, Type };
    Kind kind = Kind::Text;
    std::string_view text;
    long long number = 0;
    double real = 0;
    const Type* type = nullptr;

    constexpr Argument(const char* text) : kind(Kind::Text), text(text) {}
    template <class N>
        requires(std::is_integral_v<N> || std::is_enum_v<N>)
    constexpr Argument(N number) : kind(Kind::Number), number(static_cast<long long>(number)) {}
    constexpr Argument(double real) : kind(Kind::Real), real(real) {}
    constexpr Argument(const Type* type) : kind(Kind::Type), type(type) {}
};

struct Mark {
    std::string_view name;
    std::span<const Argument> arguments;

    std::string_view Text(size_t i = 0) const { return i < arguments.size() ? arguments[i].text : std::string_view(); }
    long long Number(size_t i = 0, long long missing = 0) const {
        return i < arguments.size() ? arguments[i].number : missing;
    }
};

struct Marks {
    std::span<const Mark> marks;
    const Mark* Find(std::string_view name) const {
        for (auto& mark : marks)
            if (mark.name == name) return &mark;
        return nullptr;
    }
};

enum class Access : uint8_t { Public, Protected, Private };

// A data member, or a property: a function Name() and, unless it is read-only, SetName(value).
struct Member : Marks {
    std::string_view name;
    const Type* type;  // without reference and const
    Access access = Access::Public;
    ptrdiff_t offset = -1;  // -1 for a property
    static constexpr ptrdiff_t ofStatic = -2;
    using Use = void (*)(void* context, const void* value);
    void (*get)(const void* object, Use use, void* context) = nullptr;
    void (*set)(void* object, const void* value) = nullptr;
    const Type* owner = nullptr;  // the class that declares it

    bool IsProperty() const { return offset < 0; }
    bool IsStatic() const { return offset == ofStatic; }  // read without an object
    bool IsReadOnly() const { return IsProperty() && !set; }
    void* Address(void* object) const { return static_cast<char*>(object) + offset; }  // not of a property
    const void* Address(const void* object) const { return static_cast<const char*>(object) + offset; }

    // Calls f with the address of the value; works for properties too.
    template <class F> void Read(const void* object, F f) const {
        if (!IsProperty()) return f(Address(object));
        get(object, [](void* context, const void* value) { (*static_cast<F*>(context))(value); }, &f);
    }
    void Write(void* object, const void* value) const;
};

struct Parameter {
    enum class Form : uint8_t { Value, Reference, Pointer };
    std::string_view name;
    const Type* type;
    Form form = Form::Value;
    bool isOptional = false;  // has a default
};

// A marked method or free function. Arguments and result are passed by address.
struct Function : Marks {
    std::string_view name;
    std::span<const Parameter> parameters;
    const Type* result;
    void (*call)(void* object, void** arguments, void* result);
};

struct Constructor {
    std::span<const Parameter> parameters;
    void* (*make)(void** arguments, int count);  // the object is the caller's to delete, by Type::Destroy
    void (*destroy)(void* object);
    bool fromNeeds = false;  // the parameters are the members of the class's struct Needs
};

struct Enumerator {
    std::string_view name;
    long long value;
};

class Type {
public:
    enum class Kind { Unknown, Bool, Integer, Real, Text, Enumeration, Class, List, Map, Optional, Pointer };

    constexpr Type() = default;
    constexpr explicit Type(std::string_view (*written)()) : written(written) {}
    Type(const Type&) = delete;

    Kind GetKind() const;
    std::string_view Name() const;       // without namespaces
    std::string_view FullName() const;   // "match3::Health"
    std::string_view Namespace() const;  // "match3"
    std::string_view Module() const;     // the folder, such as "game/match3"
    std::string_view Header() const;     // the file that defines it, from the root of the sources
    bool IsAbstract() const;
    bool IsPolymorphic() const;  // has a table and a virtual function
    size_t Size() const;

    const Mark* Find(std::string_view mark) const;
    std::span<const Mark> AllMarks() const;
    std::span<const Member> OwnMembers() const;  // marked ones, and the public data of marked classes
    std::vector<const Member*> Members() const;  // the bases' first; addresses count from this class's object
    const Member* FindMember(std::string_view name) const;
    void* MemberAddress(void* object, const Member&) const;  // of a member of this class or of a base
    std::span<const Constructor> Constructors() const;
    std::span<const Function> Functions() const;
    std::span<const Enumerator> Enumerators() const;
    std::optional<long long> ValueOf(std::string_view enumerator) const;
    std::string_view NameOf(long long enumerator) const;  // empty for a value without a name

    // The class or one of its bases has this function in place of an inherited one. True for classes without a table.
    bool Overrides(std::string_view function) const;

    // All bases and interfaces, also inherited ones.
    std::vector<const Type*> Bases() const;
    bool Is(const Type& base) const;
    void* Cast(void* object, const Type& base) const;      // none if this class has no such base
    void* FromBase(void* object, const Type& base) const;  // the other way, for an object that is known to be one
    bool IsKnown() const { return facts; }                 // a table describes it

    // Values of this type.
    std::shared_ptr<void> Create() const;  // by the default constructor; none if there is none
    void* New() const;
    void Destroy(void* object) const;
    void Assign(void* to, const void* from) const;
    bool CanCreate() const;

    // Lists, maps, optionals, pointers; Element is what they hold.
    const Type& Element() const;
    const Type& KeyType() const;  // of a map
    const types::Shape& Operations() const { return *shape; }
    bool HasOperations() const { return shape; }

    // The exact class of an object that has a virtual function, and where the whole of it begins. T may be any class
    // with a virtual function: who only has an address need not know its class.
    template <class T> [[clang::no_sanitize("vptr")]] static const Type& Of(const T& object) {
        return OfId(typeid(object));
    }
    template <class T> [[clang::no_sanitize("vptr")]] static void* Whole(T& object) {
        return const_cast<void*>(dynamic_cast<const void*>(&object));
    }

    // Among the classes with this mark, or among all; none if unknown. Throws, and names them, where several share the
    // short name. Finds a class by `using Name = Class;` too.
    static const Type* FindByName(std::string_view fullOrShortName, std::string_view mark = {});
    static const std::vector<const Type*>& All();  // in a fixed order: modules, headers, position
    static std::vector<const Type*> Marked(std::string_view mark);
    static std::vector<const Type*> Implementing(const Type& base);              // that can be made
    static std::vector<const Function*> FunctionsMarked(std::string_view mark);  // free ones

    // For the generated tables.
    const types::Facts* facts = nullptr;
    const types::Shape* shape = nullptr;

private:
    static const Type& OfId(const std::type_info&);
    std::string_view (*written)() = nullptr;  // the name of a type without a table
};

namespace types {
// As the compiler writes it.
template <class T> std::string_view WrittenName() {
    std::string_view name = __PRETTY_FUNCTION__;
    name.remove_prefix(name.find("[T = ") + 5);
    return name.substr(0, name.size() - 1);
}
}  // namespace types

template <class T> inline constinit Type TypeOf{types::WrittenName<T>};

// Reads the tables of a module and of all that it uses; programs do it before main.
bool LoadTypes(const types::Module&);

}  // namespace engine
