/*
 * Turns the names that callers give into open files and folders below the folder of films. A
 * relative path is split at its slashes, each part is checked as a name and then opened from the
 * handle of the folder above it. Files must also be regular and have a single hard link. Names
 * that break these rules get an "unsafe_path" error, whereas failed system calls are reported as
 * file errors.
 */
#include "files/project_files.h"

#include <fcntl.h>

#include <algorithm>
#include <cerrno>

#include "base/text/unicode.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr off_t max_film_text = 512 << 20;  // reading it needs ten times as much memory
// Without O_NONBLOCK, opening a named pipe would wait for a writer before is_plain_file could
// refuse it.
constexpr int look_only = O_RDONLY | O_NOFOLLOW | O_CLOEXEC | O_NONBLOCK;

// Without a folder, relative paths start at the working directory. Absolute paths ignore this
// value.
int begin_of(const OpenFile& folder) {
    return folder ? folder.number() : AT_FDCWD;
}

// If the path isn't a real folder, returns the error `refused`.
ToolResult<OpenFile> open_folder(const fs::path& path, const OpenFile& above = {},
                                 ToolError (*refused)() = unsafe_folder_error) {
    OpenFile folder(::openat(begin_of(above), path.c_str(), look_only | O_DIRECTORY));
    if (folder) return folder;
    // A link or a file in place of the folder gives one of these two errors. Others, such as a
    // missing folder, are passed on as they are.
    if (errno == ENOTDIR || errno == ELOOP) return fail(refused());
    return fail(stage_file_error(last_file_error()));
}

// A second hard link could be a name outside the folder of films, so such files are refused too.
bool is_plain_file(const struct stat& info) {
    return S_ISREG(info.st_mode) && info.st_nlink == 1;
}

ToolResult<void> make_projects_folder(const fs::path& path) {
    std::error_code error;
    // If a link or a file is in the way, open_folder refuses it.
    if (!is_there(path)) fs::create_directories(path, error);
    if (error) return fail(stage_file_error(error));
    return {};
}

// Splits assets/icons/a.png into its folder, which may be empty, and its name.
std::pair<std::string_view, std::string> split_path(std::string_view relative) {
    // Without a slash, `slash + 1` wraps around to 0 and the whole text becomes the name. "a.png/"
    // gives an empty name, which the name check refuses.
    const size_t slash = relative.rfind('/');
    return {relative.substr(0, slash == relative.npos ? 0 : slash), std::string(relative.substr(slash + 1))};
}

}  // namespace

ToolResult<fs::path> project_file_path(const fs::path& projects, std::string_view name) {
    TRY(stage_project_name_check(name));
    TRY(make_projects_folder(projects));
    const OpenFile folder = TRY(open_folder(projects, {}, unsafe_file_error));
    struct stat info;
    const std::string file(name);
    // Only a missing file may pass without a look at its type, since the caller may be about to
    // create it.
    if (::fstatat(folder.number(), file.c_str(), &info, AT_SYMLINK_NOFOLLOW) == 0) {
        if (!is_plain_file(info)) return fail(unsafe_file_error());
    } else if (errno != ENOENT) {
        return fail(stage_file_error(last_file_error()));
    }
    return projects / file;
}

ToolResult<std::optional<OpenFile>> open_project_file_nofollow(const fs::path& path, const OpenFile& folder) {
    OpenFile file(::openat(begin_of(folder), path.c_str(), look_only));
    if (!file && errno == ENOENT) return std::nullopt;
    if (!file) return fail(stage_file_error(last_file_error()));
    // Asks the open file, not the path, so the answer holds for what will be read even if the name
    // is replaced meanwhile.
    auto info = file_info(file);
    if (!info) return fail(stage_file_error(info.error()));
    if (!is_plain_file(*info)) return fail(unsafe_file_error());
    return file;
}

