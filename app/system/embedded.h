// Files that the assembler puts into the program, which takes the compiler no time.
//
//     EMBEDDED_FILE(catalogue, "stage_mcp/catalogue.json");
//     … embedded::catalogue() …
//
// The files are also named in CMakeLists.txt, so that the source is compiled again if they change.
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

// Parses such a file as JSON. A mistake in it ends the program, which also stops the build, since that runs
// the program to write the pages' types.
stage::JsonValue embedded_json(std::string_view text,
                               std::source_location reader = std::source_location::current());

}  // namespace app
