#include "http/HttpHeaders.h"

#include <algorithm>

namespace Qz::Url {
namespace {

char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
bool sameLetter(char a, char b) { return lower(a) == lower(b); }

std::string_view trimmed(std::string_view text) {
  constexpr char blanks[] = " \t\r\n";
  text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
  return text.substr(0, text.find_last_not_of(blanks) + 1);
}

}  // namespace

std::optional<std::string_view> headerValue(const std::vector<std::string>& lines,
                                            std::string_view name) {
  for (const std::string_view line : lines) {
    const size_t colon = line.find(':');
    if (colon != line.npos && std::ranges::equal(line.substr(0, colon), name, sameLetter))
      return trimmed(line.substr(colon + 1));
  }
  return std::nullopt;
}

bool headerContains(const std::vector<std::string>& lines, std::string_view name,
                    std::string_view word) {
  const auto value = headerValue(lines, name);
  return value && std::search(value->begin(), value->end(), word.begin(), word.end(), sameLetter) !=
                      value->end();
}

std::string urlForLog(std::string_view url) {
  std::string shown(url.substr(0, url.find('?')));
  const size_t slashes = shown.find("//");
  const size_t host = slashes == shown.npos ? 0 : slashes + 2;
  const size_t at = shown.rfind('@', shown.find('/', host));
  if (at != shown.npos && at >= host) shown.erase(host, at + 1 - host);
  return shown;
}

}  // namespace Qz::Url
