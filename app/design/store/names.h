// Checks and finds names for designs.
#pragma once

#include "design/store/folder.h"

namespace app {

inline constexpr std::string_view design_ending = ".design.json";

// Cuts a text to at most `size` bytes, because disks limit names by bytes.
std::string_view truncate_bytes(std::string_view text, size_t size);

DesignResult<void> check_design_name(std::string_view name);

// Returns the first free name among "base", "base 2", "base 3" …, with `suffix` between the base and the
// number. Shortens the base if necessary.
DesignResult<std::string> free_design_name(const DesignFolder& folder, std::string_view base,
                                           std::string_view suffix = {});

DesignError design_not_found_error(std::string_view name);
DesignError design_exists_error(std::string_view name, std::optional<stage::JsonValue> detail = {});
// Explains why `name` couldn't be written.
DesignError write_error_to_design(std::string_view name, std::error_code error);
DesignError too_many_names_error();

}  // namespace app
