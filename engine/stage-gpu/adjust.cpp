/*
 * Combines an original picture, its processed form and a layer into a new picture with one
 * fullscreen pass. All checks come before the first GPU command, so a refused call records
 * nothing.
 */
#include "stage-gpu/adjust.h"

#include "base/message.h"
#include "stage-gpu/check.h"
#include "stage-gpu/fullscreen.h"
#include "stage-gpu/shaders/adjust.wgsl.h"

namespace stage {

Result<Picture, GpuResourceError> run_adjustment_pass(StageGpu& gpu, const Picture& original,
                                                      const Picture& processed, const Picture& layer,
                                                      float opacity) {
    for (const Picture* picture : {&original, &processed, &layer}) TRY(check_working(*picture));
    for (const Picture* picture : {&processed, &layer})
        TRY(check_same_size(picture->width(), picture->height(), original.width(), original.height()));
    // Written as a negation so that NaN is refused too.
    if (!(opacity >= 0 && opacity <= 1))
        return fail(
            GpuResourceError::Invalid{fill("조정 레이어 불투명도는 0~1이어야 한다. 입력값은 {}", opacity)});

    GpuCommands commands(gpu);
    // Only the first of the four floats is used; the rest fill up a vector of 16 bytes.
    const float amount[] = {opacity, 0, 0, 0};
    StageTexture adjusted = TRY(
        draw_texture(commands, {"adjustment", shaders::adjust, "adjust", original.width(), original.height()},
                     bytes_of(amount),
                     {TRY(original.texture(gpu)), TRY(processed.texture(gpu)), TRY(layer.texture(gpu))}));
    // The picture is returned only if submitting succeeded.
    TRY(commands.submit());
    return Picture(adjusted, original.representation());
}

}  // namespace stage
