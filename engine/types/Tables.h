#pragma once

// The form of the generated tables. Only they, and whoever works on values without knowing their type, include this.

#include "engine/base/Handle.h"
#include "engine/types/Type.h"

namespace engine::types {

struct Base {
    const Type* type;
    ptrdiff_t offset;                // of the base within the class
    void* (*cast)(void*) = nullptr;  // where the offset is only known at run time
};

// What the generator found out about a class or an enumeration.
struct Facts {
    Type* type;
    std::string_view fullName;
    std::string_view name;
    bool isAbstract = false;
    bool isEnumeration = false;
    std::span<const Mark> marks;
    std::span<const Base> bases;  // nearest first, all of them
    std::span<const Member> members;
    std::span<const Constructor> constructors;
    std::span<const Function> functions;
    std::span<const Enumerator> enumerators;
    void (*merge)(void* mine, const void* newest, const void* last) = nullptr;  // of saved records: MergeFromOther
    const std::type_info* id = nullptr;                                         // of classes with a virtual function
    std::string_view overrides = {};                                            // " Created Update "
    std::string_view module = {};
    std::string_view header = {};  // that defines it; none for an instance of a template
};

// What can be done with values of a type.
struct Shape {
    Type::Kind kind = Type::Kind::Unknown;
    size_t size = 0;
    bool isSigned = false;
    void* (*create)() = nullptr;
    void (*destroy)(void*) = nullptr;
    void (*assign)(void* to, const void* from) = nullptr;

