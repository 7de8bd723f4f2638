/*
 * Wraps decoded RGBA pixels as layer content and notes whether they are fully opaque.
 */
#include "stage-engine/document/picture_content.h"

namespace stage {
namespace {

bool is_opaque(std::span<const uint8_t> rgba) {
    // The bitwise AND stays 255 only if each alpha byte is 255. One byte of 254 leaves 254, and an
    // empty span counts as opaque.
    uint8_t least = 255;
    for (size_t i = 3; i < rgba.size(); i += 4) least &= rgba[i];
    return least == 255;
}

ContentPtr content_of(Picture picture, bool opaque) {
    return std::make_shared<const LayerContent>(LayerContent{PictureContent{std::move(picture), opaque}});
}

}  // namespace

ContentPtr make_picture_content(std::shared_ptr<const Pixels> pixels, FrameSize size, bool may_be_clear) {
    // If the caller rules out transparency, the scan is skipped and its word is taken.
    const bool opaque = !may_be_clear || is_opaque(*pixels);
    PixelBytes bytes(pixels, pixels->data());
    return content_of(Picture(std::move(bytes), size.width, size.height, PixelRepresentation::SrgbStraight8),
                      opaque);
}

ContentPtr make_still_content(std::shared_ptr<const Pixels> pixels, FrameSize size,
                              PictureReader read_again) {
    const bool opaque = is_opaque(*pixels);
    PixelBytes bytes(pixels, pixels->data());
    return content_of(Picture(std::move(bytes), std::move(read_again), size.width, size.height), opaque);
}

}  // namespace stage
