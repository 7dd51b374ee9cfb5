/*
 * Chooses how the house numbers of a stretch are stored and writes the text form, each number with
 * its closing zero.
 */
#include "mapdb/plugins/names/HouseNumberForm.h"

#include "mapdb/text/GeocodeStringUtils.h"

namespace Qz::MapDb {

HouseNumberForm GetHouseNumberFormat(const HouseNumberInfo& info) {
  const auto isNumber = [](const std::string& text) {
    // A leading zero would be lost in a number, so "07" forces texts for both sides.
    return GeocodeStringUtils::IsStringAllNumber(text) && text[0] != '0';
  };
  // Valid left and right sides add 1 and 2, giving Both; none gives Texts.
  uint8_t form = 0, side = 1;
  for (const HouseNumberRange* range : {&info.GetHouseNumberLeft(), &info.GetHouseNumberRight()}) {
    if (range->IsValid()) {
      if (!isNumber(range->GetFromNumber()) || !isNumber(range->GetToNumber()))
        return HouseNumberForm::Texts;
      form |= side;
    }
    side <<= 1;
  }
  return static_cast<HouseNumberForm>(form);
}

uint32_t AddHouseNumberRawString(BitWriter& out, const HouseNumberRange& range) {
  const size_t start = out.position();
  for (const std::string* text : {&range.GetFromNumber(), &range.GetToNumber()})
    out.writeBytes({text->c_str(), text->size() + 1});
  return static_cast<uint32_t>(out.position() - start);
}

}  // namespace Qz::MapDb
