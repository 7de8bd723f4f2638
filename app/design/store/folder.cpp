/*
 * Opens design folders and reads, hashes, replaces and moves the files in them. Reading and
 * hashing share one path: check the file without following links, open it again without following
 * links, then take it piece by piece. A missing folder or file is an ordinary result here, an
 * unopened folder or an empty optional, and callers decide whether it is an error. Writes go to a
 * temporary file in the same folder, which is then moved to its name.
 */
#include "design/store/folder.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "base/files.h"
#include "base/message.h"
#include "base/sha256.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "files/private_file.h"
#include "files/project_files.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

DesignError unsafe_design_error() {
    return {"unsafe_path", "디자인 폴더 안의 일반 파일 · 폴더만 쓸 수 있습니다. 링크는 따라가지 않습니다."};
}

}  // namespace

DesignResult<fs::path> design_root() {
    auto data = app_data_dir();
    if (!data) return fail(DesignError("app_data", data.error()));
    return *data / "design-projects";
}

// O_NOFOLLOW covers only the last part of the path; links further up are followed.
DesignResult<DesignFolder> DesignFolder::open(const fs::path& path) {
    DesignFolder folder;
    folder.handle_ = OpenFile(::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    if (folder || errno == ENOENT) return folder;
    // A link or a plain file in place of the folder ends up here.
    if (errno == ENOTDIR || errno == ELOOP) return fail(unsafe_design_error());
    return fail(DesignError(last_file_error()));
}

DesignResult<DesignFolder> DesignFolder::make(const fs::path& path) {
    std::error_code error;
    if (!is_there(path)) fs::create_directories(path, error);
    if (error) return fail(DesignError(error));
    // Goes through open(), so that a link found at the path is refused here too.
    return open(path);
}

DesignResult<std::vector<std::string>> DesignFolder::names() const {
    std::vector<std::string> names;
    if (!*this) return names;
    std::error_code error;
    for (fs::directory_iterator entry(path(), error); !error && entry != fs::end(entry);
         entry.increment(error)) {
        std::string name = entry->path().filename();
        // Names that aren't UTF-8 are skipped, as JSON text couldn't carry them.
        if (is_utf8(name)) names.push_back(std::move(name));
    }
    // A listing that broke off is reported instead of passing for a complete one.
    if (error) return fail(DesignError(error));
    return names;
}

DesignResult<std::optional<FileFacts>> check_design_file(const fs::path& path) {
    struct stat info;
    if (::lstat(path.c_str(), &info) < 0) {
        if (errno == ENOENT) return std::nullopt;
        return fail(DesignError(last_file_error()));
    }
    // A second hard link is refused as well, since the same file could then be reached from
    // outside the folder.
    if (!S_ISREG(info.st_mode) || info.st_nlink != 1) return fail(unsafe_design_error());
    // 5 s and 250,000,000 ns give 5250. Times before 1970 are negative and become 0 below, as the
    // result is unsigned.
    const int64_t ms = info.st_mtim.tv_sec * 1000 + info.st_mtim.tv_nsec / 1'000'000;
    return FileFacts{uint64_t(info.st_size), uint64_t(std::max<int64_t>(ms, 0))};
}

namespace {

// If the file exists, calls `begin` with its size and then `use` with one piece after another.
DesignResult<bool> read_through(const fs::path& path, const std::function<void(size_t)>& begin,
                                const std::function<void(std::string_view)>& use) {
    const auto facts = TRY(check_design_file(path));
    if (!facts) return false;
    // The file can be replaced by a link or vanish after the check, so opening it has to guard
    // against both again.
    const std::optional<OpenFile> file = TRY(open_project_file_nofollow(path));
    if (!file) return false;
    // Just a hint for reserving memory; the file may have grown or shrunk since.
    begin(facts->size);
    TRY(read_pieces(*file, use));
    return true;
}

}  // namespace

DesignResult<std::optional<std::string>> read_design_file(const fs::path& path) {
    std::string bytes;
    const bool found = TRY(read_through(
        path, [&](size_t size) { bytes.reserve(size); }, [&](std::string_view piece) { bytes += piece; }));
    if (!found) return std::nullopt;
    return bytes;
}

// Unlike read_design_file, this accepts files with several hard links. A symbolic link, or
// anything that isn't a regular file, counts as missing.
DesignResult<std::optional<std::string>> read_linked_design(const fs::path& path) {
    // Without O_NONBLOCK, opening a named pipe would wait until somebody writes to it.
    const OpenFile file(::open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    if (!file && (errno == ENOENT || errno == ELOOP)) return std::nullopt;
    if (!file) return fail(DesignError(last_file_error()));
    if (!S_ISREG(TRY(file_info(file)).st_mode)) return std::nullopt;
    std::string bytes;
    TRY(read_pieces(file, [&](std::string_view piece) { bytes += piece; }));
    return bytes;
}

// Hashes piece by piece, so a large design never has to be in memory as a whole.
DesignResult<std::optional<std::string>> hash_design_file(const fs::path& path) {
    Sha256 digest;
    const bool found = TRY(read_through(
        path, [](size_t) {}, [&](std::string_view piece) { digest.add(piece); }));
    if (!found) return std::nullopt;
    return digest_hex(digest.finish());
}

// Readers see either the old or the new content, since the name changes hands in one move. With
// `replace` false, a taken name is an error.
FileResult<void> write_design_file_atomic(const fs::path& path, std::string_view bytes, bool replace) {
    TemporaryFile file = TRY(write_private_file(path.parent_path(), bytes));
    TRY(file.move_to(path, replace));
    sync_folder(path.parent_path());
    return {};
}

FileResult<void> move_no_replace(const fs::path& from, const fs::path& to) {
    return move_file_no_replace(from, to);
}

FileResult<void> rename_design_path(const fs::path& from, const fs::path& to) {
    std::error_code ignored;
    // Both names can mean one file, as "a" and "A" do on a disk that ignores case. A direct move
    // would then be refused as taken, so it goes through a third name. If `to` doesn't exist, they
    // aren't equivalent and the plain move is used.
    if (!fs::equivalent(from, to, ignored)) return move_no_replace(from, to);
    // Time and process id keep the name from being taken. It ends in ".json" for a design, not in
    // ".design.json", so list_designs passes over it.
    const std::string name = fill(".rename-{}-{}{}", unix_time_ms(), ::getpid(), from.extension().native());
    const fs::path between = from.parent_path() / name;
    TRY(move_no_replace(from, between));
    const auto moved = move_no_replace(between, to);
    // Puts the file back under its old name; the caller still gets the error of the second move.
    if (!moved) (void)move_no_replace(between, from);
    return moved;
}

void remove_design_file(const fs::path& path) {
    std::error_code ignored;
    fs::remove(path, ignored);
}

}  // namespace app
