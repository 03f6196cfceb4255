#pragma once

// Handle<T> refers to a scene object, a component or an asset without owning it, and reads as none once that has been
// destroyed or unloaded. T may be an interface of the thing. Whoever asks something of none is told its type, except in a
// release. Main thread only.

namespace engine {

// Base class of everything that handles refer to.
class Tracked {
public:
    Tracked();
    Tracked(const Tracked&) : Tracked() {}
    Tracked& operator=(const Tracked&) { return *this; }
    virtual ~Tracked();

    // How many handles refer to it now. Unused assets are found by this.
    int HandleCount() const { return slot->handles; }

    // From now on all handles read as none; for things that are gone before their memory is.
    void Forget();

private:
    template <class T> friend class Handle;
    struct Slot {
        Tracked* object;  // none once it is forgotten, which may be before its memory goes
        int handles = 0;
        bool isOwned = true;
        void Release() {
            if (--handles == 0 && !isOwned) delete this;
        }
    };
    Slot* slot;
};

[[noreturn]] void FailWithoutTarget(std::string_view function);  // throws, and names the type of the handle

template <class T> class Handle {
public:
    Handle() = default;
    Handle(std::nullptr_t) {}
    Handle(T* thing) {
        if (!thing) return;
        if constexpr (std::is_convertible_v<T*, const Tracked*>) {
            Set(static_cast<const Tracked*>(thing)->slot, thing);
        } else if (auto* tracked = dynamic_cast<const Tracked*>(thing)) {
            Set(tracked->slot, thing);
        }
    }
    Handle(T& thing) : Handle(&thing) {}
    template <class U>
        requires(std::is_convertible_v<U*, T*> && !std::is_same_v<U, T>)
    Handle(const Handle<U>& other) : Handle(other.Get()) {}

    Handle(const Handle& other) { Set(other.slot, other.thing); }
    Handle(Handle&& other) noexcept : slot(other.slot), thing(other.thing) { other.slot = nullptr; }
    Handle& operator=(Handle other) noexcept {
        std::swap(slot, other.slot);
        std::swap(thing, other.thing);
        return *this;
    }
    ~Handle() {
        if (slot) slot->Release();
    }

    T* Get() const { return slot && slot->object ? thing : nullptr; }
    T* operator->() const { return &**this; }
    T& operator*() const {
        T* target = Get();
#ifndef NDEBUG
        if (!target) FailWithoutTarget(__PRETTY_FUNCTION__);
#endif
        return *target;
    }
    explicit operator bool() const { return Get() != nullptr; }

    friend bool operator==(const Handle& a, const Handle& b) { return a.Get() == b.Get(); }
    friend bool operator==(const Handle& a, const T* b) { return a.Get() == b; }
    friend bool operator==(const Handle& a, std::nullptr_t) { return a.Get() == nullptr; }

    // Stays the same after the thing has gone, so that handles can be keys of maps.
    const void* Identity() const { return slot; }

private:
    void Set(Tracked::Slot* to, T* what) {
        slot = to;
        thing = what;
        if (slot) ++slot->handles;
    }
    Tracked::Slot* slot = nullptr;
    T* thing = nullptr;
};

}  // namespace engine

template <class T> struct std::hash<engine::Handle<T>> {
    size_t operator()(const engine::Handle<T>& handle) const { return std::hash<const void*>()(handle.Identity()); }
};
