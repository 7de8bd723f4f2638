// Stores decoded sounds as files of raw 48 kHz frames, which are mapped into memory to play them.
#pragma once

#include <filesystem>
#include <map>
#include <mutex>
#include <string>

#include "editor_audio/mix/voices.h"

namespace app {

// Derives a file name from a key, which must contain everything that affects the sound.
std::string pcm_file_name(std::string_view key);
// Returns null if the file doesn't exist or can't be mapped.
PcmBufferPtr map_raw_frames(const std::filesystem::path& path);

class PcmFiles {
  public:
    explicit PcmFiles(std::filesystem::path folder) : folder_(std::move(folder)) {}
    const std::filesystem::path& folder() const { return folder_; }
    std::filesystem::path path(const std::string& name) const { return folder_ / (name + ".pcm"); }

    // Returns null if there is no such file. Everyone who uses a file shares one mapping.
    PcmBufferPtr map_pcm_file(const std::string& name);

    static constexpr uint64_t max_bytes = uint64_t(6) << 30;
    // Deletes the least recently used files until `most` bytes remain, and those unused for a month. Keeps
    // files that are mapped.
    void prune_pcm_cache(uint64_t most = max_bytes);
    uint64_t bytes() const;

  private:
    struct Stored {
        std::filesystem::path path;
        uint64_t size;
        std::filesystem::file_time_type used;
    };
    std::vector<Stored> list() const;

    const std::filesystem::path folder_;
    std::mutex lock_;
    std::map<std::string, std::weak_ptr<const PcmBuffer>> live_;
};

}  // namespace app
