/*
 * Checks that a map distance is appended to a given text as rounded metric or US customary
 * wording.
 */
#include <gtest/gtest.h>

#include "positioning/indicator/TxIndicator.h"

namespace {

using namespace CPNL;

TEST(Indicator, WritesDistancesForPeople) {
  struct Case {
    int distance;
    int units;
    const char* text;
  };
  // Distances are in map units: 450 read as 500 m, and 451 already switch to kilometres. A units
  // value of 2 appends nothing.
  for (const Case& test :
       {Case{0, UNITS_METRIC, "0 m"}, Case{-10, UNITS_METRIC, "-12 m"},
        Case{450, UNITS_METRIC, "500 m"}, Case{451, UNITS_METRIC, "0.5 km"},
        Case{500, UNITS_METRIC, "0.6 km"}, Case{9000, UNITS_METRIC, "10.0 km"},
        Case{200000, UNITS_METRIC, "222 km"}, Case{100, UNITS_USCUSTOMARY, "365 ft"},
        Case{200000, UNITS_USCUSTOMARY, "138 mi"}, Case{100, 2, ""}}) {
    std::string text = "in ";
    TxIndicator::GetDisplayableDist(test.distance, text, test.units);
    EXPECT_EQ(text, std::string("in ") + test.text);
  }
}

}  // namespace
