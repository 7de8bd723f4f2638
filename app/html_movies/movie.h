// The transparent film of a component.
#pragma once

#include "html_movies/render.h"

namespace app {

// Called after each frame with how many are written; its failure ends the film.
using FrameProgress = std::function<HtmlResult<void>(uint32_t frames)>;

// Draws all frames of the render's component into a new file and looks whether they are in it.
HtmlResult<void> write_html_movie(const HtmlRender& render, const std::filesystem::path& path,
                                  const FrameProgress& progress);

// The film that is shown while the film around it is edited, and the record beside it. With motion blur it is
// a draft: the final one is made for an export. Gives its path in the film's folder.
HtmlResult<std::string> render_html_movie(App& app, const std::filesystem::path& projects,
                                          const std::string& id, const Component& component,
                                          const FrameProgress& progress);

// A draft may be drawn again for an export only as it was when a person last applied it: agents can change
// files too.
HtmlResult<std::filesystem::path> html_approvals_folder();
std::string component_digest(const Component& component);

}  // namespace app
