// The pictures of a film that a model looks at one by one. Errors are texts for users.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>

#include "video_store/query.h"

namespace app {

struct ScanFrame {
    double time_sec = 0;
    uint32_t index = 0;  // from 1
    std::filesystem::path path;
    bool operator==(const ScanFrame&) const = default;
};

// A folder that is filled anew. What was there comes back unless `keep_new` is called, even after a crash.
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
    std::string label;  // how they were made
    std::filesystem::path dir;
    double fps = 1;
    std::vector<ScanFrame> frames;
    std::shared_ptr<RenewedFolder> renewed = {};  // where they lie, unless they were there before
};

struct ScanRange {
    double fps = 1;                              // 0: all pictures that the film has
    std::optional<double> start = {}, end = {};  // seconds
    bool is_default() const;                     // the pictures that every job has already
};
// `folder` and `duration` are the job's.
VideoAnswer<ScanFrameSet> extract_scan_frames(const std::filesystem::path& folder, double duration,
                                              const ScanRange& range = {});

// What ffmpeg is asked for, in seconds of the film.
struct ScanStretch {
    double start = 0, end = 0, length = 0;
    bool operator==(const ScanStretch&) const = default;
};
ScanStretch plan_scan_stretch(double duration, const ScanRange& range);

}  // namespace app
