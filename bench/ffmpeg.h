// Runs ffmpeg, and ends the benchmark if a step fails.
#pragma once

#include <cstdio>
#include <cstdlib>

#include "stage-media/process.h"

// Returns the value, or prints the error's text and ends the program with code 2. The constexpr
// branch lets it accept results without a value.
template <class T, class E>
T check(stage::Result<T, E> result, std::string (*text)(const E&)) {
    if (!result) std::puts(text(result.error()).c_str()), std::exit(2);
    if constexpr (!std::is_void_v<T>) return *std::move(result);
}
template <class T>
T check(stage::MediaResult<T> result) {
    return check(std::move(result), stage::fmt_media_error);
}

inline void run(const stage::Ffmpeg& ffmpeg, std::initializer_list<std::string_view> arguments) {
    stage::ChildCommand command{ffmpeg.program};
    command.add({"-v", "error", "-nostdin", "-y"}).add(arguments);
    // check catches a run that fails as such, and the exit status then catches an ffmpeg that ran
    // but reported failure.
    if (!check(stage::MediaResult<stage::ChildRun>(run_child(command))).exit.succeeded()) std::exit(2);
}
