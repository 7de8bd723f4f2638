/*
 * Builds the identity of a file from its absolute path, its size and the time of its last change.
 */
#include "stage-media/source.h"

#include <sys/stat.h>

#include <cerrno>
#include <system_error>

#include "base/message.h"

namespace stage {

namespace fs = std::filesystem;

MediaResult<FileIdentity> identify_file(const fs::path& path) {
    struct stat info = {};
    // If the file doesn't exist, `info` stays zeroed. Its mode is then not that of a regular file,
    // so the next check reports it as missing.
    if (::stat(path.c_str(), &info) != 0 && errno != ENOENT && errno != ENOTDIR) return io_error(errno);
    // Opening a pipe without a writer would never return.
    if (!S_ISREG(info.st_mode)) return invalid_media(fill("파일을 찾을 수 없다: {}", path.native()));
    std::error_code error;
    fs::path absolute = fs::absolute(path, error);
    if (error) return io_error(error.value());
    return FileIdentity{absolute, uint64_t(info.st_size),
                        int64_t(info.st_mtim.tv_sec) * 1'000'000'000 + info.st_mtim.tv_nsec};
}

}  // namespace stage
