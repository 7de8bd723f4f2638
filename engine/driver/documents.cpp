// Requests about whole documents.
#include "driver/requests.h"
#include "stage-doc/check/check.h"
#include "stage-doc/records/digest.h"

namespace stage::driver {
namespace {

// The old session and folder are replaced only once the new session exists, so a failure leaves
// them as they were. Issues in the document do not make the request fail; they are part of the
// answer.
Answer begin_session(Driver& driver, const Project& project, std::filesystem::path folder = ".") {
    auto session = new_edit_session(project, *driver.registry);
    if (!session) return fail(error_of(session.error()));
    driver.session = *std::move(session);
    driver.folder = std::move(folder);
    return JsonValue::Object{
        {"revision", driver.session.revision},
        {"issues", issues_to_json(check_document(driver.session.document(), *driver.registry))}};
}

// For documents that may have failed to load: the error becomes the answer and the current session
// stays.
Answer begin_session(Driver& driver, const Result<Project, LoadError>& project,
                     std::filesystem::path folder = ".") {
    if (!project) return fail(error_of(project.error()));
    return begin_session(driver, *project, std::move(folder));
}

}  // namespace

Answer new_document(Driver& driver, const Request&) {
    Project project;
    project.width = 1920;
    project.height = 1080;
    return begin_session(driver, project);
}

Answer open_document(Driver& driver, const Request& request) {
    const std::string file = TRY(request.text("file"));
    // The folder is made absolute here, so a later change of the working directory does not move
    // it.
    return begin_session(driver, load_document(file, *driver.registry),
                         std::filesystem::absolute(file).parent_path());
}

// Text has no place on disk, so the folder becomes the working directory.
Answer load_text(Driver& driver, const Request& request) {
    return begin_session(driver, parse_document(TRY(request.text("text")), *driver.registry));
}

Answer document_text(Driver& driver, const Request&) {
    auto text = serialize_document(driver.session.document(), *driver.registry);
    if (!text) return fail(error_of(text.error()));
    return *std::move(text);
}

// Answers with the file name. The session's folder stays what it was, even if the file goes
// elsewhere.
Answer save_document_to(Driver& driver, const Request& request) {
    std::string file = TRY(request.text("file"));
    auto saved = save_document(file, driver.session.document(), *driver.registry);
    if (!saved) return fail(error_of(saved.error()));
    return file;
}

Answer document_digest(Driver& driver, const Request&) {
    auto digest = hash_project_json(driver.session.document());
    if (!digest) return fail(error_of(digest.error()));
    return digest_hex(*digest);
}

// Checks the document as it is now, edits included, and answers in the form used when a session
// begins.
Answer check_issues(Driver& driver, const Request&) {
    Issues issues = check_document(driver.session.document(), *driver.registry);
    return JsonValue::Object{{"issues", issues_to_json(issues)}};
}

}  // namespace stage::driver
