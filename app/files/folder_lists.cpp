/*
 * Lists saved films page by page, and the assets in a folder. Both lists go through
 * look_at_entries, which reads an open folder and hands each entry to a filter, and both are
 * sorted afterwards because the system gives no order. A projects folder that doesn't exist yet
 * counts as empty.
 */
#include "files/folder_lists.h"

#include <dirent.h>
#include <fcntl.h>

#include <algorithm>

#include "files/project_files.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Calls `look` with the name and details of each entry, in no particular order. Ignores entries that were
// removed meanwhile.
FileResult<void> look_at_entries(const OpenFile& folder,
                                 const std::function<void(std::string name, const struct stat& info)>& look) {
    // closedir also closes the descriptor that it was given. Opening "." anew gives the listing
    // one of its own, so the caller's handle stays open and its position doesn't move.
    const int own = ::openat(folder.number(), ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    DIR* listing = own < 0 ? nullptr : ::fdopendir(own);
    if (!listing) return fail(last_file_error());
    const std::unique_ptr<DIR, int (*)(DIR*)> closed(listing, ::closedir);
    for (;;) {
        // readdir returns null both at the end and on failure, and only errno tells them apart. It
        // must be reset in each round, since other calls may have set it.
        errno = 0;
        const dirent* entry = ::readdir(listing);
        if (!entry && errno != 0) return fail(last_file_error());
        if (!entry) return {};
        struct stat info;
        // Describes a link itself, not its target, so the filters below don't take links for files
        // or folders.
        if (::fstatat(folder.number(), entry->d_name, &info, AT_SYMLINK_NOFOLLOW) == 0) {
            look(entry->d_name, info);
        } else if (errno != ENOENT) {
            return fail(last_file_error());
        }
    }
}

// Compared by name first, which is what sorts the list of films.
struct SavedFilm {
    std::string name;
    uint64_t size = 0, modified = 0;  // bytes; milliseconds since 1970
    auto operator<=>(const SavedFilm&) const = default;
};

ToolResult<std::vector<SavedFilm>> read_films(const fs::path& projects) {
    std::vector<SavedFilm> films;
    if (!is_there(projects)) return films;
    auto folder = resolve_project_folder(projects, "");
    if (!folder && folder.error().detail("code") == "unsafe_path") return fail(unsafe_file_error());
    if (!folder) return fail(std::move(folder).error());
    auto looked = look_at_entries(folder->handle, [&](std::string name, const struct stat& info) {
        if (!S_ISREG(info.st_mode) || !stage_project_name_check(name)) return;
        // Whole milliseconds: 2 s and 500,000,000 ns give 2500. Times before 1970 become 0 in the
        // next line, as the field has no sign.
        const int64_t modified = info.st_mtim.tv_sec * 1000 + info.st_mtim.tv_nsec / 1'000'000;
        films.push_back({std::move(name), uint64_t(info.st_size), uint64_t(std::max<int64_t>(modified, 0))});
    });
    if (!looked) return fail(stage_file_error(looked.error()));
    std::ranges::sort(films);
    return films;
}

}  // namespace

ToolResult<JsonValue> list_project_files(const fs::path& projects, uint64_t offset, uint64_t limit) {
    const std::vector<SavedFilm> films = TRY(read_films(projects));
    const size_t begin = std::min<uint64_t>(offset, films.size());
    // Limits the count to what is left, so a huge limit can't overflow. With 5 films, offset 1 and
    // limit 2 give films 1 and 2 and a next offset of 3; offset 3 and limit 10 end at 5, and the
    // next offset is null. An offset past the end gives an empty page.
    const size_t end = begin + std::min<uint64_t>(limit, films.size() - begin);
    JsonValue::Array files;
    for (size_t at = begin; at < end; ++at) {
        files.push_back(JsonValue::Object{
            {"name", films[at].name}, {"size_bytes", films[at].size}, {"modified_ms", films[at].modified}});
    }
    return JsonValue::Object{{"files", std::move(files)},
                             {"total", films.size()},
                             {"next_offset", end < films.size() ? JsonValue(end) : JsonValue()}};
}

// Takes folders, and regular files with a known extension and a single hard link. Other entries
// are left out without an error.
ToolResult<std::vector<ListedAsset>> list_project_assets(const fs::path& projects, std::string_view folder) {
    std::vector<ListedAsset> assets;
    // Only the top folder may be missing. For a folder with a name, resolve_project_folder
    // decides.
    if (folder.empty() && !is_there(projects)) return assets;
    const ProjectFolder open = TRY(resolve_project_folder(projects, folder));
    auto looked = look_at_entries(open.handle, [&](std::string name, const struct stat& info) {
        if (!check_project_relative_path(name)) return;
        if (S_ISDIR(info.st_mode)) {
            // A folder gets no kind and no size, unlike the files below.
            assets.push_back({std::move(name)});
        } else if (auto kind = asset_kind_for_extension(name);
                   kind && S_ISREG(info.st_mode) && info.st_nlink == 1) {
            assets.push_back({std::move(name), kind, uint64_t(info.st_size)});
        }
    });
    if (!looked) return fail(stage_file_error(looked.error()));
    std::ranges::sort(assets, {}, &ListedAsset::name);
    return assets;
}

}  // namespace app
