/*
 * Answers questions about the open film, from a paged outline to the whole document or a single
 * object, and lists the saved films. Handlers that read the open film take one snapshot and build
 * the whole reply from it, so its parts can't come from different revisions. The outline and the
 * annotations number their items across several lists, and the next offset counts in the same
 * numbering. Lookup by ID runs through describe, which hands layers and parts to helpers that add
 * where the object sits and what locks it.
 */
#include "stage_mcp/tools/read.h"

#include <algorithm>
#include <cmath>

#include "base/text/unicode.h"
#include "files/folder_lists.h"
#include "stage-core/id.h"
#include "stage-doc/edit/targets.h"
#include "stage-doc/records/digest.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/arguments.h"
#include "stage_session/recovery.h"

namespace app {

using namespace stage;

namespace {

ToolResult<JsonValue> stage_list(ToolCall& call) {
    const Paging paging = TRY(read_paging(call.args));
    return list_project_files(call.session.projects(), paging.offset, paging.limit);
}

ToolResult<JsonValue> stage_recovery(ToolCall& call) {
    return take_recovered_film(call.session.projects());
}

}  // namespace

JsonValue film_duration(const Project& project) {
    double duration = 0;
    // Takes the latest end, so the order of the scenes doesn't matter: ends at 5, 8 and 6 give 8.
    // A film without scenes gets 0.
    for (const DocScene& scene : project.scenes) duration = std::max(duration, scene.range.end);
    return std::isfinite(duration) ? JsonValue(duration) : JsonValue();
}

namespace {

// Only the name is shortened. The ID stays whole, because callers use it to look the object up.
JsonValue::Object named(const std::string& id, const std::string& name, std::string_view kind) {
    return {{"id", id}, {"name", truncate_chars(name, 64)}, {"kind", kind}};
}

// Items are numbered across the list: first all scenes, then each artboard followed by its layers.
JsonValue::Array list_scenes(const Project& project, const Paging& page) {
    JsonValue::Array scenes;
    // Scenes come first in the numbering, so an item's number is also its index here. A page that
    // begins after the scenes gets an empty list.
    for (uint64_t at = page.offset; at < std::min<uint64_t>(page.end(), project.scenes.size()); ++at) {
        const DocScene& scene = project.scenes[at];
        JsonValue::Object item = named(scene.id, scene.name, "scene");
        item["artboard"] = scene.artboard;
        scenes.push_back(std::move(item));
    }
    return scenes;
}

// `number` is the artboard's own. Returns nothing if neither the artboard nor any of its layers is on this
// page.
std::optional<JsonValue> list_artboard(const DocArtboard& artboard, uint64_t number, const Paging& page) {
    // An artboard with number 4 and three layers has its layers at 5 to 7, so end is 8.
    const uint64_t first = number + 1, end = first + artboard.layers.size();
    if (number >= page.end() || page.offset >= end) return std::nullopt;
    // Continuing the example, a page from 6 up to 10 skips one layer and lists those at 6 and 7.
    const uint64_t skipped = page.offset > first ? page.offset - first : 0;
    JsonValue::Array layers;
    // If the page ends right after the artboard's own number, the artboard is still listed, with
    // no layers.
    for (uint64_t at = skipped; first + at < std::min(page.end(), end); ++at) {
        const DocLayer& layer = *artboard.layers[at];
        layers.push_back(named(layer.id, layer.name, layer_type_name(layer_type(layer.kind))));
    }
    JsonValue::Object item = named(artboard.id, artboard.name, "artboard");
    item["layers"] = std::move(layers);
    // An artboard is repeated on each page that shows some of its layers. This offset tells the
    // reader which layer the list starts with.
    item["layer_offset"] = skipped;
    return item;
}

// Keeps the member in the reply as null instead of leaving it out.
JsonValue text_or_null(const std::optional<std::string>& text) {
    return text ? JsonValue(*text) : JsonValue();
}

ToolResult<JsonValue> stage_summary(ToolCall& call) {
    const Paging page = TRY(read_paging(call.args));
    const SnapshotPtr snapshot = call.session.snapshot();
    const Project& project = snapshot->document();
    JsonValue::Array artboards;
    uint64_t total = project.scenes.size();
    for (const DocArtboard& artboard : project.artboards) {
        // Until it is raised below, the running total is this artboard's number. With 2 scenes and
        // artboards of 3 and 0 layers, the artboards get the numbers 2 and 6, and the total ends
        // at 7. This must count just as list_artboard does, or pages would repeat or lose items.
        if (auto item = list_artboard(artboard, total, page)) artboards.push_back(*std::move(item));
        total += 1 + artboard.layers.size();
    }
    // Only the scenes and artboards depend on the page. The counts and the film's settings are the
    // same on each one.
    return with_reply_header(
        {{"scenes", list_scenes(project, page)},
         {"artboards", std::move(artboards)},
         {"marker_count", project.annotations.markers.size()},
         {"tag_count", project.annotations.tags.size()},
         {"scene_count", project.scenes.size()},
         {"overlay", text_or_null(project.overlay)},
         {"duration", film_duration(project)},
         {"soundtrack", text_or_null(project.soundtrack)},
         {"fps", JsonValue::Object{{"num", project.fps.num()}, {"den", project.fps.den()}}},
         {"width", project.width},
         {"height", project.height},
         {"total", total},
         {"next_offset", next_offset(page.end(), total)}},
        *snapshot);
}

ToolResult<JsonValue> stage_annotations(ToolCall& call) {
    constexpr uint64_t max_items = 5;  // notes may be long
    const Paging paging = TRY(read_paging(call.args));
    const SnapshotPtr snapshot = call.session.snapshot();
    const Annotations& annotations = snapshot->document().annotations;
    const uint64_t markers = annotations.markers.size(), total = markers + annotations.tags.size();
    // Clamping the offset first means that the sum below can't overflow, since at most max_items
    // is added to a number no larger than the total.
    uint64_t at = std::min(paging.offset, total);
    const uint64_t end = std::min(total, at + std::min(paging.limit, max_items));
    JsonValue::Array items;
    // Markers come before tags in one numbering. With 4 markers and 3 tags, an offset of 2 and a
    // limit of 10 give markers 2 and 3, then tags 0 to 2.
    for (; at < end; ++at) {
        items.push_back(at < markers
                            ? JsonValue::Object{{"marker", marker_to_json_value(annotations.markers[at])}}
                            : JsonValue::Object{{"tag", tag_to_json_value(annotations.tags[at - markers])}});
    }
    // The next offset comes from the shortened end. If it came from the limit that was asked for,
    // a caller asking for 10 would miss the items after the fifth.
    return with_reply_header({{"items", std::move(items)},
                              {"total", total},
                              {"ripple", annotations.ripple},
                              {"next_offset", next_offset(end, total)}},
                             *snapshot);
}

// This can't fail for open documents, because the check refuses numbers that JSON can't represent.
ToolResult<JsonValue> written(Result<JsonValue, std::string> value) {
    if (!value) return fail(tool_error("encode", value.error(), "stage_check로 문서를 확인하세요."));
    return *std::move(value);
}

ToolResult<JsonValue> stage_read(ToolCall& call) {
    const SnapshotPtr snapshot = call.session.snapshot();
    JsonValue reply = with_reply_header(
        {{"document", TRY(written(project_to_json_value(snapshot->document())))}}, *snapshot);
    // By these, pages tell their user's steps from those of others.
    if (call.road == Road::Page)
        (*reply.get<JsonValue::Object>()->get("history")->get<JsonValue::Object>())["made"] =
            JsonValue::Array(snapshot->made.begin(), snapshot->made.end());
    return reply;
}

}  // namespace

void json_strip_keys_to_count(JsonValue& value) {
    if (auto* array = value.get<JsonValue::Array>()) {
        for (JsonValue& element : *array) json_strip_keys_to_count(element);
    }
    auto* object = value.get<JsonValue::Object>();
    if (!object) return;
    if (const JsonValue* keys = object->get("keys")) {
        const auto* list = keys->get<JsonValue::Array>();
        // The count is taken before the erase, because the list belongs to the member that is
        // removed.
        const std::optional<size_t> count = list ? std::optional(list->size()) : std::nullopt;
        object->erase("keys");
        // A "keys" member that isn't an array is removed too, but leaves no count.
        if (count) (*object)["key_count"] = *count;
    }
    // Runs after the replacement, so it doesn't walk through the removed keys but still reaches
    // those nested deeper.
    for (auto& [name, member] : *object) json_strip_keys_to_count(member);
}

namespace {

JsonValue locked_by(const DocVersion& version, std::string_view layer) {
    return text_or_null(find_locking_ancestor(version.project, version.index, layer));
}

ToolResult<JsonValue::Object> describe_layer(const DocVersion& version, const DocArtboard& artboard,
                                             const DocLayer& layer) {
    JsonValue item = TRY(written(layer_to_json_value(layer)));
    return JsonValue::Object{{"kind", "layer"},
                             {"artboard", artboard.id},
                             {"item", std::move(item)},
                             {"locked_by", locked_by(version, layer.id)}};
}

// Parts can sit inside other parts. The parent is null if no part lies above this one, and the
// index is the last step of the path, which is the position in the part's own list. The lock is
// looked up by the ID of the layer that holds the part.
ToolResult<JsonValue::Object> describe_part(const DocVersion& version, const PartLocation& at) {
    const DocLayer& layer = *version.project.artboards[at.artboard].layers[at.layer];
    const std::optional<PartLocation> above = parent_part_location(at);
    JsonValue item = TRY(written(part_to_json_value(part_at(version.project, at))));
    return JsonValue::Object{{"kind", "part"},
                             {"item", std::move(item)},
                             {"list", part_list_name(at.list)},
                             {"layer", layer.id},
                             {"parent", above ? JsonValue(part_at(version.project, *above).id) : JsonValue()},
                             {"index", at.path.back()},
                             {"locked_by", locked_by(version, layer.id)}};
}

// Finds the object with this ID. Scenes come first, then artboards and their layers, then parts and media.
ToolResult<JsonValue::Object> describe(const DocVersion& version, const std::string& id) {
    const Project& project = version.project;
    for (const DocScene& scene : project.scenes) {
        if (scene.id == id) return JsonValue::Object{{"kind", "scene"}, {"item", scene_to_json_value(scene)}};
    }
    for (const DocArtboard& artboard : project.artboards) {
        if (artboard.id == id) {
            JsonValue item = TRY(written(artboard_to_json_value(artboard)));
            return JsonValue::Object{{"kind", "artboard"}, {"item", std::move(item)}};
        }
        for (const LayerPtr& layer : artboard.layers) {
            if (layer->id == id) return describe_layer(version, artboard, *layer);
        }
    }
    // The form of the ID is checked only now, so scenes, artboards and layers are found by
    // whatever ID they carry. A malformed ID that matched none of them gets a shape error instead
    // of being reported as not found.
    if (auto checked = check_id(id); !checked) return fail(shape_error(fmt_id_error(checked.error())));
    if (auto part = find_part_place(project, version.index, id)) return describe_part(version, *part);
    if (const DocMedia* media = find_doc_media(project.media, id)) {
        return JsonValue::Object{{"kind", "media"}, {"item", media_to_json_value(*media)}};
    }
    return fail(tool_error("not_found", id + ": 없는 대상입니다.",
                           "stage_summary 또는 stage_read로 ID를 다시 확인하세요."));
}

ToolResult<JsonValue> stage_get(ToolCall& call) {
    const JsonValue* include = call.arg("include_keys");
    // Tests whether the value is a boolean at all, not whether it is true. A plain false passes
    // here and is read further down.
    if (include && !include->get<bool>()) {
        return fail(shape_error("include_keys는 true 또는 false입니다."));
    }
    const JsonValue* id = call.arg("id");
    if (!id || !id->get<std::string>()) return fail(shape_error("id 문자열이 필요합니다."));

    const SnapshotPtr snapshot = call.session.snapshot();
    JsonValue::Object result = TRY(describe(*snapshot->version, *id->get<std::string>()));
    // Without the argument, the keys stay in the reply. They are counted instead only if the
    // caller passes false.
    if (include && !*include->get<bool>()) json_strip_keys_to_count(result["item"]);
    return with_reply_header(std::move(result), *snapshot);
}

constexpr ToolRow rows[] = {
    {.name = "stage_list", .run = stage_list, .too_long = TooLong::NextPage},
    {.name = "stage_recovery", .roads = page_only, .run = stage_recovery},
    {.name = "stage_summary", .run = stage_summary, .too_long = TooLong::NextPage, .cuts_labels = true},
    {.name = "stage_read", .run = stage_read},
    {.name = "stage_get", .run = stage_get, .cuts_labels = true},
    {.name = "stage_annotations", .run = stage_annotations},
};

}  // namespace

const std::span<const ToolRow> stage_read_tools = rows;

}  // namespace app
