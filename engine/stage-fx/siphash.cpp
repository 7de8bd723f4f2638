/*
 * Hashes a text by feeding it to the state in words of eight bytes, with one round for each word
 * and three at the end.
 */
#include "stage-fx/siphash.h"

#include <bit>
#include <string>

namespace stage {
namespace {

struct State {
    uint64_t a = 0x736f6d6570736575, b = 0x646f72616e646f6d, c = 0x6c7967656e657261, d = 0x7465646279746573;

    void round() {
        a += b;
        b = std::rotl(b, 13) ^ a;
        a = std::rotl(a, 32);
        c += d;
        d = std::rotl(d, 16) ^ c;
        a += d;
        d = std::rotl(d, 21) ^ a;
        c += b;
        b = std::rotl(b, 17) ^ c;
        c = std::rotl(c, 32);
    }
    void add(uint64_t word) {
        d ^= word;
        round();
        a ^= word;
    }
};

}  // namespace

uint64_t text_hash(std::string_view text) {
    std::string bytes(text);
    bytes += '\xff';
    const uint64_t length = bytes.size();
    // Leaves at least one byte free for the length modulo 256. A text of 7 bytes becomes 8 with
    // the mark and is padded to 16.
    bytes.resize((length / 8 + 1) * 8);
    bytes.back() = char(length);

    State state;
    for (size_t at = 0; at < bytes.size(); at += 8) {
        uint64_t word = 0;
        // Puts the first byte lowest on any processor. The cast to `uint8_t` prevents sign
        // extension.
        for (size_t i = 0; i < 8; ++i) word |= uint64_t(uint8_t(bytes[at + i])) << (8 * i);
        state.add(word);
    }
    state.c ^= 0xff;
    for (int i = 0; i < 3; ++i) state.round();
    return state.a ^ state.b ^ state.c ^ state.d;
}

}  // namespace stage
