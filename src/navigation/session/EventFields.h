#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "foundation/util/Util.h"
#include "messages/ValueClass.h"

// The fields of events as plain values.
namespace Qz::Navigation {

// The records share the message that holds them.
template <typename Record, typename Message>
std::vector<Record> listOf(Records<Record, Message> records) {
  std::vector<Record> list;
  for (const Record& record : records) list.push_back(record);
  return list;
}

template <typename Value>
std::optional<Value> valueIf(bool isPresent, const Value& value) {
  return isPresent ? std::optional(value) : std::nullopt;
}

template <typename Event>
std::optional<int32_t> requestIdOf(const Event& event) {
  return valueIf<int32_t>(event.hasRequestId(), event.getRequestId());
}

// The number that a route's name begins with, or 0.
inline int32_t routeIdOfName(const std::string& name) {
  int32_t id = 0;
  Common::Util::StrToInt(name, id);
  return id;
}

}  // namespace Qz::Navigation
