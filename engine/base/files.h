// Reads and writes whole files. Errors are the system's own texts: the caller adds the path and forms the
// message.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <system_error>

#include "base/result.h"

namespace stage {

// No document, font or table is larger than this. The limit keeps files that only claim a huge size from
// using up memory.
constexpr uint64_t max_read_file = uint64_t(1) << 30;

// Like all functions here, this only takes regular files: a pipe would never end, and a device might not.
Result<std::string, std::string> read_file(const std::string& path, uint64_t most = max_read_file);

// The file always holds either its old or its new content, whatever happens in between, and the new content
// is on disk when this returns. Links are followed, and an existing file keeps its permissions.
Result<void, std::string> write_file(const std::string& path, std::string_view content);

// Moves a file within one drive. Fails with std::errc::file_exists if there is anything at `to`, even a link;
// on any failure the file stays at `from`.
Result<void, std::error_code> move_file_no_replace(const std::string& from, const std::string& to);

}  // namespace stage
