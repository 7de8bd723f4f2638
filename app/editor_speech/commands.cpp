#include "editor_speech/commands.h"

#include <cmath>

#include "agents/providers.h"
#include "base/json/fault.h"
#include "editor_speech/model.h"
#include "editor_speech/transcribe.h"
#include "media/cache.h"
#include "media/library.h"
#include "stage_session/session.h"
#include "stage_studio/media_source.h"
#include "system/markers.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

struct StageSpeechArgs {
    uint64_t revision = 0;
    std::string media;
    double start = 0, duration = 0;
};
constexpr JsonMember stage_speech_members[] = {json_member<&StageSpeechArgs::revision>("revision", Required),
                                               json_member<&StageSpeechArgs::media>("media", Required),
                                               json_member<&StageSpeechArgs::start>("start", Required),
                                               json_member<&StageSpeechArgs::duration>("duration", Required)};
constexpr JsonRecord stage_speech_record = {"StageSpeechArgs", stage_speech_members};
constexpr const JsonRecord& json_record(StageSpeechArgs*) {
    return stage_speech_record;
}

struct EditorSpeechArgs {
    std::string id;
    bool hear_words = false;
};
constexpr JsonMember editor_speech_members[] = {
    json_member<&EditorSpeechArgs::id>("id", Required),
    json_member<&EditorSpeechArgs::hear_words>("hearWords", Required)};
constexpr JsonRecord editor_speech_record = {"EditorSpeechArgs", editor_speech_members};
constexpr const JsonRecord& json_record(EditorSpeechArgs*) {
    return editor_speech_record;
}

constexpr JsonMember word_members[] = {json_member<&SpeechWord::end>("end", Required),
                                       json_member<&SpeechWord::start>("start", Required),
                                       json_member<&SpeechWord::text>("text", Required)};
constexpr JsonRecord word_record = {"SpeechWord", word_members};
constexpr const JsonRecord& json_record(SpeechWord*) {
    return word_record;
}

struct ToolsStatus {
    std::optional<std::string> ffmpeg;
    bool ffmpeg_sidecar = false;
    std::optional<std::string> yt_dlp, whisper, claude_cli, gemini_cli, codex_cli;
    bool model = false;
    std::string model_path;
    bool api_key = false, embed = false, textvec = false;
};
constexpr JsonMember tools_members[] = {
    json_member<&ToolsStatus::ffmpeg>("ffmpeg", Required),
    json_member<&ToolsStatus::ffmpeg_sidecar>("ffmpeg_sidecar", Required),
    json_member<&ToolsStatus::yt_dlp>("yt_dlp", Required),
    json_member<&ToolsStatus::whisper>("whisper", Required),
    json_member<&ToolsStatus::claude_cli>("claude_cli", Required),
    json_member<&ToolsStatus::gemini_cli>("gemini_cli", Required),
    json_member<&ToolsStatus::codex_cli>("codex_cli", Required),
    json_member<&ToolsStatus::model>("model", Required),
    json_member<&ToolsStatus::model_path>("model_path", Required),
    json_member<&ToolsStatus::api_key>("api_key", Required),
    json_member<&ToolsStatus::embed>("embed", Required),
    json_member<&ToolsStatus::textvec>("textvec", Required),
};
constexpr JsonRecord tools_record = {"VideoToolsStatus", tools_members};
constexpr const JsonRecord& json_record(ToolsStatus*) {
    return tools_record;
}

constexpr JsonMember transcript_members[] = {json_member<&SpeechTranscript::pauses>("pauses", Required),
                                             json_member<&SpeechTranscript::seconds>("seconds", Required),
                                             json_member<&SpeechTranscript::words>("words", Required)};
constexpr JsonRecord transcript_record = {"SpeechTranscript", transcript_members};
constexpr const JsonRecord& json_record(SpeechTranscript*) {
    return transcript_record;
}

namespace {

// ---- The film's media

Answer<SpeechTranscript> stage_speech(Caller& caller, const StageSpeechArgs& args) {
    const auto check_revision = [&]() -> Answer<void> {
        const auto session = caller.find<StageSession>();
        if (session && session->snapshot()->revision == args.revision) return {};
        return fail(Refusal("분석 중 프로젝트가 바뀌었습니다. 다시 시도하세요."));
    };
    TRY(check_revision());
    // Pages ask for stretches of 120 s, and may round up.
    const bool fits = std::isfinite(args.start) && args.start >= 0 && args.duration > 0 &&
                      args.duration <= 122.000001 && args.start + args.duration <= 86400.000001;
    if (!fits) return fail(Refusal("분석 구간을 확인하세요."));
    const MediaSource source = TRY(resolve_media_source(caller, args.media));
    if (source.kind == MediaKind::Image) return fail(Refusal("영상 또는 오디오를 선택하세요."));
    TRY(check_revision());
    SpeechTranscript transcript = TRY(transcribe_media(source.path, SoundRange{args.start, args.duration}));
    TRY(check_revision());
    return transcript;
}

// ---- The timeline's media

std::string text_of(const SpeechTranscript& transcript) {
    JsonWriter out;
    write_record(transcript_record, out, &transcript);
    return out.take();
}

Answer<JsonText> editor_speech(Caller&, const EditorSpeechArgs& args) {
    const EditorMediaEntry entry = TRY(load_editor_media(args.id));
    if (entry.missing || !entry.has_audio) return fail(Refusal("소리가 없는 미디어예요"));
    const MediaJobPtr job = lookup_media_cache_job(args.id);
    if (!job) return fail(Refusal("미디어를 찾지 못했어요"));
    const auto make = [&]() -> Result<MadeBytes, std::string> {
        return text_of(TRY(args.hear_words ? transcribe_media(entry.path) : measure_pauses(entry.path)));
    };
    const std::string text =
        TRY(read_or_make(job->cache, TRY(editor_cache_dir()), args.hear_words ? "speech2" : "quiet", make));
    if (const auto read = parse_json(text); !read) {
        return fail(Refusal(message_at(read.error().message, json_place(text, read.error().end))));
    }
    return JsonText{text};
}

// ---- What hearing needs

std::optional<std::string> text_of(const std::optional<fs::path>& path) {
    return path ? std::optional(path->string()) : std::nullopt;
}

Answer<ToolsStatus> video_tools_status(Caller&) {
    const fs::path model = TRY(whisper_model_path());
    std::error_code error;
    // Pictures and texts can't be compared yet, so the tools for that are never ready.
    return ToolsStatus{.ffmpeg = text_of(find_ffmpeg()),
                       .ffmpeg_sidecar = find_shipped_ffmpeg().has_value(),
                       .yt_dlp = text_of(find_tool_in_search_path({"yt-dlp"})),
                       .whisper = text_of(find_speech_recogniser()),
                       .claude_cli = text_of(find_agent_cli("claude")),
                       .gemini_cli = text_of(find_agent_cli("gemini")),
                       .codex_cli = text_of(find_agent_cli("codex")),
                       .model = fs::exists(model, error),
                       .model_path = model,
                       .api_key = has_marker("anthropic_api_key.saved")};
}

Answer<void> video_model_download(Caller& caller) {
    TRY(download_speech_model(caller.app));
    return {};
}

constexpr CommandRow rows[] = {
    row<stage_speech>("stage_speech"),
    row<editor_speech>("editor_speech"),
    row<video_model_download>("video_model_download"),
    row<video_tools_status>("video_tools_status"),
};

}  // namespace

const std::span<const CommandRow> speech_commands = rows;

}  // namespace app
