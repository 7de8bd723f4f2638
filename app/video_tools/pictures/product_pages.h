// Pictures that makers and shops show of a product. A model found their pages, which may hold anything.
#pragma once

#include <filesystem>

#include "base/json/value.h"

namespace app {

// The address of the picture that a page shows where its address is shared. None that it names is in `html`.
std::optional<std::string> find_preview_picture(std::string_view html, std::string_view page);

// From the first three of the pages, as files like "NAME_0.jpg". {path, url, page} each.
stage::JsonValue::Array save_reference_pictures(const stage::JsonValue::Array& pages,
                                                const std::filesystem::path& folder, std::string_view name);

}  // namespace app
