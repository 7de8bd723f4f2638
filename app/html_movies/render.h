// Draws a single component. Its page draws each picture in a hidden window and reports it; the picture is
// then captured and passed on to the film.
#pragma once

#include <condition_variable>
#include <deque>

#include "base/process/process.h"
#include "html_movies/shutter.h"

namespace app {

struct HtmlRenderJob : std::enable_shared_from_this<HtmlRenderJob> {
    std::string label;            // the label of its window
    std::vector<double> samples;  // seconds from the start of each frame
    Component component;
    std::shared_ptr<stage::CancelToken> cancel = std::make_shared<stage::CancelToken>();

    // Returns false if nobody waits for pictures any more. The page may be one picture ahead.
    bool send(uint32_t seq, HtmlResult<CapturedPixels> capture);
    HtmlResult<CapturePtr> wait_html_capture(uint32_t seq);
    void close();
    CapturedPixels spare();  // the memory of an earlier picture, or an empty one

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

// Opens the window, and closes it when destroyed.
class HtmlRender {
  public:
    // Fails if another component is being drawn.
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
