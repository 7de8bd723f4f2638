// The fonts of a document. Texts never use any others.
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
    bool has_colors = false;  // some of its glyphs have their own colours
    std::shared_ptr<const ShapingFace> shaping;
};

// Only changed by the functions below, and never while text is being set. Keeps shaped text, so that text
// that only moves doesn't have to be shaped again.
class FontRegistry {
  public:
    FontRegistry();
    FontRegistry(FontRegistry&&) noexcept;
    FontRegistry& operator=(FontRegistry&&) noexcept;
    ~FontRegistry();

    // Sorted by family, then by their position in the file.
    const std::vector<FontFaceInfo>& faces() const;
    // Tried in this order for characters that are missing in a text's own families.
    const std::vector<std::string>& fallback_families() const;

    struct State;
    State& state() const { return *state_; }

  private:
    std::unique_ptr<State> state_;
};

FontRegistry new_font_registry();

// Registers all faces of a ttf, otf or ttc file and returns them in the order of the file. If the file is
// refused, the registry is unchanged; if it is registered already, its faces are returned again.
Result<std::vector<FontFaceInfo>, TextError> register_font_data(FontRegistry& fonts, SharedBytes file);

// Refuses families for which no face is registered.
Result<void, TextError> set_fallback_families(FontRegistry& fonts, std::vector<std::string> families);

bool is_font_family_registered(const FontRegistry& fonts, std::string_view family);

}  // namespace stage
