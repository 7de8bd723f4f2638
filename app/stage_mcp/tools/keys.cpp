/*
 * Answers a request for the animation keys at one property address, narrowed to a time window and
 * split into pages. The handler reads all arguments first and only then takes one snapshot, so the
 * keys, the total and the reply header describe the same state of the film. Finding the window is
 * a binary search, which needs the keys of a channel to be sorted by time.
 */
#include <algorithm>
#include <cmath>

#include "stage-doc/records/schema.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/arguments.h"

namespace app {

using namespace stage;

namespace {

constexpr JsonForm<PropPath> path_form = record_or_array_form<PropPath>(prop_path_record);

// Turns the value back into text and scans it, since the record reader works on scanned JSON. A
// missing path and one that doesn't fit the form both become shape errors.
ToolResult<PropPath> read_prop_path(const JsonValue* value) {
    if (!value) return fail(shape_error("path가 필요합니다."));
    const std::string text = json_text(*value);
    auto path = read_json<PropPath>(*scan_json(text), 0, JsonDialect::Command, path_form);
    if (!path) return fail(shape_error(path.error().message));
    return *std::move(path);
}

const std::vector<Key>* find_channel(const ChannelMap& channels, std::string_view prop) {
    const auto* channel = channels.get(prop);
    return channel ? &channel->keys : nullptr;
}

// Returns null if nothing is animated at that address. If a layer and a part have the same ID, the layer is
// meant.
const std::vector<Key>* find_keys(const DocVersion& version, const PropPath& path) {
    // Once a layer matches, parts are no longer considered, even if that layer has no such
    // channel.
    if (auto at = find_layer_place(version.project, version.index, path.target)) {
        const DocLayer& layer = *version.project.artboards[at->artboard].layers[at->layer];
        if (!path.sub) return find_channel(layer.channels, path.prop);
        const CharRange& range = std::get<CharRange>(*path.sub);
        for (const CharChannel& channel : layer.char_channels) {
            // The range must match exactly: asking for 0 to 4 doesn't find a channel for 0 to 5.
            if (channel.prop == path.prop && channel.start == range.start && channel.end == range.end) {
                return &channel.keys;
            }
        }
        return nullptr;
    }
    // An address with a character range is never looked up among parts.
    auto part = path.sub ? std::nullopt : find_part_place(version.project, version.index, path.target);
    return part ? find_channel(part_at(version.project, *part).channels, path.prop) : nullptr;
}

template <class T>
JsonValue record_json(const T& record) {
    JsonWriter out;
    write_json(out, record);
    return *parse_json(out.take());
}

ToolResult<JsonValue> stage_keys(ToolCall& call) {
    const Paging paging = TRY(read_paging(call.args));
    const PropPath path = TRY(read_prop_path(call.arg("path")));
    const double start = TRY(read_time(call.arg("start"), 0));
    // Without an end, the window also includes a key at the very last moment.
    const double end = TRY(read_time(call.arg("end"), std::nextafter(86400.0, 1e9)));
    if (start >= end) return fail(shape_error("end는 start보다 커야 합니다."));

    const SnapshotPtr snapshot = call.session.snapshot();
    const std::vector<Key>* keys = find_keys(*snapshot->version, path);
    if (!keys) {
        return fail(tool_error("no_channel", "해당 주소에 키 채널이 없습니다.",
                               "stage_get으로 대상 ID와 속성 이름, 글자 범위를 확인하세요."));
    }
    // Both ends are lower bounds, so the window includes start but not end. With keys at 0, 1 and
    // 2, a start of 1 and an end of 2 give only the key at 1.
    auto first = std::ranges::lower_bound(*keys, start, {}, &Key::time);
    const std::span<const Key> window(first,
                                      std::ranges::lower_bound(first, keys->end(), end, {}, &Key::time));
    // Clamping both numbers keeps the iterators below valid. With 10 keys in the window, an offset
    // of 8 and an end of 13 give keys 8 and 9, and an offset of 20 gives an empty page.
    const size_t begin = std::min<uint64_t>(paging.offset, window.size());
    const size_t stop = std::min<uint64_t>(paging.end(), window.size());
    // The total and the next offset count keys in the window, not in the whole channel.
    return with_reply_header(
        {{"path_address", record_json(path)},
         {"keys", record_json(std::vector(window.begin() + begin, window.begin() + stop))},
         {"total", window.size()},
         {"next_offset", next_offset(paging.end(), window.size())}},
        *snapshot);
}

constexpr ToolRow rows[] = {
    {.name = "stage_keys", .run = stage_keys, .too_long = TooLong::NextPage, .cuts_labels = true},
};

}  // namespace

const std::span<const ToolRow> stage_key_tools = rows;

}  // namespace app
