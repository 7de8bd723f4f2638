#include "base/base64.h"

#include <openssl/evp.h>

namespace stage {

std::string base64_text(std::string_view bytes) {
    std::string text((bytes.size() + 2) / 3 * 4 + 1, 0);  // the encoder ends it with a zero
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                    reinterpret_cast<const unsigned char*>(bytes.data()), int(bytes.size()));
    text.pop_back();
    return text;
}

}  // namespace stage
