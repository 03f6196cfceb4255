#pragma once

// What the phone and its services remember from run to run, in files of the player's folder. While the disk takes
// nothing they remember it until the game is closed.
//
//     Kept<Json::Array> orders{"orders.json"};
//     orders.Get().push_back(order);
//     orders.Save();

#include "engine/base/Files.h"
#include "engine/base/Json.h"

namespace engine {

bool TryToWrite(const std::string& file, std::string_view text);  // or says why not
Json ReadKept(const std::string& file);                           // null if there is none

template <class T> class Kept {  // Json, or Json::Array
public:
    explicit Kept(std::string name) : name(std::move(name)) {}
    T& Get() {
        std::string now = Files::DataFolder() + "/" + name;
        if (now != file || (isWritten && !Files::Exists(file))) Read(std::move(now));  // another phone, or emptied
        return value;
    }
    void Save() { isWritten = TryToWrite(file, Json(value).WriteIndented()); }

private:
    void Read(std::string from) {
        file = std::move(from);
        const Json read = ReadKept(file);
        isWritten = !read.IsNull();
        if constexpr (std::is_same_v<T, Json>)
            value = read;
        else
            value = read.Items();
    }
    const std::string name;
    std::string file;
    bool isWritten = false;
    T value;
};

}  // namespace engine
