/*
 * Walks through the nested parts of an MP4 or Matroska file and notes whether it is cut off,
 * fragmented or mirrored, and which bytes would hide its sound tracks. read_film_file chooses the
 * format by the first four bytes. Both readers jump from header to header with small reads, so
 * large picture data is skipped. They share one Bytes object, whose count of parts limits the work
 * for the whole file, nested levels included. The file itself isn't changed.
 */
#include "files/film_file.h"

#include <algorithm>
#include <bit>
#include <fstream>
#include <string>

namespace app {
namespace {

class Bytes {
  public:
    // For a file that can't be opened, tellg returns -1 and the size becomes 0, so the walks find
    // nothing.
    explicit Bytes(const std::filesystem::path& path) : in_(path, std::ios::binary) {
        in_.seekg(0, std::ios::end);
        size_ = uint64_t(std::max<std::streamoff>(in_.tellg(), 0));
    }
    uint64_t size() const { return size_; }
    std::string read(uint64_t at, size_t size) {
        std::string bytes(size, '\0');
        // A read past the end leaves the stream in a failed state, in which seekg would do
        // nothing. Clearing it lets the next read work.
        in_.clear();
        in_.seekg(std::streamoff(at));
        in_.read(bytes.data(), std::streamsize(size));
        bytes.resize(size_t(in_.gcount()));
        return bytes;
    }
    // The first byte is the highest, as in both formats: 01 02 gives 258. At the end of the file,
    // the bytes that are left form the number.
    uint64_t number(uint64_t at, size_t size) {
        uint64_t value = 0;
        for (char byte : read(at, size)) value = value << 8 | uint8_t(byte);
        return value;
    }
    // A file with more parts is broken, or is meant to keep us busy.
    bool takes_part() { return ++parts_ < 10'000; }

  private:
    std::ifstream in_;
    uint64_t size_;
    int parts_ = 0;
};

// ---- MP4: boxes with a size, a name and contents

struct Box {
    std::string name;
    uint64_t name_at, begin, end;
};

// If the last box is cut off, returns its name.
template <class Use>
std::string each_box(Bytes& file, uint64_t at, uint64_t end, Use&& use) {
    while (at + 8 <= end && file.takes_part()) {
        uint64_t size = file.number(at, 4), head = 8;
        // A size of 1 means that the real one follows in 8 bytes, which makes the header 16 bytes
        // long. A size of 0 means that the box reaches to the end.
        if (size == 1) size = file.number(at + 8, 8), head = 16;
        if (size == 0) size = end - at;
        // Comparing with the remaining length avoids at + size, which could overflow with a huge
        // size.
        if (size > end - at) return file.read(at + 4, 4);
        // A box can't be smaller than its header. Going on with a size of 1 to 7 would read the
        // next header from inside this one.
        if (size < head) break;
        use(Box{file.read(at + 4, 4), at + 4, at + head, at + size});
        at += size;
    }
    return {};
}

bool is_sound(Bytes& file, const Box& track) {
    bool found = false;
    each_box(file, track.begin, track.end, [&](const Box& media) {
        if (media.name != "mdia") return;
        each_box(file, media.begin, media.end, [&](const Box& box) {
            // The kind of track comes after 4 bytes of version and flags and 4 more bytes.
            found |= box.name == "hdlr" && file.read(box.begin + 8, 4) == "soun";
        });
    });
    return found;
}

// The header tells where the corners of the pictures go.
bool is_mirrored(Bytes& file, const Box& track) {
    bool found = false;
    each_box(file, track.begin, track.end, [&](const Box& box) {
        if (box.name != "tkhd") return;
        // Version 1 of the header has two times and a length of 8 bytes instead of 4, which moves
        // the matrix by 12.
        const uint64_t matrix = box.begin + (file.number(box.begin, 1) == 1 ? 52 : 40);
        const auto value = [&](uint64_t i) { return double(int32_t(file.number(matrix + 4 * i, 4))); };
        // True if the determinant is negative. Scales of -1 and 1 give -1 < 0, which is mirrored;
        // a half turn has -1 and -1, so 1 < 0 is false. As doubles, the products can't overflow.
        found = value(0) * value(4) < value(1) * value(3);
    });
    return found;
}

FilmFile read_mp4(Bytes& file) {
    FilmFile film;
    const std::string cut = each_box(file, 0, file.size(), [&](const Box& top) {
        if (top.name != "moov") return;
        each_box(file, top.begin, top.end, [&](const Box& box) {
            film.is_in_pieces |= box.name == "mvex";
            if (box.name != "trak") return;
            if (!is_sound(file, box)) {
                film.is_mirrored |= is_mirrored(file, box);
                return;
            }
            // Renames the track's box to one that players skip. The name keeps its four bytes, so
            // no size or position in the file changes.
            for (size_t i = 0; i < 4; ++i) film.silence[box.name_at + i] = "free"[i];
        });
    });
    film.is_cut_off = cut == "mdat" || cut == "moof";  // other boxes have no pictures, or aren't boxes at all
    return film;
}

// ---- Matroska: elements with a name, a size and contents

struct Element {
    uint64_t name, at, begin, end;
    bool is_cut_off;
};

// Stops when `use` returns that it has seen enough.
template <class Use>
void each_element(Bytes& file, uint64_t at, uint64_t end, Use&& use) {
    // A name has up to 4 bytes and a size up to 8, so 12 bytes hold the longest header.
    while (at < end && file.takes_part()) {
        const std::string head = file.read(at, 12);
        // The zero bits before the first 1 tell how many more bytes follow: 0xae stands alone,
        // 0x1a has three zeros and thus four bytes. An empty head gets 13, which the next line
        // refuses.
        const size_t name_size = head.empty() ? 13 : size_t(std::countl_zero(uint8_t(head[0]))) + 1;
        if (name_size > 4 || name_size >= head.size()) return;
        const size_t length_size = size_t(std::countl_zero(uint8_t(head[name_size]))) + 1;
        if (length_size > 8 || name_size + length_size > head.size()) return;
        // The size loses its marker bit, while the name keeps it. For 40 02 the length is 2 and
        // the mask 0x3fff, so the size is 2. A size with all of these bits set means that it is
        // unknown.
        const uint64_t unknown = (uint64_t(1) << 7 * length_size) - 1, begin = at + name_size + length_size;
        const uint64_t size = file.number(at + name_size, length_size) & unknown;
        if (begin > end) return;
        // an element without a size is still being written, and takes up the rest
        const uint64_t rest = end - begin;
        const bool is_cut_off = size > rest && size != unknown;
        if (!use(Element{file.number(at, name_size), at, begin, begin + std::min(size, rest), is_cut_off}))
            return;
        at = begin + std::min(size, rest);
    }
}

// Goes down from the segment to the tracks and each track's kind. It stops at the first cluster,
// where the pictures begin, so tracks that come later aren't found.
FilmFile read_matroska(Bytes& file) {
    constexpr uint64_t segment = 0x18538067, cluster = 0x1f43b675, tracks = 0x1654ae6b, track = 0xae,
                       kind = 0x83, sound = 2;
    constexpr char nothing = char(0xec);
    FilmFile film;
    each_element(file, 0, file.size(), [&](const Element& top) {
        if (top.name != segment) return true;
        film.is_cut_off = top.is_cut_off;
        each_element(file, top.begin, top.end, [&](const Element& part) {
            if (part.name != tracks) return part.name != cluster;
            each_element(file, part.begin, part.end, [&](const Element& one) {
                if (one.name != track) return true;
                each_element(file, one.begin, one.end, [&](const Element& fact) {
                    if (fact.name == kind &&
                        file.number(fact.begin, size_t(fact.end - fact.begin) & 7) == sound)
                        film.silence[one.at] = nothing;
                    return fact.name != kind;
                });
                return true;
            });
            return false;
        });
        return false;
    });
    return film;
}

}  // namespace

FilmFile read_film_file(const std::filesystem::path& path) {
    Bytes file(path);
    return file.read(0, 4) == "\x1a\x45\xdf\xa3" ? read_matroska(file) : read_mp4(file);
}

}  // namespace app
