// Draws the frames of design canvases and keeps their scenes between frames.
#pragma once

#include <map>

#include "design/preview/composite.h"
#include "design/preview/timing.h"

namespace app::preview {

struct SessionScene {
    CanvasScene canvas;
    std::optional<Rgba> background;
    TileCache tiles;
    Composite composite;
    FrameTiming timing;
    uint64_t stamp = 0;  // of the last frame
    bool p3 = false;
    bool premultiplied = false;   // if it is drawn for the desktop
    bool may_look_ahead = false;  // the last frame was part of a pan
};

struct DesignRenderer {
    DrawingTools tools;
    std::map<std::string, SessionScene> scenes;  // by session
    uint64_t frame_stamp = 0;
};

struct RenderedPacket {
    uint64_t stamp = 0;
    std::string head;  // numbers for the page, in the form that it reads
    Pixels pixels;     // the whole picture
};

// If `displayed`, the picture goes to the desktop, which needs it premultiplied, and items outside the view
// aren't counted. After an error the page has to send its whole scene again.
Drawn<RenderedPacket> render_design_packet(DesignRenderer& renderer, const Packet& packet,
                                           bool displayed = false);

}  // namespace app::preview
