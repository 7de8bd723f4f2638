// The arguments of commands whose body is bytes: percent-encoded JSON in a header.
#pragma once

#include "base/json/record.h"
#include "design/store/error.h"

namespace app {

DesignResult<void> read_design_args(std::string_view header, const stage::AnyJsonForm& form, void* args);

template <class T>
DesignResult<T> read_design_args(const Upload& upload, const stage::JsonForm<T>& form = stage::json_form<T>) {
    T args;
    TRY(read_design_args(upload.args, form, &args));
    return args;
}

}  // namespace app
