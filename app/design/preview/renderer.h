// Draws the frames of design canvases, and keeps their scenes in between.
#pragma once

#include <chrono>
#include <map>

#include "design/preview/layers.h"

namespace app::preview {

using Clock = std::chrono::steady_clock;

struct SessionScene {
    CanvasScene canvas;
    uint64_t stamp = 0;  // of the frame that left it
    bool p3 = false;
};

struct RenderedPacket {
    uint64_t stamp = 0;
    std::string head;  // numbers for the page
    Pixels pixels;     // the whole picture
};

struct DesignRenderer {
    DrawingTools tools;
    std::map<std::string, SessionScene> scenes;
    uint64_t frame_stamp = 0;
};

Drawn<RenderedPacket> render_design_packet(DesignRenderer& renderer, const Packet& packet);

}  // namespace app::preview
