/*
 * Covers two ways of holding text: street names that either own their text or point into a string
 * table, and an administrative block whose texts are found by byte offset. The tests follow both
 * through copying, where it matters who owns the text.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "positioning/model/AdminBuffer.h"
#include "positioning/model/TxStreetName.h"

namespace {

using namespace CPNL;

TEST(StreetName, ResolvedNamesShareTheTablesText) {
  const TxStringTable table = {{7, "Hauptstraße"}};
  TxMultiStreetName names;
  names.m_OfficialNames.m_vNames.resize(2);
  TxStreetName& known = names.m_OfficialNames.m_vNames[0];
  TxStreetName& unknown = names.m_OfficialNames.m_vNames[1];
  known.m_nNameID = 7;
  known.SetOwnText("old");
  unknown.m_nNameID = 8;
  unknown.SetOwnText("stays");

  names.ResolveName(nullptr);
  EXPECT_EQ(*known.Text(), "old");
  names.ResolveName(&table);
  // Addresses are compared, not contents: a resolved name borrows the table's string, so the table
  // must outlive it. An id missing from the table leaves the name's own text alone.
  EXPECT_EQ(known.Text(), &table.at(7));
  EXPECT_FALSE(known.OwnsText());
  EXPECT_EQ(*unknown.Text(), "stays");

  const TxMultiStreetName shared = names;
  EXPECT_EQ(shared.m_OfficialNames.m_vNames[0].Text(), &table.at(7));
  EXPECT_NE(shared.m_OfficialNames.m_vNames[1].Text(), unknown.Text());

  TxMultiStreetName safe;
  // SafeCopy turns borrowed text into owned text, so the result no longer depends on the table.
  safe.SafeCopy(names);
  EXPECT_TRUE(safe.m_OfficialNames.m_vNames[0].OwnsText());
  EXPECT_EQ(*safe.m_OfficialNames.m_vNames[0].Text(), "Hauptstraße");
}

TEST(AdminBuffer, TextsAreFoundByTheirPlaceAlsoInCopies) {
  // Each entry takes three words: a value and the offsets of two texts, with 0 for no text. The
  // words fill 24 bytes, so "Bayern" starts at 24 and, after its 6 letters and two zeros, "Munich"
  // at 32.
  const uint32_t words[] = {49, 24, 0, 1, 32, 999};
  AdminBuffer buffer;
  buffer.m_nCount = 2;
  buffer.m_vData.resize(sizeof words);
  std::memcpy(buffer.m_vData.data(), words, sizeof words);
  for (const char each : std::string_view("Bayern\0\0Munich", 14))
    buffer.m_vData.push_back(static_cast<uint8_t>(each));

  const AdminBuffer copy = buffer;
  buffer.Clear();
  EXPECT_EQ(copy.GetValue(0), 49);
  EXPECT_EQ(copy.GetText(0, 0), "Bayern");
  EXPECT_EQ(copy.GetText(0, 1), "");
  EXPECT_EQ(copy.GetText(1, 0), "Munich") << "also without a closing zero";
  EXPECT_EQ(copy.GetText(1, 1), "") << "a place beyond the block";
  EXPECT_EQ(copy.GetText(2, 0), "");
  EXPECT_EQ(buffer.GetValue(0), 0);
}

}  // namespace
