// What designs may be called.
#pragma once

#include "design/store/folder.h"

namespace app {

inline constexpr std::string_view design_ending = ".design.json";

// As much of a text as so many bytes hold: disks count these.
std::string_view truncate_bytes(std::string_view text, size_t size);

DesignResult<void> check_design_name(std::string_view name);

// The first free one of "base", "base 2", "base 3" …, each followed by `ending` in the folder. `suffix`
// stands between base and number. A base that is too long for them is cut.
DesignResult<std::string> free_design_name(const DesignFolder& folder, std::string_view base,
                                           std::string_view suffix = {});

DesignError design_not_found_error(std::string_view name);
DesignError design_exists_error(std::string_view name, std::optional<stage::JsonValue> detail = {});
// Why `name` couldn't be written.
DesignError write_error_to_design(std::string_view name, std::error_code error);
DesignError too_many_names_error();

}  // namespace app
