// Distributes the frames of a film among its windows, and puts the drawn frames back in order.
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
    std::shared_ptr<OpticsDevice> device = nullptr;  // finishes the frames
    uint32_t ahead = 2;  // how many frames may be drawn before the oldest is taken
};

class FilmWorker : public RenderWorker {
  public:
    using Frame = stage::Result<std::optional<CapturedPixels>, std::string>;

    explicit FilmWorker(FilmWork work);

    // Waits for the film's next frame. Returns nothing if it takes longer than `wait`.
    Frame take_frame(std::chrono::milliseconds wait);
    void give_back(CapturedPixels pixels);
    // Tells all windows to end, from now on.
    void stop();
    // Returns the windows that should be drawing but haven't called for long. Each is returned once per
    // silence.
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
        uint64_t call = 0;              // the number of its last call
        std::optional<uint32_t> piece;  // the sample of a frame that it is drawing
        bool mounted = false;
        bool waits = false;  // for something to draw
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

    std::mutex lock_;  // for everything below
    std::condition_variable changed_;
    std::map<std::string, Window> windows_;  // by label
    uint64_t last_call_ = 0;
    std::vector<uint32_t> again_;  // pieces that were lost with their windows
    uint32_t next_piece_ = 0, taken_ = 0;
    std::map<uint32_t, std::shared_ptr<Blur>> blurs_;  // by the frame's index in the film
    std::map<uint32_t, CapturedPixels> finished_;
    std::vector<CapturedPixels> spares_;
    std::optional<std::string> failure_;
    bool stopped_ = false;
};

}  // namespace app
