/*
 * Plays sound through PulseAudio and turns its asynchronous answers into calls that return a
 * result. Each request or stream has a `Connection` of its own, whose library thread runs the
 * callbacks with the library's lock held. Other threads take that lock with `Locked`, send a
 * request and sleep in `wait`, which gives up the lock until a callback signals or the time runs
 * out. A `ServerStream` keeps its connection while it lives, and its write callback fetches frames
 * from the `OutputCallback`.
 */
#include "editor_audio/device/sound_server.h"

#include <pulse/pulseaudio.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <optional>

#include "base/message.h"

namespace app {

using namespace stage;

namespace {

constexpr auto patience = std::chrono::seconds(3);  // for answers from the server
// How much sound the server should hold, and how much it should ask for at once. Less reacts
// faster to changes but runs dry more easily.
constexpr uint32_t ahead_ms = 30, step_ms = 10;

const std::string no_device = "소리 장치가 없어요";

int64_t steady_now() {
    return std::chrono::steady_clock::now().time_since_epoch().count();
}

struct Stop {
    // Call it without the lock. Stopping waits for the library's thread to end, which may need the
    // lock to get there.
    void operator()(pa_threaded_mainloop* loop) const {
        pa_threaded_mainloop_stop(loop);
        pa_threaded_mainloop_free(loop);
    }
};

// A connection to the server, with a thread of the library. Calls from other threads need the library's lock.
class Connection {
  public:
    static AudioAnswer<std::unique_ptr<Connection>> open() {
        auto connection = std::make_unique<Connection>();
        // Declared after the connection, so on failure it unlocks before the connection is
        // destroyed. On success the loop lives on in the returned pointer, so unlocking still
        // works.
        const Locked locked(*connection);
        // `connect` also returns true for a refusal, so the state has to be checked too.
        if (!connection->connect() || pa_context_get_state(connection->context) != PA_CONTEXT_READY) {
            return fail(no_device);
        }
        return connection;
    }
    // Returns false if the server neither accepts nor refuses. Call it with the lock held.
    bool connect() {
        // A failure right away counts as a refusal, not as silence. The flag keeps the library
        // from starting a server by itself.
        if (pa_context_connect(context, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr) < 0) return true;
        return wait([&] {
            const auto state = pa_context_get_state(context);
            // Accepted, or else failed or ended. The states in between keep the wait going.
            return state == PA_CONTEXT_READY || !PA_CONTEXT_IS_GOOD(state);
        });
    }

    Connection() : loop(pa_threaded_mainloop_new()) {
        context = pa_context_new(pa_threaded_mainloop_get_api(loop.get()), "Stage");
        pa_context_set_state_callback(
            context, [](pa_context*, void* self) { static_cast<Connection*>(self)->signal(); }, this);
        pa_threaded_mainloop_start(loop.get());
    }
    // The library's callback holds `this`, so the object must stay at its address.
    Connection(const Connection&) = delete;
    ~Connection() {
        // Unlocks at the end of this body, before the member `loop` is destroyed and stops the
        // thread.
        const Locked locked(*this);
        // Disconnecting changes the state, which would otherwise call back into this object while
        // it is being destroyed.
        pa_context_set_state_callback(context, nullptr, nullptr);
        pa_context_disconnect(context);
        pa_context_unref(context);
    }

    class Locked {
      public:
        explicit Locked(Connection& connection) : loop_(connection.loop.get()) {
            pa_threaded_mainloop_lock(loop_);
        }
        ~Locked() { pa_threaded_mainloop_unlock(loop_); }

      private:
        pa_threaded_mainloop* loop_;
    };

    void signal() { pa_threaded_mainloop_signal(loop.get(), 0); }

    // Waits until `is_done` or until `patience` runs out. Call it with the lock held.
    bool wait(const std::function<bool()>& is_done) {
        struct Late {
            Connection& connection;
            bool is_late = false;
        } late = {*this};
        pa_mainloop_api* api = pa_threaded_mainloop_get_api(loop.get());
        // A silent server causes no callback, so this timer is what wakes the waiting thread.
        pa_time_event* timer = pa_context_rttime_new(
            context, pa_rtclock_now() + pa_usec_t(std::chrono::microseconds(patience).count()),
            [](pa_mainloop_api*, pa_time_event*, const timeval*, void* data) {
                static_cast<Late*>(data)->is_late = true;
                static_cast<Late*>(data)->connection.signal();
            },
            &late);
        while (!is_done() && !late.is_late) pa_threaded_mainloop_wait(loop.get());
        // The timer points to `late` on this stack, so it must be gone before the return.
        api->time_free(timer);
        // Asks again, so an answer that comes together with the timeout still counts.
        return is_done();
    }

