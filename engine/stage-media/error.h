// Errors of media files and of ffmpeg.
#pragma once

#include <string>
#include <string_view>
#include <system_error>
#include <variant>

#include "base/result.h"

namespace stage {

// An error of the operating system.
struct SystemError {
    int code = 0;  // errno, or 0 if there is only a text
    std::string text;
    bool operator==(const SystemError&) const = default;
};
SystemError system_error(int code);

struct MediaError {
    struct Unavailable {
        std::string tried;
        bool operator==(const Unavailable&) const = default;
    };
    struct Io {
        SystemError error;
        bool operator==(const Io&) const = default;
    };
    // A file was finished but couldn't be moved to its destination. It is kept at `recovery`.
    struct Publish {
        std::string destination, recovery;
        SystemError source;
        bool operator==(const Publish&) const = default;
    };
    struct Process {
        std::string text;
        bool operator==(const Process&) const = default;
    };
    struct Invalid {
        std::string text;
        bool operator==(const Invalid&) const = default;
    };
    using Kind = std::variant<Unavailable, Io, Publish, Process, Invalid>;

    Kind kind;

    MediaError(Kind kind);
    MediaError(std::error_code error);  // Io
    MediaError(const MediaError&);
    MediaError(MediaError&&) noexcept;
    MediaError& operator=(const MediaError&);
    MediaError& operator=(MediaError&&) noexcept;
    ~MediaError();
    bool operator==(const MediaError&) const;
};

template <class T>
using MediaResult = Result<T, MediaError>;

// Returns the text for users.
std::string fmt_media_error(const MediaError& error);

// Used as in `return invalid_media("…")`.
std::unexpected<MediaError> io_error(int code);
std::unexpected<MediaError> io_error(std::string text);
std::unexpected<MediaError> invalid_media(std::string text);
std::unexpected<MediaError> process_failure(std::string text);
// The sizes or times in a file are missing or make no sense.
std::unexpected<MediaError> damaged_media();

}  // namespace stage
