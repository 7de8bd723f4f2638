// The pictures of a film for a model that looks at them one by one. Errors are texts for users.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>

#include "video_store/query.h"

namespace app {

struct ScanFrame {
    double time_sec = 0;
    uint32_t index = 0;  // starting at 1
    std::filesystem::path path;
    bool operator==(const ScanFrame&) const = default;
};

// A folder that gets new contents. The old ones are restored unless `keep_new` is called, even after a crash.
class RenewedFolder {
  public:
    static VideoAnswer<std::shared_ptr<RenewedFolder>> create(std::filesystem::path folder);
    ~RenewedFolder();
    void keep_new();

  private:
    explicit RenewedFolder(std::filesystem::path folder);
    std::filesystem::path folder_, old_;
    bool is_kept_ = false;
};

struct ScanFrameSet {
    std::string label;  // describes how they were made
    std::filesystem::path dir;
    double fps = 1;
    std::vector<ScanFrame> frames;
    std::shared_ptr<RenewedFolder> renewed = {};  // their folder, if they were made by this call
};

struct ScanRange {
    double fps = 1;                              // 0: all pictures in the film
    std::optional<double> start = {}, end = {};  // seconds
    bool is_default() const;                     // the stills that every job has already
};
// `folder` and `duration` belong to the job.
VideoAnswer<ScanFrameSet> extract_scan_frames(const std::filesystem::path& folder, double duration,
                                              const ScanRange& range = {});

// The part of the film that ffmpeg reads, in seconds.
struct ScanStretch {
    double start = 0, end = 0, length = 0;
    bool operator==(const ScanStretch&) const = default;
};
ScanStretch plan_scan_stretch(double duration, const ScanRange& range);

}  // namespace app
