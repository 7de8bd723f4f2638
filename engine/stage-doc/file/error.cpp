/*
 * Turns load errors and save errors into Korean sentences for people, and load errors also into
 * JSON objects for programs. Each conversion picks its branch by the type held in the variant, so
 * a new kind of load error needs a branch in both the sentence and the JSON. The last two
 * functions work at the other end: they build errors from faults of the JSON scanner and reader,
 * turning the offset where reading stopped into a line and a column.
 */
#include "base/match.h"
#include "base/message.h"
#include "stage-doc/file/file.h"

namespace stage {
namespace {

// An empty list gives an empty string, because front() needs at least one element.
std::string first_issue(const Issues& issues) {
    return issues.empty() ? "" : fmt_issue(issues.front());
}

}  // namespace

std::string fmt_load_error(const LoadError& error) {
    using namespace load_error;
    return match(
        error, [](const ReadFailed& e) { return fill("파일을 읽지 못했다({}): {}", e.path, e.message); },
        [](const Syntax& e) {
            return fill("JSON 문법이 틀렸다({}줄 {}칸): {}", e.line, e.column, e.message);
        },
        [](const MissingFormat&) {
            return fill(R"(format 칸이 없다. 맨 위에 "format": {}을 적는다)", document_format);
        },
        [](const UnknownFormat& e) {
            return fill("모르는 형식 버전이다: {}. 이 프로그램은 {}~{}을 읽는다", e.found,
                        oldest_document_format, document_format);
        },
        [](const NewerField& e) {
            return fill("{}: 형식 {} 파일에는 이 칸이 없다. format을 {}로 올린다", e.path, e.format,
                        document_format);
        },
        [](const Field& e) { return fill("{}: {}", e.path, e.message); },
        [](const Check& e) {
            // The count covers the whole list but only the first issue is spelled out, so three
            // errors give the number 3 and one message.
            return fill("문서 검사에서 오류 {}개가 났다. 첫 오류: {}", e.issues.size(),
                        first_issue(e.issues));
        });
}

JsonValue::Object load_error_to_json(const LoadError& error) {
    using namespace load_error;
    using Object = JsonValue::Object;
    return match(
        error,
        [](const ReadFailed& e) {
            // The message is left out here and in the branches below. Programs get the code and
            // the place, and fmt_load_error has the words.
            return Object{{"code", "io"}, {"path", e.path}};
        },
        [](const Syntax& e) {
            return Object{{"code", "syntax"}, {"line", e.line}, {"column", e.column}};
        },
        [](const MissingFormat&) {
            return Object{{"code", "missing_version"}};
        },
        [](const UnknownFormat& e) {
            return Object{{"code", "unknown_version"}, {"found", e.found}};
        },
        [](const NewerField& e) {
            // Here `found` is the format as a number, such as 1. Under unknown_version it is a
            // string with the JSON text of the value.
            return Object{{"code", "not_in_version"}, {"found", e.format}, {"at", e.path}};
        },
        [](const Field& e) {
            return Object{{"code", "shape"}, {"at", e.path}, {"line", e.line}, {"column", e.column}};
        },
        [](const Check& e) {
            return Object{{"code", "invalid"}, {"issues", issues_to_json(e.issues)}};
        });
}

std::string fmt_save_error(const SaveError& error) {
    using namespace save_error;
    return match(
        error, [](const Json& e) { return fill("문서를 JSON으로 바꾸지 못했다: {}", e.message); },
        [](const WriteFailed& e) { return fill("파일을 쓰지 못했다({}): {}", e.path, e.message); },
        [](const Check& e) {
            return fill("문서 검사에서 오류가 나 저장하지 않았다: {}", first_issue(e.issues));
        });
}

load_error::Syntax syntax_error(std::string_view text, const JsonFault& fault) {
    JsonPlace place = json_place(text, fault.end);
    // Line and column have the same type, so swapping them here would still compile.
    return {message_at(fault.message, place), place.line, place.column};
}

load_error::Field field_error(const JsonTree& tree, const JsonReadFault& fault) {
    JsonPlace place = json_place(tree.text, fault.end);
    return {json_path(tree, fault.node), message_at(fault.message, place), place.line, place.column};
}

}  // namespace stage
