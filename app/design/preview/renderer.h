// Draws the frames of design canvases, and keeps their scenes in between.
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
    uint64_t stamp = 0;  // of the frame that left it
    bool p3 = false;
    bool premultiplied = false;   // its pictures are, for the desktop
    bool may_look_ahead = false;  // the last frame was part of a pan
};

struct DesignRenderer {
    DrawingTools tools;
    std::map<std::string, SessionScene> scenes;  // by session
    uint64_t frame_stamp = 0;
};

struct RenderedPacket {
    uint64_t stamp = 0;
    std::string head;  // numbers for the page, as it reads them
    Pixels pixels;     // the whole picture
};

// `displayed`: the picture goes to the desktop, which wants it premultiplied, and nobody counts what it
// leaves out. After an error the page has to send its whole scene again.
Drawn<RenderedPacket> render_design_packet(DesignRenderer& renderer, const Packet& packet,
                                           bool displayed = false);

}  // namespace app::preview
