// gcc reports each executed block of code by a call, but libFuzzer reads counters in a section.
#include <cstdint>

__attribute__((section("__libfuzzer_extra_counters"))) static uint8_t counters[1 << 16];

// Must not be instrumented itself: functions that choose a variant for the processor call it before the
// sanitizers are ready.
extern "C" __attribute__((no_sanitize("address", "undefined"))) void __wrap___sanitizer_cov_trace_pc() {
    const auto place = reinterpret_cast<uintptr_t>(__builtin_return_address(0));
    uint8_t& count = counters[(place ^ place >> 16) % sizeof counters];
    if (count < 255) ++count;
}
