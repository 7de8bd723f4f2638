// The user's designs. `root` is the folder returned by design_root().
#pragma once

#include "design/store/names.h"

namespace app {

struct DesignFileInfo {
    std::string name;
    uint64_t size = 0, modified_ms = 0;
    bool has_thumbnail = false;
};
// One version of a design.
struct DesignFileMeta {
    std::string name, hash;
    uint64_t size = 0, modified_ms = 0;
};

constexpr uint64_t max_design_bytes = 512 << 20, max_thumbnail_bytes = 16 << 20;
DesignError design_too_large_error();
DesignError thumbnail_too_large_error();

DesignResult<std::vector<DesignFileInfo>> list_designs(const std::filesystem::path& root);  // sorted by name

struct ReadDesign {
    std::string bytes;
    DesignFileMeta meta;
};
DesignResult<ReadDesign> read_design(const std::filesystem::path& root, const std::string& name);
// Only replaces the version with that hash. Without a hash, the name must not be taken.
DesignResult<DesignFileMeta> write_design(const std::filesystem::path& root, const std::string& name,
                                          const std::optional<std::string>& base_hash,
                                          std::string_view bytes);
DesignResult<DesignFileInfo> rename_design(const std::filesystem::path& root, const std::string& from,
                                           const std::string& to);
DesignResult<DesignFileInfo> duplicate_design(const std::filesystem::path& root, const std::string& name,
                                              const std::optional<std::string>& new_name);

// Returns an empty text if the design has no thumbnail.
DesignResult<std::string> read_thumbnail(const std::filesystem::path& root, const std::string& name);
DesignResult<void> write_thumbnail(const std::filesystem::path& root, const std::string& name,
                                   std::string_view png);

// A deleted design. Everything known about it is in its file's name, "TIME~NAME".
struct TrashEntry {
    std::string id, name;
    uint64_t deleted_ms = 0, size = 0;
};
DesignResult<TrashEntry> delete_design(const std::filesystem::path& root, const std::string& name);
DesignResult<std::vector<TrashEntry>> list_trash(const std::filesystem::path& root);  // latest first
// Restores it under its old name, or under a similar one if that is taken.
DesignResult<DesignFileInfo> restore_design(const std::filesystem::path& root, const std::string& id,
                                            const std::optional<std::string>& new_name);
// Returns how many designs were removed.
DesignResult<uint64_t> empty_trash(const std::filesystem::path& root);

}  // namespace app
