/*
 * Computes SHA-256 through OpenSSL's EVP functions: the constructor starts a digest, add feeds it
 * pieces in order and finish writes out the 32 bytes. The header holds the context as a void
 * pointer, so evp casts it back here and users of the header need no OpenSSL types.
 */
#include "base/sha256.h"

#include <openssl/evp.h>

namespace stage {
namespace {

EVP_MD_CTX* evp(const auto& context) {
    return static_cast<EVP_MD_CTX*>(context.get());
}

}  // namespace

void Sha256::Free::operator()(void* context) const {
    EVP_MD_CTX_free(static_cast<EVP_MD_CTX*>(context));
}

Sha256::Sha256() : context_(EVP_MD_CTX_new()) {
    // EVP_sha256() would look the algorithm up again for each digest.
    static const EVP_MD* const algorithm = EVP_MD_fetch(nullptr, "SHA256", nullptr);
    EVP_DigestInit_ex2(evp(context_), algorithm, nullptr);
}

void Sha256::add(std::string_view bytes) {
    EVP_DigestUpdate(evp(context_), bytes.data(), bytes.size());
}

Sha256Digest Sha256::finish() {
    Sha256Digest digest;
    EVP_DigestFinal_ex(evp(context_), digest.data(), nullptr);
    return digest;
}

Sha256Digest sha256(std::string_view bytes) {
    Sha256 hash;
    hash.add(bytes);
    return hash.finish();
}

std::string digest_hex(const Sha256Digest& digest) {
    std::string out;
    for (uint8_t byte : digest) {
        // The high half comes first: the byte 0xA7 gives "a7".
        out += "0123456789abcdef"[byte >> 4];
        out += "0123456789abcdef"[byte & 15];
    }
    return out;
}

}  // namespace stage
