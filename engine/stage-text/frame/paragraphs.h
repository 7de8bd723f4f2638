// Processes many paragraphs in parallel.
#pragma once

#include "base/parallel.h"
#include "stage-text/frame/context.h"

namespace stage {

// Sets results[i] to body(i). Short texts aren't worth waking other threads for.
template <class T, class Body>
std::vector<Result<T, TextError>> map_paragraphs(const TextComposeContext& context, Body&& body) {
    constexpr size_t short_text = 500;  // characters
    if (context.clusters.size() >= short_text)
        return parallel_map<Result<T, TextError>>(context.paragraphs.size(), body);
    std::vector<Result<T, TextError>> results;
    for (size_t i = 0; i < context.paragraphs.size(); ++i) results.push_back(body(i));
    return results;
}

}  // namespace stage
