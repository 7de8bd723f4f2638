// Writes the headers of WAV files with 16 bits per sample.
#pragma once

#include <cstdint>
#include <string>

namespace app {

// Returns everything before the samples, which take `size` bytes.
inline std::string wav_head(uint32_t rate, uint16_t channels, uint32_t size) {
    const auto frame = uint16_t(2 * channels);
    const struct {
        char riff[4] = {'R', 'I', 'F', 'F'};
        uint32_t rest;
        char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
        uint32_t format_size = 16;
        uint16_t format = 1;  // integers
        uint16_t channels;
        uint32_t rate, bytes_a_second;
        uint16_t frame, bits = 16;
        char data[4] = {'d', 'a', 't', 'a'};
        uint32_t size;
    } head = {.rest = size + 36,
              .channels = channels,
              .rate = rate,
              .bytes_a_second = rate * frame,
              .frame = frame,
              .size = size};
    static_assert(sizeof head == 44);
    return {reinterpret_cast<const char*>(&head), sizeof head};
}

}  // namespace app
