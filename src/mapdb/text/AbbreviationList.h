#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

namespace Qz::MapDb {

// The street types and what people write for them: AVENUE for AV, AVE and others. All in capitals.
// Any thread.
class AbbreviationList {
 public:
  static const AbbreviationList* GetInstance();

  // The full word, which a full word is itself; false when the word is no street type.
  bool GetOrigString(std::string_view word, std::string& head) const;
  // The same as a view that lasts; empty for no street type.
  std::string_view Find(std::string_view word) const;

 private:
  AbbreviationList();

  std::unordered_map<std::string_view, std::string_view> heads_;
};

}  // namespace Qz::MapDb
