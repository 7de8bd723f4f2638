// The one component that is being drawn. Its page draws picture after picture in an unseen window and says
// so; each is captured then and handed to whoever makes the film.
#pragma once

#include <condition_variable>
#include <deque>

#include "base/process/process.h"
#include "html_movies/shutter.h"

namespace app {

struct HtmlRenderJob : std::enable_shared_from_this<HtmlRenderJob> {
    std::string label;            // of its window
    std::vector<double> samples;  // seconds after each frame's beginning
    Component component;
    std::shared_ptr<stage::CancelToken> cancel = std::make_shared<stage::CancelToken>();

    // False once nobody waits any more. The page draws one picture ahead.
    bool send(uint32_t seq, HtmlResult<CapturedPixels> capture);
    HtmlResult<CapturePtr> wait_html_capture(uint32_t seq);
    void close();
    CapturedPixels spare();  // memory of a picture that was used already; perhaps none

  private:
    struct Message {
        uint32_t seq;
        HtmlResult<CapturePtr> capture;
    };
    std::mutex lock_;
    std::condition_variable changed_;
    std::deque<Message> messages_;
    std::vector<CapturedPixels> spares_;
    bool closed_ = false;
};

// Opens the window; it closes when this is let go.
class HtmlRender {
  public:
    // Refused while another one is being drawn.
    static HtmlResult<HtmlRender> open(App& app, std::shared_ptr<HtmlRenderJob> job);
    HtmlRender(HtmlRender&&) = default;
    ~HtmlRender();
    HtmlRenderJob& job() const { return *job_; }

  private:
    HtmlRender(App& app, std::shared_ptr<HtmlRenderJob> job) : app_(&app), job_(std::move(job)) {}
    App* app_;
    std::shared_ptr<HtmlRenderJob> job_;
};

inline constexpr std::string_view html_cancelled = "렌더 취소";

// stage_html_job, stage_html_capture, stage_html_cancel
extern const std::span<const CommandRow> html_render_commands;

}  // namespace app
