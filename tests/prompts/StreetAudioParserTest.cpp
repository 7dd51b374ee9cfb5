#include <gtest/gtest.h>

#include "prompts/streets/StreetAudioParser.h"
#include "support/Bytes.h"
#include "support/Folders.h"

namespace {

using namespace Qz::Guidance;
using Cases = std::vector<std::pair<const char*, const char*>>;

void expectSpoken(const StreetAudioParser& parser, const Cases& cases) {
  for (const auto& [name, words] : cases) EXPECT_EQ(parser.ParseStreet(name), words);
}

TEST(StreetNames, AreCleaned) {
  expectSpoken({}, {{"", ""},
                    {"(x) Rd", ""},
                    {" A ", "A"},
                    {"MAIN ST.", "MAIN ST"},
                    {"Elm St :eng", "Elm St"},
                    {"Elm/Oak", "Elm"},
                    {"Ca\u00f1ada Stra\u00dfe \u0141\u00f3d\u017a", "Canada Strasse Lodz"},
                    {"Can\u0303ada O\u2019Neil", "Canada O'Neil"},
                    {"Elm\u4e2d St", "Elm"},
                    {"U.S. N.Main", "US N Main"},
                    {"30 1/2 St", "30 and a half St"},
                    {"Mile 1.5", "Mile 1"}});
}

TEST(StreetNames, SaintAndInternationalNeedNoTable) {
  expectSpoken({}, {{"ST JAMES", "Saint JAMES"},
                    {"AB ST CD", "AB ST CD"},
                    {"ABCDEF ST GH", "ABCDEF Saint GH"},
                    {"JFK INTL", "JFK International"},
                    {"INTL DR", "International DR"},
                    {"A INTL B INTL C", "A International B International C"},
                    {"I-95", "I-95"}});
}

TEST(StreetNames, NumbersAreGroupedAsTheyAreSaid) {
  expectSpoken({}, {{"A 42 B 300", "A 42 B 300"},
                    {"105", "1o5"},
                    {"350", "3 50"},
                    {"2000", "2000"},
                    {"1900", "19hundreds"},
                    {"1234", "12 34"},
                    {"2005", "20o5"},
                    {"12000", "12000"},
                    {"12345 MAIN", "1 2 3 4 5 MAIN"},
                    {"0", "0"},
                    {"A -3", "A -3"},
                    {"4294967301", "4294967301"}});
}

TEST(StreetNames, TheEnglishTablesWriteAbbreviationsOut) {
  StreetAudioParser parser;
  parser.SetDataPath(support::sourcePath("resources/guidance/streets"));
  parser.LoadConfig();
  expectSpoken(parser, {{"N", "N"},
                        {"E St", "E Street"},
                        {"n Elm ave sw", "North Elm Avenue Southwest"},
                        {"St. James Rd", "Saint James Road"},
                        {"Ca\u00f1ada Road", "Canada Road"},
                        {"CA 1", "California 1"},
                        {"CA Ave", "CA Avenue"},
                        {"W Co Rd 350", "West County Road 3 50"},
                        {"County Rd 12", "County Road 12"},
                        {"Co Hwy J4", "County Highway J4"},
                        {"County Hwy 9 N", "County Highway 9 North"},
                        {"N State Rte 39A", "North State Route 39A"},
                        {"State Hwy 21", "State Highway 21"},
                        {"Old State Rd", "Old State Road"},
                        {"Old US 22", "Old U S 22"},
                        {"Old US Hwy 1A", "Old U S Highway 1A"},
                        {"Old N Main St", "Old North Main Street"},
                        {"Old Rd", "Old Road"},
                        {"I-95", "Interstate 95"},
                        {"US-101-BUS N", "U S 1o1 Business North"},
                        {"CR-J4", "County Road J4"},
                        {"I-Beam Way", "I-Beam Way"},
                        {"E STREET", "E Street"},
                        {"Market St Bridge", "Market Street Bridge"},
                        {"Main St North", "Main Street North"},
                        {"N Bridge St", "North Bridge Street"},
                        {"E St NW", "E Street Northwest"},
                        {"Lk Dr", "Lake Drive"},
                        {"US Highway 31 S", "U S Highway 31 South"},
                        {"OR 99E", "Oregon 99E"},
                        {"ST 2183", "State Road 21 83"},
                        {"County Road N", "County Road N"},
                        {"State Road N", "State Road N"},
                        {"Route E", "Route E"},
                        {"AVENUE S", "AVENUE S"},
                        {"Road N NW", "Road N Northwest"},
                        {"E Avenue", "E Avenue"},
                        {"Highway Ave", "Highway Avenue"}});
  EXPECT_EQ(parser.GetStreetFullName("US-101 N"), "U S 101 North");
  support::feedDamaged("N. Ca\u00f1ada-US-1 St Intl:ENG",
                       [&](const std::string& name) { parser.ParseStreet(name); });
}

TEST(StreetTable, ReadsItsLines) {
  StreetParsableConfig table;
  for (const char* line : {"#A=comment", "B", "=x", "C=North:x", "3:N=North", "n=Later", ""})
    table.ParseLine(line);
  for (const char* word : {"#A", "B", "C", ""}) EXPECT_EQ(table.VerifyAbbr(word), nullptr) << word;
  ASSERT_TRUE(table.VerifyAbbr("n"));
  EXPECT_EQ(table.VerifyAbbr("n")->full, "North");
  EXPECT_EQ(table.VerifyAbbr("n")->id, 3);
}

}  // namespace
