/*
 * Holds the steps for putting designs into the film: checking the revision, wrapping a command,
 * naming a file, staging its bytes and reading a font's family. For a new file,
 * file_stem_from_name makes a stem, unique_file_path turns a base name into a free path, and
 * stage_new_file writes the bytes to a private file meant for such a path. The functions keep no
 * state of their own between calls.
 */
#include "design/handoff/film.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/unicode.h"
#include "design/store/names.h"
#include "files/batch_files.h"
#include "files/device_names.h"
#include "files/letters.h"
#include "files/private_file.h"
#include "files/project_files.h"
#include "stage-doc/command/read.h"
#include "stage-text/fonts/fonts.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

DesignError session_missing_error() {
    return {"session", "영상 편집기 문서 세션이 준비되지 않았습니다. 앱 시작 후 다시 시도하세요."};
}

DesignResult<SnapshotPtr> film_at(const StageSession& session, uint64_t base_revision) {
    SnapshotPtr film = session.snapshot();
    // The same snapshot is checked and returned, so a later change to the session can't slip in
    // between.
    if (film->revision == base_revision) return film;
    return fail(
        DesignError("stale_revision",
                    fill("영상 편집기 문서가 바뀌었습니다(기대 {}, 현재 {}).", base_revision, film->revision),
                    "영상 편집기 문서의 최신 revision을 읽고 다시 보내세요.",
                    JsonValue::Object{{"expected", base_revision}, {"actual", film->revision}}));
}

DesignResult<Request> stage_command_request(std::string_view label, const JsonValue& command) {
    // Goes through JSON text, so that the command gets the same parsing as one that arrives as
    // text.
    const JsonValue request = JsonValue::Object{{"label", label}, {"commands", JsonValue::Array{command}}};
    auto read = parse_command_request(json_text(request));
    if (read) return *std::move(read);
    return fail(DesignError("stage_command", fmt_load_error(read.error())));
}

// ---- Names

namespace {

bool is_kept(char32_t c) {
    return is_letter(c) || is_number(c) || std::u32string_view(U"_()").contains(c);
}

}  // namespace

std::string file_stem_from_name(std::string_view name) {
    constexpr size_t max_chars = 60;
    std::string stem;
    size_t chars = 0;
    for (size_t at = 0; at < name.size() && chars < max_chars;) {
        char32_t c = next_char(name, at);
        if (!is_kept(c)) c = c == ' ' ? ' ' : '-';
        // A run of equal separators becomes one and counts once towards the limit: "A//B  C" gives
        // "A-B C".
        if ((c == ' ' || c == '-') && stem.ends_with(char(c))) continue;
        append_char(stem, c);
        ++chars;
    }
    // If the stem is nothing but separators, npos + 1 is 0 and the stem becomes empty.
    stem.erase(stem.find_last_not_of(" -") + 1);
    stem.erase(0, stem.find_first_not_of(" -"));
    // Names such as CON are reserved on Windows, so they become "design", like an empty stem.
    const bool is_device = is_device_name(stem, [](char32_t c) { return c >= '0' && c <= '9'; });
    return stem.empty() || is_device ? "design" : stem;
}

DesignResult<std::string> unique_file_path(std::string_view folder, std::string_view base,
                                           std::string_view ending,
                                           const std::function<bool(const std::string& path)>& is_taken) {
    constexpr size_t max_bytes = 240;  // leaves room for a number and an ending
    base = truncate_bytes(base, max_bytes);
    // `is_taken` alone decides what is free; nothing is created or reserved here.
    for (int number = 1; number <= 9999; ++number) {
        std::string path = std::string(folder) + std::string(base);
        if (number > 1) path += " " + std::to_string(number);
        path += ending;
        if (!is_taken(path)) return path;
    }
    return fail(too_many_names_error());
}

// ---- Files

std::optional<std::string> project_file_hash(const StageSession& session, std::string_view path,
                                             AssetKind kind) {
    const auto file = open_project_asset(session.projects(), path, kind);
    Sha256 digest;
    // Failing midway gives nothing rather than the hash of a part.
    if (!file || !read_pieces(file->handle, [&](std::string_view piece) { digest.add(piece); }))
        return std::nullopt;
    return digest_hex(digest.finish());
}

DesignResult<StagedFile> stage_new_file(const StageSession& session, const std::string& path,
                                        std::string_view bytes) {
    const fs::path folder = TRY(ensure_batch_folder(session.projects(), path));
    return StagedFile{TRY(write_private_file(folder, bytes)), session.projects() / path};
}

// ---- Fonts

DesignResult<std::string> film_font_family(const std::string& font, uint32_t face) {
    // A registry of its own keeps this check from adding the font to the film.
    FontRegistry fonts = new_font_registry();
    const auto faces =
        register_font_data(fonts, std::make_shared<const std::vector<uint8_t>>(font.begin(), font.end()));
    if (!faces) {
        return fail(DesignError("invalid_font", fill("영상 편집기 엔진이 읽을 수 없는 글꼴입니다: {}",
                                                     fmt_text_error(faces.error()))));
    }
    if (faces->empty()) return fail(DesignError("invalid_font", "글꼴이 비어 있습니다."));
    const auto meant =
        std::ranges::find(*faces, face, [](const FontFaceInfo& info) { return info.font.index; });
    // Compares face numbers, not places in the list. If the number is missing, the first face
    // stands in, which exists because an empty list was refused above.
    return (meant == faces->end() ? faces->front() : *meant).family;
}

// Anything else counts as TrueType, so a web font has to be unpacked first.
std::string_view font_extension(std::string_view font) {
    return font.starts_with("ttcf") ? ".ttc" : font.starts_with("OTTO") ? ".otf" : ".ttf";
}

}  // namespace app
