/*
 * Reads two things about a video: whether its page mentions a paid promotion, over HTTP, and its
 * details with comments, through yt-dlp. Neither depends on the other. The first reports any
 * failure as unknown, while the second says whether the failure is likely to last.
 */
#include "video_tools/site/site_page.h"

#include "backend/http.h"
#include "backend/services.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "system/run_tool.h"
#include "system/tools.h"

namespace app {

using namespace stage;

std::optional<bool> read_paid_promotion(const std::string& video_id) {
    HttpRequest request;
    request.url = fill("{}/watch?v={}", service_addresses().video_site, video_id);
    // The site only answers browsers.
    request.headers = {{"User-Agent",
                        "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like "
                        "Gecko) Chrome/126.0 Safari/537.36"},
                       {"Accept-Language", "ko-KR,ko;q=0.9"}};
    request.time_limit = std::chrono::seconds(20);
    const auto page = send_http(request);
    // Without the player's data, a missing mention proves nothing, so the answer is unknown
    // instead of false. The same holds for a body that was cut. The status isn't checked.
    if (!page || !page->cut.empty() || !page->body.contains("ytInitialPlayerResponse")) return std::nullopt;
    return page->body.contains("paidContentOverlay");
}

Result<JsonValue, CommentsError> fetch_video_comments(const std::filesystem::path& program,
                                                      const std::string& address) {
    ChildCommand command = new_library_command(program);
    command.output = true;
    command.time_limit = std::chrono::minutes(15);  // for comparison, 1000 comments take about one
    // Up to 1000 in total: 700 comments and 300 replies, at most 5 for each comment.
    command.add({"-J", "--skip-download", "--no-playlist", "--write-comments", "--extractor-args",
                 "youtube:comment_sort=top;max_comments=1000,700,300,5", address});
    const auto run = run_child(std::move(command));
    if (!run) return fail(fill("yt-dlp를 실행하지 못했어요: {}", run.error().message()));
    // These errors are made from a text alone, so is_lasting stays false.
    if (const auto error = start_failure(run->exit))
        return fail(fill("yt-dlp를 실행하지 못했어요: {}", *error));
    if (!run->exit.succeeded()) {
        const std::string why = last_lines(to_utf8(run->exit.error_text), 1);
        // Only the last line of the error text is looked at. Python writes system errors as
        // "[Errno 8] ...", and these may be gone at the next try.
        const bool is_lasting = !why.contains("[Errno ");  // that of a network
        return fail(CommentsError(fill("댓글을 가져오지 못했어요: {}", why), is_lasting));
    }
    auto info = parse_json(run->output);
    if (!info) return fail(CommentsError(fill("댓글을 읽지 못했어요: {}", info.error().message), true));
    return *std::move(info);
}

}  // namespace app
