#include "mapdb/plugins/places/BrandNameText.h"

#include <algorithm>
#include <cmath>

#include "mapdb/common/QzString.h"
#include "mapdb/text/CommonStringUtil.h"
#include "mapdb/text/GeocodeStringUtils.h"

namespace Qz::MapDb {
namespace {

// Searches ask in capitals, whereas a map may have "Starlight Diner".
int32_t relevance(std::string_view typed, std::string_view stored) {
  const std::string query = FoldText(typed), name = FoldText(stored);
  const double excess =
      name.size() > query.size() ? static_cast<double>(name.size() - query.size()) : 0;
  const double edits = EditDistance(query, name) - excess;
  const double share = 1 - edits / static_cast<double>(query.size() + 3);
  return static_cast<int32_t>(std::floor(0.5 + 100 * share));
}

}  // namespace

std::string NormaliseBrandName(std::string_view name, bool toUpper) {
  std::string text(name);
  qz_EraseDelim(text);
  GeocodeStringUtils::Trim(text);
  return toUpper ? StringToUpper(text) : text;
}

void SplitIntoSuffix(std::string_view text, std::string& compact,
                     std::vector<std::string_view>& suffixes) {
  std::vector<size_t> starts;
  bool inWord = false;
  compact.clear();
  for (const char c : text) {
    const bool isSpace = CommonStringUtil::IsSpace(c);
    if (!isSpace && !inWord) starts.push_back(compact.size());
    if (!isSpace) compact += c;
    inWord = !isSpace;
  }
  suffixes.clear();
  for (auto start = starts.rbegin(); start != starts.rend(); ++start)
    suffixes.push_back(std::string_view(compact).substr(*start));
}

uint32_t EditDistance(std::string_view a, std::string_view b) {
  // The costs up to a byte of each text: of any edits, and of edits that the next one can join.
  struct Cost {
    uint32_t any, joining;
  };
  std::vector<Cost> row(b.size() + 1);
  for (uint32_t j = 0; j < row.size(); ++j) row[j] = {j + 1, j + 1};
  row[0] = {0, 1};
  for (uint32_t i = 1; i <= a.size(); ++i) {
    Cost diagonal = row[0];
    row[0] = {i + 1, i + 1};
    for (size_t j = 1; j < row.size(); ++j) {
      const Cost above = row[j], left = row[j - 1];
      const uint32_t edited =
          std::min(2 + std::min({above.any, left.any, diagonal.any}),
                   1 + std::min({above.joining, left.joining, diagonal.joining}));
      row[j] = {a[i - 1] == b[j - 1] ? diagonal.any : edited, edited};
      diagonal = above;
    }
  }
  return std::min(row.back().any, row.back().joining);
}

int32_t RelevanceUseEditDist(std::string_view query, std::string_view name) {
  if (query.empty()) return -1;
  return relevance(NormaliseBrandName(query, false), NormaliseBrandName(name, false));
}

int32_t RelevanceUseTrimmedEditDist(std::string_view query, std::string_view name) {
  if (query.empty()) return -1;
  std::string trimmedQuery(query), trimmedName(name);
  GeocodeStringUtils::Trim(trimmedQuery);
  GeocodeStringUtils::Trim(trimmedName);
  return relevance(trimmedQuery, trimmedName);
}

}  // namespace Qz::MapDb
