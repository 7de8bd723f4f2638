// A picture in memory, in a texture or both. It is copied from one to the other when needed.
#pragma once

#include <functional>

#include "stage-core/pixels.h"
#include "stage-gpu/objects.h"

namespace stage {

// Rows without padding, in the order R, G, B, A: either 8 bits or half floats, depending on the
// representation.
using PixelBytes = std::shared_ptr<const uint8_t>;

// Draws rows of a picture, one after another. Any thread may call this. With no rows given, it only prepares
// what all rows need.
using PictureRows = std::function<void(uint32_t begin, uint32_t end, uint8_t* to)>;
// Makes all pixels at once. Any thread may call this.
using PictureMaker = std::function<PixelBytes()>;

// Reads the pixels from a file again, or returns why that fails. Any thread may call this.
using PictureReader = std::function<Result<PixelBytes, std::string>()>;

// Never changes after it is made. Copies share the pixels, so a picture is transferred only once for all of
// them.
class Picture {
  public:
    Picture() = default;
    Picture(PixelBytes pixels, uint32_t width, uint32_t height, PixelRepresentation representation);
    Picture(StageTexture texture, PixelRepresentation representation);
    // Drawn only when somebody needs its pixels.
    Picture(PictureRows rows, uint32_t width, uint32_t height, PixelRepresentation representation);
    Picture(PictureMaker make, uint32_t width, uint32_t height, PixelRepresentation representation);
    // For a picture from a file, in straight 8-bit sRGB: see let_go.
    Picture(PixelBytes pixels, PictureReader read_again, uint32_t width, uint32_t height);

    explicit operator bool() const { return places_ != nullptr; }
    uint32_t width() const { return width_; }
    uint32_t height() const { return height_; }
    PixelRepresentation representation() const { return representation_; }
    size_t bytes() const { return size_t(width_) * height_ * bytes_per_pixel(representation_); }
    // True if both have the same pixels in memory.
    bool same_as(const Picture& other) const { return places_ == other.places_; }

    // These upload or read back at the first call; later ones cost nothing.
    Result<StageTexture, GpuResourceError> texture(StageGpu& gpu) const;
    Result<PixelBytes, GpuResourceError> pixels(StageGpu& gpu) const;

    // All pixels in the working space, with 8 bytes each. They are made by `decode` and kept for as long as
    // frames use them. Returns null at the first request, since most pictures are drawn only once, and also
    // if memory is short.
    PixelBytes decoded(StageGpu& gpu, bool gamma, const std::function<PixelBytes()>& decode) const;

    // For a picture from a file that is shown reduced by this factor: a copy of about that size in the
    // working space, kept for as long as the same is requested. Returns null if the picture itself can be
    // used.
    Result<Picture, GpuResourceError> reduced(double times_smaller, bool gamma) const;
    // The pixels of media, for which no GPU is needed.
    Result<PixelBytes, GpuResourceError> media_pixels() const;

    // A film has more pictures than fit into memory. Those from files free whatever recent frames didn't
    // need, and read it again when needed.
    void begin_frame() const;
    uint64_t spare_bytes() const;
    void let_go() const;

    // These return the picture if it is there already, otherwise null.
    StageTexture texture_here() const;
    PixelBytes pixels_here() const;
    PictureRows rows_here() const;  // null after it has been drawn
    // Whether it is still to be made because nobody has needed it yet.
    bool waits() const;

    // For as long as the result exists, the picture's memory counts as kept from frame to frame.
    std::shared_ptr<void> count_as_kept(StageGpu& gpu) const;

    // Draws the picture now, and frees everything that it is drawn from.
    void draw(StageGpu& gpu) const;

  private:
    struct Places;
    std::shared_ptr<Places> places_;
    uint32_t width_ = 0, height_ = 0;
    PixelRepresentation representation_{};
};

// Memory for the pixels of a picture, which isn't cleared. It is returned to the device's pool, since new
// pages would cost as much as filling them. Throws std::bad_alloc like any other allocation; this is caught
// where frames are drawn.
std::shared_ptr<uint8_t> create_pixel_memory(StageGpu& gpu, size_t bytes);

// Like check_texture_format_usage, wherever the picture is.
Result<void, GpuResourceError> check_picture(const Picture& picture, WGPUTextureFormat format);
// Checks that the picture is in the working format.
inline Result<void, GpuResourceError> check_working(const Picture& picture) {
    return check_picture(picture, WGPUTextureFormat_RGBA16Float);
}

// Either Rgba8Unorm or Rgba16Float.
WGPUTextureFormat texture_format_of(PixelRepresentation representation);

}  // namespace stage
