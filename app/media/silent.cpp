/*
 * Finds the sound tracks of an MP4 or Matroska file and works out which bytes of their headers to
 * replace; the file itself is only read. `silence` picks the format from the first 12 bytes, and
 * then nested calls of `each_box` or `each_element` walk down to the tracks. Each walk hands its
 * callback the range of the contents, which the callback may walk in turn through the same `Film`.
 * Broken headers just end the walk they are in, so what was found before them still counts.
 */
#include "media/silent.h"

#include <algorithm>
#include <bit>
#include <fstream>
#include <string>
#include <string_view>

namespace app {

namespace fs = std::filesystem;

namespace {

// Every read seeks first, so an inner walk can't disturb the outer one that shares the stream.
class Film {
  public:
    explicit Film(const fs::path& path) : in_(path, std::ios::binary) {
        in_.seekg(0, std::ios::end);
        // `tellg` gives -1 for a file that couldn't be opened. It then counts as empty, and no
        // walk starts.
        size_ = uint64_t(std::max<std::streamoff>(in_.tellg(), 0));
    }
    uint64_t size() const { return size_; }
    std::string read(uint64_t at, size_t size) {
        std::string bytes(size, '\0');
        // A read past the end leaves the stream failed, and `seekg` would then do nothing.
        in_.clear();
        in_.seekg(std::streamoff(at));
        in_.read(bytes.data(), std::streamsize(size));
        bytes.resize(size_t(in_.gcount()));
        return bytes;
    }
    // Reads big-endian: the bytes 01 00 give 256. At the end of the file fewer bytes are used.
    uint64_t number(uint64_t at, size_t size) {
        uint64_t value = 0;
        for (char byte : read(at, size)) value = value << 8 | uint8_t(byte);
        return value;
    }

  private:
    std::ifstream in_;
    uint64_t size_;
};

constexpr int most_parts = 10'000;  // of one file: others are broken

// ---- MP4: boxes of a size, a name and what is in them

struct Box {
    std::string name;
    // `name_at` is the place of the name in the file; `begin` and `end` enclose the contents
    // without the header.
    uint64_t name_at, begin, end;
};

template <class Use>
void each_box(Film& film, uint64_t at, uint64_t end, Use&& use) {
    for (int i = 0; i < most_parts && at + 8 <= end; ++i) {
        uint64_t size = film.number(at, 4), head = 8;
        // A size of 1 means that the real one follows the name in 8 bytes, and 0 that the box goes
        // on to the end.
        if (size == 1) size = film.number(at + 8, 8), head = 16;
        if (size == 0) size = end - at;
        // The size includes the header, so a smaller one is broken and might never advance.
        // Comparing with `end - at` can't overflow, as `at + size` could.
        if (size < head || size > end - at) return;
        use(Box{film.read(at + 4, 4), at + 4, at + head, at + size});
        at += size;
    }
}

bool is_sound(Film& film, const Box& track) {
    bool found = false;
    each_box(film, track.begin, track.end, [&](const Box& media) {
        if (media.name != "mdia") return;
        each_box(film, media.begin, media.end, [&](const Box& box) {
            // The kind of track comes after 4 bytes of version and flags and 4 more bytes.
            found |= box.name == "hdlr" && film.read(box.begin + 8, 4) == "soun";
        });
    });
    return found;
}

ChangedBytes silence_mp4(Film& film) {
    ChangedBytes changed;
    each_box(film, 0, film.size(), [&](const Box& top) {
        if (top.name != "moov") return;
        each_box(film, top.begin, top.end, [&](const Box& track) {
            if (track.name != "trak" || !is_sound(film, track)) return;
            // "free" marks unused space and is as long as "trak", so all sizes and offsets stay
            // valid.
            for (size_t i = 0; i < 4; ++i) changed[track.name_at + i] = "free"[i];
        });
    });
    return changed;
}

// ---- Matroska: elements of a name, a size and what is in them

struct Element {
    uint64_t name, at, begin, end;
};

template <class Use>
void each_element(Film& film, uint64_t at, uint64_t end, Use&& use) {
    for (int i = 0; i < most_parts && at < end; ++i) {
        const std::string head = film.read(at, 12);
        // The zero bits before the first 1 tell the length: 0x1a is 00011010, so that name has 4
        // bytes. An empty read gives 13, which the next line refuses.
        const size_t name_size = head.empty() ? 13 : size_t(std::countl_zero(uint8_t(head[0]))) + 1;
        if (name_size > 4 || name_size >= head.size()) return;
        const size_t length_size = size_t(std::countl_zero(uint8_t(head[name_size]))) + 1;
        if (length_size > 8 || name_size + length_size > head.size()) return;
        // Each byte of the size leaves 7 bits for the value: 0x82 means 2, and 0xff, with all of
        // them set, means unknown.
        const uint64_t unknown = (uint64_t(1) << 7 * length_size) - 1, begin = at + name_size + length_size;
        uint64_t size = film.number(at + name_size, length_size) & unknown;
        if (size == unknown) size = end - begin;  // it is still being written
        if (begin > end || size > end - begin) return;
        if (!use(Element{film.number(at, name_size), at, begin, begin + size})) return;
        at = begin + size;
    }
}

ChangedBytes silence_matroska(Film& film) {
    constexpr uint64_t segment = 0x18538067, cluster = 0x1f43b675, tracks = 0x1654ae6b, track = 0xae,
                       kind = 0x83, sound = 2;
    constexpr char nothing = char(0xec);
    ChangedBytes changed;
    each_element(film, 0, film.size(), [&](const Element& top) {
        if (top.name != segment) return true;
        each_element(film, top.begin, top.end, [&](const Element& part) {
            // Ends at the track list or the first cluster, whichever comes first, so the film's
            // data isn't walked.
            if (part.name != tracks) return part.name != cluster;
            each_element(film, part.begin, part.end, [&](const Element& one) {
                if (one.name != track) return true;
                each_element(film, one.begin, one.end, [&](const Element& fact) {
                    if (fact.name == kind &&
                        film.number(fact.begin, size_t(fact.end - fact.begin) & 7) == sound)
                        changed[one.at] = nothing;
                    return fact.name != kind;
                });
                return true;
            });
            return false;
        });
        return false;
    });
    return changed;
}

}  // namespace

ChangedBytes silence(const fs::path& path) {
    Film film(path);
    const std::string head = film.read(0, 12);
    if (head.starts_with("\x1a\x45\xdf\xa3")) return silence_matroska(film);
    // `substr` throws if it starts past the end, hence the `min` for files under 4 bytes.
    return head.substr(std::min<size_t>(4, head.size())).starts_with("ftyp") ? silence_mp4(film)
                                                                             : ChangedBytes();
}

}  // namespace app
