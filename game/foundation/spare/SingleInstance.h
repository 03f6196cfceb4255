#pragma once

// For a class of which there is one object, known to everybody. A second one throws.
//
//     class Gardener : public SingleInstance<Gardener> { … };
//     if (auto* gardener = Gardener::Instance()) …

#include "engine/base/ClassName.h"
#include "game/foundation/Names.h"

namespace foundation {

template <class T> class SingleInstance {
public:
    SingleInstance(const SingleInstance&) = delete;
    static T* Instance() { return static_cast<T*>(instance); }
    static void ResetInstance() { instance = nullptr; }  // another may follow

protected:
    SingleInstance() {
        if (instance)
            throw std::logic_error("SingleInstance already initialized: type=" + engine::ClassName(typeid(T)));
        instance = this;
    }
    ~SingleInstance() {
        if (instance == this) instance = nullptr;
    }

private:
    static inline SingleInstance* instance = nullptr;
};

}  // namespace foundation
