/*
 * Brings an export's shared status to its end state. A cancel request turns Queued straight into
 * Cancelled, but Running only into Cancelling, which the job's destructor later turns into
 * Cancelled. The destructor and fail() take the status's lock themselves, so their caller must not
 * hold it.
 */
#include "stage_output/output.h"

#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {
constexpr size_t max_error_chars = 256;
}

StageOutputJob::~StageOutputJob() {
    // A default-constructed job has no status to settle.
    if (!status) return;
    std::lock_guard guard(status->lock);
    if (status->state == OutputState::Cancelling) {
        status->state = OutputState::Cancelled;
    } else if (status->is_active()) {
        status->state = OutputState::Failed;
        status->error = "뷰어가 출력 작업을 종료했습니다.";
    }
}

bool StageOutputJob::cancelled() const {
    std::lock_guard guard(status->lock);
    return status->state == OutputState::Cancelling || status->state == OutputState::Cancelled;
}

void StageOutputJob::fail(std::string_view text) {
    std::lock_guard guard(status->lock);
    // A cancelled step may report an error too, which must not turn the cancellation into a
    // failure.
    if (status->state == OutputState::Cancelling || status->state == OutputState::Cancelled) return;
    status->state = OutputState::Failed;
    status->error = truncate_chars(text, max_error_chars);
}

void cancel_output(StageOutputStatus& status, CancelToken& cancel) {
    if (status.state == OutputState::Queued) status.state = OutputState::Cancelled;
    if (status.state == OutputState::Running) status.state = OutputState::Cancelling;
    if (status.state == OutputState::Cancelling || status.state == OutputState::Cancelled) cancel.cancel();
}

}  // namespace app
