// Outlines of glyphs, read from a font file.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "base/result.h"
#include "stage-paint/draw_list.h"

namespace stage {

// Reads the glyphs of one face. For one thread at a time; opening one takes about as long as ten outlines.
// All errors are the reason as a text.
class GlyphReader {
  public:
    // The bytes must live as long as glyphs are read.
    static Result<GlyphReader, std::string> open(std::span<const uint8_t> file, uint32_t face);
    GlyphReader(GlyphReader&&) noexcept;
    GlyphReader& operator=(GlyphReader&&) noexcept;
    ~GlyphReader();

    // Normalised variation coordinates, as a glyph run has them. Axes without one are at their default.
    void set_coords(std::span<const int16_t> coords);

    // One unit an em, with the pen at the origin and y growing downwards. That of a space is empty. An error
    // without a text: the font has none for this glyph.
    Result<Path, std::string> outline(uint32_t glyph);
    // Fitted to whole pixels in height, for drawing at so many pixels an em.
    Result<Path, std::string> hinted_outline(uint32_t glyph, double size);
    // Whether the face has a picture of the glyph, made of pixels.
    bool has_bitmap(uint32_t glyph);

  private:
    struct State;
    explicit GlyphReader(std::unique_ptr<State> state);
    std::unique_ptr<State> state_;
};

// A glyph of a run in run space, with the pen at the origin: at the run's size and coordinates, but neither
// emboldened nor slanted. Nothing when it can't be read. For single glyphs: opens the font each time.
std::optional<Path> glyph_outline_path(const GlyphRun& run, uint32_t glyph);

}  // namespace stage
