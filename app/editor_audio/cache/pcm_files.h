// Decoded sounds as files, which are played from where they are mapped into memory. Raw frames of 48 kHz.
#pragma once

#include <filesystem>
#include <map>
#include <mutex>
#include <string>

#include "editor_audio/mix/voices.h"

namespace app {

// What a file's name is made of: anything that changes the sound changes the key.
std::string pcm_file_name(std::string_view key);
// None when there is no such file, or it can't be mapped.
PcmBufferPtr map_raw_frames(const std::filesystem::path& path);

class PcmFiles {
  public:
    explicit PcmFiles(std::filesystem::path folder) : folder_(std::move(folder)) {}
    const std::filesystem::path& folder() const { return folder_; }
    std::filesystem::path path(const std::string& name) const { return folder_ / (name + ".pcm"); }

    // None when there is no such file. Each is mapped once, for all who hold it.
    PcmBufferPtr map_pcm_file(const std::string& name);

    static constexpr uint64_t max_bytes = uint64_t(6) << 30;
    // Deletes what was used longest ago, but nothing that is mapped.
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
