#include <gtest/gtest.h>

#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/query/CalcRelevance.h"

namespace Qz::MapDb {
namespace {

class Names : public AttrBrandName {
 public:
  Names(std::vector<std::string> names, int32_t score) : score_(score) {
    for (std::string& name : names) names_.push_back({std::move(name), ""});
  }
  uint32_t GetON(const SingleName** names) const override {
    *names = names_.data();
    return static_cast<uint32_t>(names_.size());
  }
  uint32_t GetAN(const SingleName**) const override { return 0; }
  uint32_t GetTN(const SingleName**) const override { return 0; }
  int32_t GetRelevance(const char*) override { return score_; }
  int32_t FromOrvik(const FeatureId&, BitSpan) override { return -1; }

 private:
  std::vector<SingleName> names_;
  int32_t score_;
};

TEST(CalcRelevance, GradesTheBestName) {
  struct Case {
    const char* pattern;
    std::vector<std::string> names;
    Relevance expected;
  };
  const Case cases[] = {
      {"main st", {"Main St."}, {0, 0}},
      {"sacré cœur", {"SACRÉ CŒUR"}, {0, 0}},
      {"l’oree du sacre coeur", {"L'Orée du Sacré Cœur"}, {0, 0}},
      {"CAFE ROYAL", {"Royal Cafe Bar"}, {0, 1}},
      {"cafe royal paris", {"Royal Cafe"}, {0, 3}},
      {"cafe royal paris", {"Royal"}, {40, 5}},
      {"ROYAL", {"Royalty"}, {40, 5}},
      {"A B", {"A", "B A C"}, {0, 1}},
      {"A B", {"B A C", "A"}, {0, 1}},
      {"12", {"12 34"}, {40, 5}},  // becomes 1234
      {"", {"any"}, {0, 1}},
  };
  for (const Case& test : cases) {
    CalcRelevance calc;
    calc.SetPattern(test.pattern);
    Names names(test.names, 40);
    Relevance relevance;
    EXPECT_TRUE(calc.Calc(relevance, &names, 50));
    EXPECT_EQ(relevance, test.expected) << test.pattern << " / " << test.names[0];
  }
}

TEST(CalcRelevance, TakesTheValuesOwnScoreWithoutAHit) {
  CalcRelevance calc;
  calc.SetPattern("royal");
  Names names({"Royalty"}, 50);
  Relevance relevance;
  EXPECT_TRUE(calc.Calc(relevance, &names, 50));
  EXPECT_EQ(relevance, (Relevance{50, 4}));
}

TEST(CalcRelevance, NeedsNames) {
  CalcRelevance calc;
  calc.SetPattern("royal");
  Relevance relevance{7, 1};
  EXPECT_FALSE(calc.Calc(relevance, nullptr, 0));
  EXPECT_EQ(relevance, (Relevance{7, 1}));
  Names none({}, 90), delimiters({"Royal", "-.-"}, 90);
  EXPECT_FALSE(calc.Calc(relevance, &none, 0));
  EXPECT_FALSE(calc.Calc(relevance, &delimiters, 0));
  EXPECT_EQ(relevance, (Relevance{0, 0}));
}

}  // namespace
}  // namespace Qz::MapDb
