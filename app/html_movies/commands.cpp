#include "html_movies/commands.h"

#include "html_movies/movie.h"
#include "html_movies/particles.h"
#include "stage_session/errors.h"
#include "stage_session/session.h"

namespace app {

using namespace stage;

struct HtmlRenderArgs {
    std::string id;
    Component source;
    ChannelId progress;
};
constexpr JsonMember html_render_members[] = {json_member<&HtmlRenderArgs::id>("id", Required),
                                              json_member<&HtmlRenderArgs::source>("source", Required),
                                              json_member<&HtmlRenderArgs::progress>("progress", Required)};
constexpr JsonRecord html_render_record = {"HtmlRenderArgs", html_render_members};
constexpr const JsonRecord& json_record(HtmlRenderArgs*) {
    return html_render_record;
}

struct ParticleArgs {
    std::string kind;
};
constexpr JsonMember particle_members[] = {json_member<&ParticleArgs::kind>("kind", Required)};
constexpr JsonRecord particle_record = {"ParticleArgs", particle_members};
constexpr const JsonRecord& json_record(ParticleArgs*) {
    return particle_record;
}

namespace {

Answer<std::string> stage_html_render(Caller& caller, const HtmlRenderArgs& args) {
    TRY(validate_html_component(args.source));
    if (!is_component_id(args.id)) return fail(Refusal("컴포넌트 ID 오류"));
    const auto tell = [&](uint32_t frames) {
        caller.app.events.send(caller.channel(args.progress), std::to_string(frames));
        return HtmlResult<void>();
    };
    return TRY(render_html_movie(caller.app, TRY(projects_of(caller)), args.id, args.source, tell));
}

Answer<JsonText> stage_html_source(Caller& caller, const HtmlIdArgs& args) {
    return JsonText{write_html_component_json(TRY(load_html_component(TRY(projects_of(caller)), args.id)))};
}

Answer<PageBytes> stage_html_particles(Caller&, const ParticleArgs& args) {
    return PageBytes{.head = TRY(particle_samples(args.kind))};
}

constexpr CommandRow rows[] = {
    row<stage_html_render>("stage_html_render"),
    row<stage_html_source>("stage_html_source", Thread::Main),
    row<stage_html_particles>("stage_html_particles", Thread::Worker, pages | render_window),
};

}  // namespace

HtmlResult<std::filesystem::path> projects_of(const Caller& caller) {
    if (const auto session = caller.find<StageSession>()) return session->projects();
    return fail(no_session_error().text());
}

const std::span<const CommandRow> html_movie_commands = rows;

}  // namespace app
