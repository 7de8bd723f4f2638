// Draws single pictures of a scene. One hidden window handles all requests in turn, and stays open for a
// while.
#pragma once

#include <vector>

#include "base/process/process.h"
#include "command/fault.h"
#include "editor_optics/optics.h"
#include "platform/render_windows.h"
#include "stage-core/pixels.h"

namespace app {

struct StillQuestion {
    std::shared_ptr<const std::string> scene;  // JSON for the page
    Painting painting = Painting::Layered;     // the same as for films of the scene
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
// Returns a picture for each frame, in the given order. It waits for them, so it must not run on the main
// thread. If its window ends again and again, or blocks, the fault has this code.
inline constexpr std::string_view silent_window_code = "silent_window";
using StillPictures = stage::Result<std::vector<StillPicture>, Fault>;
StillPictures render_stills(App& app, StillQuestion question, const stage::CancelToken* cancel = nullptr);
// Ends all requests and refuses new ones.
void close_stills(App& app);

// The longer side becomes at most `max_side`.
StillPicture downscale_frame_image(uint32_t frame, stage::FrameSize size, std::span<const uint8_t> pixels,
                                   uint32_t max_side);

}  // namespace app
