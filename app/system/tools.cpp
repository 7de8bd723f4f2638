/*
 * Finds the data folder and the tools to run, and prepares commands for them. A folder set by
 * set_app_data_dir wins over the environment, and a lock guards it because threads may ask while
 * it is replaced. Commands are built in layers: new_tool_command joins the folders of
 * tool_search_dirs to a PATH, then for_library wraps the program in `nice` and ties it to one
 * shared cancel token, which end_library_tools cancels. The limiters are created at their first
 * use and never destroyed.
 */
#include "system/tools.h"

#include <sys/stat.h>

#include <algorithm>
#include <mutex>

#include "base/message.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// ---- Data folder

namespace {

std::mutex data_dir_lock;
fs::path chosen_data_dir;

// An empty variable counts as unset, so it can't lead to a path in the current folder.
std::optional<fs::path> environment_path(const char* name) {
    const char* value = std::getenv(name);
    return value && *value ? std::optional<fs::path>(value) : std::nullopt;
}

}  // namespace

void set_app_data_dir(fs::path folder) {
    std::lock_guard guard(data_dir_lock);
    chosen_data_dir = std::move(folder);
}

bool is_app_data_dir_chosen() {
    std::lock_guard guard(data_dir_lock);
    return !chosen_data_dir.empty();
}

Result<fs::path, std::string> app_data_dir() {
    {
        std::lock_guard guard(data_dir_lock);
        if (!chosen_data_dir.empty()) return chosen_data_dir;
    }
    // A relative path would depend on the current folder, so it is passed over in favour of HOME.
    if (auto data = environment_path("XDG_DATA_HOME"); data && data->is_absolute())
        return *data / app_identifier;
    if (auto home = environment_path("HOME")) return *home / ".local/share" / app_identifier;
    return fail(std::string("unknown path"));
}

Result<void, std::string> make_private_folder(const fs::path& folder) {
    std::error_code error;
    if (fs::is_directory(folder, error)) return {};
    // Creates /a before /a/b. The recursion ends at a folder that exists, at the root, which has
    // no relative path, or at a bare name, which has no parent.
    if (folder.has_relative_path() && folder.has_parent_path())
        TRY(make_private_folder(folder.parent_path()));
    // Another process may create the folder after the check above; EEXIST then counts as success.
    if (::mkdir(folder.c_str(), 0700) == 0 || errno == EEXIST) return {};
    return fail(fill("폴더를 만들 수 없습니다: {} ({})", folder.native(),
                     std::error_code(errno, std::generic_category()).message()));
}

void make_private(const fs::path& path) {
    constexpr fs::perms others = fs::perms::group_all | fs::perms::others_all;
    std::error_code ignored;
    const fs::file_status status = fs::status(path, ignored);
    // Writes permissions only if there is something to remove: 0755 becomes 0700, while 0700 stays
    // untouched.
    if (!fs::exists(status) || (status.permissions() & others) == fs::perms::none) return;
    fs::permissions(path, others, fs::perm_options::remove, ignored);
}

Result<fs::path, std::string> make_app_data_dir() {
    fs::path folder = TRY(app_data_dir());
    TRY(make_private_folder(folder));
    // A folder that already existed has kept its permissions until here.
    make_private(folder);
    return folder;
}

// ---- Tools

namespace {

bool is_file(const fs::path& path) {
    std::error_code error;
    return fs::is_regular_file(path, error);
}

}  // namespace

std::vector<fs::path> tool_search_dirs() {
    std::vector<fs::path> folders;
    if (const char* home = std::getenv("HOME")) folders.push_back(fs::path(home) / ".local/bin");
    folders.insert(folders.end(), {"/opt/homebrew/bin", "/usr/local/bin", "/usr/bin"});
    const char* path = std::getenv("PATH");
    // "/x::/y:" gives "/x", "", "/y" and "", since the rest after the last colon is added before
    // the loop ends. An unset PATH adds nothing, but an empty one adds one empty folder.
    for (std::string_view rest = path ? path : ""; path;) {
        const size_t end = rest.find(':');
        folders.emplace_back(rest.substr(0, end));  // an empty one means the current folder
        if (end == std::string_view::npos) break;
        rest.remove_prefix(end + 1);
    }
    folders.push_back(
        "/home/linuxbrew/.linuxbrew/bin");  // where `brew install` puts tools that users were told to install
    return folders;
}

std::optional<fs::path> find_tool_in_search_path(std::initializer_list<std::string_view> names) {
    for (const fs::path& folder : tool_search_dirs()) {
        for (std::string_view name : names) {
            if (is_file(folder / name)) return folder / name;
        }
    }
    return std::nullopt;
}

ChildCommand new_tool_command(std::string program) {
    ChildCommand command{std::move(program)};
    std::string path;
    for (const fs::path& folder : tool_search_dirs()) {
        if (folder.native().contains(':')) return command;  // a PATH can't contain it
        path += folder.native() + ':';
    }
    // A colon at the end would add the current folder to the search. The path can't be empty here,
    // because some folders are always listed.
    path.pop_back();
    command.environment.push_back({"PATH", std::move(path)});
    return command;
}

namespace {

const std::shared_ptr<CancelToken>& running_library_tools() {
    static const auto& token = *new auto(std::make_shared<CancelToken>());
    return token;
}

}  // namespace

ChildCommand new_library_command(std::string program) {
    return for_library(new_tool_command(std::move(program)));
}

ChildCommand for_library(ChildCommand command) {
    // It can use all processors for hours while somebody edits.
    command.arguments.insert(command.arguments.begin(), {"-n", "10", std::move(command.program)});
    // The old name has just moved into the arguments, so it can be replaced: `ffmpeg -i x` runs as
    // `nice -n 10 ffmpeg -i x`.
    command.program = "nice";
    command.idle_limit = std::chrono::minutes(10);
    command.cancel = running_library_tools();
    command.guard = true;
    return command;
}

void end_library_tools() {
    running_library_tools()->cancel();
}

std::optional<fs::path> find_shipped_ffmpeg() {
    std::error_code error;
    // Linux links this path to the running program. If it can't be read, find_ffmpeg goes on to
    // the tool folders.
    const fs::path program = fs::read_symlink("/proc/self/exe", error);
    if (error) return std::nullopt;
    const fs::path folder = program.parent_path();
    if (is_file(folder / "ffmpeg")) return folder / "ffmpeg";
    // Folder entries come in no particular order, so any of several "ffmpeg-" files may be chosen.
    for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
        const std::string name = at->path().filename();
        if (name.starts_with("ffmpeg-") && is_file(at->path())) return at->path();
    }
    return std::nullopt;
}

std::optional<fs::path> find_ffmpeg() {
    if (auto shipped = find_shipped_ffmpeg()) return shipped;
    return find_tool_in_search_path({"ffmpeg"});
}

// ---- Limits

// At least two, so that a single long run doesn't hold up the others. With more than eight, the disk is the
// limit.
RunLimiter& ffmpeg_probe_limiter() {
    const unsigned cores = std::thread::hardware_concurrency();  // 0: unknown
    // One core gives 2 runs, 6 cores give 6, and 32 give 8.
    static RunLimiter& limiter = *new RunLimiter(cores ? std::clamp(cores, 2u, 8u) : 4);
    return limiter;
}

RunLimiter& ffmpeg_extract_limiter() {
    // Half the cores: 12 give 6 runs. An unknown number is 0, which the lower bound raises to 2.
    static RunLimiter& limiter = *new RunLimiter(std::clamp(std::thread::hardware_concurrency() / 2, 2u, 8u));
    return limiter;
}

}  // namespace app
