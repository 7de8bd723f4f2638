/*
 * Turns an agent's wish for an output file into an absolute path with an accepted extension, and
 * makes sure its folder exists. checked_output_path takes the given path or, if there is none, one
 * from default_export_path, and puts both through the same checks. No output file is created here;
 * only folders are.
 */
#include "editor_mcp/tools/output.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t max_name = 36;
// Keeps the last five digits of the time in milliseconds, which makes names short but not unique.
// default_export_path therefore still looks for a free one.
constexpr uint64_t stamps = 100'000;
constexpr std::string_view nameless = "mivex-motion";

// Includes vowel signs, without which words in many scripts would break apart.
bool is_letter_or_digit(char32_t c) {
    return u_isUAlphabetic(UChar32(c)) || (U_GET_GC_MASK(UChar32(c)) & U_GC_N_MASK);
}
// Replaces everything but letters, digits and underscores with hyphens, so a title can't add
// folders or an extension. "My Film: 2!" becomes "my-film--2": runs of hyphens stay, but those at
// the ends go.
std::string file_stem(std::string_view title) {
    std::string stem;
    for (size_t at = 0; at < title.size();) {
        const char32_t c = next_char(title, at);
        const bool stays = c == '_' || is_letter_or_digit(c);
        // Only ASCII letters are lowered. The cast to char is valid because it happens below 0x80.
        append_char(stem, !stays ? '-' : c < 0x80 ? char32_t(ascii_lower(char(c))) : c);
    }
    const size_t first = stem.find_first_not_of('-');
    if (first == stem.npos) return std::string(nameless);
    stem = stem.substr(first, stem.find_last_not_of('-') - first + 1);
    // Counts characters, not bytes, so a longer script isn't cut inside a character.
    return std::string(truncate_chars(stem, max_name));
}

// A broken link also counts, because writing would follow it.
bool is_taken(const fs::path& file) {
    std::error_code error;
    // An error other than a missing file, such as denied access, also counts as taken.
    return fs::symlink_status(file, error).type() != fs::file_type::not_found;
}

EditorToolAnswer<void> make_folder(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(fill("폴더를 만들지 못했어요: {}", error.message()));
    return {};
}

}  // namespace

EditorToolAnswer<fs::path> default_export_path(const JsonValue& composition, std::string_view extension) {
    const fs::path folder = TRY(make_app_data_dir()) / "exports";
    TRY(make_folder(folder));
    const std::string stem = file_stem(text_at(composition, {"title"}, nameless));
    // Tries the next number until a name is free. A time ending in 99999 is followed by 0, because
    // the remainder wraps around.
    for (uint64_t stamp = unix_time_ms();; ++stamp) {
        const fs::path file = folder / fill("{}-{}.{}", stem, stamp % stamps, extension);
        if (!is_taken(file)) return file;
    }
}

EditorToolAnswer<fs::path> checked_output_path(const JsonValue& args, const OutputRule& rule,
                                               const JsonValue& composition) {
    const std::string_view given = trim_white_space(text_at(args, {rule.member}));
    const fs::path file =
        given.empty() ? TRY(default_export_path(composition, rule.extension)) : fs::path(given);
    const std::string dotted = ascii_lower(file.extension().string());
    // Drops the dot, so ".MP4" is compared as "mp4". The empty case is separate because substr(1)
    // would throw on an empty string.
    const std::string_view extension = dotted.empty() ? "" : std::string_view(dotted).substr(1);
    if (!file.is_absolute() ||
        (extension != rule.extension && !std::ranges::count(rule.alternatives, extension))) {
        std::string others;
        for (std::string_view each : rule.alternatives) others += fill(" · .{}", each);
        return fail(fill("path 는 .{}{} 로 끝나는 절대 경로여야 해요", rule.extension, others));
    }
    const bool overwrites = flag_at(args, {"overwrite"});
    if (!overwrites && is_taken(file)) {
        return fail(
            "그 자리에 이미 파일이 있어요. 다른 이름을 쓰거나, 사용자가 덮어쓰라고 했으면 overwrite=true 로 "
            "부르세요");
    }
    // Comes after the checks of the path itself, so a refused path leaves no new folder behind.
    TRY(make_folder(file.parent_path()));
    // The cover shares the name of the export: "clip.mp4" gets "clip.jpg". It needs its own check,
    // since that file can exist when the export doesn't.
    const fs::path cover = fs::path(file).replace_extension("jpg");
    if (rule.has_cover && !overwrites && is_taken(cover)) {
        return fail(fill(
            "표지를 저장할 자리({})에 이미 파일이 있어요. 다른 이름을 쓰거나, 사용자가 덮어쓰라고 했으면 "
            "overwrite=true 로 부르세요",
            cover.string()));
    }
    return file;
}

}  // namespace app
