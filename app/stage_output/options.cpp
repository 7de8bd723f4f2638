/*
 * Turns the JSON options of an export into checked settings, and the state of a running export
 * back into JSON. Reading only settles the shape and types of the options; checking them needs the
 * project, which supplies the frame rate, the length and the default size. The format is looked up
 * first because its table row decides which extension, quality and sound rules apply. Each check
 * returns at the first broken rule, so their order decides which message the caller sees.
 */
#include "stage_output/options.h"

#include <algorithm>
#include <cmath>

#include "base/json/record.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "files/names.h"

namespace app {

using namespace stage;

namespace {

// One row of the format table. Where takes_quality is false, a bitrate is refused and
// settings.quality is left at its default; alpha is copied to the settings as it is.
struct OutputFormat {
    std::string_view name, extension;
    VideoCodec codec;
    bool takes_quality = true, alpha = false;
};
constexpr OutputFormat formats[] = {
    {"mp4", ".mp4", VideoCodec::H264},
    {"hevc", ".mp4", VideoCodec::Hevc},
    {"prores422", ".mov", VideoCodec::ProRes422, false},
    {"prores4444", ".mov", VideoCodec::ProRes4444, false, true},
    {"png_mov", ".mov", VideoCodec::PngMov, false, true},
    {"vp9", ".webm", VideoCodec::Vp9},
    {"av1", ".webm", VideoCodec::Av1},
    {"gif", ".gif", VideoCodec::Gif, false},
};

struct RenderPreset {
    std::string_view name;
    uint8_t crf;
};
constexpr RenderPreset presets[] = {{"preview", 28}, {"standard", 18}, {"high", 14}};

constexpr uint8_t max_crf = 51;

// The order is part of the interface: options may also come as a plain array, whose elements are
// matched by position, so moving or inserting a row changes what existing arrays mean. Rows with
// or_null accept an explicit null as well as a missing member, while start may be missing but not
// null.
constexpr JsonMember option_members[] = {
    json_member<&RenderOptions::base_revision>("base_revision", Required),
    json_member<&RenderOptions::name>("name", Required),
    json_member<&RenderOptions::start>("start", Always),
    json_member<&RenderOptions::end>("end", Always, or_null<json_form<double>>),
    json_member<&RenderOptions::width>("width", Always, or_null<json_form<uint32_t>>),
    json_member<&RenderOptions::height>("height", Always, or_null<json_form<uint32_t>>),
    json_member<&RenderOptions::format>("format", Always, or_null<json_form<std::string>>),
    json_member<&RenderOptions::preset>("preset", Always, or_null<json_form<std::string>>),
    json_member<&RenderOptions::crf>("crf", Always, or_null<json_form<uint8_t>>),
    json_member<&RenderOptions::bitrate>("bitrate", Always, or_null<json_form<uint32_t>>),
    json_member<&RenderOptions::audio>("audio", Always, or_null<json_form<bool>>),
    json_member<&RenderOptions::soundtrack>("soundtrack", Always, or_null<json_form<std::string>>),
};
constexpr JsonRecord option_record = {"Options", option_members};
constexpr JsonForm<RenderOptions> option_form = record_or_array_form<RenderOptions>(option_record);

// Turns a condition into a result that TRY can pass on. The message is built even if the condition
// holds, so it must not depend on the check having failed.
ToolResult<void> require(bool holds, std::string_view message) {
    if (holds) return {};
    return fail(shape_error(message));
}

ToolResult<const OutputFormat*> find_format(const RenderOptions& options, FpsParts fps) {
    const auto format = std::ranges::find(formats, options.format.value_or("mp4"), &OutputFormat::name);
    TRY(require(format != std::end(formats), "지원하지 않는 출력 형식입니다."));
    TRY(require(!options.bitrate ||
                    (format->takes_quality && *options.bitrate > 0 && !options.crf && !options.preset),
                "bitrate는 mp4·hevc·vp9·av1의 양수 bps로 지정하고 crf와 preset은 제외하세요."));
    // GIF stores the delay of a frame as a 16-bit count of hundredths of a second, hence 0.01 to
    // 655.35. A project at 100 fps just fits.
    const double frame = 1 / fps.per_second();
    TRY(require(format->codec != VideoCodec::Gif || (frame >= 0.01 && frame <= 655.35),
                "GIF는 프레임 간격이 0.01~655.35초인 프로젝트에서 지원합니다."));
    // Points into the constexpr table, so the pointer stays valid after the call.
    return &*format;
}

ToolResult<void> check_name(const std::string& name, std::string_view extension) {
    TRY(require(name.ends_with(extension), fill("name에 {} 확장자를 쓰세요.", extension)));
    TRY(require(is_output_name(name, extension), "짧은 영상 이름을 지정하세요."));
    return check_project_relative_path(name);
}

ToolResult<void> set_range(StageOutputSettings& settings, const RenderOptions& options,
                           const Project& project) {
    // A film lasts until its latest scene ends, whatever the order of the scenes. Without scenes
    // the length stays 0 and no start and end can satisfy the check below.
    double length = 0;
    for (const DocScene& scene : project.scenes) length = std::max(length, scene.range.end);
    const double start = options.start, end = options.end.value_or(length);
    TRY(require(start >= 0 && start < end && end <= length,
                "0 ≤ start < end ≤ 프로젝트 길이가 되도록 초를 지정하세요."));
    settings.first_frame = frame_of_bound(project.fps, start);
    settings.end_frame = frame_of_bound(project.fps, end);
    // A range that is valid in seconds can still hold no frame. In a ten-second film at 30 fps, a
    // start of 9.99 lands on the same bound as the end, frame 300, and end_frame itself is not
    // part of the export.
    return require(settings.first_frame < settings.end_frame,
                   "구간에 출력할 프레임이 없습니다. 구간을 넓히세요.");
}

ToolResult<void> set_size(StageOutputSettings& settings, const RenderOptions& options,
                          const Project& project) {
    TRY(require(options.width.has_value() == options.height.has_value(),
                "width와 height를 함께 지정하세요."));
    settings.width = options.width.value_or(project.width);
    settings.height = options.height.value_or(project.height);
    // These limits also apply to a size taken from the project. Both sides can pass and the
    // product still fail: 8192×4096 is exactly the maximum of 33,554,432 pixels, 8192×4098 is
    // above it.
    const auto fits = [](uint32_t side) { return side >= 2 && side <= max_output_side && side % 2 == 0; };
    return require(fits(settings.width) && fits(settings.height) &&
                       uint64_t(settings.width) * settings.height <= max_output_pixels,
                   "크기는 각각 2~8192 짝수, 최대 33,554,432픽셀입니다.");
}

ToolResult<void> set_quality(StageOutputSettings& settings, const RenderOptions& options,
                             bool takes_quality) {
    const auto preset = std::ranges::find(presets, options.preset.value_or("standard"), &RenderPreset::name);
    TRY(require(preset != std::end(presets), "stage_render_status로 preset을 확인하세요."));
    // An explicit crf beats the preset, yet an unknown preset is refused even then. With neither
    // given, the standard preset yields 18.
    settings.crf = options.crf.value_or(preset->crf);
    TRY(require(settings.crf <= max_crf, "crf는 0~51입니다."));
    // No look at takes_quality is needed here, since find_format has already refused a bitrate for
    // formats without it, and one given together with crf or preset.
    if (options.bitrate) {
        settings.quality = Bitrate{*options.bitrate};
    } else if (takes_quality) {
        settings.quality = Crf{settings.crf};
    }
    return {};
}

}  // namespace

bool is_output_name(std::string_view name, std::string_view extension) {
    // The length counts bytes, extension included. Testing the ending first also guarantees that
    // the subtraction below can't wrap around.
    if (name.size() > max_output_name || !name.ends_with(extension)) return false;
    return !trim_white_space(name.substr(0, name.size() - extension.size())).empty();
}

ToolResult<RenderOptions> read_render_options(const JsonValue& args) {
    const auto* list = args.get<JsonValue::Array>();
    // An array must have an element for every member, with null for those left open; a shorter one
    // is refused rather than filled up.
    if (list && list->size() != std::size(option_members)) {
        return fail(shape_error(fill("invalid length {}, expected struct Options with {} elements",
                                     list->size(), std::size(option_members))));
    }
    const std::string text = json_text(args);
    auto options = read_json(*scan_json(text), 0, JsonDialect::Command, option_form);
    if (!options) return fail(shape_error(options.error().message));
    return *std::move(options);
}

ToolResult<StageOutputSettings> check_render_options(const RenderOptions& options, const Project& project) {
    // Has to come before the name check, which needs the extension of the chosen format.
    const OutputFormat& format = *TRY(find_format(options, project.fps));
    TRY(check_name(options.name, format.extension));
    StageOutputSettings settings;
    settings.format = format.name;
    settings.name = options.name;
    settings.extension = format.extension;
    settings.codec = format.codec;
    settings.alpha = format.alpha;
    TRY(set_range(settings, options, project));
    TRY(set_size(settings, options, project));
    TRY(set_quality(settings, options, format.takes_quality));

    const bool is_gif = format.codec == VideoCodec::Gif;
    // Sound is on unless the format is GIF. A GIF with a soundtrack but no audio option therefore
    // passes the first rule below and is refused by the second.
    settings.audio = options.audio.value_or(!is_gif);
    settings.soundtrack = options.soundtrack;
    TRY(require(!is_gif || !settings.audio, "GIF는 소리를 지원하지 않습니다."));
    TRY(require(!options.soundtrack || settings.audio, "soundtrack을 쓰려면 audio를 켜세요."));
    return settings;
}

JsonValue render_presets_json() {
    JsonValue::Array array;
    for (const auto& [name, crf] : presets) array.push_back(JsonValue::Object{{"crf", crf}, {"name", name}});
    return array;
}

// ---- The state of an export

namespace {

template <class T>
JsonValue or_nothing(const std::optional<T>& value) {
    return value ? JsonValue(*value) : JsonValue();
}

// JSON has no NaN or infinity. This matters for progress, where zero frames lead to a division of
// 0 by 0.
JsonValue finite_or_nothing(double value) {
    return std::isfinite(value) ? JsonValue(value) : JsonValue();
}

// Preparing a component counts as much as encoding the whole film.
double progress_of(const StageOutputStatus& status) {
    const double written = double(status.written) / double(status.frames);
    if (!status.html) return written;
    const HtmlProgress& html = *status.html;
    // The count components and the film are equal shares of the whole, and index starts at 1, so
    // index - 1 components are done. With one component at frame 10 of 20 and nothing written,
    // this is (0 + 0 + 0.5) / 2 = 0.25.
    return (written + double(html.index - 1) + double(html.frame) / html.frames) / double(html.count + 1);
}

}  // namespace

JsonValue output_status_json(StageOutputStatus& status) {
    // Held until the object is complete, so that its values belong to the same moment. progress_of
    // reads the same fields without locking and relies on this guard.
    std::lock_guard guard(status.lock);
    JsonValue::Object json = {
        {"audio", status.audio},
        {"bitrate", or_nothing(status.bitrate)},
        {"crf", status.crf},
        {"duration", finite_or_nothing(status.duration)},
        {"error", or_nothing(status.error)},
        {"first_frame", status.first_frame},
        {"format", status.format},
        {"frames", status.frames},
        {"job_id", status.job_id},
        {"name", status.name},
        {"path", or_nothing(status.path)},
        {"progress", finite_or_nothing(progress_of(status))},
        {"revision", status.revision},
        {"size", JsonValue::Object{{"height", status.height}, {"width", status.width}}},
        {"status", output_state_names[size_t(status.state)]},
        {"written", status.written},
    };
    if (status.state == OutputState::Failed) {
        json["hint"] =
            "stage_check와 stage_assets로 원본과 엔진 지원 여부를 확인하고 새 이름으로 다시 요청하세요.";
    }
    if (const auto& html = status.html) {
        json["html"] =
            JsonValue::Object{{"count", html->count}, {"frame", html->frame}, {"frames", html->frames},
                              {"hits", html->hits},   {"index", html->index}, {"samples", html->samples}};
        json["preparing"] = status.preparing;
    }
    return json;
}

}  // namespace app
