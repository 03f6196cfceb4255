#pragma once

// What the source calls the class of an object: ClassName(typeid(*flow)) is "levelplay::LevelFlow".

#include <cxxabi.h>

#include <cstdlib>
#include <memory>
#include <string>
#include <typeinfo>

namespace engine {

inline std::string ClassName(const std::type_info& type) {
    int status = 0;
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                                      std::free);
    return name ? name.get() : "";
}

}  // namespace engine
