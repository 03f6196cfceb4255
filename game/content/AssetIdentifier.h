#pragma once

// Which bundle is meant. BundleDatabases.h knows where it lies; read both first.
//
//     AssetIdentifier chapter{"Chapter 3", {"hd"}};

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace content {

struct AssetIdentifier {
    KEY("Id") FIELD() std::string id;
    KEY("Tags") FIELD() std::vector<std::string> tags;  // their order does not matter

    bool IsValid() const;               // neither the id nor a tag is empty
    int32_t GetHashCode() const;        // two equal tags cancel each other
    std::string GetFilenameId() const;  // "Chapter_3-hd"
};

// What is no letter, digit or underscore becomes an underscore.
std::string GetFilenameFriendlyName(std::string_view name);

// Files of bundles are named by what they hold, "Woods.0123456789abcdef.assetbundle": a change is another file, and nobody
// reads one that holds something else. Empty if there is no digest.
std::string_view DigestIn(std::string_view filename);

// A bundle as the server lists it.
struct AssetBundleInfo {
    KEY("URL") std::string Url;
    KEY("Filename") std::string Filename;
    KEY("UpdatedAt") std::string UpdatedAt;
    KEY("ExternalId") std::string ExternalId;  // the server's own, for reports
};

}  // namespace content
