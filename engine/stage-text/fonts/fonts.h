// The fonts of a document: the only ones that text is ever set in.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "stage-text/fonts/font_check.h"
#include "stage-text/source.h"

namespace stage {

struct FontAxis {
    FontTag tag = 0;
    float min = 0, initial = 0, max = 0;
};

struct ShapingFace;

struct FontFaceInfo {
    std::string family;
    std::vector<std::string> other_names;
    FontFace font;
    std::vector<FontAxis> axes;
    FontMetrics metrics;
    bool has_colors = false;  // some of its glyphs bring their own
    std::shared_ptr<const ShapingFace> shaping;
};

// Changed only by the functions below; while text is set it must stay as it is. Keeps shaped text, so that a
// text that only moves is shaped once.
class FontRegistry {
  public:
    FontRegistry();
    FontRegistry(FontRegistry&&) noexcept;
    FontRegistry& operator=(FontRegistry&&) noexcept;
    ~FontRegistry();

    // By family, then by their place in the file.
    const std::vector<FontFaceInfo>& faces() const;
    // Tried, in this order, for characters that a text's own families don't have.
    const std::vector<std::string>& fallback_families() const;

    struct State;
    State& state() const { return *state_; }

  private:
    std::unique_ptr<State> state_;
};

FontRegistry new_font_registry();

// All faces of a ttf, otf or ttc file, in the order of the file. A file that is refused leaves the registry
// as it was; one that is registered already gives its faces again.
Result<std::vector<FontFaceInfo>, TextError> register_font_data(FontRegistry& fonts, SharedBytes file);

// Refuses a family that no registered face has.
Result<void, TextError> set_fallback_families(FontRegistry& fonts, std::vector<std::string> families);

bool is_font_family_registered(const FontRegistry& fonts, std::string_view family);

}  // namespace stage
