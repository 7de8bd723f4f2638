// Whole files. Errors are the system's own texts: the caller knows the path and forms the message.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <system_error>

#include "base/result.h"

namespace stage {

// Larger files than this are no documents, fonts or tables. A size that a file only claims costs no memory.
constexpr uint64_t max_read_file = uint64_t(1) << 30;

// Only regular files, here and below: a pipe would never end, and a device may.
Result<std::string, std::string> read_file(const std::string& path, uint64_t most = max_read_file);

// The file holds either its old or its new content, whatever happens meanwhile, and the new content is on the
// disk when this returns. Links are followed, and an existing file keeps its permissions.
Result<void, std::string> write_file(const std::string& path, std::string_view content);

// Within one drive. Fails with std::errc::file_exists when there is something at `to`, a link included; on
// any failure the file stays at `from`.
Result<void, std::error_code> move_file_no_replace(const std::string& from, const std::string& to);

}  // namespace stage
