// The user's choices for the video library.
#pragma once

#include "command/command.h"
#include "video_store/query.h"

namespace app {

struct CookieBrowser {
    std::string_view id, name;
};
// Browsers whose login a download may use. The first row means none.
inline constexpr CookieBrowser cookie_browsers[] = {
    {"", "사용 안 함 (공개 영상 기본)"},    {"chrome", "Google Chrome 로그인 세션"},
    {"safari", "Safari 로그인 세션"},       {"brave", "Brave 로그인 세션"},
    {"edge", "Microsoft Edge 로그인 세션"}, {"firefox", "Firefox 로그인 세션"},
    {"whale", "Naver Whale 로그인 세션"},
};
std::string read_cookies_browser();

VideoAnswer<void> set_video_model(const std::string& model);
VideoAnswer<void> set_cookies_browser(const std::string& browser);

}  // namespace app
