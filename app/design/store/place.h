// Knows where the files of a design are.
#pragma once

#include <mutex>

#include "design/store/documents.h"

namespace app {

inline constexpr std::string_view thumbnail_ending = ".png";
inline constexpr size_t hash_length = 64;
// Accepts lower-case digits only.
bool is_design_hash(std::string_view text);

inline std::string design_file(std::string_view name) {
    return std::string(name) + std::string(design_ending);
}
inline std::string thumbnail_file(std::string_view name) {
    return std::string(name) + std::string(thumbnail_ending);
}

// Must be held while designs, thumbnails or the trash are changed.
std::unique_lock<std::mutex> lock_designs();

DesignResult<DesignFileInfo> design_file_info(const DesignFolder& root, const std::string& name);

// If something else is in the way of that folder, there are simply no thumbnails.
DesignFolder thumbnails_of(const DesignFolder& root);
// Moves the thumbnail along with its design, replacing one that was left behind. If it can't be moved, it is
// deleted, so that it can't show up for another design later.
void move_thumbnail(const DesignFolder& from, std::string_view name, const DesignFolder& to,
                    std::string_view new_name);

}  // namespace app
