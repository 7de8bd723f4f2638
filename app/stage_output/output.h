// A single export, from its settings to the finished file.
#pragma once

#include "stage-media/output/writer.h"
#include "stage_session/session.h"

namespace app {

// The settings of an export after checking its options against the document.
struct StageOutputSettings {
    std::string format, name, extension;
    std::optional<std::string> soundtrack;  // a file of the film, which plays from the start
    stage::VideoCodec codec{};
    bool alpha = false;
    stage::Quality quality;
    uint8_t crf = 18;  // reported even if the codec doesn't use it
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

// Shared by the list of exports and the thread that works on this one.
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

    bool is_active() const { return state <= OutputState::Cancelling; }  // needs the lock
};

// An export on its way from the list to the drawing thread. If it is destroyed before it has ended, it counts
// as failed.
struct StageOutputJob {
    SnapshotPtr snapshot;  // the film as it was when the export was started
    StageOutputSettings settings;
    std::filesystem::path folder;  // the folder for the file
    std::shared_ptr<StageOutputStatus> status;
    std::shared_ptr<stage::CancelToken> cancel = std::make_shared<stage::CancelToken>();
    // Prepares the document before it is drawn, and may replace the snapshot.
    std::function<stage::Result<void, std::string>(StageOutputJob& job)> prepare = {};

    StageOutputJob() = default;
    StageOutputJob(const StageOutputJob&) = delete;
    ~StageOutputJob();

    bool cancelled() const;
    // Does nothing if the export was cancelled.
    void fail(std::string_view text);
};

// Stops an export that is waiting or running. The caller must hold the status's lock.
void cancel_output(StageOutputStatus& status, stage::CancelToken& cancel);

}  // namespace app
