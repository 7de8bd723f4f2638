/*
 * Decodes a picture file into the content of a layer, either at once or in a background thread.
 * open_still also gives the content a reader that can decode the file again later, and prepares
 * the size that is needed first. open_still_ahead runs the same function as a task and returns its
 * future together with the file's identity.
 */
#include "stage-engine/document/open_still.h"

#include "base/loop_share.h"
#include "base/message.h"
#include "stage-engine/document/picture_content.h"
#include "stage-media/still/decode.h"

namespace stage {
namespace {

// Takes only the program's path from ffmpeg, so a cancel token that belongs to the opening has no
// effect on later reads.
PictureReader reader_of(const Ffmpeg& ffmpeg, const FileIdentity& file, FrameSize size) {
    return [program = Ffmpeg{ffmpeg.program}, path = file.path, size]() -> Result<PixelBytes, std::string> {
        MediaResult<DecodedImage> image = decode_image_file(program, path);
        if (!image) return fail(fmt_media_error(image.error()));
        // The content keeps the size found at opening, so pixels of another size wouldn't fit it.
        if (FrameSize{image->width, image->height} != size)
            return fail(fill("이미지 파일의 크기가 바뀌었다 ({})", path.native()));
        const auto pixels = std::make_shared<const Pixels>(std::move(image->pixels));
        return PixelBytes(pixels, pixels->data());
    };
}

}  // namespace

Result<ContentPtr, EngineError> open_still(const Ffmpeg& ffmpeg, const FileIdentity& file,
                                           const StillUse& use) {
    MediaResult<DecodedImage> decoded = decode_image_file(ffmpeg, file.path);
    if (!decoded) return invalid(fill("{}: {}", file.path.native(), fmt_media_error(decoded.error())));
    DecodedImage image = *std::move(decoded);
    const FrameSize size{image.width, image.height};
    ContentPtr content = make_still_content(std::make_shared<const Pixels>(std::move(image.pixels)), size,
                                            reader_of(ffmpeg, file, size));
    // Only the error matters here. Reducing now reports a failure while opening, and does the work
    // in the background if the still is opened ahead.
    TRY(std::get<PictureContent>(content->kind).picture.reduced(use.times_smaller, use.gamma));
    return content;
}

ComingStill open_still_ahead(const Ffmpeg& ffmpeg, FileIdentity file, const StillUse& use) {
    // If no more threads can be started, whoever needs the picture opens it.
    auto content = std::async(std::launch::async | std::launch::deferred, [ffmpeg, file, use] {
        const LoopShare share(2);  // a film may be playing meanwhile
        return open_still(ffmpeg, file, use);
    });
    // The task has its own copy of the identity, so this one can be moved.
    return {std::move(file), std::move(content)};
}

}  // namespace stage
