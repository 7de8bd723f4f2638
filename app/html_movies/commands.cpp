#include "html_movies/commands.h"

#include "html_movies/movie.h"
#include "html_movies/particles.h"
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

struct ParticleArgs {
    std::string kind;
};
constexpr JsonMember particle_members[] = {json_member<&ParticleArgs::kind>("kind", Required)};
constexpr JsonRecord particle_record = {"ParticleArgs", particle_members};

}  // namespace app
template <>
constexpr stage::JsonForm<app::HtmlRenderArgs> stage::json_form<app::HtmlRenderArgs> =
    record_form<app::HtmlRenderArgs>(app::html_render_record);
template <>
constexpr stage::JsonForm<app::ParticleArgs> stage::json_form<app::ParticleArgs> =
    record_form<app::ParticleArgs>(app::particle_record);

namespace app {
namespace {

// The films of the session, and of no other place.
Answer<std::filesystem::path> projects_of(Caller& caller) {
    const auto session = caller.find<StageSession>();
    if (!session) return fail(Refusal("HTML 원본이 없습니다"));
    return session->projects();
}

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

const std::span<const CommandRow> html_movie_commands = rows;

}  // namespace app
