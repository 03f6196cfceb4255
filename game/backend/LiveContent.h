#pragma once

// What the service decides for each player anew: settings, tests, events and bundles. It chooses by the targeting
// parameters, and says in "metaData" which tests have changed its answer.

#include "game/backend/Endpoint.h"

namespace backend {

// ---- Configuration; answered with NoErrorAlreadyLatestVersion and nothing else if there is nothing newer ----

struct ConfigurationGetParameters {
    KEY("version") int Version = 0;
    KEY("targetingParameters") Json TargetingParameters;
};
struct ConfigurationGetModifiedResult {
    KEY("configuration") Json Configuration;
};
inline constexpr Endpoint<ConfigurationGetParameters, ConfigurationGetModifiedResult> ConfigurationGetModified{
    "/game/v4/configuration/get"};

// ---- Features ----

struct FeatureDTO {
    KEY("id") std::string Id;
    KEY("type") std::string Type;  // which part of the game handles it
    KEY("name") std::string Name;
    KEY("startAt") int64_t StartAt = 0;  // seconds since 1970
    KEY("endAt") int64_t EndAt = 0;      // below 1: none
    KEY("maxDuration") int MaxDuration = 0;
    KEY("minDuration") int MinDuration = 0;  // it can't be joined any more so many seconds before its end
    KEY("meta") Json Meta;
    KEY("metaVersion") int MetaVersion = 0;
};
struct FeaturesGetParametersV2 {
    KEY("acceptedVersions") std::map<std::string, int> AcceptedVersions;  // of "meta", by type
    KEY("targetingParameters") Json TargetingParameters;
    KEY("running") std::vector<std::string> Running;
    KEY("ended") std::vector<std::string> Ended;
};
struct FeaturesGetResultV2 {
    KEY("upcoming") std::vector<FeatureDTO> Upcoming;
    KEY("available") std::vector<FeatureDTO> Available;
    KEY("unavailable") std::vector<FeatureDTO> Unavailable;
    KEY("unsupported") std::vector<FeatureDTO> Unsupported;
    KEY("ended") std::vector<std::string> Ended;
};
inline constexpr Endpoint<FeaturesGetParametersV2, FeaturesGetResultV2> FeaturesGet{"/game/v2/features/get"};

// ---- A/B tests ----

struct AbTestGroupDTO {
    KEY("_id") std::string Id;
    KEY("control") bool Control = false;
    KEY("config") Json Config;
    KEY("name") std::string Name;
};
struct AbTestDTO {
    KEY("_id") std::string Id;
    KEY("publishId") std::string PublishId;
    KEY("definitionVersion") int DefinitionVersion = 0;
    KEY("definitionHash") std::string DefinitionHash;
    KEY("definitionName") std::string DefinitionName;
    KEY("group") std::optional<AbTestGroupDTO> Group;
};
struct AbTestsGetParameters {
    KEY("running") std::vector<std::string> Running;
    KEY("supportedHashes") std::vector<std::string> SupportedHashes;
    KEY("targetingParameters") Json TargetingParameters;
};
struct AbTestsGetResult {
    KEY("tests") std::optional<std::vector<AbTestDTO>> Tests;  // none: nothing changes
};
struct AbTestInfoDTO {
    KEY("_id") std::string Id;
    KEY("publishId") std::string PublishId;
    KEY("definitionVersion") std::optional<int> DefinitionVersion;
    KEY("definitionHash") std::string DefinitionHash;
    KEY("definitionName") std::string DefinitionName;
    KEY("groups") std::vector<AbTestGroupDTO> Groups;
};
struct AbTestsGetInfoParameters {
    KEY("ids") std::vector<std::string> Ids;
    KEY("fields") std::vector<std::string> Fields;
};
struct AbTestsInfoResult {
    KEY("tests") std::vector<AbTestInfoDTO> Tests;
};
inline constexpr Endpoint<AbTestsGetParameters, AbTestsGetResult> AbTestsGet{"/game/v1/ab-tests/get"};
inline constexpr Endpoint<AbTestsGetInfoParameters, AbTestsInfoResult> AbTestsInfo{"/game/v1/ab-tests/info"};

// ---- Bundles; like the configuration, only if the list is newer ----

struct AssetBundleDTO {
    KEY("URL") std::string URL;
    KEY("Filename") std::string Filename;
    KEY("UpdatedAt") std::string UpdatedAt;
    KEY("ExternalId") std::string ExternalId;
};
struct AssetBundlesGetParameters {
    KEY("version") int Version = 0;
    KEY("targetingParameters") Json TargetingParameters;
};
struct AssetBundlesGetResult {
    KEY("version") int Version = 0;
    KEY("assetBundles") std::optional<std::map<std::string, AssetBundleDTO>> AssetBundles;  // none: nothing changes
};
inline constexpr Endpoint<AssetBundlesGetParameters, AssetBundlesGetResult> AssetBundlesGet{
    "/game/v1/asset-bundles/get"};

}  // namespace backend
