// Where the files of a design lie.
#pragma once

#include <mutex>

#include "design/store/documents.h"

namespace app {

inline constexpr std::string_view thumbnail_ending = ".png";
inline constexpr size_t hash_length = 64;
// The lower-case digits of one.
bool is_design_hash(std::string_view text);

inline std::string design_file(std::string_view name) {
    return std::string(name) + std::string(design_ending);
}
inline std::string thumbnail_file(std::string_view name) {
    return std::string(name) + std::string(thumbnail_ending);
}

// Held by whoever changes designs, thumbnails or the trash.
std::unique_lock<std::mutex> lock_designs();

DesignResult<DesignFileInfo> design_file_info(const DesignFolder& root, const std::string& name);

// Something else in that folder's place costs no design: then there are no thumbnails.
DesignFolder thumbnails_of(const DesignFolder& root);
// Takes the thumbnail's file along, over one that nobody owns any more. One that can't follow goes: it would
// stand for another design later.
void move_thumbnail(const DesignFolder& from, std::string_view name, const DesignFolder& to,
                    std::string_view new_name);

}  // namespace app
