// Files that the assembler takes into the program whole, which costs the compiler nothing.
//
//     EMBEDDED_FILE(catalogue, "stage_mcp/catalogue.json");
//     … embedded::catalogue() …
//
// Their names also stand in CMakeLists.txt, so that a change builds the source again.
#pragma once

#include <source_location>
#include <string_view>

#include "base/json/value.h"

#define EMBEDDED_FILE(name, path)                                                                       \
    asm(".section .rodata\n.balign 16\nembedded_" #name "_begin: .incbin \"" path "\"\nembedded_" #name \
        "_end: .byte 0\n.previous\n");                                                                  \
    extern "C" const char embedded_##name##_begin[], embedded_##name##_end[];                           \
    namespace embedded {                                                                                \
    inline std::string_view name() {                                                                    \
        return {embedded_##name##_begin, embedded_##name##_end};                                        \
    }                                                                                                   \
    }

namespace app {

// Such a file as JSON. A fault in it ends the program, and so the build, which has it write the pages' types.
stage::JsonValue embedded_json(std::string_view text,
                               std::source_location reader = std::source_location::current());

}  // namespace app
