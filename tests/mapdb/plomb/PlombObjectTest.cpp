/*
 * Checks the text layer under the map's records: splitting at separators, reading keyed values,
 * taking language marks off names, escaping delimiters and converting numbers. A value may carry
 * its own length, and the characters it counts are taken as they are, even separators. Malformed
 * lengths and escapes make a call fail, while numbers are read as far as they go.
 */
#include <gtest/gtest.h>

#include "mapdb/plomb/PlombObject.h"
#include "mapdb/plomb/PlombSymbol.h"

namespace Qz::MapDb {
namespace {

using Pieces = std::vector<std::string_view>;

TEST(PlombSymbol, NamesTypesAndAttributes) {
  EXPECT_STREQ(PlombSymbol::RECORD_TYPE_ROAD, "RF");
  EXPECT_STREQ(PlombSymbol::ATTRNAME_STREET_ADDRESS, "Address");
  EXPECT_EQ(std::size(PlombSymbol::BPF_FIELD_NAME), 26u);
}

TEST(PlombStringSpliter, SplitsAtEverySeparator) {
  // Each separator adds a piece, so n of them give n + 1 pieces, and an empty text still gives
  // one.
  EXPECT_EQ(PlombStringSpliter::Split("a;;b", ';'), (Pieces{"a", "", "b"}));
  EXPECT_EQ(PlombStringSpliter::Split("a;", ';'), (Pieces{"a", ""}));
  EXPECT_EQ(PlombStringSpliter::Split("", ';'), (Pieces{""}));
}

TEST(PlombStringSpliter, KeepsCountedRunsWhole) {
  Pieces pieces;
  // The length in =3, covers b|c, so that separator doesn't split. In d=12 no comma follows the
  // digits and they are plain text; =0, covers nothing.
  EXPECT_TRUE(PlombStringSpliter::SplitEx("%A=3,b|c|d=12|=0,|", '|', pieces));
  EXPECT_EQ(pieces, (Pieces{"%A=3,b|c", "d=12", "=0,", ""}));
  // Four characters are announced but three are left. The next length doesn't fit into 32 bits.
  EXPECT_FALSE(PlombStringSpliter::SplitEx("%A=4,b|c", '|', pieces));
  EXPECT_FALSE(PlombStringSpliter::SplitEx("%A=99999999999,b|c", '|', pieces));
}

TEST(PlombStringSpliter, ReadsKeysAndValues) {
  std::string key, value;
  // A length of 5 takes a%b=c whole, percent sign included. Without a length the value ends at the
  // next percent sign, and digits without a comma are the value itself.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"x%ON=5,a%b=c%AN=", "ON", "a%b=c"},
      {"%ON=Main%AN=x", "ON", "Main"},
      {"%ON=12", "ON", "12"},
      {"%ON=", "ON", ""}};
  for (const auto& [text, expectedKey, expectedValue] : cases) {
    EXPECT_TRUE(PlombStringSpliter::ParseKeyValue(text, key, value)) << text;
    EXPECT_EQ(key, expectedKey);
    EXPECT_EQ(value, expectedValue);
  }
  // No key, no percent sign, no equals sign, and a length longer than the rest.
  for (const char* text : {"", "ON=5", "%ON", "%ON=5,abc"})
    EXPECT_FALSE(PlombStringSpliter::ParseKeyValue(text, key, value)) << text;
}

TEST(PlombStringSpliter, PrunesLanguageMarks) {
  // Marks are cut out wherever they stand, and the last one gives the code. A colon before a digit
  // is no mark.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"Main St:ENG", "Main St", "ENG"},
      {"Rue:fr", "Rue", "fr"},
      {"A:ENG B:SPA", "A B", "SPA"},
      {"at 5:3", "at 5:3", ""},
      {"", "", ""}};
  for (const auto& [text, name, code] : cases) {
    std::string pruned = text;
    EXPECT_EQ(PlombStringSpliter::PruneLanguage(pruned), code);
    EXPECT_EQ(pruned, name);
  }
}

TEST(PlombPreCoder, EscapesWhatDelimitsRecords) {
  std::string text = "a=b|c\\";
  // The backslash that starts an escape is itself written as \1; otherwise a text that already
  // contains \2 would come back as an equals sign.
  PlombPreCoder::Encode(text);
  EXPECT_EQ(text, "a\\2b\\3c\\1");
  EXPECT_TRUE(PlombPreCoder::Restore(text));
  EXPECT_EQ(text, "a=b|c\\");

  const std::string all = "\\1'(\\2)=||";
  text = all;
  PlombPreCoder::Encode(text);
  EXPECT_TRUE(PlombPreCoder::Restore(text));
  EXPECT_EQ(text, all);
  // Two unknown digits and an escape cut short.
  for (const char* bad : {"a\\9", "a\\0", "a\\"}) {
    text = bad;
    EXPECT_FALSE(PlombPreCoder::Restore(text)) << bad;
  }
}

TEST(PlombNumbers, ReadWhatNumbersBeginATextWith) {
  // Reading skips leading space, takes a sign and stops at the first character that doesn't fit.
  // Values beyond 32 bits end at the nearest limit.
  const std::pair<const char*, int32_t> ints[] = {{" 42x", 42},
                                                  {"-7", -7},
                                                  {"+7", 7},
                                                  {"x", 0},
                                                  {"", 0},
                                                  {"2147483648", INT32_MAX},
                                                  {"-99999999999", INT32_MIN}};
  for (const auto& [text, value] : ints) EXPECT_EQ(ReadPlombInt(text), value) << text;
  const std::pair<const char*, double> doubles[] = {
      {" -10.5,", -10.5}, {"+1e-3", 0.001}, {"x", 0}, {"--1", 0}};
  for (const auto& [text, value] : doubles) EXPECT_EQ(ReadPlombDouble(text), value) << text;
  // Ten significant digits are kept, without trailing zeros.
  const std::pair<double, const char*> written[] = {
      {10.5, "10.5"}, {1000, "1000"}, {0.0000001, "1e-07"}, {10.12345678912, "10.12345679"}};
  for (const auto& [value, text] : written) EXPECT_EQ(WritePlombDouble(value), text);
}

}  // namespace
}  // namespace Qz::MapDb
