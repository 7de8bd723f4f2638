// The options and the status of an export.
#pragma once

#include "stage_output/output.h"

namespace app {

struct RenderOptions {
    uint64_t base_revision = 0;
    std::string name;
    double start = 0;           // seconds
    std::optional<double> end;  // missing: until the end of the film
    std::optional<uint32_t> width, height;
    std::optional<std::string> format, preset;
    std::optional<uint8_t> crf;
    std::optional<uint32_t> bitrate;
    std::optional<bool> audio;
    std::optional<std::string> soundtrack;
};
ToolResult<RenderOptions> read_render_options(const stage::JsonValue& args);

// If several rules are broken, reports the first.
ToolResult<StageOutputSettings> check_render_options(const RenderOptions& options,
                                                     const stage::Project& project);

// H.264 has no level for much larger pictures.
constexpr uint32_t max_output_side = 8192, max_output_pixels = 33'554'432;

stage::JsonValue render_presets_json();
stage::JsonValue output_status_json(StageOutputStatus& status);

// Names may have up to 240 bytes, which every file system accepts, and need something before their extension.
constexpr size_t max_output_name = 240;
bool is_output_name(std::string_view name, std::string_view extension);

}  // namespace app
