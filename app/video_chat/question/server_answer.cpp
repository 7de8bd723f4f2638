/*
 * Answers a question to one server, from its notes or from the texts of its videos. The server's
 * hidden names are added to the filter first, so both ways scrub them too. Notes win as soon as
 * one of them is about a topic; otherwise the search is limited to the videos that the server
 * selects and guided by its prompt.
 */
#include "video_chat/question/server_answer.h"

#include <algorithm>

#include "base/json/member.h"
#include "video_chat/knowledge/server.h"
#include "video_chat/question/chunk_answer.h"
#include "video_chat/question/note_answer.h"
#include "video_store/library/job_list.h"
#include "video_text/selection.h"

namespace app {

using namespace stage;

namespace {

VideoAnswer<std::set<std::string>> selected_job_ids(const JsonValue& server) {
    Database database = TRY(open_main_db());
    std::set<std::string> ids;
    for (const VideoJobEntry& video : TRY(query_video_job_list(database))) {
        if (mcp_server_selects_video(server, video)) ids.insert(video.id);
    }
    return ids;
}

}  // namespace

VideoAnswer<ChatReply> answer_from_server(ChatQuestion question, const JsonValue& server) {
    // The names are moved out, so the filter must not be used until it is compiled again from the
    // joined list.
    std::vector<std::string> names = std::move(question.hidden_names.names);
    for (std::string& name : server_hidden_names(server)) {
        if (std::ranges::find(names, name) == names.end()) names.push_back(std::move(name));
    }
    question.hidden_names = compile_hidden_name_filter(std::move(names));
    auto notes = TRY(get_server_notes(question.app, std::string(text_at(server, {"slug"}))));
    const auto is_topic = [](const StoredKnowledgeNote& stored) { return stored.note.kind == "note"; };
    // One such note is enough, and then the notes of other kinds are passed along as well. This
    // check keeps the precondition of answer_from_knowledge.
    if (std::ranges::any_of(notes, is_topic))
        return answer_from_knowledge(question, server, std::move(notes));
    std::set<std::string> videos = TRY(selected_job_ids(server));
    return answer_from_chunks(
        question, {.guidance = std::string(text_at(server, {"prompt"})), .job_filter = std::move(videos)});
}

}  // namespace app
