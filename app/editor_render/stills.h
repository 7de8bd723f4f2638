// Single pictures of a scene. One unseen window draws them, request after request, and stays for a while.
#pragma once

#include <vector>

#include "base/process/process.h"
#include "command/command.h"
#include "editor_optics/optics.h"
#include "platform/render_windows.h"
#include "stage-core/pixels.h"

namespace app {

struct StillQuestion {
    std::shared_ptr<const std::string> scene;  // JSON, for the page
    Painting painting = Painting::Layered;     // as films of the scene are
    stage::FrameSize size = {};
    uint32_t max_side = UINT32_MAX;
    std::vector<uint32_t> frames = {};
    OpticsSpec optics = {};
};
StillQuestion still_question(const stage::JsonValue& scene, stage::FrameSize size);

inline constexpr std::string_view no_picture_text = "이미지를 만들지 못했어요";

struct StillPicture {
    uint32_t frame = 0;
    stage::FrameSize size;
    std::vector<uint8_t> pixels = {};  // RGBA, opaque
};
// One for each frame, in that order. Waits, so never on the main thread; the error is a text for users.
using StillPictures = stage::Result<std::vector<StillPicture>, std::string>;
StillPictures render_stills(App& app, StillQuestion question, const stage::CancelToken* cancel = nullptr);
// Nobody gets another picture, and no thread waits for one.
void close_stills(App& app);

// At most so long on its longer side.
StillPicture downscale_frame_image(uint32_t frame, stage::FrameSize size, std::span<const uint8_t> pixels,
                                   uint32_t max_side);

}  // namespace app
