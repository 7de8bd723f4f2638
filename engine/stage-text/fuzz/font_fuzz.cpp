// libFuzzer on the check of font files, and on text set in what it lets through. Built by hand: see run.
#include <cstdlib>

#include "stage-text/fonts.h"
#include "stage-text/layout.h"

// gcc reports each block of code that runs by this call, which libFuzzer has no ear for. What it does look at
// are the counters of that section.
__attribute__((section("__libfuzzer_extra_counters"))) static uint8_t seen[1 << 16];
extern "C" void __wrap___sanitizer_cov_trace_pc() {
    const auto place = reinterpret_cast<uintptr_t>(__builtin_return_address(0));
    uint8_t& count = seen[(place ^ place >> 16) % sizeof seen];
    if (count < 255) ++count;
}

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
