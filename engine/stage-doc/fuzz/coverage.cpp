// gcc reports where the program goes by calls; libFuzzer wants counters.
#include <cstdint>

namespace {

uint8_t counters[1 << 16];

}  // namespace

extern "C" {

void __sanitizer_cov_8bit_counters_init(uint8_t* begin, uint8_t* end);

void __sanitizer_cov_trace_pc() {
    uintptr_t place = uintptr_t(__builtin_return_address(0));
    ++counters[(place ^ place >> 16) % sizeof counters];
}

int LLVMFuzzerInitialize(int*, char***) {
    __sanitizer_cov_8bit_counters_init(counters, counters + sizeof counters);
    return 0;
}

}  // extern "C"
