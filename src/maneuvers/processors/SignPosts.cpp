#include "maneuvers/names/ChineseWords.h"
#include "maneuvers/processors/Processors.h"

namespace ruvadav {
namespace {

struct Suffix {
  std::string_view text, pinyin = {};
};

Suffix suffixFor(const Segment& segment, bool toHighway, bool withPinyin) {
  if (toHighway && !segment.isHighwayOrRamp()) return {withPinyin ? "" : chinese::entrance};
  Suffix suffix = segment.isHighway() && !toHighway
                      ? Suffix{chinese::exit, chinese::exitPinyin}
                      : Suffix{chinese::direction, chinese::directionPinyin};
  if (!withPinyin) suffix.pinyin = {};
  return suffix;
}

void ModifySuffixInSR(RUVADAV_SIGN& sign, const Suffix& suffix) {
  if (sign.text.ends_with(suffix.text) || sign.text.starts_with("EXIT")) return;
  for (const char* word : {chinese::entrance, chinese::exit, chinese::direction}) {
    const std::size_t found = sign.text.find(word);
    if (found == std::string::npos) continue;
    sign.text.erase(found);
    break;
  }
  sign.text += suffix.text;
  for (std::string& part : sign.parts)
    part.insert(std::min(part.find(':'), part.size()), suffix.pinyin);
}

// The last name with which the text begins; behind all when there is none.
std::size_t PositionInNameList(const std::string& text, const Names& names) {
  for (std::size_t i = names.size(); i-- > 0;) {
    if (text.starts_with(names[i].text)) return i;
  }
  return names.size();
}

void AdjustSignPost(Segment& segment, const Segment& target, const Suffix& suffix) {
  std::ranges::stable_sort(segment.signs, {}, [&](const RUVADAV_SIGN& sign) {
    return PositionInNameList(sign.text, target.names);
  });
  for (RUVADAV_SIGN& sign : segment.signs) {
    if (sign.tag == chinese::tag && sign.kind != RUVADAV_SIGN::ExitNumber)
      ModifySuffixInSR(sign, suffix);
  }
}

}  // namespace

bool IsGotoHighway(const Segments& segments, std::size_t index) {
  while (++index < segments.size()) {
    if (!segments[index].isRamp()) return segments[index].isHighway();
  }
  return false;
}

void SignPostProcessor(LocalDataLogic& logic) {
  Segments& segments = logic.segments;
  for (std::size_t i = 0; i + 1 < segments.size(); ++i) {
    Segment& segment = segments[i];
    // Signs that stood earlier on the way say nothing about this maneuver.
    if (logic.LastEdgeOf(segment).signs.empty() &&
        !(logic.FirstEdgeOf(segments[i + 1]).edgeMarks & 1)) {
      segment.signs.clear();
    }
    if (segment.signs.empty()) continue;
    const auto later = std::span(segments).subspan(i + 1);
    const auto target = std::ranges::find_if(
        later, [](const Segment& each) { return !each.isRamp() && !each.isLink(); });
    if (target == later.end()) continue;
    AdjustSignPost(segment, *target,
                   suffixFor(segment, IsGotoHighway(segments, i), !logic.fullModeC));
  }
}

}  // namespace ruvadav
