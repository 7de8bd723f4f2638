/*
 * Finds the inline scripts of an HTML page and gives the SHA-256 source expression of each, the
 * form in which a Content-Security-Policy allows them.
 */
#include "base/sha256.h"
#include "base/text/base64.h"
#include "platform/assets.h"

namespace app {

using namespace stage;

std::string script_hash(std::string_view text) {
    const Sha256Digest digest = sha256(text);
    return "'sha256-" + base64_text({reinterpret_cast<const char*>(digest.data()), digest.size()}) + "'";
}

std::vector<std::string> inline_script_hashes(std::string_view page) {
    std::vector<std::string> hashes;
    for (size_t at = 0; (at = page.find("<script", at)) != std::string_view::npos;) {
        const size_t begin = page.find('>', at), end = page.find("</script", at);
        if (begin == std::string_view::npos || end == std::string_view::npos) break;
        const bool is_file = page.substr(at, begin - at).find(" src=") != std::string_view::npos;
        // The browser hashes the precise text between the tags, so blanks and line breaks stay in.
        // A script with a src is loaded from there and has no text to hash.
        if (!is_file && begin < end) hashes.push_back(script_hash(page.substr(begin + 1, end - begin - 1)));
        at = end;
    }
    return hashes;
}

}  // namespace app
