// Decides what a hidden page of the timeline draws next, and receives its pictures.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "platform/render_windows.h"
#include "stage-core/pixels.h"

namespace app {

struct WorkerTask {
    enum class Kind : uint8_t { Mount, Frame, Again, Exit };
    Kind kind = Kind::Again;
    std::shared_ptr<const std::string> scene = {};  // for Mount: JSON, as the page sent it
    uint32_t frame = 0;                             // for Frame: the number to report
    std::optional<double> at = {};                  // the time to draw, if it differs from `frame`
};

// Owns one or more hidden windows, which are told apart by their labels. Called from several threads at once.
class RenderWorker {
  public:
    virtual ~RenderWorker() = default;

    // May wait until there is something to do.
    virtual WorkerTask next_task(const std::string& label) = 0;
    virtual stage::FrameSize capture_size(const std::string& label) = 0;
    virtual void deliver_frame(const std::string& label, uint32_t done, CapturedPixels pixels) = 0;
    virtual void fail(const std::string& label, const std::string& message) = 0;
    // Called when the page was reloaded or didn't show what it reported. It must be given the scene again,
    // and what it was drawing is lost.
    virtual void reset(const std::string& label) = 0;
    // Returns a buffer for the next picture. It may be empty.
    virtual CapturedPixels take_frame_buffer() = 0;
};

}  // namespace app
