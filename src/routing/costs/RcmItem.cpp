/*
 * Builds the tables of one route style and answers speed queries from them. The constructor sets
 * defaults, FromFile lays the file's settings over them, and GetSpeed reads the result. Speeds are
 * fixed-point numbers in one flat vector, where 0 means that no entry has set the cell and the
 * speed of the category applies. Speed entries can change what earlier ones left, so the order in
 * which they are applied matters.
 */
#include "routing/costs/RcmItem.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "foundation/util/Numbers.h"
#include "mapdb/geometry/BinPoint.h"
#include "mapdb/records/RoadKinds.h"
#include "routing/model/Cost.h"

namespace micro {

using namespace Qz::MapDb;

namespace {

constexpr int32_t speedScale = 100000;

bool isDigit(char c) { return c >= '0' && c <= '9'; }

int32_t A2I(char c) {
  if (isDigit(c)) return c - '0';
  // Setting bit 0x20 folds capitals into small letters, so "A" and "a" both give 10.
  const char lower = static_cast<char>(c | 0x20);
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

// The indexes that "*", "4" or "2-A" select in a dimension whose first one is written as `base`.
std::vector<size_t> ParseRange(std::string_view text, int32_t size, int32_t base = 0) {
  // Text of any other form leaves both at -1 and selects nothing.
  int32_t first = -1, last = -1;
  if (text == "*") {
    first = base;
    last = base + size - 1;
  } else if (text.size() == 1 || (text.size() == 3 && text[1] == '-')) {
    first = A2I(text.front());
    last = A2I(text.back());
  }
  std::vector<size_t> indexes;
  // The test of first is needed because std::max would lift -1 to the base. Values outside the
  // dimension are clipped: with size 5 and base 1, "0-3" runs from 1 to 3 and gives the indexes 0,
  // 1 and 2.
  for (int32_t i = std::max(first, base); first >= 0 && i <= last && i < base + size; ++i)
    indexes.push_back(static_cast<size_t>(i - base));
  return indexes;
}

// What a speed value such as "12", "3+" or "1.5*" makes of a cell.
int32_t changedSpeed(int32_t cell, const std::string& text) {
  // Text that does not begin with a digit sets 1 metre per second; it does not leave the cell as
  // it was.
  if (text.empty() || !isDigit(text.front())) return speedScale;
  const double value = Qz::Foundation::readNumber(text);
  const int32_t scaled = toInt32(value * speedScale);
  // A digit at the end means a plain speed, which replaces the cell. Otherwise the last character
  // says how to change it: from 12 metres per second, "3+" makes 15 and "1.5*" makes 18.
  if (isDigit(text.back())) return scaled;
  switch (text.back()) {
    case '+':
      return sumOf(cell, scaled);
    case '-':
      // May fall below 0; ParseRoadCost raises the result to its minimum.
      return cell - scaled;
    case '*':
      return toInt32(static_cast<float>(cell / double{speedScale}) * value * speedScale);
    default:
      return speedScale;
  }
}

std::string numbered(const char* name, size_t number) { return name + std::to_string(number); }

template <typename Number>
void readUnlessNegative(const OrvikConfigHandle& element, Number& target) {
  // A missing or negative setting leaves the target at its default.
  if (Number value = -1; element.GetSetting("Value", value) && value >= 0) target = value;
}

}  // namespace

RcmItem::RcmItem() : speeds_(classes * codes * codes * codes) {
  // All four categories start with the same list, in tenths of a second: sector 4, a quarter turn,
  // takes 10 seconds and sector 8, straight back, takes 60.
  turnTenths_.fill({0, 10, 40, 70, 100, 150, 270, 500, 600, 500, 430, 370, 300, 120, 40, 20});
}

bool RcmItem::FromFile(const OrvikConfigHandle& style) {
  // These attributes must be present, but their values are not kept.
  for (const char* const name : {"Dataset", "Country", "StyleName", "Version"})
    if (!style.GetSetting(name)) return false;
  if (!style.GetSetting("StyleValue", styleValue)) return false;

  ReadPromote(style.GetChildHandle("Promote"));
  if (double speed = 0;
      style.GetChildHandle("Heuristic").GetChildHandle("HeuristicSpeed").GetSetting("Value", speed))
    heuristicSpeed = static_cast<float>(speed);
  ReadTurnCost(style);
  ReadRoadUsage(style.GetChildHandle("RoadUsage"));
  for (auto entry = style.GetChildHandle("RoadCost").GetChildHandle(); !entry.IsEmpty();
       entry = entry.GetSiblingHandle())
    if (std::string_view(entry.GetName()).starts_with("RoadCost")) ParseRoadCost(entry);
  readUnlessNegative(style.GetChildHandle("UTurnPunishTimes"), uTurnPunishTimes_);
  readUnlessNegative(style.GetChildHandle("PunishRatio"), punishRatio);
  return true;
}

void RcmItem::ReadPromote(const OrvikConfigHandle& promote) {
  for (size_t level = 0; level < promotions.size(); ++level) {
    const OrvikConfigHandle element = promote.GetChildHandle(numbered("Level", level).c_str());
    int32_t value = 0;
    if (element.GetSetting("MinValue", value))
      promotions[level].minValue = static_cast<uint16_t>(value);
    if (element.GetSetting("MaxValue", value))
      promotions[level].maxValue = static_cast<uint16_t>(value);
  }
}

// What a list leaves out, it takes from the first list.
void RcmItem::ReadTurnCost(const OrvikConfigHandle& style) {
  auto list = turnTenths_.begin();
  // The order must match RCM_TURNCOST_CATEGORY, whose value is the index in GetTurnCost.
  // "TurnCost" has to be read first, as the other lists start as copies of it.
  for (const char* const name :
       {"TurnCost", "LowPriorityTurnCost", "LowSpeedRoadTurnCost", "RampRoadTurnCost"}) {
    *list = turnTenths_.front();
    std::vector<std::string> seconds;
    style.GetChildHandle(name).GetSetting("Value", seconds);
    // Extra values are ignored and a short list changes only its first sectors. Up to 6553 seconds
    // fit into the 16 bits once they are tenths.
    for (size_t i = 0; i < std::min(seconds.size(), list->size()); ++i)
      (*list)[i] = static_cast<uint16_t>(std::strtoul(seconds[i].c_str(), nullptr, 10) * 10);
    ++list;
  }
}

void RcmItem::ReadRoadUsage(const OrvikConfigHandle& usage) {
  size_t number = 0;
  // Entries are found by their number, so the first gap in the numbering ends the walk.
  for (auto entry = usage.GetChildHandle("RoadUsage0"); !entry.IsEmpty();
       entry = entry.GetSiblingHandle(numbered("RoadUsage", ++number).c_str())) {
    const char* const roadTypes = entry.GetSetting("RoadType");
    const char* const subTypes = entry.GetSetting("SubType");
    bool isNavigable = true;
    if (!roadTypes || !subTypes || !entry.GetSetting("Navigable", isNavigable)) continue;
    // Only the first character of each text counts: "A" selects code 10 and "*" all 16. An empty
    // text yields its terminating zero, which selects nothing. A later entry overrides an earlier
    // one for the same pair.
    for (const size_t roadType : ParseRange({roadTypes, 1}, codes))
      for (const size_t subType : ParseRange({subTypes, 1}, codes))
        closed_[roadType * codes + subType] = !isNavigable;
  }
}

void RcmItem::ParseRoadCost(const OrvikConfigHandle& entry) {
  if (!entry.GetSetting("SpeedValue")) return;
  const std::string value = entry.GetSetting("SpeedValue");
  const auto range = [&](const char* name, int32_t size, int32_t base = 0) {
    const char* const text = entry.GetSetting(name);
    // A dimension that the entry does not name covers all its values.
    return ParseRange(text ? text : "*", size, base);
  };
  const auto roadTypes = range("RoadType", codes), subTypes = range("SubType", codes),
             categories = range("SpeedCategory", codes);
  // Priorities are written from 1, so "1" selects index 0 of the table.
  for (const size_t priority : range("Priority", classes, 1))
    for (const size_t roadType : roadTypes)
      for (const size_t subType : subTypes)
        for (const size_t category : categories) {
          int32_t& speed = speeds_[Cell(priority, roadType, subType, category)];
          // The minimum of 1 metre per second keeps a set cell above 0, which GetSpeed takes for
          // unset.
          speed = std::max(changedSpeed(speed, value), speedScale);
        }
}

double RcmItem::GetSpeed(int32_t functionClass, int32_t roadType, int32_t subType,
                         int32_t speedCategory) const {
  // These kinds of road take category 16 whatever their record says.
  const bool isCrawled = (roadType >= 7 && roadType <= 9) || roadType == 13 || roadType == 14 ||
                         subType == 7 || (subType == 6 && roadType != 5);
  const auto category = static_cast<uint32_t>(isCrawled ? codes : speedCategory);
  // Unsigned on purpose: a class or category of 0 wraps to a huge number and fails the range test
  // below, as negative codes do.
  const auto priority = static_cast<uint32_t>(functionClass) - 1;
  const auto type = static_cast<uint32_t>(roadType), sub = static_cast<uint32_t>(subType);
  const bool isInTable = priority < classes && type < codes && sub < codes && category - 1 < codes;
  // Class 2, type 3, sub type 1 and category 5 read cell ((1 * 16 + 3) * 16 + 1) * 16 + 4 = 4884.
  const int32_t speed = isInTable ? speeds_[Cell(priority, type, sub, category - 1)] : 0;
  return speed > 0 ? speed / double{speedScale} : SpeedOfCategory(category);
}

}  // namespace micro
