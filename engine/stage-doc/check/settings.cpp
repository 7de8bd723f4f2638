/*
 * Checks single values of a document and gives back either nothing or one message to show. Each
 * check stops at its first finding, so a value with two faults yields one message. The functions
 * share no state and change nothing. check_layer_meta leans on the helpers in the unnamed
 * namespace, which only answer yes or no and leave the wording to it.
 */
#include "stage-doc/check/settings.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/debug_text.h"
#include "base/text/unicode.h"

namespace stage {

Result<void, std::string> check_range(TimeRange range) {
    auto [start, end] = range;
    // A NaN fails the comparisons inside is_document_time, so it is refused here and the
    // subtraction below only sees finite numbers.
    if (!is_document_time(start) || !is_document_time(end)) {
        return fail(fill("구간 {}~{}초가 0~86400초를 벗어난다", start, end));
    }
    // A reversed range gives a negative difference and fails here too: 5~3 gives -2, and 2~2 gives
    // 0.
    if (end - start > min_span) return {};
    return fail(fill("구간 {}~{}초의 길이가 0보다 커야 한다", start, end));
}

Result<void, std::string> check_background(Rgba color) {
    if (clamp_color_unit(color) == color) return {};
    auto [r, g, b, a] = color;
    std::string text = debug_record(
        "Rgba",
        {{"r", debug_number(r)}, {"g", debug_number(g)}, {"b", debug_number(b)}, {"a", debug_number(a)}},
        false);
    return fail(fill("색의 각 성분은 0~1의 유한한 수여야 한다: {}", text));
}

Result<void, std::string> check_optics_settings(const OpticsSettings& optics) {
    if (optics.shutter_samples > max_shutter_samples) {
        return fail(fill("shutter_samples는 0~16이어야 한다: {}", optics.shutter_samples));
    }
    for (const OpticsRange& range : optics_ranges) {
        float value = optics.*range.member;
        // The test asks for being inside, so a NaN, which fails both comparisons, is reported
        // instead of passing.
        if (value >= range.min && value <= range.max) continue;
        return fail(fill("{}이(가) 범위를 벗어난다: {}", range.name, value));
    }
    return {};
}

namespace {

constexpr size_t max_data_entries = 64, max_data_name = 64, max_data_text = 4096, max_data_size = 32768;

bool has_control(std::string_view text) {
    // next_char moves `at` past the character it read, so the loop has no step of its own.
    for (size_t at = 0; at < text.size();) {
        if (is_control(next_char(text, at))) return true;
    }
    return false;
}

bool is_good_origin(const MetaOrigin& origin) {
    auto good = [](std::string_view text, size_t limit) {
        return !text.empty() && text.size() <= limit && !has_control(text);
    };
    return good(origin.source, 32) && good(origin.doc, 256) && good(origin.node, 256) &&
           (!origin.part || good(*origin.part, 64));
}

bool is_good_data_name(std::string_view name) {
    auto allowed = [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_' || c == '-' || c == '.';
    };
    // all_of is true for an empty name, hence the separate test.
    return !name.empty() && name.size() <= max_data_name && std::ranges::all_of(name, allowed);
}

}  // namespace

Result<void, std::string> check_layer_meta(const LayerMeta& meta) {
    if (meta.origin && !is_good_origin(*meta.origin)) {
        return fail(
            std::string("origin의 source(32바이트), doc·node(256바이트), part(64바이트)는 비지 않고 제어 "
                        "문자가 없어야 한다"));
    }
    if (meta.data.size() > max_data_entries) return fail(fill("data 칸은 {}개까지다", max_data_entries));
    size_t size = 0;
    for (const auto& [name, text] : meta.data) {
        if (!is_good_data_name(name)) {
            return fail(fill("data 이름 {}: 영문 소문자·숫자·_·-·. 1~{}바이트", quoted(name), max_data_name));
        }
        if (text.size() > max_data_text) {
            return fail(fill("data.{}: 글은 {}바이트까지다", name, max_data_text));
        }
        // Both lengths were limited above, so the sum stays small: at most 64 * (64 + 4096) =
        // 266240. That is still above 32768, so the total needs its own check.
        size += name.size() + text.size();
    }
    if (size > max_data_size) return fail(fill("data 전체는 {}바이트까지다", max_data_size));
    return {};
}

}  // namespace stage
