// What an unseen page of the timeline draws next, and where its pictures go.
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
    std::shared_ptr<const std::string> scene = {};  // of Mount: JSON, as the page sent it
    uint32_t frame = 0;                             // of Frame: the number to report
    std::optional<double> at = {};                  // the time to draw, where it isn't that frame
};

// The owner of one or more unseen windows, found by their labels. Called from several threads at once.
class RenderWorker {
  public:
    virtual ~RenderWorker() = default;

    // May wait until there is something to do.
    virtual WorkerTask next_task(const std::string& label) = 0;
    virtual stage::FrameSize capture_size(const std::string& label) = 0;
    virtual void deliver_frame(const std::string& label, uint32_t done, CapturedPixels pixels) = 0;
    virtual void fail(const std::string& label, const std::string& message) = 0;
    // The page was loaded anew, or didn't show what it said: it has nothing mounted and nothing in hand.
    virtual void reset(const std::string& label) = 0;
    // One to use again; may be empty.
    virtual CapturedPixels take_frame_buffer() = 0;
};

}  // namespace app
