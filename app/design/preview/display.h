// Shows a canvas beneath its page instead of in it.
#pragma once

#include "design/preview/renderer.h"
#include "platform/platform.h"

namespace app::preview {

struct DesignDisplay {
    DesignRenderer renderer;
    std::string session;
    PreviewArea area;
    int64_t window = 0;

    // The frame that is drawn but not shown yet.
    struct Pending {
        Pixels pixels;
        uint64_t stamp;
    };
    std::optional<Pending> pending;
};

// `window` is the window's label.
Drawn<std::unique_ptr<DesignDisplay>> open_design_display(Platform& platform, const std::string& window,
                                                          const std::string& session,
                                                          const PreviewArea& area);
// Draws the frame without showing it. Returns the head of the reply to the page.
Drawn<std::string> render_to_display(DesignDisplay& display, Platform& platform, const Packet& packet,
                                     const PreviewArea& area);
// Shows the frame with that stamp. Returns the window's number.
Drawn<int64_t> present_display(DesignDisplay& display, Platform& platform, uint64_t stamp);

}  // namespace app::preview
