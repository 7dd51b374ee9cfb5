#include "mapdb/common/XmlTags.h"

namespace Qz::MapDb {
namespace {

bool isStartTag(std::string_view mark) {
  const char first = mark.size() > 1 ? mark[1] : '\0';
  return (first >= 'a' && first <= 'z') || (first >= 'A' && first <= 'Z') || first == '_' ||
         static_cast<unsigned char>(first) >= 0x80;
}

// The length of the mark that the text begins with; npos when it has no end.
size_t lengthOfMark(std::string_view text) {
  const auto behind = [text](std::string_view end, size_t from) {
    const size_t found = text.find(end, from);
    return found == text.npos ? found : found + end.size();
  };
  if (text.starts_with("<!--")) return behind("-->", 4);
  if (text.starts_with("<![CDATA[")) return behind("]]>", 9);
  size_t from = 1;
  while (isStartTag(text)) {  // its values may hold a ">"
    from = text.find_first_of("\"'>", from);
    if (from == text.npos || text[from] == '>') break;
    from = behind({&text[from], 1}, from + 1);
  }
  return behind(">", from);
}

}  // namespace

std::string tagsOf(std::string_view text) {
  constexpr int mostLevels = 100;
  std::string tags;
  int level = 0;
  for (size_t start = text.find('<'); start != text.npos; start = text.find('<')) {
    text.remove_prefix(start);
    const std::string_view mark = text.substr(0, lengthOfMark(text));
    text.remove_prefix(mark.size());
    const bool isEndTag = mark.starts_with("</");
    if (!isEndTag && !isStartTag(mark)) continue;
    if (!mark.ends_with("/>")) level += isEndTag ? -1 : 1;
    if (level < 0 || level > mostLevels) return {};
    tags += mark;
  }
  return tags;
}

}  // namespace Qz::MapDb
