// Reads the outlines of glyphs from a font file.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "base/result.h"
#include "stage-paint/draw_list.h"

namespace stage {

// Reads the glyphs of one face, in one thread at a time. Opening one takes about as long as reading ten
// outlines. All errors are texts that give the reason.
class GlyphReader {
  public:
    // The bytes must stay in memory for as long as glyphs are read.
    static Result<GlyphReader, std::string> open(std::span<const uint8_t> file, uint32_t face);
    GlyphReader(GlyphReader&&) noexcept;
    GlyphReader& operator=(GlyphReader&&) noexcept;
    ~GlyphReader();

    // Normalised variation coordinates, as in a glyph run. Axes without a coordinate are at their default.
    void set_coords(std::span<const int16_t> coords);

    // One unit is an em, the pen is at the origin, and y points down. The outline of a space is empty. An
    // error with an empty text means that the font has no outline for this glyph.
    Result<Path, std::string> outline(uint32_t glyph);
    // The height is hinted to whole pixels, for drawing at `size` pixels per em.
    Result<Path, std::string> hinted_outline(uint32_t glyph, double size);
    // Whether the face has a bitmap of the glyph.
    bool has_bitmap(uint32_t glyph);

  private:
    struct State;
    explicit GlyphReader(std::unique_ptr<State> state);
    std::unique_ptr<State> state_;
};

// A glyph of a run with the pen at the origin of run space. It has the run's size and coordinates, but is
// neither emboldened nor slanted. Returns nothing if it can't be read. Meant for single glyphs, since it
// opens the font each time.
std::optional<Path> glyph_outline_path(const GlyphRun& run, uint32_t glyph);

}  // namespace stage
