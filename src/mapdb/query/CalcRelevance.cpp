#include "mapdb/query/CalcRelevance.h"

#include <algorithm>

#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/common/QzString.h"
#include "mapdb/common/Utf8Case.h"

namespace Qz::MapDb {

void CalcRelevance::SetPattern(const std::string& pattern) {
  pattern_ = FoldText(pattern);
  qz_SplitBySpace(pattern_, words_);
}

Relevance::Level CalcRelevance::LevelOf(const std::string& text) const {
  if (text == pattern_) return Relevance::Exact;
  const std::string padded = ' ' + text + ' ';
  const auto hits = std::count_if(words_.begin(), words_.end(), [&padded](const std::string& word) {
    return padded.find(' ' + word + ' ') != padded.npos;
  });
  const auto words = std::ssize(words_);
  if (hits == words) return Relevance::AllWords;
  return words <= 2 * hits ? Relevance::HalfTheWords : Relevance::None;
}

bool CalcRelevance::Calc(Relevance& relevance, AttrBrandName* name, int32_t threshold) const {
  const SingleName* names = nullptr;
  const uint32_t count = name ? name->GetON(&names) : 0;
  if (count == 0) return false;
  relevance = {};
  for (uint32_t i = 0; i < count; ++i) {
    std::string text = names[i].name;
    if (!qz_EraseDelim(text)) return false;
    Relevance grade{0, LevelOf(FoldText(text))};
    if (grade.level == Relevance::None) {
      const int32_t score = name->GetRelevance(pattern_.c_str());
      grade.score = static_cast<uint16_t>(score);
      if (score >= threshold) {
        grade.level = Relevance::ByScore;
        threshold = score;
      }
    }
    if (grade.level <= relevance.level) relevance = grade;
  }
  return true;
}

}  // namespace Qz::MapDb
