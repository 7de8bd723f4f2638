// Media files for tests, made with ffmpeg while the tests run.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>
#include <thread>
#include <vector>

#include "base/message.h"
#include "stage-media/process.h"
#include "stage-media/temp_dir.h"

namespace stage::test {

inline const Ffmpeg& ffmpeg() {
    static const Ffmpeg found{*locate_ffmpeg()};
    return found;
}

inline TempMediaDir temp_dir() {
    return *make_system_temp_dir("test");
}

// Splits arguments at spaces. No argument may contain one.
inline std::vector<std::string> words(const std::string& text) {
    std::istringstream in(text);
    return {std::istream_iterator<std::string>(in), {}};
}

// Runs ffmpeg and returns its standard output.
inline std::string run(const std::string& arguments) {
    ChildCommand command{ffmpeg().program, words("-v error -nostdin -y " + arguments)};
    auto done = run_child(command);
    EXPECT_TRUE(done && done->exit.succeeded()) << arguments << "\n"
                                                << (done ? done->exit.error_text : done.error().message());
    return done ? done->output : "";
}

// Makes a file in the folder and returns its path, which is added after the arguments.
inline std::filesystem::path make(const TempMediaDir& folder, const std::string& name,
                                  const std::string& arguments) {
    std::filesystem::path path = folder.path() / name;
    run(arguments + " " + path.native());
    return path;
}

inline void write(const std::filesystem::path& path, std::string_view bytes) {
    std::ofstream(path, std::ios::binary) << bytes;
}
inline std::string read(const std::filesystem::path& path) {
    std::ostringstream out;
    out << std::ifstream(path, std::ios::binary).rdbuf();
    return out.str();
}

// Runs the cases in parallel, since most of their time is spent starting ffmpeg.
template <class Cases, class Body>
void each_at_once(const Cases& cases, const Body& body) {
    std::vector<std::jthread> threads;
    for (const auto& one : cases) threads.emplace_back([&] { body(one); });
}

template <class T>
std::string error_text(const MediaResult<T>& result) {
    return result ? "no error" : fmt_media_error(result.error());
}

}  // namespace stage::test
