// Runs libFuzzer on the check of font files, and sets text in the fonts that pass. Built by hand: see
// tools/fuzz.
#include <cstdlib>

#include "stage-text/fonts/fonts.h"
#include "stage-text/layout/layout.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace stage;
    FontRegistry fonts;
    const auto faces =
        register_font_data(fonts, std::make_shared<const std::vector<uint8_t>>(data, data + size));
    if (!faces) {
        if (!fonts.faces().empty()) std::abort();
        return 0;
    }
    TextLayoutRequest request;
    request.families = {faces->front().family};
    request.wrap_width = 200;
    request.weight = 700;
    for (const char* text : {"Office e\u0301 AV", "שלום 12", "สวัสดี"}) {
        layout_text_uniform(fonts, text, request);
        layout_text_ranged(fonts, text, request);
    }
    return 0;
}
