// Small pictures of the film, and the histogram of a frame.
#include <algorithm>
#include <array>
#include <optional>

#include "stage_bridge/bridge.h"
#include "stage_session/errors.h"
#include "stage_studio/commands.h"
#include "stage_studio/sound.h"

namespace app {

using namespace stage;

namespace {

constexpr double thumbnail_side = 160, max_thumbnail_side = 1920;

using Histogram = std::array<std::array<uint32_t, 256>, 3>;

Histogram count_rgb_histogram(const RenderedFrame& frame) {
    Histogram counts = {};
    for (const uint8_t *at = frame.pixels.get(), *end = at + frame.bytes(); at != end; at += 4) {
        for (size_t channel = 0; channel < 3; ++channel) ++counts[channel][at[channel]];
    }
    return counts;
}

// Returns the result of `draw`, unless the film has changed meanwhile.
template <class T>
Answer<T> draw_at(Caller& caller, uint64_t revision,
                  const std::function<ToolResult<T>(const Project&)>& draw) {
    const auto session = caller.find<StageSession>();
    if (!session) return fail(Refusal(no_session_error()));
    const SnapshotPtr snapshot = TRY(snapshot_at(*session, revision));
    auto drawn = draw(snapshot->document());
    if (!drawn) return fail(Refusal(drawn.error().text()));
    TRY(snapshot_at(*session, revision));
    return *std::move(drawn);
}

// `side` is the size in which the picture will be shown, in pixels. A clear one has no background.
Answer<PageBytes> stage_scene_thumbnail(Caller& caller, uint64_t revision, int64_t frame,
                                        std::optional<double> side, std::optional<bool> clear) {
    const double wanted = std::clamp(side.value_or(thumbnail_side), 1.0, max_thumbnail_side);
    std::string picture = TRY(draw_at<std::string>(caller, revision, [&](const Project& project) {
        const double whole = std::max(project.width, project.height);
        return stage_request_frame(caller.app, FrameAt{frame, revision, clear.value_or(false)}, false,
                                   std::min(wanted / whole, 1.0));
    }));
    return PageBytes{.type = "image/png", .head = std::move(picture)};
}

Answer<JsonText> stage_rgb_histogram(Caller& caller, uint64_t revision, int64_t frame) {
    const RenderedFrame drawn = TRY(draw_at<RenderedFrame>(caller, revision, [&](const Project&) {
        return stage_request_pixels(caller.app, FrameAt{frame, revision}, true, 1);
    }));
    JsonWriter out;
    out.begin_array();
    for (const auto& channel : count_rgb_histogram(drawn)) {
        out.begin_array();
        for (uint32_t count : channel) out.integer(count);
        out.end_array();
    }
    out.end_array();
    return JsonText{out.take()};
}

constexpr CommandRow rows[] = {
    row<stage_scene_thumbnail, "revision", "frame", "side", "clear">("stage_scene_thumbnail"),
    row<stage_rgb_histogram, "revision", "frame">("stage_rgb_histogram"),
};

}  // namespace

const std::span<const CommandRow> stage_picture_commands = rows;

}  // namespace app
