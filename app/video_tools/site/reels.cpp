/*
 * Opens the reels page of an Instagram account in a window, runs an embedded script there and
 * waits for the list that it hands over. collect_reels blocks its own thread on a promise, while
 * the main thread opens the window and the callbacks from site_settings fulfil the promise. Each
 * address the window wants to open goes through read_handed_reels, which unpacks the "d" parameter
 * from percent encoding, Base64 and JSON. Both threads and the callbacks share the Collection, so
 * it lives until the last of them lets go.
 */
#include "video_tools/site/reels.h"

#include <algorithm>
#include <future>

#include "backend/services.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/base64.h"
#include "base/text/unicode.h"
#include "platform/assets.h"
#include "system/embedded.h"

EMBEDDED_FILE(reels_script, "video_tools/site/reels.js")

namespace app {

using namespace stage;

namespace {

// The window is closed by this label, which is the same for all accounts.
constexpr const char* label = "insta-reels-picker";
// Names ending in ".invalid" never exist. The script uses the same address.
constexpr std::string_view handing_over = "https://reels.invalid/";
constexpr size_t most_reels = 180;
constexpr const char* no_reels = "이 페이지에서 릴스를 찾지 못했어요";

// ---- Data from pages, which may contain anything

std::optional<std::string> data_of(std::string_view address) {
    address = address.substr(0, address.find('#'));
    // Each round cuts the address after the next separator. "?x=1&d=abc" first leaves "x=1&d=abc",
    // then "d=abc", which returns "abc". If no "&" follows, npos - 2 is still large enough to take
    // the rest.
    for (size_t at = address.find('?'); at != address.npos; at = address.find('&', at)) {
        address.remove_prefix(at + 1);
        at = 0;
        if (address.starts_with("d=")) return percent_decoded(address.substr(2, address.find('&') - 2));
    }
    return std::nullopt;
}

Result<std::string, std::string> decode(std::string data) {
    // Only the form of Base64 for addresses is accepted, with "-" and "_" and without padding.
    if (data.find_first_of("+/=") != data.npos) return fail(std::string("invalid byte"));
    std::ranges::replace(data, '-', '+');
    std::ranges::replace(data, '_', '/');
    // Restores the padding: 3 characters get one "=", and a multiple of 4 gets none.
    data.append((4 - data.size() % 4) % 4, '=');
    return base64_bytes(data);
}

// The code becomes the id and a part of an address, so a text like "../../x" must not pass.
bool is_reel_code(std::string_view code) {
    const auto is_letter = [](char c) { return is_ascii_word(c) || c == '-' || c == '_'; };
    return code.size() >= 5 && code.size() <= 28 && std::ranges::all_of(code, is_letter);
}

std::vector<ChannelVideoEntry> reels_of(const JsonValue::Array& items) {
    std::vector<ChannelVideoEntry> reels;
    // The limit counts items before they are checked, so refused ones use up places too.
    for (size_t i = 0; i < std::min(items.size(), most_reels); ++i) {
        const std::string id(text_at(items[i], {"id"}));
        if (!is_reel_code(id)) continue;
        const std::string_view title = text_at(items[i], {"title"}), thumb = text_at(items[i], {"thumb"});
        reels.push_back({.video_id = id,
                         .kind = "short",
                         .title = is_all_white_space(title) ? id : std::string(title),
                         .url = fill("https://www.instagram.com/reel/{}/", id),
                         .thumb = std::string(thumb.starts_with("https://") ? thumb : ""),
                         .position = int64_t(i)});
    }
    return reels;
}

// ---- The window

using Reels = VideoAnswer<std::vector<ChannelVideoEntry>>;

// Everything except the promise belongs to the main thread. Only the first result is used.
struct Collection {
    std::promise<Reels> reels;
    bool has_ended = false, is_closed = false;

    // A second set_value would throw, and a second call is normal here: closing the window after
    // the reels have arrived calls this again.
    void end(Reels found) {
        if (!std::exchange(has_ended, true)) reels.set_value(std::move(found));
    }
};

SiteSettings site_settings(Platform& platform, const std::string& account,
                           const std::shared_ptr<Collection>& collection) {
    // The slash at the end matters for the check of the page below. Without it, a host that merely
    // begins with this one would pass.
    const std::string home = service_addresses().reels + "/";
    return {
        .label = label,
        .title = fill("Mivex · 인스타그램 릴스 목록 가져오기 (@{})", account),
        .address = fill("{}{}/reels/", home, account),
        .script = fill("(function (account) {{}})({})", embedded::reels_script(), json_text(account)),
        .may_open =
            [&platform, collection, home](const std::string& address, const std::string& page) {
                // Ordinary addresses, such as a login page, give nothing and may open.
                auto reels = read_handed_reels(address);
                if (!reels) return true;
                if (!page.starts_with(home)) return false;  // the user has moved on to another account
                // Errors in the data end the collection as well. This comes before the window is
                // closed, so the message about cancelling arrives too late to count.
                collection->end(*std::move(reels));
                // By then the window may belong to the next collection.
                platform.on_main([&platform, collection] {
                    if (!collection->is_closed) platform.close_site(label);
                });
                // The address only carries data, so the window must not go there.
                return false;
            },
        .closed =
            [collection] {
                collection->is_closed = true;
                collection->end(fail(std::string("릴스 수집 창을 닫아 가져오기를 취소했어요")));
            },
    };
}

}  // namespace

// The outer optional tells whether the address is a handover at all, and the inner result whether
// its data could be used.
std::optional<Reels> read_handed_reels(std::string_view address) {
    if (!address.starts_with(handing_over)) return std::nullopt;
    const auto data = data_of(address);
    if (!data) return fail(std::string("릴스 데이터가 비어 있어요"));
    const auto text = decode(*data);
    if (!text) return fail(fill("릴스 목록 디코딩 오류: {}", text.error()));
    const auto items = parse_json(*text);
    if (!items) return fail(fill("릴스 목록 JSON 오류: {}", items.error().message));
    const auto* list = items->get<JsonValue::Array>();
    if (!list) return fail(fill("릴스 목록 JSON 오류: {}", "expected a list"));
    auto reels = reels_of(*list);
    // Also reached if the list had items but none with a valid code.
    if (reels.empty()) return fail(std::string(no_reels));
    return reels;
}

VideoAnswer<ChannelListing> collect_reels(Platform& platform, const std::string& account) {
    const auto collection = std::make_shared<Collection>();
    auto collected = collection->reels.get_future();
    platform.on_main([&platform, account, collection] {
        const auto opened = platform.open_site(site_settings(platform, account, collection));
        // No callback would follow from a window that didn't open, and the wait below would never
        // end.
        if (!opened) collection->end(fail(fill("인스타그램 수집 창을 열지 못했어요: {}", opened.error())));
    });
    auto reels = TRY(collected.get());
    return ChannelListing{fill("@{} · Instagram Reels", account), "@" + account, std::move(reels)};
}

}  // namespace app
