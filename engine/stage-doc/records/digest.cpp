/*
 * Runs records through the JSON writer, either to hash the text or to parse it again into a
 * JsonValue. A writer that meets a value it can't write keeps a refusal, which has to be looked at
 * before its text is used.
 */
#include "stage-doc/records/digest.h"

#include "stage-doc/records/schema.h"

namespace stage {
namespace {

// Goes through the text, so that there is only one writer for everything.
template <class T>
Result<JsonValue, std::string> to_json_value(const T& record) {
    JsonWriter out({.singles_as_doubles = true});
    write_json(out, record);
    if (!out.refusal().empty()) return fail(std::string(out.refusal()));
    return *parse_json(out.take());
}

}  // namespace

Result<Sha256Digest, std::string> hash_project_json(const Project& project) {
    Sha256 hash;
    JsonWriter out({}, [&](std::string_view text) { hash.add(text); });
    write_json(out, project);
    if (!out.refusal().empty()) return fail(std::string(out.refusal()));
    // The callback got only the text already passed on; without the rest from take() the digest
    // would miss the end.
    hash.add(out.take());
    return hash.finish();
}

Result<JsonValue, std::string> project_to_json_value(const Project& project) {
    return to_json_value(project);
}
Result<JsonValue, std::string> artboard_to_json_value(const DocArtboard& artboard) {
    return to_json_value(artboard);
}
Result<JsonValue, std::string> layer_to_json_value(const DocLayer& layer) {
    return to_json_value(layer);
}
Result<JsonValue, std::string> part_to_json_value(const Part& part) {
    return to_json_value(part);
}
Result<JsonValue, std::string> stage_value_json(const PropValue& value) {
    return to_json_value(value);
}
// Scenes, media, markers and tags hold no property values, so nothing can be refused and the
// result is used unchecked.
JsonValue scene_to_json_value(const DocScene& scene) {
    return *to_json_value(scene);
}
JsonValue media_to_json_value(const DocMedia& media) {
    return *to_json_value(media);
}
JsonValue marker_to_json_value(const Marker& marker) {
    return *to_json_value(marker);
}
JsonValue tag_to_json_value(const Tag& tag) {
    return *to_json_value(tag);
}

}  // namespace stage
