/*
 * Judges names by their text alone and builds the two errors that refusals carry. Both checks make
 * sure that a name is UTF-8 before they look at its characters, and both refuse device names, but
 * they differ in what they take for the stem.
 */
#include "files/names.h"

#include <algorithm>

#include "base/text/ascii.h"
#include "base/text/unicode.h"
#include "files/device_names.h"
#include "files/letters.h"

namespace app {

using namespace stage;

namespace {

// next_char moves `at` on, so the loop has no step of its own. Empty text passes, so callers must
// test for it.
template <class Test>
bool every_char(std::string_view text, Test&& test) {
    for (size_t at = 0; at < text.size();) {
        if (!test(next_char(text, at))) return false;
    }
    return true;
}

}  // namespace

// Counts characters, not bytes: "COM¹" is refused although ¹ takes two bytes, while "com10" has
// two characters after the prefix and "com" has none, so both are allowed.
bool is_device_name(std::string_view stem, bool (*is_port)(char32_t)) {
    constexpr std::string_view devices[] = {"con", "prn", "aux", "nul", "conin$", "conout$"};
    const std::string name = ascii_lower(stem);
    if (std::ranges::find(devices, name) != std::end(devices)) return true;
    if (!name.starts_with("com") && !name.starts_with("lpt")) return false;
    const std::string_view number = std::string_view(name).substr(3);
    return count_chars(number) == 1 && every_char(number, is_port);
}

ToolResult<void> check_project_relative_path(std::string_view name) {
    // Refusing a dot in front covers "..", hidden files and unfinished files with the temporary
    // prefix.
    const bool has_place = !name.empty() && name.front() != '.' && name.back() != ' ' && name.back() != '.';
    const bool has_plain_chars =
        is_utf8(name) && every_char(name, [](char32_t c) {
            return !is_control(c) && std::u32string_view(U"\\/:<>\"|?*").find(c) == std::u32string_view::npos;
        });
    // The stem ends at the first dot and loses its trailing space, so "aux .wav" is tested as
    // "aux".
    if (!has_place || !has_plain_chars ||
        is_device_name(trim_white_space_end(name.substr(0, name.find('.'))), is_number)) {
        return fail(unsafe_folder_error());
    }
    return {};
}

ToolResult<void> stage_project_name_check(std::string_view name) {
    if (!name.ends_with(project_file_ending) || !is_utf8(name)) return fail(unsafe_file_error());
    const std::string_view stem = name.substr(0, name.size() - project_file_ending.size());
    const bool is_plain = every_char(
        stem, [](char32_t c) { return is_letter(c) || is_number(c) || c == ' ' || c == '-' || c == '_'; });
    // Film names are stricter: "a.b.stage.json" has the stem "a.b", whose dot is_plain refuses.
    if (stem.empty() || trim_white_space(stem) != stem || !is_plain || is_device_name(stem, is_number)) {
        return fail(unsafe_file_error());
    }
    return {};
}

std::optional<AssetKind> asset_kind_for_extension(std::string_view name) {
    const FileKind* found = find_file_kind(name);
    return found && found->is_layered ? std::optional(found->kind) : std::nullopt;
}

ToolError unsafe_folder_error() {
    return tool_error("unsafe_path", "프로젝트 폴더의 일반 파일·폴더만 허용합니다.",
                      "stage_assets의 상대 경로를 쓰세요. 상위 경로와 링크는 쓸 수 없습니다. 외부 파일은 "
                      "stage_import에서 pick=true로 직접 선택하세요.");
}

ToolError unsafe_file_error() {
    return tool_error("unsafe_path", "프로젝트 폴더 바로 아래 일반 파일만 사용할 수 있습니다.",
                      "예를 들어 intro.stage.json처럼 문자·숫자·공백·_·-로 된 이름을 쓰세요. 링크와 경로 "
                      "구분자는 허용하지 않습니다.");
}

}  // namespace app
