// Helpers for tests that draw.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>

#include "stage-engine/prepared.h"
#include "stage-engine/render/renderer.h"
#include "stage-gpu/device.h"

namespace stage {

// All tests of the program share one device.
inline SharedGpu test_gpu() {
    static const SharedGpu gpu = create_stage_gpu().value();
    return gpu;
}

inline Result<PreparedDocument, EngineError> prepare(const Project& project,
                                                     const std::filesystem::path& folder) {
    EngineCaches caches;
    return prepare_engine_document(TRY(check_engine_document(project, folder)), caches);
}

// Returns "rrggbb".
inline std::string pixel_text(const RenderedFrame& frame, uint32_t x, uint32_t y) {
    const uint8_t* pixel = frame.pixels.get() + (size_t(y) * frame.width + x) * 4;
    char text[7];
    std::snprintf(text, sizeof text, "%02x%02x%02x", pixel[0], pixel[1], pixel[2]);
    return text;
}

// Whether two such lists of colours, separated by spaces, look the same. Devices round differently.
inline bool alike(const std::string& colors, const std::string& expected) {
    if (colors.size() != expected.size()) return false;
    for (size_t i = 0; i + 1 < colors.size(); i += colors[i + 2] == ' ' ? 3 : 2) {
        const auto value = [i](const std::string& text) { return std::stoi(text.substr(i, 2), nullptr, 16); };
        if (std::abs(value(colors) - value(expected)) > 2) return false;
    }
    return true;
}

}  // namespace stage
