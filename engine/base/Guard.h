#pragma once

// Answers for a part of the program that may fail without the rest. What its components throw, and the handlers that it has
// registered, is told to its guard; all others go on as if nothing had happened.

namespace engine {

class Guard {
public:
    virtual ~Guard() = default;
    virtual bool Failed() = 0;  // in the catch block; false: the exception goes its way

    static inline Guard* Current = nullptr;                               // of whoever registers something now
    static inline Guard* (*OfModule)(std::string_view module) = nullptr;  // of the classes of a folder; may give none

    static bool FailedIn(std::string_view module) {
        Guard* guard = OfModule ? OfModule(module) : nullptr;
        return guard && guard->Failed();
    }
};

}  // namespace engine
