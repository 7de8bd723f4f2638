// Computes the digest of a document, and converts its records to JSON values.
#pragma once

#include "base/json/value.h"
#include "base/sha256.h"
#include "stage-doc/records/records.h"

namespace stage {

// These fail only if a property has a number that isn't finite. The error is the text to show.

// Hashes the text of the document's file without white space. Different documents have different digests.
Result<Sha256Digest, std::string> hash_project_json(const Project& project);

// In the form that tools see.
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
