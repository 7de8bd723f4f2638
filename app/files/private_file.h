// Creates files that only their owner may read.
#pragma once

#include "files/open_file.h"

namespace app {

// Writes the file completely to the disk. It can then be moved to its place in that folder.
inline FileResult<TemporaryFile> write_private_file(const std::filesystem::path& folder,
                                                    std::string_view bytes, std::string_view suffix = {}) {
    TemporaryFile file = TRY(TemporaryFile::create(folder, ".tmp-", suffix));
    if (::chmod(file.path().c_str(), S_IRUSR | S_IWUSR) < 0) return stage::fail(last_file_error());
    TRY(file.write(bytes));
    TRY(file.sync());
    return file;
}

}  // namespace app
