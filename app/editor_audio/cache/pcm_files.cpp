/*
 * Maps the cache's files into memory and limits how much the folder holds. `live_` has weak
 * pointers to the mappings, so a mapping ends with its last user. Mapping by name and pruning take
 * the same lock, so a file can't be mapped between the check for users and its deletion. Mapping
 * also sets a file's modification time, by which pruning finds the least recently used.
 */
#include "editor_audio/cache/pcm_files.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/sha256.h"

namespace app {

namespace fs = std::filesystem;

PcmBufferPtr map_raw_frames(const fs::path& path) {
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return nullptr;
    const auto buffer = std::make_shared<PcmBuffer>();
    struct stat info = {};
    const size_t size = ::fstat(file, &info) == 0 ? size_t(info.st_size) : 0;
    // An empty mapping would be an error, so a file shorter than a frame gives a buffer without
    // frames instead. The mapping outlasts the closed descriptor.
    void* const begin =
        size < sizeof(PcmFrame) ? nullptr : ::mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0);
    ::futimens(file, nullptr);  // marks the file as just used
    ::close(file);
    if (begin == MAP_FAILED) return nullptr;
    if (!begin) return buffer;
    // Leaves out an incomplete frame at the end: 20 bytes give 2 frames of 8 bytes.
    buffer->frames = {static_cast<const PcmFrame*>(begin), size / sizeof(PcmFrame)};
    buffer->is_mapped = true;
    buffer->memory = {begin, [size](void* begin) { ::munmap(begin, size); }};
    return buffer;
}

std::string pcm_file_name(std::string_view key) {
    return stage::digest_hex(stage::sha256(key)).substr(0, 24);
}

PcmBufferPtr PcmFiles::map_pcm_file(const std::string& name) {
    std::lock_guard guard(lock_);
    if (const auto known = live_.find(name); known != live_.end()) {
        if (auto buffer = known->second.lock()) return buffer;
    }
    auto buffer = map_raw_frames(path(name));
    if (!buffer) return nullptr;
    // Drops the names of ended mappings, or they would pile up.
    std::erase_if(live_, [](const auto& entry) { return entry.second.expired(); });
    live_[name] = buffer;
    return buffer;
}

std::vector<PcmFiles::Stored> PcmFiles::list() const {
    std::vector<Stored> files;
    std::error_code error;
    for (fs::directory_iterator at(folder_, error), end; !error && at != end; at.increment(error)) {
        struct stat info;
        if (::lstat(at->path().c_str(), &info) != 0 || !S_ISREG(info.st_mode)) continue;
        std::error_code unknown;
        const auto used = at->last_write_time(unknown);
        // A file whose time can't be read counts as the oldest, so it goes first.
        files.push_back({at->path(), uint64_t(info.st_size), unknown ? fs::file_time_type::min() : used});
    }
    return files;
}

uint64_t PcmFiles::bytes() const {
    uint64_t sum = 0;
    for (const Stored& file : list()) sum += file.size;
    return sum;
}

void PcmFiles::prune_pcm_cache(uint64_t most) {
    std::lock_guard guard(lock_);
    std::vector<Stored> files = list();
    std::ranges::sort(files, {}, &Stored::used);
    uint64_t sum = 0;
    for (const Stored& file : files) sum += file.size;
    const auto now = fs::file_time_type::clock::now();
    for (const Stored& file : files) {
        const auto age = now - file.used;
        bool is_old = age > std::chrono::hours(1);  // unfinished files that a crash left behind
        if (file.path.extension() == ".pcm") {
            const auto live = live_.find(file.path.stem().native());
            // Mapped files stay but count in `sum`, so the total can remain above `most`.
            if (live != live_.end() && !live->second.expired()) continue;
            // With files of 3, 2 and 2 GB, oldest first, and a limit of 6 GB, the first is
            // deleted. The sum is then 4 GB, so the others stay unless they are too old.
            is_old = sum > most || age > std::chrono::days(30);
        }
        std::error_code error;
        if (is_old && fs::remove(file.path, error)) sum -= file.size;
    }
}

}  // namespace app
