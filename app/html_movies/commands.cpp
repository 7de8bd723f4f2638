/*
 * Lets the page render an HTML component to a movie, read a stored one and fetch particle samples.
 * The first two work in the project folder of the caller's open session and are refused without
 * one; the particles need no session.
 */
#include "html_movies/commands.h"

#include "html_movies/movie.h"
#include "html_movies/particles.h"
#include "stage_session/errors.h"
#include "stage_session/session.h"

namespace app {

using namespace stage;

namespace {

// The component comes from the page and not from a file, so it's validated here, before any
// rendering starts.
Answer<std::string> stage_html_render(Caller& caller, const std::string& id, const Component& source,
                                      ChannelId progress) {
    TRY(validate_html_component(source));
    if (!is_component_id(id)) return fail(Refusal("컴포넌트 ID 오류"));
    // Sends the number of frames as text and always returns success, so reporting progress doesn't
    // stop the rendering.
    const auto tell = [&](uint32_t frames) {
        caller.app.events.send(caller.channel(progress), std::to_string(frames));
        return HtmlResult<void>();
    };
    return TRY(render_html_movie(caller.app, TRY(projects_of(caller)), id, source, tell));
}

// The file is parsed, validated and written anew, so the page gets JSON in this program's form and
// not the file's own text.
Answer<JsonText> stage_html_source(Caller& caller, const std::string& id) {
    return JsonText{write_html_component_json(TRY(load_html_component(TRY(projects_of(caller)), id)))};
}

Answer<PageBytes> stage_html_particles(Caller&, const std::string& kind) {
    auto samples = TRY(particle_samples(kind));
    return PageBytes{.head = std::move(samples)};
}

// The names belong to the parameters behind `Caller`, in the same order, so a change to a
// signature needs one here as well.
constexpr CommandRow rows[] = {
    row<stage_html_render, "id", "source", "progress">("stage_html_render"),
    row<stage_html_source, "id">("stage_html_source", Thread::Main),
    row<stage_html_particles, "kind">("stage_html_particles", Thread::Worker, pages | render_window),
};

}  // namespace

HtmlResult<std::filesystem::path> projects_of(const Caller& caller) {
    if (const auto session = caller.find<StageSession>()) return session->projects();
    return fail(no_session_error().text());
}

const std::span<const CommandRow> html_movie_commands = rows;

}  // namespace app
