/*
 * Loads HTML components from a project's assets and decides which ones are acceptable. Loading
 * goes from the ID to a path, then to a text of limited size, to the parsed component and finally
 * through `validate_html_component`, which callers also use for components that don't come from a
 * file. Each step hands its failure on as a text for the user. The size limit applies to the
 * written JSON, both when reading and when validating.
 */
#include "html_movies/component.h"

#include <unistd.h>

#include <cmath>
#include <set>

#include "base/text/unicode.h"
#include "files/project_files.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr double max_component_seconds = 3600;
constexpr uint32_t max_component_frames = 216'000;  // an hour at 60 a second
constexpr uint32_t max_component_side = 8192;
// This is 4096 by 4096. A side of 8192 is thus possible only if the other has at most 2048.
constexpr uint64_t max_component_pixels = 16'777'216;
constexpr size_t max_component_events = 128;
constexpr double max_event_distance = 1e9;

// `most` counts bytes, so a Hangul letter in UTF-8 takes three. A name of nothing but white space
// is refused.
bool is_name(std::string_view name, size_t most) {
    return !trim_white_space(name).empty() && name.size() <= most;
}

// In a linked component, each event needs a point and must start before the end: with a duration
// of 5 seconds, one at 5 is refused. In the other modes the point may be missing, and the time is
// limited only by the hour.
bool is_sound(const Component& component, const ComponentEvent& event) {
    const bool is_linked = component.mode == ComponentMode::Linked;
    const auto is_near = [](double value) { return std::abs(value) <= max_event_distance; };  // false for NaN
    return is_component_id(event.id) && is_component_id(event.anchor) && is_name(event.name, 256) &&
           event.time >= 0 && event.time <= max_component_seconds &&
           (event.point ? std::ranges::all_of(*event.point, is_near) &&
                              (!is_linked || event.time < component.duration())
                        : !is_linked);
}

// `insert` reports false for an ID that was seen before, which makes the whole check fail. The set
// holds views into the events, so these must stay unchanged meanwhile.
bool has_sound_events(const Component& component) {
    std::set<std::string_view> seen;
    return component.events.size() <= max_component_events &&
           std::ranges::all_of(component.events, [&](const ComponentEvent& event) {
               return is_sound(component, event) && seen.insert(event.id).second;
           });
}

HtmlResult<std::string> read_record(const OpenFile& file) {
    // One byte more than allowed, so that a file which is too large shows itself without being
    // read to its end.
    std::string text(max_component_text + 1, '\0');
    size_t size = 0;
    // A read may return less than was asked for, so it goes on until the end of the file gives 0
    // or the buffer is full. An error returns before `size` is increased, so its -1 is never
    // added.
    for (ssize_t got = 1; got > 0 && size < text.size(); size += size_t(got)) {
        got = ::read(file.number(), text.data() + size, text.size() - size);
        if (got < 0) return fail(io_error_text(last_file_error()));
    }
    if (size > max_component_text) return fail(std::string("HTML 원본 크기 초과"));
    text.resize(size);
    return text;
}

// Broken JSON and a component with wrong members fail in separate steps, but both messages name
// the place in the text.
HtmlResult<Component> parse_component(const std::string& text) {
    const auto tree = scan_json(text);
    if (!tree) return fail(message_at(tree.error().message, json_place(text, tree.error().end)));
    auto component = read_json<Component>(*tree, 0, JsonDialect::File);
    if (!component)
        return fail(message_at(component.error().message, json_place(text, component.error().end)));
    return *std::move(component);
}

}  // namespace

// A static component looks the same at any time, so one sample at 0 is enough. Without motion
// blur, a moving one gets a single sample as well.
std::vector<double> Component::sample_times() const {
    if (mode == ComponentMode::Static) return {0};
    return shutter_sample_times(motion_blur.enabled ? motion_blur.samples : 1, fps, 0, motion_blur.angle);
}

// The ID becomes part of a file name, and hex digits leave no room for slashes or dots. The cast
// is needed because `isxdigit` isn't defined for negative values of `char`.
bool is_component_id(std::string_view id) {
    return id.size() == 32 && std::ranges::all_of(id, [](char c) { return std::isxdigit(uint8_t(c)); });
}

HtmlResult<fs::path> html_component_path(const fs::path& projects, std::string_view id) {
    if (!is_component_id(id)) return fail(std::string("잘못된 컴포넌트 ID입니다"));
    const auto folder = stage_project_write_path(projects, "assets");
    if (!folder) return fail(folder.error().text());
    return *folder / ("html-" + std::string(id) + ".json");
}

HtmlResult<Component> load_html_component(const fs::path& projects, std::string_view id) {
    const auto file = open_project_file_nofollow(TRY(html_component_path(projects, id)));
    // The result has two layers: the outer one fails if opening went wrong, and the inner one is
    // empty if there is no such file.
    if (!file) return fail(file.error().text());
    if (!*file) return fail(std::string("HTML 원본이 없습니다"));
    Component component = TRY(parse_component(TRY(read_record(**file))));
    // A file can be well-formed and still exceed the limits, so it has to pass the same checks as
    // a component from the page.
    TRY(validate_html_component(component));
    return component;
}

HtmlResult<void> validate_html_component(const Component& component) {
    const MotionBlur& blur = component.motion_blur;
    const auto is_side = [](uint32_t side) { return side >= 1 && side <= max_component_side; };
    // The conditions are all worked out before the loop, and the first that failed gives the
    // message. Frames and duration are limited separately: 216,000 frames pass the count, but at
    // 30 a second they last two hours and are refused.
    const std::pair<bool, std::string_view> checks[] = {
        {has_sound_events(component), "연동 이벤트의 ID, 이름, 위치와 시각을 확인하세요."},
        {blur.samples >= 2 && blur.samples <= 16 && std::has_single_bit(blur.samples) && blur.angle >= 1 &&
             blur.angle <= 360,
         "모션 블러는 2·4·8·16표본과 1~360°를 지원합니다."},
        {is_name(component.name, 240) && !trim_white_space(component.html).empty() &&
             write_html_component_json(component).size() <= max_component_text,
         "이름과 HTML을 입력하세요. 원본 크기는 1 MiB 이하여야 합니다."},
        {is_side(component.width) && is_side(component.height) &&
             uint64_t(component.width) * component.height <= max_component_pixels && component.frames >= 1 &&
             component.frames <= max_component_frames && component.duration() <= max_component_seconds,
         "컴포넌트는 최대 1시간, 21만 6천 프레임, 한 변 8192px, 1677만 픽셀까지 지원합니다."}};
    for (const auto& [passed, message] : checks) {
        if (!passed) return fail(std::string(message));
    }
    return {};
}

// Also used to measure a component during validation, so escapes and member names count towards
// the limit, not just the HTML.
std::string write_html_component_json(const Component& component) {
    JsonWriter out;
    write_json(out, component);
    return out.take();
}

}  // namespace app