ToolResult<std::optional<std::string>> read_project_file_text(const fs::path& path) {
    const std::optional<OpenFile> file = TRY(open_project_file_nofollow(path));
    if (!file) return std::nullopt;
    const auto info = file_info(*file);
    if (!info) return fail(stage_file_error(info.error()));
    // Must come before the reserve below, which would otherwise ask for as much memory as the file
    // is large.
    if (info->st_size > max_film_text)
        return fail(stage_file_error(std::make_error_code(std::errc::file_too_large)));
    std::string text;
    text.reserve(size_t(info->st_size));
    auto read = read_pieces(*file, [&](std::string_view piece) { text += piece; });
    if (!read) return fail(stage_file_error(read.error()));
    if (!is_utf8(text)) return fail(stage_file_error("stream did not contain valid UTF-8"));
    return text;
}

ToolResult<ProjectFolder> resolve_project_folder(const fs::path& projects, std::string_view folder) {
    ProjectFolder at = {TRY(open_folder(projects)), projects};
    // For assets/icons, the first round opens "assets" from the handle of `projects` and the
    // second opens "icons" from the handle of "assets". A double slash leaves an empty name, which
    // is refused.
    while (!folder.empty()) {
        const size_t slash = folder.find('/');
        const std::string name(folder.substr(0, slash));
        TRY(check_project_relative_path(name));
        at = {TRY(open_folder(name, at.handle)), at.path / name};
        if (slash == folder.npos) break;
        folder.remove_prefix(slash + 1);
        if (folder.empty()) return fail(unsafe_folder_error());  // the name ends with a slash
    }
    return at;
}

ToolResult<ProjectAsset> open_project_asset(const fs::path& projects, std::string_view relative,
                                            AssetKind kind) {
    // split_path would turn "/a.png" into an empty folder and "a.png", so the slash must be
    // refused before that.
    if (relative.starts_with('/')) return fail(unsafe_folder_error());
    const auto [above, name] = split_path(relative);
    TRY(check_project_relative_path(name));
    const ProjectFolder folder = TRY(resolve_project_folder(projects, above));
    if (asset_kind_for_extension(name) != kind) {
        return fail(shape_error("원본 확장자가 종류와 맞지 않습니다. stage_assets에서 종류를 확인하세요."));
    }
    struct stat info;
    // Looking first tells a link from a missing file. Opening alone would report the link as a
    // file error instead of an unsafe path.
    if (::fstatat(folder.handle.number(), name.c_str(), &info, AT_SYMLINK_NOFOLLOW) < 0) {
        return fail(stage_file_error(last_file_error()));
    }
    if (!is_plain_file(info)) return fail(unsafe_folder_error());
    std::optional<OpenFile> file = TRY(open_project_file_nofollow(name, folder.handle));
    // The file was there a moment ago, so it was removed between the two calls.
    if (!file) return fail(unsafe_folder_error());
    return ProjectAsset{*std::move(file), folder.path / name};
}

ToolResult<fs::path> resolve_project_asset_path(const fs::path& projects, std::string_view relative,
                                                AssetKind kind) {
    // The handle closes on return, so the caller gets only the path.
    return TRY(open_project_asset(projects, relative, kind)).path;
}

ToolResult<fs::path> stage_project_write_path(const fs::path& projects, std::string_view folder) {
    const auto [above, name] = split_path(folder);
    TRY(check_project_relative_path(name));
    TRY(make_projects_folder(projects));
    const ProjectFolder parent = TRY(resolve_project_folder(projects, above));
    // An existing entry is fine here, since open_folder below refuses it unless it is a real
    // folder.
    if (::mkdirat(parent.handle.number(), name.c_str(), 0777) < 0 && errno != EEXIST) {
        return fail(stage_file_error(last_file_error()));
    }
    TRY(open_folder(name, parent.handle));
    return parent.path / name;
}

void remove_left_over_files(const fs::path& projects) {
    std::error_code error;
    // Paths are collected first and removed later, so that the iterator doesn't walk a folder
    // while it changes.
    std::vector<fs::path> found;
    if (fs::is_symlink(projects, error)) return;
    fs::recursive_directory_iterator entry(projects, fs::directory_options::skip_permission_denied, error);
    for (; !error && entry != fs::end(entry); entry.increment(error)) {
        const bool is_ours = entry->path().filename().native().starts_with(temporary_prefix);
        std::error_code none;
        if (is_ours && fs::is_regular_file(entry->symlink_status(none))) found.push_back(entry->path());
    }
    for (const fs::path& path : found) fs::remove(path, error);
}

}  // namespace app
