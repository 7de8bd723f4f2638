/*
 * Gathers the texts of the videos that a server selects, has a model sort them into topics and
 * write notes, and stores the result here and at the back end. Data flows one way: server
 * definition, chunks and terms, topics and names, notes, upload. The first failing step ends the
 * build and its error is returned. Progress is sent as events along the way, which carry the slug
 * so that a listener can tell builds apart.
 */
#include "video_chat/knowledge/build.h"

#include <algorithm>
#include <set>

#include "backend/servers.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_chat/knowledge/server.h"
#include "video_chat/knowledge/store.h"
#include "video_chat/knowledge/writer.h"
#include "video_store/library/job_list.h"
#include "video_text/chunk_document.h"
#include "video_text/hidden_names.h"
#include "video_text/selection.h"
#include "video_tools/python/text_vectors.h"

namespace app {

using namespace stage;

namespace {

// Without a ratio the event has a null, for steps whose progress isn't measured.
void tell(App& app, const std::string& slug, std::string_view label, JsonValue ratio = nullptr) {
    app.events.emit("mcp-knowledge", json_text(JsonValue::Object{
                                         {"slug", slug}, {"label", label}, {"ratio", std::move(ratio)}}));
}

VideoAnswer<JsonValue> find_own_server(App& app, const std::string& slug) {
    const JsonValue answer = TRY(call_backend_json(app, "GET", "/v1/video-mcp/servers"));
    const JsonValue::Array& servers = list_at(answer, {"servers"});
    // otherwise a question would take the new notes for those of an earlier server
    TRY(keep_mcp_servers(servers));
    for (const JsonValue& server : servers) {
        // A slug that fails the check matches no server, so it gets the same error as an unknown
        // one.
        if (check_mcp_slug(slug) && text_at(server, {"slug"}) == slug) return server;
    }
    return fail(std::string("없는 MCP 예요"));
}

// Finished enrichment isn't enough: there must also be a vector count or a local time above zero.
bool can_be_searched(const VideoJobEntry& video) {
    return video.enrich_state == "done" && (video.vector_count > 0 || video.local_at > 0);
}

void add_video(ServerMaterial& material, const VideoJobEntry& video, const VideoChunkDocument& document) {
    ++material.videos;
    auto& channels = material.channels;
    if (!video.channel.empty() && std::ranges::find(channels, video.channel) == channels.end())
        channels.push_back(video.channel);
    for (const VideoChunk& chunk : document.chunks) {
        if (is_all_white_space(chunk.text)) continue;
        // Terms are kept apart because they go to the glossary without being sorted into topics.
        auto& list = chunk.kind == "term" ? material.terms : material.chunks;
        list.push_back({fill("{}:{}", video.id, chunk.id), chunk.kind, chunk.label, chunk.text});
    }
}

// Also hides names that were found while sorting topics, and those that the owner chose.
VideoAnswer<HiddenNameFilter> hide_names(const ServerMaterial& material,
                                         const std::vector<std::string>& names) {
    Database database = TRY(open_main_db());
    // New names must be stored before the filter is compiled from the stored ones, or this build's
    // notes would still show them.
    TRY(add_hidden_names(database, names, "auto"));
    TRY(add_hidden_names(database, server_hidden_names(material.server), "mcp"));
    return compile_hidden_name_filter(TRY(load_hidden_names(database)));
}

// Models mention names even when they are told not to.
void scrub_notes(std::vector<KnowledgeNote>& notes, const HiddenNameFilter& filter) {
    for (KnowledgeNote& note : notes) {
        for (std::string* text : {&note.title, &note.about, &note.body})
            *text = scrub_hidden_names(filter, *text);
        for (NoteQuestion& question : note.questions) question.q = scrub_hidden_names(filter, question.q);
    }
}

struct WrittenKnowledge {
    std::vector<std::string> names;
    std::vector<KnowledgeNote> notes;
};
VideoAnswer<WrittenKnowledge> write_knowledge(App& app, const std::string& slug,
                                              const ServerMaterial& material) {
    const AiClient client = TRY(new_library_client(app));
    tell(app, slug,
         fill("영상 {}개 · 조각 {}개를 주제로 나누는 중", material.videos, material.chunks.size()));
    TopicSplit split = TRY(split_into_topics(client, material));
    const HiddenNameFilter filter = TRY(hide_names(material, split.names));
    // split_into_topics fails rather than return no topics, so this divides by at least 1. With 12
    // topics and 3 begun, the ratio is 0.25.
    const auto starting = [&](size_t begun) {
        tell(app, slug, fill("노트 {}개 가운데 {}개 씀", split.topics.size(), begun),
             double(begun) / double(split.topics.size()));
    };
    std::vector<KnowledgeNote> notes =
        TRY(write_notes(client, material, split.topics, filter.own_names, starting));
    tell(app, slug, "관점을 쓰는 중");
    // The perspective is written from the finished topic notes but placed before them.
    notes.insert(notes.begin(), TRY(write_perspective(client, material, notes)));
    std::ranges::move(glossary_notes(material.terms), std::back_inserter(notes));
    // Runs last so that the perspective and the glossary are scrubbed too.
    scrub_notes(notes, filter);
    return WrittenKnowledge{std::move(split.names), std::move(notes)};
}

VideoAnswer<JsonValue> upload_knowledge(App& app, const std::string& slug, uint64_t videos,
                                        const WrittenKnowledge& knowledge) {
    // The request takes a JsonValue, so the records are written as text and parsed again.
    JsonWriter notes;
    write_json(notes, knowledge.notes);
    return call_backend_json(
        app, "PUT", fill("/v1/video-mcp/servers/{}/knowledge", slug),
        JsonValue::Object{{"videos", videos},
                          {"names", JsonValue::Array(knowledge.names.begin(), knowledge.names.end())},
                          {"notes", parse_json(notes.take()).value()}});
}

}  // namespace

VideoAnswer<ServerMaterial> collect_server_material(JsonValue server) {
    ServerMaterial material{std::move(server)};
    Database database = TRY(open_main_db());
    std::set<std::string> titles;
    for (const VideoJobEntry& video : TRY(query_video_job_list(database))) {
        // Checked before the title is recorded, so that a video that isn't used here can't keep
        // out another with the same title.
        if (!can_be_searched(video) || !mcp_server_selects_video(material.server, video)) continue;
        // Untitled videos aren't compared, or only the first of them would be used.
        if (!video.title.empty() && !titles.insert(video.title).second) continue;
        if (const auto document = build_video_chunks(database, video.id))
            add_video(material, video, *document);
    }
    return material;
}

VideoAnswer<JsonValue> build_mcp_knowledge(App& app, const std::string& slug) {
    tell(app, slug, "묶인 영상을 모으는 중");
    const ServerMaterial material = TRY(collect_server_material(TRY(find_own_server(app, slug))));
    // Terms alone aren't enough, because topics are made from chunks.
    if (material.chunks.empty()) {
        return fail(
            std::string("묶인 영상에 정리된 내용이 없어요. 영상을 정리하고 검색에 올린 뒤 다시 해 주세요"));
    }
    const WrittenKnowledge knowledge = TRY(write_knowledge(app, slug, material));
    // Storing makes vectors, so it is skipped without the tool, and the notes then go to the back
    // end only.
    if (text_vector_tool_ready()) {
        tell(app, slug, "이 PC 에 지식을 넣는 중");
        TRY(store_local_knowledge(slug, knowledge.notes));
    }
    tell(app, slug, "서버에 올리는 중");
    JsonValue answer = TRY(upload_knowledge(app, slug, material.videos, knowledge));
    tell(app, slug, "");
    return answer;
}

}  // namespace app
