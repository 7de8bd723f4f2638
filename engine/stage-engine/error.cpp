/*
 * Turns an engine error into one message by choosing on the alternative that its variant holds.
 * Errors of other libraries go to those libraries' formatters, an animation, encoding or PNG file
 * error gets a Korean sentence in front, and Invalid returns its text unchanged because it is
 * already complete. Each alternative of EngineError::What has its own lambda here, so a new one
 * needs another.
 */
#include "stage-engine/error.h"

#include "base/match.h"
#include "base/message.h"

namespace stage {

std::string fmt_engine_error(const EngineError& error) {
    return match(
        error.what, [](const ThreeDError& e) { return fmt_three_d_error(e); },
        [](const EffectError& e) { return fmt_effect_error(e); },
        [](const SimError& e) { return fmt_sim_error(e); },
        [](const ShapeError& e) { return fmt_shape_part_error(e); },
        [](const EngineError::Invalid& e) { return e.text; },
        [](const AnimError& e) { return fill("움직임 계산에 실패했다. {}", fmt_anim_error(e)); },
        [](const EngineError::Encoding& e) { return fill("PNG 인코딩에 실패했다. {}", e.text); },
        [](const PaintError& e) { return fmt_paint_error(e); },
        [](const GpuResourceError& e) { return fmt_gpu_resource_error(e); },
        [](const MediaError& e) { return fmt_media_error(e); },
        [](const TextError& e) { return fmt_text_error(e); },
        [](const FrameSizeError& e) { return fmt_frame_size_error(e); },
        [](const EngineError::Png& e) { return fill("PNG 파일을 저장하지 못했다. {}", e.error.text); });
}

}  // namespace stage