    std::unique_ptr<pa_threaded_mainloop, Stop> loop;
    pa_context* context;
};

// Waits for the answer to a request. Returns false if there is none.
bool finish(Connection& connection, pa_operation* operation) {
    // The library returns null if it couldn't send the request.
    if (!operation) return false;
    const bool is_done =
        connection.wait([&] { return pa_operation_get_state(operation) != PA_OPERATION_RUNNING; });
    // The callback must not run later, since its data is on the caller's stack.
    if (!is_done) pa_operation_cancel(operation);
    pa_operation_unref(operation);
    return is_done;
}

struct FormatRow {
    pa_sample_format_t server;
    SampleFormat ours;
};
// U16 has no row, so a stream in that format is opened with floats.
constexpr FormatRow formats[] = {
    {PA_SAMPLE_FLOAT32NE, SampleFormat::F32},
    {PA_SAMPLE_S16NE, SampleFormat::I16},
    {PA_SAMPLE_S32NE, SampleFormat::I32},
};

struct Answer {
    Connection& connection;
    std::optional<DeviceFormat> device = {};
};

// Devices with other formats get floats, which the server converts.
void take_sink(pa_context*, const pa_sink_info* sink, int, void* data) {
    auto& [connection, device] = *static_cast<Answer*>(data);
    // The library calls once more without a sink at the end of the list, which must not erase the
    // device.
    if (sink) {
        const auto known = std::ranges::find(formats, sink->sample_spec.format, &FormatRow::server);
        device = DeviceFormat{.name = sink->description ? sink->description : "",
                              .rate = sink->sample_spec.rate,
                              .channels = sink->sample_spec.channels,
                              .format = known == std::end(formats) ? SampleFormat::F32 : known->ours};
    }
    connection.signal();
}

class ServerStream : public OutputStream {
  public:
    ServerStream(std::unique_ptr<Connection> connection, const DeviceFormat& format, OutputCallback& callback)
        : connection_(std::move(connection)), callback_(callback) {
        const auto known = std::ranges::find(formats, format.format, &FormatRow::ours);
        spec_ = {known == std::end(formats) ? PA_SAMPLE_FLOAT32NE : known->server, format.rate,
                 uint8_t(format.channels)};
    }
    ~ServerStream() override {
        const Connection::Locked locked(*connection_);
        // Null if `start` was never called or couldn't create the stream.
        if (!stream_) return;
        // Cleared under the lock and before disconnecting, so that closing isn't reported as a
        // lost device and no call reaches `callback_` after the destructor.
        for (const auto set :
             {pa_stream_set_state_callback, pa_stream_set_underflow_callback, pa_stream_set_moved_callback}) {
            set(stream_, nullptr, nullptr);
        }
        pa_stream_set_write_callback(stream_, nullptr, nullptr);
        pa_stream_disconnect(stream_);
        pa_stream_unref(stream_);
    }

    AudioAnswer<void> start() {
        const Connection::Locked locked(*connection_);
        // The server's default map puts the right side elsewhere with 4 and 6 channels, and lacks 8.
        pa_channel_map sides_first;
        pa_channel_map_init_extend(&sides_first, spec_.channels, PA_CHANNEL_MAP_WAVEEX);
        stream_ = pa_stream_new(connection_->context, "Stage", &spec_, &sides_first);
        if (!stream_) return fail(last_error());
        // Set before connecting, so that no event is missed. Since `wait` gives up the lock,
        // `callback_` may be asked for frames before `start` returns.
        pa_stream_set_state_callback(stream_, on_state, this);
        pa_stream_set_write_callback(stream_, on_write, this);
        pa_stream_set_underflow_callback(stream_, on_trouble<StreamTrouble::Underrun>, this);
        // A moved stream would play on, but the new device may have another format, so it is
        // reported as lost.
        pa_stream_set_moved_callback(stream_, on_trouble<StreamTrouble::Lost>, this);
        const uint32_t millisecond = uint32_t(pa_bytes_per_second(&spec_) / 1000);
        // For stereo floats at 48 kHz a millisecond is 384 bytes, so the server holds 11520 bytes
        // and asks for 3840 at a time. The value -1 leaves a choice to the server.
        const pa_buffer_attr buffer = {.maxlength = uint32_t(-1),
                                       .tlength = millisecond * ahead_ms,
                                       .prebuf = uint32_t(-1),
                                       .minreq = millisecond * step_ms,
                                       .fragsize = uint32_t(-1)};
        // The timing flags keep the latency up to date for `fill` without a request each time. The
        // last one makes the 30 ms include the device's own delay.
        const int flags =
            PA_STREAM_INTERPOLATE_TIMING | PA_STREAM_AUTO_TIMING_UPDATE | PA_STREAM_ADJUST_LATENCY;
        if (pa_stream_connect_playback(stream_, nullptr, &buffer, pa_stream_flags_t(flags), nullptr,
                                       nullptr) < 0) {
            return fail(last_error());
        }
        connection_->wait([&] { return pa_stream_get_state(stream_) != PA_STREAM_CREATING; });
        if (pa_stream_get_state(stream_) != PA_STREAM_READY) return fail(last_error());
        // From here on a broken stream is reported to `callback_`. Before, `start` returns the
        // error itself.
        is_started_ = true;
        return {};
    }

