// SHA-256 digests.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace stage {

using Sha256Digest = std::array<uint8_t, 32>;

Sha256Digest sha256(std::string_view bytes);
// In lower-case hexadecimal.
std::string digest_hex(const Sha256Digest& digest);

// For data that arrives piece by piece.
class Sha256 {
  public:
    Sha256();
    void add(std::string_view bytes);
    // Call this once, at the end.
    Sha256Digest finish();

  private:
    struct Free {
        void operator()(void* context) const;
    };
    std::unique_ptr<void, Free> context_;
};

}  // namespace stage
