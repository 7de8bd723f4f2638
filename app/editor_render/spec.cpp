/*
 * Checks the settings of an export and derives from them the size, the rate and the frames of the
 * film. The choice of frames builds on the rate: select_output_frames gets it from output_rate and
 * fixes a count, and FrameSelection then maps each place in the film back to a frame of the scene.
 * The functions share no state, and only the check looks at the disk.
 */
#include "editor_render/spec.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "base/saturate.h"
#include "composition/limits.h"
#include "files/tool_error.h"

namespace app {

using namespace stage;

namespace {

constexpr double most_gif_rate = 50;  // GIF counts hundredths of a second, and players ignore a single one

constexpr double slack = 0.000001;  // so that 29.97 counts as half of 59.94

bool is_side(uint32_t side) {
    return min_film_side <= side && side <= max_film_side;
}
bool is_rate(double rate) {
    return min_film_rate <= rate && rate <= max_film_rate;
}

}  // namespace

Result<void, std::string> check_render_spec(const RenderSpec& spec) {
    if (spec.from >= spec.to) return fail(std::string("내보낼 구간이 비어 있어요"));
    // A missing optional value is replaced by the lower limit, which passes. NaN is refused too,
    // since its comparisons are false.
    if (!is_side(spec.width) || !is_side(spec.height) || !is_side(spec.out_width.value_or(min_film_side)) ||
        !is_side(spec.out_height.value_or(min_film_side)) || !is_rate(spec.fps) ||
        !is_rate(spec.out_fps.value_or(min_film_rate))) {
        return fail(std::string("해상도나 프레임 속도가 범위를 벗어났어요"));
    }
    constexpr std::string_view formats[] = {"", "mp4", "gif", "audio"};
    if (std::ranges::find(formats, spec.format) == std::end(formats))
        return fail(fill("모르는 형식이에요: {}", spec.format));
    const std::filesystem::path path = spec.output_path;
    std::error_code error;
    // A file that doesn't exist yet gives `not_found` rather than `none`, so it passes.
    const auto there = std::filesystem::status(path, error).type();
    // A folder can't be replaced by a film.
    if (!path.is_absolute() || !path.has_filename() || there == std::filesystem::file_type::directory)
        return fail(std::string("저장할 위치를 정해 주세요"));
    // Otherwise a name that is too long, for example, would only fail after everything was drawn.
    if (there == std::filesystem::file_type::none) return fail(io_error_text(error));
    return {};
}

// Both sides must be given, or the scene keeps its size. Clearing the lowest bit makes a side
// even: 1921x1080 becomes 1920x1080, which needs no scaling for a scene of 1920x1080.
std::optional<FrameSize> scaled_size(const RenderSpec& spec) {
    if (!spec.out_width || !spec.out_height) return std::nullopt;
    const FrameSize size = {*spec.out_width & ~1U, *spec.out_height & ~1U};
    const FrameSize own = {spec.width & ~1U, spec.height & ~1U};
    return size == own ? std::nullopt : std::optional(size);
}

// The requested rate can only lower the rate. A GIF of a scene at 60 gets 50, and a request for 0
// or for 70 changes nothing.
double output_rate(const RenderSpec& spec) {
    const double own = spec.format == "gif" ? std::min(spec.fps, most_gif_rate) : spec.fps;
    return spec.out_fps && 0 < *spec.out_fps && *spec.out_fps < own ? *spec.out_fps : own;
}

uint32_t FrameSelection::operator[](uint32_t place) const {
    return from + std::min(saturate<uint32_t>(fps * place / rate + slack), available - 1);
}

FrameSelection select_output_frames(const RenderSpec& spec) {
    const uint32_t frames = spec.to > spec.from ? spec.to - spec.from : 0;
    const double rate = output_rate(spec);
    if (!frames || rate >= spec.fps) return {spec.from, frames, frames};
    // 10 frames from 60 to 24 a second give 24 * 10 / 60 = 4. Without the slack, a rounding error
    // just above 4 would add a fifth frame.
    const auto count = saturate<uint32_t>(std::ceil(rate * frames / spec.fps - slack));
    return {spec.from, frames, count, spec.fps, rate};
}

}  // namespace app
