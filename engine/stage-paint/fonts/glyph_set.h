// Glyphs of one face that are drawn in the same way, kept from frame to frame.
#pragma once

#include <array>

#include "curve/measure.h"
#include "stage-paint/fonts/face.h"
#include "stage-paint/glyphs.h"
#include "stage-paint/raster/raster.h"

namespace stage {

// Everything that changes the outlines. Most glyphs are kept as they are in the font and used for every size;
// for them, all of these are 0.
struct GlyphStyle {
    std::vector<int16_t> coords;  // without trailing zeros
    double hinted_size = 0;       // pixels per em for which the outlines are hinted
    double embolden = 0;          // in em
    double detail = 0;            // up to how many pixels per em emboldened outlines are precise enough
    double stroke_size = 0;       // pixels per em at which they are stroked
    StrokeStyle stroke;

    bool operator==(const GlyphStyle&) const = default;
    bool plain() const { return hinted_size == 0 && embolden == 0 && stroke_size == 0; }
};

struct Glyph {
    enum class Kind : uint8_t { Outline, Color, Bitmap, Bad };
    Kind kind = Kind::Outline;
    bool uses_text_color = false;
    GlyphShape shape;  // one unit is an em, or a pixel if it is stroked
    Rgba text_color;
    Box box;             // around the outline
    double length = -1;  // of the outline, if it has been measured
    std::string error;

    size_t bytes() const;
};

class GlyphSet {
  public:
    explicit GlyphSet(GlyphStyle how) : style(std::move(how)) {}

    // Returns null if the glyph hasn't been read yet.
    Glyph* find(uint32_t id) const {
        const size_t page = id / page_size;
        return page < pages_.size() && pages_[page] ? (*pages_[page])[id % page_size].get() : nullptr;
    }
    void keep(uint32_t id, std::unique_ptr<Glyph> glyph);

    const GlyphStyle style;
    size_t bytes = 0;

  private:
    static constexpr size_t page_size = 256;
    using Page = std::array<std::unique_ptr<Glyph>, page_size>;
    std::vector<std::unique_ptr<Page>> pages_;
};

// The reader must have been given the style's coordinates.
std::unique_ptr<Glyph> read_glyph(GlyphReader& reader, const FaceInfo& face, const GlyphStyle& style,
                                  uint32_t id, Rgba text_color);

}  // namespace stage
