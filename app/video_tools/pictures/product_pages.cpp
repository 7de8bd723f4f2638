/*
 * Goes from a product's page to its preview picture and saves that under a numbered name.
 * save_reference_pictures limits the attempts, and save_picture_of fetches the page, finds the
 * link in its tags, fetches the picture and checks its bytes. A failure at any step gives nothing
 * for that page, and the next one is tried. The HTML is searched as plain text, without a parser.
 */
#include "video_tools/pictures/product_pages.h"

#include "backend/http.h"
#include "base/files.h"
#include "base/message.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t most_attempts = 3;
constexpr size_t max_page = 5 << 20, max_picture = 20 << 20;
constexpr size_t min_picture = 2000;  // smaller ones are logos and tracking pixels

std::optional<HttpReply> fetch(const std::string& url, size_t max_reply) {
    HttpRequest request{.url = url};
    // Shops only answer browsers.
    request.headers = {{"User-Agent",
                        "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like "
                        "Gecko) Version/18.0 Safari/605.1.15"}};
    request.time_limit = std::chrono::seconds(20);
    request.max_reply = max_reply;
    // The addresses come from a model and from the pages themselves, so they could point into the
    // user's own network.
    request.public_only = true;
    auto reply = send_http(request);
    // A reply that was cut short counts as none, so half a picture is never saved.
    if (!reply || !reply->cut.empty()) return std::nullopt;
    return *std::move(reply);
}

// ---- The page

bool is_web_url(std::string_view url) {
    return url.size() > 3 && url.starts_with("http");
}

// The value in quotation marks after "content=". It is missing if the closing mark is.
struct Content {
    std::string_view text;
    bool is_whole = true;
};
Content content_of(std::string_view tag) {
    const size_t at = tag.find("content=");
    if (at == tag.npos) return {};
    // 8 is the length of "content=".
    tag.remove_prefix(at + 8);
    if (!tag.starts_with('"') && !tag.starts_with('\'')) return {};
    // Looks for the same mark that opened the value, so an apostrophe within double quotes doesn't
    // end it.
    const size_t end = tag.find(tag[0], 1);
    if (end == tag.npos) return {{}, false};
    return {tag.substr(1, end - 1)};
}

std::string with_plain_ampersands(std::string_view text) {
    constexpr std::string_view escaped = "&amp;";
    std::string plain;
    // The search goes on behind each replacement, so "&amp;amp;" is decoded once, to "&amp;".
    for (size_t at; (at = text.find(escaped)) != text.npos; text.remove_prefix(at + escaped.size()))
        plain.append(text.substr(0, at)) += '&';
    return plain.append(text);
}

// Returns an empty text if it isn't the address of a picture.
std::string resolve(const std::string& link, std::string_view page) {
    // Must come before the test for a single slash, which would also match and put the page's host
    // in front of another host.
    if (link.starts_with("//")) return "https:" + link;
    if (!link.starts_with('/')) return is_web_url(link) ? link : "";
    const size_t host = page.find("://");
    if (host == page.npos) return "";
    return std::string(page.substr(0, page.find_first_of("/?#", host + 3))) + link;
}

// ---- The picture

// Looks at the content, since servers call other things pictures too, and agents refuse pictures with the
// wrong extension.
std::optional<std::string_view> picture_extension(const HttpReply& reply) {
    const std::string_view bytes = reply.body;
    // The minimum size also makes the substr calls below valid, since they throw if they start
    // beyond the end.
    if (!reply.type.starts_with("image/") || bytes.size() < min_picture) return std::nullopt;
    if (bytes.starts_with("\x89PNG")) return "png";
    if (bytes.starts_with("RIFF") && bytes.substr(8, 4) == "WEBP") return "webp";
    const bool is_other =
        bytes.starts_with("\xff\xd8\xff") || bytes.starts_with("GIF8") || bytes.substr(4, 4) == "ftyp";
    return is_other ? std::optional("jpg") : std::nullopt;
}

// Each step runs only if the one before gave a value, so an extension implies that the page, the
// link and the picture are there too.
std::optional<JsonValue> save_picture_of(const std::string& page, const fs::path& file) {
    const auto html = fetch(page, max_page);
    const auto url = html ? find_preview_picture(html->body, page) : std::nullopt;
    const auto picture = url ? fetch(*url, max_picture) : std::nullopt;
    const auto extension = picture ? picture_extension(*picture) : std::nullopt;
    if (!extension) return std::nullopt;
    const std::string path = fill("{}.{}", file.native(), *extension);
    if (!write_file(path, picture->body)) return std::nullopt;
    return JsonValue::Object{{"path", path}, {"url", *url}, {"page", page}};
}

}  // namespace

std::optional<std::string> find_preview_picture(std::string_view html, std::string_view page) {
    for (size_t at = 0; (at = html.find("<meta", at)) != html.npos; ++at) {
        const size_t end = html.find('>', at);
        if (end == html.npos) return std::nullopt;
        const std::string_view tag = html.substr(at, end - at);
        const bool names_picture = tag.contains("og:image") || tag.contains("twitter:image");
        // Tags such as "og:image:width" describe the picture and don't hold its address.
        if (!names_picture || tag.contains("og:image:")) continue;
        const Content content = content_of(tag);
        // A value without its closing mark ends the search; later tags aren't tried.
        if (!content.is_whole) return std::nullopt;
        std::string url = resolve(with_plain_ampersands(content.text), page);
        if (!url.empty()) return url;
    }
    return std::nullopt;
}

JsonValue::Array save_reference_pictures(const JsonValue::Array& pages, const fs::path& folder,
                                         std::string_view name) {
    std::error_code ignored;
    fs::create_directories(folder, ignored);
    JsonValue::Array saved;
    size_t attempts = 0;
    for (const JsonValue& page : pages) {
        const auto* address = page.get<std::string>();
        if (!address || !is_web_url(*address)) continue;
        // Only web addresses count as attempts, whether they succeed or not. The fourth one ends
        // the loop before it is fetched.
        if (attempts++ == most_attempts) break;
        // The number is that of pictures saved so far, so a failed page leaves no gap in the
        // names.
        if (auto picture = save_picture_of(*address, folder / fill("{}_{}", name, saved.size())))
            saved.push_back(*std::move(picture));
    }
    return saved;
}

}  // namespace app
