#include "server/transport/Packages.h"

#include "server/transport/QzUtil.h"

namespace Qz::Proxies {
namespace {

constexpr size_t longestName = 100;

// Takes a text behind its length off the front.
std::optional<std::string_view> takeCounted(std::string_view& rest) {
  const size_t size = QzUtil::readInt(rest, 0);
  if (rest.size() < QzUtil::wordSize || size > rest.size() - QzUtil::wordSize) return std::nullopt;
  const std::string_view text = rest.substr(QzUtil::wordSize, size);
  rest.remove_prefix(QzUtil::wordSize + size);
  return text;
}

}  // namespace

void appendPackage(std::vector<char>& body, std::string_view name, std::string_view data) {
  for (const std::string_view text : {name, data}) {
    QzUtil::writeInt(body, text.size());
    body.insert(body.end(), text.begin(), text.end());
  }
}

std::optional<std::vector<PackageView>> ParseResponse(std::string_view body) {
  std::vector<PackageView> packages;
  while (!body.empty()) {
    const auto name = takeCounted(body);
    const auto data = takeCounted(body);
    if (!name || name->empty() || name->size() > longestName || !data) return std::nullopt;
    packages.push_back({*name, *data});
  }
  return packages;
}

}  // namespace Qz::Proxies
