// Reads the input of commands whose body is bytes. Their other arguments are percent-encoded JSON in a
// header.
#pragma once

#include "base/json/record.h"
#include "design/store/error.h"

namespace app {

// Fails with `too_large` if the body was too large to be read.
DesignResult<std::string> read_raw_body(Upload upload, const DesignError& too_large);

DesignResult<void> read_design_args(std::string_view header, const stage::AnyJsonForm& form, void* args);

template <class T>
DesignResult<T> read_design_args(const Upload& upload, const stage::JsonForm<T>& form = stage::json_form<T>) {
    T args;
    TRY(read_design_args(upload.args, form, &args));
    return args;
}

}  // namespace app
