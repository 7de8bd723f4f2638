/*
 * Collects what is wrong with a film into one list of JSON findings, each with example commands
 * and a hint. check_film runs its passes over a single snapshot: the document's rules, the files
 * on disk, the engine and the shaders. The file pass blanks missing files in a working copy. The
 * engine pass reads that copy and drops findings equal to those of the document pass. stage_check
 * returns the list page by page, while stage_edit_reply_text puts the counts and the first three
 * findings into the reply to an edit.
 */
#include "stage_mcp/tools/check.h"

#include <algorithm>

#include "files/project_files.h"
#include "stage-doc/check/check.h"
#include "stage-engine/support/support.h"
#include "stage-kinds/registry.h"
#include "stage_mcp/film_fonts.h"
#include "stage_mcp/shaders.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/arguments.h"
#include "stage_mcp/tools/check_fixes.h"
#include "stage_mcp/tools/read.h"
#include "stage_session/film_files.h"
#include "stage_session/reply.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

using Object = JsonValue::Object;
using Array = JsonValue::Array;

Object with_fix(Object finding, ExampleFix fix) {
    finding["example"] = std::move(fix.commands);
    finding["hint"] = fix.hint;
    return finding;
}

void add_issues(Array& findings, const Issues& issues, std::string_view source, const Project& project) {
    for (const Issue& issue : issues) {
        Object finding = *issue_to_json(issue).get<Object>();
        finding["source"] = source;
        findings.push_back(with_fix(std::move(finding), fix_of_issue(issue, project)));
    }
}

// ---- Files

// Looks for the film's files. Missing ones are removed from `copy`, so that the engine doesn't report them a
// second time.
void check_files(Array& findings, const fs::path& projects, const Project& project, Project& copy) {
    // `more` brings the keys that depend on the kind of file, such as target and family. The keys
    // that file findings have in common are set here.
    auto add = [&](std::string_view prop, const std::string& path, const ToolError& error,
                   std::string message, Object more, ExampleFix fix) {
        more["source"] = "asset";
        more["severity"] = "error";
        more["prop"] = prop;
        more["path"] = path;
        more["code"] = error.detail("code");
        more["message"] = std::move(message);
        findings.push_back(with_fix(std::move(more), std::move(fix)));
    };
    auto told = [](const std::string& path, const ToolError& error) {
        return path + ": " + std::string(error.detail("message"));
    };
    for (size_t i = 0; i < project.media.size(); ++i) {
        const DocMedia& media = project.media[i];
        auto found = resolve_project_asset_path(projects, media.path, asset_kind(media.kind));
        if (found) continue;
        add("path", media.path, found.error(), told(media.path, found.error()),
            {{"target", media.id}, {"family", nullptr}}, fix_of_media(media));
        // The index fits both lists because `copy` starts out equal to `project`. The "." is the
        // mark that names_no_file looks for.
        copy.media[i].path = ".";
    }
    for (size_t i = 0; i < project.fonts.size(); ++i) {
        const DocFont& font = project.fonts[i];
        auto found = resolve_project_asset_path(projects, font.path, AssetKind::Font);
        if (found) continue;
        add("fonts", font.path, found.error(), told(font.path, found.error()),
            {{"target", nullptr}, {"family", font.family}}, fix_of_font(font));
        copy.fonts[i].path = ".";
    }
    if (!project.soundtrack) return;
    auto found = resolve_project_asset_path(projects, *project.soundtrack, AssetKind::Audio);
    if (found) return;
    // A soundtrack has no id or family, so no extra keys are passed, and its message is a fixed
    // one instead of the resolver's.
    add("soundtrack", *project.soundtrack, found.error(), *project.soundtrack + ": 배경음을 열 수 없습니다",
        {}, fix_of_soundtrack());
    copy.soundtrack.reset();
}

// ---- The engine

// Finds the first text that can't be set, and its layer.
std::optional<Issue> check_texts(const Project& project, const fs::path& folder) {
    // No layer can be judged without the fonts, so a failure to load them is returned as the one
    // issue, without a target.
    const auto fonts = film_fonts(project.fonts, folder);
    if (!fonts) return Issue{Severity::Error, {}, {}, fmt_engine_error(fonts.error())};
    for (const DocArtboard& artboard : project.artboards) {
        for (const LayerPtr& layer : artboard.layers) {
            // Layers are prepared one at a time, as a span of one, so that an error can be tied to
            // the id of its layer.
            if (const auto set = prepare_text_layer(**fonts, {&layer, 1}); !set) {
                return Issue{Severity::Error, layer->id, {}, fmt_engine_error(set.error())};
            }
        }
    }
    return {};
}

// Empty lists count as naming no file, since all_of holds for them. A film with two missing
// pictures, no fonts and no soundtrack gives true as well, because check_files has turned both
// paths into ".".
bool names_no_file(const Project& project) {
    auto is_none = [](const auto& file) { return file.path == "."; };
    return !project.soundtrack && std::ranges::all_of(project.media, is_none) &&
           std::ranges::all_of(project.fonts, is_none);
}

