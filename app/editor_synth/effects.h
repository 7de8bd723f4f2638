// The built-in effects: whooshes, clicks, hits and bells.
#pragma once

#include <array>
#include <span>
#include <string_view>

#include "editor_synth/signal.h"

namespace app {

struct OneShotSpec {
    std::string_view id, title, about;
    std::array<std::string_view, 6> tags;
    double seconds, hit;  // the hit belongs at the film's cue
};
extern const std::array<OneShotSpec, 26> one_shots;
const OneShotSpec* find_one_shot(std::string_view id);

// Always returns the same samples, or none if there is no such effect.
Frames render_one_shot(std::string_view id);

}  // namespace app
