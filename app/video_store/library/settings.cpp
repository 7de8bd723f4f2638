/*
 * Checks the user's choices against the tables of known IDs, both before storing them and when
 * reading the browser back.
 */
#include "video_store/library/settings.h"

#include "agents/providers.h"
#include "base/json/member.h"
#include "system/video_settings.h"

namespace app {

using namespace stage;

namespace {

// Calls with cookie_browsers must name the type, since it can't be deduced from an array.
template <class Row>
bool has_id(std::span<const Row> rows, std::string_view id) {
    return std::ranges::find(rows, id, &Row::id) != rows.end();
}

}  // namespace

std::string read_cookies_browser() {
    const JsonValue settings = read_video_settings();
    const std::string_view chosen = text_at(settings, {"cookies_browser"});
    // An unknown stored ID is read as "", which means no browser.
    return has_id<CookieBrowser>(cookie_browsers, chosen) ? std::string(chosen) : "";
}

VideoAnswer<void> set_video_model(const std::string& model) {
    if (has_id(claude_models, model)) return put_video_setting("model", model);
    return fail(std::string("모르는 모델이에요"));
}

VideoAnswer<void> set_cookies_browser(const std::string& browser) {
    if (has_id<CookieBrowser>(cookie_browsers, browser)) {
        return put_video_setting("cookies_browser", browser);
    }
    return fail(std::string("지원하지 않는 브라우저예요"));
}

}  // namespace app