    const Type* element = nullptr;
    const Type* key = nullptr;
    // Lists.
    size_t (*count)(const void* list) = nullptr;
    void* (*at)(void* list, size_t index) = nullptr;
    void (*resize)(void* list, size_t count) = nullptr;
    void* (*append)(void* list) = nullptr;  // address of the new element
    // Maps, in their own order.
    void (*each)(const void* map, void* context,
                 void (*use)(void* context, const void* key, const void* value)) = nullptr;
    void* (*insert)(void* map, const void* key) = nullptr;  // address of the value
    // Optionals and pointers: what they hold, or none. put makes an optional hold a fresh value, none empties it.
    void* (*held)(const void* holder) = nullptr;
    void* (*put)(void* optional) = nullptr;
    void (*clear)(void* holder) = nullptr;
    // Pointers: takes over an object that was made by Type::New, or refers to it (handles).
    void (*take)(void* pointer, void* object) = nullptr;
    bool owns = false;
};

struct Part {
    std::span<const Facts> facts;
    std::span<const std::pair<Type*, const Shape*>> shapes;
    std::span<const Function> functions;
    std::span<const std::pair<std::string_view, const Type*>> aliases;  // using Name = Class;
};

struct Module {
    std::string_view name;
    std::span<const Part* const> parts;
    std::span<const Module* const> uses;
};

template <class T> struct HandleTarget {
    using Type = void;
};
template <class T> struct HandleTarget<Handle<T>> {
    using Type = T;
};

template <class T> struct ListElement {
    using Type = void;
};
template <class T, class A> struct ListElement<std::vector<T, A>> {
    using Type = T;
};
template <class T> struct ListElement<std::list<T>> {
    using Type = T;
};
template <class T> struct ListElement<std::deque<T>> {
    using Type = T;
};
template <class T> struct PointerTarget {
    using Type = void;
};
template <class T> struct PointerTarget<std::shared_ptr<T>> {
    using Type = T;
};
template <class T> struct PointerTarget<std::unique_ptr<T>> {
    using Type = T;
};
template <class T>
concept List = !std::is_void_v<typename ListElement<T>::Type>;
template <class T>
concept Owner = !std::is_void_v<typename PointerTarget<T>::Type>;
template <class T>
concept Optional = requires(T value) {
    value.emplace();
    value.has_value();
    *value;
};
template <class T>
concept Map = requires(T map, typename T::key_type key) {
    typename T::mapped_type;
    map[key];
    map.begin()->first;
};

// Containers claim to be copyable whatever they hold.
template <class T> constexpr bool Copyable() {
    if constexpr (List<T>) {
        return Copyable<typename ListElement<T>::Type>();
    } else if constexpr (Map<T>) {
        return Copyable<typename T::mapped_type>();
    } else if constexpr (std::is_base_of_v<Tracked, T>) {
        return false;  // components and assets have an identity
    } else {
        return std::is_copy_assignable_v<T>;
    }
}

template <class T> constexpr Shape MakeShape() {
    using Kind = Type::Kind;
    Shape shape;
    shape.size = sizeof(T);
    if constexpr (!std::is_abstract_v<T> && !std::is_void_v<T>) {
        if constexpr (std::is_default_constructible_v<T>) shape.create = [] { return static_cast<void*>(new T()); };
        if constexpr (Copyable<T>())
            shape.assign = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
    }
    if constexpr (std::is_destructible_v<T>) shape.destroy = [](void* value) { delete static_cast<T*>(value); };

    if constexpr (std::is_same_v<T, bool>) {
        shape.kind = Kind::Bool;
    } else if constexpr (std::is_enum_v<T>) {
        shape.kind = Kind::Enumeration;
        shape.isSigned = std::is_signed_v<std::underlying_type_t<T>>;
    } else if constexpr (std::is_integral_v<T>) {
        shape.kind = Kind::Integer;
        shape.isSigned = std::is_signed_v<T>;
    } else if constexpr (std::is_floating_point_v<T>) {
        shape.kind = Kind::Real;
    } else if constexpr (std::is_same_v<T, std::string>) {
        shape.kind = Kind::Text;
    } else if constexpr (List<T>) {
        using E = typename ListElement<T>::Type;
        static_assert(!std::is_same_v<E, bool>, "a marked list of bool has no addressable elements");
        shape.kind = Kind::List;
        shape.element = &TypeOf<E>;
        shape.count = [](const void* list) { return static_cast<const T*>(list)->size(); };
        shape.at = [](void* list, size_t i) -> void* { return &*std::next(static_cast<T*>(list)->begin(), i); };
        shape.clear = [](void* list) { static_cast<T*>(list)->clear(); };
        if constexpr (std::is_default_constructible_v<E>) {
            shape.resize = [](void* list, size_t count) { *static_cast<T*>(list) = T(count); };
            if constexpr (std::is_move_constructible_v<E>)
                shape.append = [](void* list) -> void* { return &static_cast<T*>(list)->emplace_back(); };
        }
    } else if constexpr (Owner<T>) {
        using E = typename PointerTarget<T>::Type;
        shape.kind = Kind::Pointer;
        shape.owns = true;
        shape.element = &TypeOf<std::remove_const_t<E>>;
        shape.held = [](const void* p) {
            return const_cast<void*>(static_cast<const void*>(static_cast<const T*>(p)->get()));
        };
        shape.clear = [](void* p) { *static_cast<T*>(p) = nullptr; };
        shape.take = [](void* p, void* object) { static_cast<T*>(p)->reset(static_cast<E*>(object)); };
    } else if constexpr (std::is_pointer_v<T>) {
        using E = std::remove_const_t<std::remove_pointer_t<T>>;
        shape.kind = Kind::Pointer;
        shape.element = &TypeOf<E>;
        shape.held = [](const void* p) -> void* { return const_cast<E*>(*static_cast<const T*>(p)); };
        shape.clear = [](void* p) { *static_cast<T*>(p) = nullptr; };
        shape.take = [](void* p, void* object) { *static_cast<T*>(p) = static_cast<E*>(object); };
    } else if constexpr (!std::is_void_v<typename HandleTarget<T>::Type>) {
        using E = typename HandleTarget<T>::Type;
        shape.kind = Kind::Pointer;
        shape.element = &TypeOf<E>;
        shape.held = [](const void* p) -> void* { return static_cast<const T*>(p)->Get(); };
        shape.clear = [](void* p) { *static_cast<T*>(p) = nullptr; };
        shape.take = [](void* p, void* object) { *static_cast<T*>(p) = static_cast<E*>(object); };
    } else if constexpr (Map<T>) {
        shape.kind = Kind::Map;
        shape.key = &TypeOf<typename T::key_type>;
        shape.element = &TypeOf<typename T::mapped_type>;
        shape.count = [](const void* map) { return static_cast<const T*>(map)->size(); };
        shape.each = [](const void* map, void* context, void (*use)(void*, const void*, const void*)) {
            for (auto& entry : *static_cast<const T*>(map)) use(context, &entry.first, &entry.second);
        };
        shape.insert = [](void* map, const void* key) -> void* {
            return &(*static_cast<T*>(map))[*static_cast<const typename T::key_type*>(key)];
        };
        shape.clear = [](void* map) { static_cast<T*>(map)->clear(); };
    } else if constexpr (Optional<T>) {
        shape.kind = Kind::Optional;
        shape.element = &TypeOf<typename T::value_type>;
        shape.held = [](const void* p) -> void* {
            auto& optional = *static_cast<T*>(const_cast<void*>(p));
            return optional ? &*optional : nullptr;
        };
        shape.put = [](void* p) -> void* { return &static_cast<T*>(p)->emplace(); };
        shape.clear = [](void* p) { static_cast<T*>(p)->reset(); };
    } else {
        shape.kind = Kind::Class;
    }
    return shape;
}

template <class T> inline constexpr Shape ShapeOf = MakeShape<T>();

// Gives a type, and what it holds, the operations that the tables give only to types of marked members. For whoever
// takes values of any type, such as a whole list of records: its template mentions isKnown<T>.
template <class T> bool Learn() {
    if constexpr (List<T>) {
        Learn<typename ListElement<T>::Type>();
    } else if constexpr (Owner<T>) {
        if constexpr (!std::is_abstract_v<typename PointerTarget<T>::Type>) Learn<typename PointerTarget<T>::Type>();
    } else if constexpr (Map<T>) {
        Learn<typename T::key_type>();
        Learn<typename T::mapped_type>();
    } else if constexpr (Optional<T>) {
        Learn<typename T::value_type>();
    }
    if (!TypeOf<T>.shape) TypeOf<T>.shape = &ShapeOf<T>;
    return true;
}
template <class T> inline const bool isKnown = Learn<T>();  // before main, so that threads only read

// Hands an argument on: what can be copied is copied, so that a container keeps its own.
template <class T> decltype(auto) Give(void* argument) {
    if constexpr (std::is_lvalue_reference_v<T>) {
        return *static_cast<std::remove_reference_t<T>*>(argument);
    } else if constexpr (std::is_pointer_v<T> && !std::is_function_v<std::remove_pointer_t<T>>) {
        return static_cast<T>(argument);
    } else if constexpr (std::is_copy_constructible_v<T>) {
        return T(*static_cast<const T*>(argument));
    } else {
        return T(std::move(*static_cast<std::remove_reference_t<T>*>(argument)));
    }
}

}  // namespace engine::types
