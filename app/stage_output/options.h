// What can be asked of an export, and how it is told.
#pragma once

#include "stage_output/output.h"

namespace app {

struct RenderOptions {
    uint64_t base_revision = 0;
    std::string name;
    double start = 0;           // seconds
    std::optional<double> end;  // none: the film's
    std::optional<uint32_t> width, height;
    std::optional<std::string> format, preset;
    std::optional<uint8_t> crf;
    std::optional<uint32_t> bitrate;
    std::optional<bool> audio;
    std::optional<std::string> soundtrack;
};
ToolResult<RenderOptions> read_render_options(const stage::JsonValue& args);

// The first rule that is broken decides.
ToolResult<StageOutputSettings> check_render_options(const RenderOptions& options,
                                                     const stage::Project& project);

stage::JsonValue render_presets_json();
stage::JsonValue output_status_json(StageOutputStatus& status);

// A name of at most 240 bytes with something before its extension: what file systems and people can do with.
constexpr size_t max_output_name = 240;
bool is_output_name(std::string_view name, std::string_view extension);

}  // namespace app
