// The digest of a document, and its records as JSON values.
#pragma once

#include "base/json/value.h"
#include "base/sha256.h"
#include "stage-doc/records/records.h"

namespace stage {

// Both fail only where a property holds a number that isn't finite. The error is the text to show.

// Of the text that a file has, without its white space. Documents that differ have different digests.
Result<Sha256Digest, std::string> hash_project_json(const Project& project);

// As tools see them.
Result<JsonValue, std::string> project_to_json_value(const Project& project);
Result<JsonValue, std::string> artboard_to_json_value(const DocArtboard& artboard);
Result<JsonValue, std::string> layer_to_json_value(const DocLayer& layer);
Result<JsonValue, std::string> part_to_json_value(const Part& part);
Result<JsonValue, std::string> stage_value_json(const PropValue& value);
JsonValue scene_to_json_value(const DocScene& scene);
JsonValue media_to_json_value(const DocMedia& media);
JsonValue marker_to_json_value(const Marker& marker);
JsonValue tag_to_json_value(const Tag& tag);

}  // namespace stage
