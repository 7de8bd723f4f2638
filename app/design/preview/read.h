// Reads the records that the page sends for its frames.
#pragma once

#include "base/json/record.h"
#include "design/preview/records.h"

namespace app::preview {
extern const stage::JsonRecord packet_record;
}

template <>
inline constexpr stage::JsonForm<app::preview::Packet> stage::json_form<app::preview::Packet> =
    record_or_array_form<app::preview::Packet>(app::preview::packet_record);
