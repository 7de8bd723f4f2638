// Hands the frames of one film out to its windows, and puts what they draw back into order.
#pragma once

#include <condition_variable>
#include <map>
#include <mutex>
#include <set>

#include "editor_optics/finish.h"
#include "editor_render/spec.h"
#include "editor_render/worker.h"

namespace app {

struct FilmWork {
    std::shared_ptr<const std::string> scene;
    stage::FrameSize size;
    FrameSelection frames;
    OpticsSpec optics;
    std::shared_ptr<OpticsDevice> device = nullptr;  // that finishes them
    uint32_t ahead = 2;  // how many frames may be drawn before the oldest of them is taken
};

class FilmWorker : public RenderWorker {
  public:
    using Frame = stage::Result<std::optional<CapturedPixels>, std::string>;

    explicit FilmWorker(FilmWork work);

    // The film's next frame, or nothing when it doesn't come in that time.
    Frame take_frame(std::chrono::milliseconds wait);
    void give_back(CapturedPixels pixels);
    // From now on all windows are told to leave.
    void stop();
    // The windows that should draw, but weren't heard of for long. Each is named once.
    std::vector<std::string> take_silent();

    WorkerTask next_task(const std::string& label) override;
    stage::FrameSize capture_size(const std::string& label) override;
    void deliver_frame(const std::string& label, uint32_t done, CapturedPixels pixels) override;
    void fail(const std::string& label, const std::string& message) override;
    void reset(const std::string& label) override;
    CapturedPixels take_frame_buffer() override;

  private:
    using Clock = std::chrono::steady_clock;
    struct Window {
        uint64_t call = 0;              // its last one
        std::optional<uint32_t> piece;  // in hand: one sample of one frame
        bool mounted = false;
        bool waits = false;  // for us
        Clock::time_point heard = Clock::now();
    };
    struct Blur {
        explicit Blur(const FilmWork& work) : sums(work.size, work.device) {}
        std::mutex lock;
        SubframeAccumulator sums;
        std::set<uint32_t> samples;
    };

    std::optional<uint32_t> next_piece();
    uint32_t task_number(uint32_t piece) const;
    void finish(uint32_t place, CapturedPixels pixels, Blur* blur);

    const FilmWork work_;
    const OpticsActivity activity_;

    std::mutex lock_;  // for all that follows
    std::condition_variable changed_;
    std::map<std::string, Window> windows_;  // by label
    uint64_t last_call_ = 0;
    std::vector<uint32_t> again_;  // pieces that were lost with their window
    uint32_t next_piece_ = 0, taken_ = 0;
    std::map<uint32_t, std::shared_ptr<Blur>> blurs_;  // by the frame's place in the film
    std::map<uint32_t, CapturedPixels> finished_;
    std::vector<CapturedPixels> spares_;
    std::optional<std::string> failure_;
    bool stopped_ = false;
};

}  // namespace app
