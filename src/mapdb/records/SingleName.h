#pragma once

#include <string>

namespace Qz::MapDb {

// A name and the tag of its language, which may be empty.
struct SingleName {
  std::string name;
  std::string tag;

  // "name:tag", or the name alone when there is no tag.
  std::string ToString() const { return tag.empty() ? name : name + ':' + tag; }
  void FromString(const std::string& text) {
    const size_t colon = text.rfind(':');
    tag = colon == std::string::npos ? "" : text.substr(colon + 1);
    name = text.substr(0, colon);
  }

  bool operator==(const SingleName&) const = default;
};

}  // namespace Qz::MapDb