  private:
    std::string last_error() const { return pa_strerror(pa_context_errno(connection_->context)); }

    static void on_state(pa_stream* stream, void* data) {
        auto& self = *static_cast<ServerStream*>(data);
        if (self.is_started_ && !PA_STREAM_IS_GOOD(pa_stream_get_state(stream))) {
            self.callback_.on_stream_error(StreamTrouble::Lost);
        }
        self.connection_->signal();
    }
    template <StreamTrouble trouble>
    static void on_trouble(pa_stream*, void* data) {
        static_cast<ServerStream*>(data)->callback_.on_stream_error(trouble);
    }
    // A suspended device takes a while to start, a null device up to two seconds. Until then it is unknown
    // when a sample will be heard, so it gets silence. Otherwise the playhead would have to jump back.
    void fill(std::span<uint8_t> bytes) {
        constexpr int max_silent = 100;  // calls, since some servers never report a latency
        pa_usec_t latency = 0;
        int is_negative = 0;
        const bool is_known = pa_stream_get_latency(stream_, &latency, &is_negative) == 0;
        // Counts over the stream's whole life and is never reset. From the 101st call without a
        // latency on, sound plays as if the latency were 0.
        if (!is_known && silent_++ < max_silent) {
            // Zero bytes are silence in the three formats of `formats`. They wouldn't be in U16,
            // whose middle is 32768.
            std::ranges::fill(bytes, uint8_t(0));
            return;
        }
        const int64_t now = steady_now();
        // The latency is in microseconds: 30000 means that the first frame is heard 30000000 ns
        // after `now`. A negative one counts as 0.
        callback_.fill(bytes, {now, now + (is_known && !is_negative ? int64_t(latency) * 1000 : 0)});
    }
    static void on_write(pa_stream* stream, size_t wanted, void* data) {
        auto& self = *static_cast<ServerStream*>(data);
        const size_t frame = pa_frame_size(&self.spec_);
        while (wanted >= frame) {
            void* bytes = nullptr;
            size_t size = wanted;
            // The library lends its own buffer, which may be smaller than asked for, hence the
            // loop.
            if (pa_stream_begin_write(stream, &bytes, &size) < 0) break;
            // Rounds down to whole frames. With 6 channels of floats a frame is 24 bytes, so 1000
            // bytes become 984, and the remaining 16 end the loop.
            size = std::min(size, wanted) / frame * frame;
            self.fill({static_cast<uint8_t*>(bytes), size});
            if (pa_stream_write(stream, bytes, size, nullptr, 0, PA_SEEK_RELATIVE) < 0) break;
            wanted -= size;
        }
    }

    std::unique_ptr<Connection> connection_;
    OutputCallback& callback_;
    pa_sample_spec spec_;
    pa_stream* stream_ = nullptr;
    bool is_started_ = false;
    int silent_ = 0;
};

class SoundServer : public OutputDevice {
  public:
    AudioAnswer<DeviceFormat> find() override {
        const auto connection = TRY(Connection::open());
        const Connection::Locked locked(*connection);
        Answer answer = {*connection};
        // The result can be ignored, since `device` stays empty without an answer.
        finish(*connection,
               pa_context_get_sink_info_by_name(connection->context, "@DEFAULT_SINK@", take_sink, &answer));
        if (!answer.device) return fail(no_device);
        return *std::move(answer.device);
    }
    AudioAnswer<std::unique_ptr<OutputStream>> open(const DeviceFormat& format,
                                                    OutputCallback& callback) override {
        // The stream keeps a reference to `callback`, which must outlive it.
        auto stream = std::make_unique<ServerStream>(TRY(Connection::open()), format, callback);
        TRY(stream->start());
        return stream;
    }
};

}  // namespace

// A refusal counts as an answer, so false means silence. It can block for the three seconds of
// `patience`.
bool does_sound_server_answer() {
    Connection connection;
    const Connection::Locked locked(connection);
    return connection.connect();
}

OutputDevice& sound_server() {
    static SoundServer server;
    return server;
}

}  // namespace app
