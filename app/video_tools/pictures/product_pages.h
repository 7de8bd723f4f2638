// Downloads pictures of a product from makers and shops. A model found their pages, so they may contain
// anything.
#pragma once

#include <filesystem>

#include "base/json/value.h"

namespace app {

// Returns the address of the preview picture that a page provides for links to it.
std::optional<std::string> find_preview_picture(std::string_view html, std::string_view page);

// Reads the first three pages and saves files such as "NAME_0.jpg". Returns {path, url, page} for each.
stage::JsonValue::Array save_reference_pictures(const stage::JsonValue::Array& pages,
                                                const std::filesystem::path& folder, std::string_view name);

}  // namespace app