// Finds problems that only the engine notices, except for missing files.
Issues check_engine(const DocVersion& version, const fs::path& projects, Issues known,
                    const PartKindRegistry& registry) {
    const Project& project = version.project;
    const fs::path folder = names_no_file(project) ? "." : projects;
    Issues issues = check_document(project, registry);
    // Taken before the unsupported features are appended, so only errors of the document itself
    // keep check_texts from running.
    const bool is_sound =
        std::ranges::none_of(issues, [](const Issue& i) { return i.severity == Severity::Error; });
    std::ranges::move(list_unsupported_features(version, folder), std::back_inserter(issues));
    if (is_sound && std::ranges::find(issues, "fonts", &Issue::prop) == issues.end()) {
        if (auto issue = check_texts(project, folder)) issues.push_back(*std::move(issue));
    }
    // Each known issue cancels one equal issue and is then used up: with one known and two equal
    // new ones, the second stays unless its prop is "path" or "fonts". Those two props are dropped
    // even when unknown, because check_files reports files itself. `known` is captured by
    // reference, so what has been used up is remembered through the whole pass.
    std::erase_if(issues, [&](const Issue& issue) {
        auto same = std::ranges::find(known, issue);
        if (same == known.end()) return issue.prop == "path" || issue.prop == "fonts";
        known.erase(same);
        return true;
    });
    return issues;
}

// The result of find is dereferenced unchecked, so each finding needs a severity before the list
// is partitioned.
bool is_error(const JsonValue& finding) {
    return *finding.find("severity") == JsonValue("error");
}

// Everything that is wrong with the open film: its document, its files, and what the engine can't draw.
struct FilmCheck {
    Array issues;  // errors first, each with an example of how to fix it
    // Whatever isn't an error counts as a warning, so the two add up to issues.size().
    uint64_t errors = 0, warnings = 0;
};
FilmCheck check_film(App& app, const DocumentSnapshot& snapshot) {
    const Project& project = snapshot.document();
    FilmCheck check;
    auto registry = part_kind_registry();
    if (!registry) return check;  // without it there is no film either
    const Issues issues = check_document(project, **registry);
    add_issues(check.issues, issues, "document", project);
    // The snapshot must stay as it is, so paths are blanked in this copy. Only check_engine reads
    // it afterwards; fixes are still looked up in the untouched project.
    DocVersion copy = *snapshot.version;
    check_files(check.issues, snapshot.projects, project, copy.project);
    add_issues(check.issues, check_engine(copy, snapshot.projects, issues, **registry), "engine", project);
    add_issues(check.issues, find_wrong_shaders(app, project), "engine", project);
    // Being stable, this keeps the order of the passes among the errors and among the rest. That
    // order decides which findings an edit's reply shows, as it takes only the first three.
    std::ranges::stable_partition(check.issues, is_error);
    check.errors = std::ranges::count_if(check.issues, is_error);
    check.warnings = check.issues.size() - check.errors;
    return check;
}

// Both ends are clamped to the list: of 5 issues, 4 to 10 gives one and 8 to 10 gives none.
// `begin` must not be greater than `end`.
Array page_of(const Array& issues, uint64_t begin, uint64_t end) {
    return {issues.begin() + std::min<uint64_t>(begin, issues.size()),
            issues.begin() + std::min<uint64_t>(end, issues.size())};
}

ToolResult<JsonValue> stage_check(ToolCall& call) {
    const Paging paging = TRY(read_paging(call.args));
    const SnapshotPtr snapshot = call.session.snapshot();
    // The film is checked again for each page, and the error and warning counts cover the whole
    // list, not just the page.
    const FilmCheck check = check_film(call.app, *snapshot);
    return with_reply_header({{"issues", page_of(check.issues, paging.offset, paging.end())},
                              {"errors", check.errors},
                              {"warnings", check.warnings},
                              {"next_offset", next_offset(paging.end(), check.issues.size())}},
                             *snapshot);
}

}  // namespace

std::string stage_edit_reply_text(App& app, const StageSession& session, std::string text, bool alone) {
    auto reply = parse_json(text);
    const SnapshotPtr snapshot = session.snapshot();
    // Text that doesn't parse or has no matching revision goes back untouched. Otherwise the
    // findings could describe a different film from the one this edit left.
    if (!reply || whole_number(reply->find("revision")) != snapshot->revision) return text;
    Object& object = *reply->get<Object>();
    if (alone) {
        const JsonValue* changes = object.get("changes");
        const Array* list = changes ? changes->get<Array>() : nullptr;
        // The new object is complete before the assignment drops the old one, so `list` is still
        // valid when its size is read. Without a list the count is null, not 0.
        object = {{"revision", snapshot->revision},
                  {"applied", true},
                  {"scene_count", snapshot->document().scenes.size()},
                  {"duration", film_duration(snapshot->document())},
                  {"change_count", list ? JsonValue(list->size()) : JsonValue()}};
    }
    const FilmCheck check = check_film(app, *snapshot);
    object["check"] = Object{
        {"errors", check.errors}, {"warnings", check.warnings}, {"issues", page_of(check.issues, 0, 3)}};
    std::string checked = json_text(*reply);
    // A reply over the limit falls back to the whole original text, even with `alone`. One of
    // exactly max_reply_bytes still passes.
    return checked.size() <= max_reply_bytes ? checked : text;
}

namespace {

constexpr ToolRow rows[] = {
    {.name = "stage_check", .run = stage_check, .too_long = TooLong::NextPage, .cuts_labels = true},
};

}  // namespace

// The span refers to the array without copying it, which works because `rows` has static storage.
const std::span<const ToolRow> stage_check_tools = rows;

}  // namespace app
