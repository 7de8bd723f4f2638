// A picture that lies in memory, in a texture or in both, and moves when somebody needs it elsewhere.
#pragma once

#include <functional>

#include "stage-core/pixels.h"
#include "stage-gpu/objects.h"

namespace stage {

// Rows without padding, in the order R, G, B, A: 8 bits or half floats, as the representation says.
using PixelBytes = std::shared_ptr<const uint8_t>;

// Draws rows of a picture one after the other. Any thread may call it.
// Without rows it only prepares what all of them need.
using PictureRows = std::function<void(uint32_t begin, uint32_t end, uint8_t* to)>;
// Makes all pixels at once. Any thread may call it.
using PictureMaker = std::function<PixelBytes()>;

// Reads the pixels of a file once more, or tells why that fails. Any thread may call it.
using PictureReader = std::function<Result<PixelBytes, std::string>()>;

// Never changes once it is made. Copies share the pixels, so a picture moves once for all of them.
class Picture {
  public:
    Picture() = default;
    Picture(PixelBytes pixels, uint32_t width, uint32_t height, PixelRepresentation representation);
    Picture(StageTexture texture, PixelRepresentation representation);
    // Drawn when somebody needs its pixels.
    Picture(PictureRows rows, uint32_t width, uint32_t height, PixelRepresentation representation);
    Picture(PictureMaker make, uint32_t width, uint32_t height, PixelRepresentation representation);
    // Of a file, as straight 8-bit sRGB: see let_go.
    Picture(PixelBytes pixels, PictureReader read_again, uint32_t width, uint32_t height);

    explicit operator bool() const { return places_ != nullptr; }
    uint32_t width() const { return width_; }
    uint32_t height() const { return height_; }
    PixelRepresentation representation() const { return representation_; }
    size_t bytes() const { return size_t(width_) * height_ * bytes_per_pixel(representation_); }
    // The same pixels, whichever object they lie in.
    bool same_as(const Picture& other) const { return places_ == other.places_; }

    // Uploads or reads back on the first call; later ones cost nothing.
    Result<StageTexture, GpuResourceError> texture(StageGpu& gpu) const;
    Result<PixelBytes, GpuResourceError> pixels(StageGpu& gpu) const;

    // All pixels brought into the working space, 8 bytes each, which `decode` gives and which are kept as
    // long as frames ask for them. Null for the first one that asks, since most pictures are drawn once, and
    // when memory runs short.
    PixelBytes decoded(StageGpu& gpu, bool gamma, const std::function<PixelBytes()>& decode) const;

    // Of a file that is shown so many times smaller than it is: about as large as that, in the working space,
    // and kept as long as the same is asked for. Null: the picture itself will do.
    Result<Picture, GpuResourceError> reduced(double times_smaller, bool gamma) const;
    // The pixels of media, which need no GPU.
    Result<PixelBytes, GpuResourceError> media_pixels() const;

    // A film has more pictures than memory has room for. Those of files let go of what the last frames didn't
    // need, and read it again when it is.
    void begin_frame() const;
    uint64_t spare_bytes() const;
    void let_go() const;

    // Where it lies already, or null.
    StageTexture texture_here() const;
    PixelBytes pixels_here() const;
    PictureRows rows_here() const;  // null once it is drawn
    // Whether it has a maker that nobody has needed yet.
    bool waits() const;

    // Its memory counts as kept from frame to frame for as long as somebody holds the result.
    std::shared_ptr<void> count_as_kept(StageGpu& gpu) const;

    // Draws it now, and lets go of everything that it is drawn from.
    void draw(StageGpu& gpu) const;

  private:
    struct Places;
    std::shared_ptr<Places> places_;
    uint32_t width_ = 0, height_ = 0;
    PixelRepresentation representation_{};
};

// Memory for the pixels of a picture, not cleared. It goes back to the device's pool: fresh pages would cost
// as much as filling them. Throws std::bad_alloc like any other allocation: whoever draws a frame catches it.
std::shared_ptr<uint8_t> create_pixel_memory(StageGpu& gpu, size_t bytes);

// As check_texture_format_usage, wherever the picture lies.
Result<void, GpuResourceError> check_picture(const Picture& picture, WGPUTextureFormat format);
// In the working format?
inline Result<void, GpuResourceError> check_working(const Picture& picture) {
    return check_picture(picture, WGPUTextureFormat_RGBA16Float);
}

// Rgba8Unorm or Rgba16Float.
WGPUTextureFormat texture_format_of(PixelRepresentation representation);

}  // namespace stage
