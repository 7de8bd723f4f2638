// One export, from what was asked for to the finished file.
#pragma once

#include "stage-media/output/writer.h"
#include "stage_session/session.h"

namespace app {

// What render options come to for a document.
struct StageOutputSettings {
    std::string format, name, extension;
    std::optional<std::string> soundtrack;  // a file of the film, from its beginning on
    stage::VideoCodec codec{};
    bool alpha = false;
    stage::Quality quality;
    uint8_t crf = 18;  // as it is told, whether the codec takes it or not
    bool audio = true;
    uint32_t width = 0, height = 0;
    int64_t first_frame = 0, end_frame = 0;

    std::optional<uint32_t> bitrate() const {
        const auto* rate = std::get_if<stage::Bitrate>(&quality);
        return rate ? std::optional(uint32_t(rate->bits_per_second)) : std::nullopt;
    }
};

enum class OutputState : uint8_t { Queued, Running, Cancelling, Cancelled, Completed, Failed };
inline constexpr std::array<std::string_view, 6> output_state_names = {"queued",    "running",   "cancelling",
                                                                       "cancelled", "completed", "failed"};

struct HtmlProgress {
    uint64_t index = 0, count = 0, samples = 0, hits = 0;
    uint32_t frame = 0, frames = 0;
};

// Shared by the list of exports and by whoever works on this one.
struct StageOutputStatus {
    std::mutex lock;  // for all members below
    uint64_t job_id = 0, revision = 0;
    std::string name, format;
    std::filesystem::path folder;
    std::optional<std::string> path, error;
    std::optional<uint32_t> bitrate;
    int64_t first_frame = 0, frames = 0, written = 0;
    double duration = 0;
    uint32_t width = 0, height = 0;
    bool preparing = false, audio = false;
    uint8_t crf = 0;
    OutputState state = OutputState::Queued;
    std::optional<HtmlProgress> html;

    bool is_active() const { return state <= OutputState::Cancelling; }  // under the lock
};

// On its way from the list of exports to the drawing thread. Let go before its end, it counts as failed.
struct StageOutputJob {
    SnapshotPtr snapshot;  // what is exported, whatever is edited meanwhile
    StageOutputSettings settings;
    std::filesystem::path folder;  // the output's
    std::shared_ptr<StageOutputStatus> status;
    std::shared_ptr<stage::CancelToken> cancel = std::make_shared<stage::CancelToken>();
    // What the document needs before it can be drawn. It may replace the snapshot.
    std::function<stage::Result<void, std::string>(StageOutputJob& job)> prepare = {};

    StageOutputJob() = default;
    StageOutputJob(const StageOutputJob&) = delete;
    ~StageOutputJob();

    bool cancelled() const;
    // Of one that was cancelled nothing is noted.
    void fail(std::string_view text);
};

// Stops a queued or running export; others stay as they are. Under the lock of its status.
void cancel_output(StageOutputStatus& status, stage::CancelToken& cancel);

}  // namespace app
