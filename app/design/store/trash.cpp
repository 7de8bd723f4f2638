// Keeps deleted designs in the folder "trash" until it is emptied.
#include <algorithm>
#include <charconv>

#include "command/page_requests.h"
#include "design/store/place.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Reads "TIME~NAME". Any other file in the folder isn't ours.
std::optional<TrashEntry> parse_trash_id(std::string_view id) {
    const size_t split = id.find('~');
    if (split == 0 || split == id.npos) return std::nullopt;
    TrashEntry entry = {std::string(id), std::string(id.substr(split + 1))};
    const char* end = id.data() + split;
    const auto [stop, error] = std::from_chars(id.data(), end, entry.deleted_ms);
    if (error != std::errc() || stop != end || !check_design_name(entry.name)) return std::nullopt;
    return entry;
}

std::optional<TrashEntry> entry_of_file(std::string_view file, std::string_view ending) {
    if (!file.ends_with(ending)) return std::nullopt;
    return parse_trash_id(file.substr(0, file.size() - ending.size()));
}

}  // namespace

DesignResult<TrashEntry> delete_design(const fs::path& path, const std::string& name) {
    TRY(check_design_name(name));
    const DesignFolder root = TRY(DesignFolder::open(path));

    const auto lock = lock_designs();
    const auto facts = TRY(check_design_file(root / design_file(name)));
    if (!facts) return fail(design_not_found_error(name));
    const DesignFolder trash = TRY(DesignFolder::make(root / "trash"));
    TrashEntry entry = {"", name, unix_time_ms(), facts->size};
    for (;; ++entry.deleted_ms) {
        entry.id = std::to_string(entry.deleted_ms) + "~" + name;
        const auto moved = move_no_replace(root / design_file(name), trash / design_file(entry.id));
        if (moved) break;
        if (moved.error() != std::errc::file_exists) return fail(DesignError(moved.error()));
    }
    move_thumbnail(thumbnails_of(root), name, trash, entry.id);
    // Saves the new folder first: after a power cut the design may be in both places, but never in neither.
    sync_folder(trash.path());
    sync_folder(root.path());
    return entry;
}

DesignResult<std::vector<TrashEntry>> list_trash(const fs::path& path) {
    const DesignFolder root = TRY(DesignFolder::open(path));
    const DesignFolder trash = TRY(DesignFolder::open(root / "trash"));
    std::vector<TrashEntry> entries;
    for (const std::string& file : TRY(trash.names())) {
        auto entry = entry_of_file(file, design_ending);
        if (!entry) continue;
        const auto facts = check_design_file(trash / file);
        if (!facts || !*facts) continue;
        entry->size = (*facts)->size;
        entries.push_back(*std::move(entry));
    }
    std::ranges::sort(entries, [](const TrashEntry& a, const TrashEntry& b) {
        return a.deleted_ms != b.deleted_ms ? a.deleted_ms > b.deleted_ms : a.id < b.id;
    });
    return entries;
}

DesignResult<DesignFileInfo> restore_design(const fs::path& path, const std::string& id,
                                            const std::optional<std::string>& new_name) {
    const auto entry = parse_trash_id(id);
    if (!entry) return fail(DesignError("not_found", "휴지통 항목 이름이 아닙니다."));
    if (new_name) TRY(check_design_name(*new_name));
    const DesignFolder root = TRY(DesignFolder::open(path));

    const auto lock = lock_designs();
    const DesignFolder trash = TRY(DesignFolder::open(root / "trash"));
    if (!TRY(check_design_file(trash / design_file(id)))) {
        return fail(DesignError("not_found", "휴지통에 없는 항목입니다."));
    }
    const std::string name = new_name ? *new_name : TRY(free_design_name(root, entry->name));
    const auto moved = move_no_replace(trash / design_file(id), root / design_file(name));
    if (!moved) return fail(write_error_to_design(name, moved.error()));
    if (const auto thumbnail = check_design_file(trash / thumbnail_file(id)); thumbnail && *thumbnail) {
        if (const auto thumbnails = DesignFolder::make(root / "thumbnails")) {
            move_thumbnail(trash, id, *thumbnails, name);
        }
    }
    sync_folder(root.path());
    sync_folder(trash.path());
    return design_file_info(root, name);
}

DesignResult<uint64_t> empty_trash(const fs::path& path) {
    const DesignFolder root = TRY(DesignFolder::open(path));

    const auto lock = lock_designs();
    const DesignFolder trash = TRY(DesignFolder::open(root / "trash"));
    uint64_t count = 0;
    for (const std::string& file : TRY(trash.names())) {
        const bool is_design = entry_of_file(file, design_ending).has_value();
        if (!is_design && !entry_of_file(file, thumbnail_ending)) continue;
        const auto found = check_design_file(trash / file);
        if (!found || !*found) continue;
        std::error_code error;
        fs::remove(trash / file, error);
        if (error) return fail(DesignError(error));
        count += is_design;
    }
    return count;
}

}  // namespace app
