#include <gmock/gmock.h>

#include <thread>

#include "renderer/config/QzMapConf.h"
#include "support/LogLines.h"

namespace {

using Numbers = std::map<std::string, std::optional<double>>;
constexpr std::nullopt_t gone = std::nullopt;

TEST(Conf, ASecondTextIsMergedKeyByKey) {
  const struct {
    const char* first;
    const char* second;
    Numbers expected;
  } cases[] = {
      {R"({"a": 1})", R"({"a": true})", {{"a", 1}}},
      {R"({"a": 1})", R"({"a": " 2.5"})", {{"a", 2.5}}},
      {R"({"a": 1})", R"({"a": "2.5 "})", {{"a", 1}}},
      {R"({"a": 1})", R"({"a": null, "b": {}})", {{"a", 1}, {"b", gone}}},
      {R"({"a": 1})", R"({"a": 2, )", {{"a", 1}}},
      {R"({"a": {"b": 1, "c": 2}})", R"({"a.b": 3})", {{"a.b", 3}, {"a.c", 2}}},
      {R"({"a": [1, 2]})",
       R"({"a": 7})",
       {{"a", 7}, {"a.0", gone}, {"a.1", gone}, {"a.count", gone}}},
      {R"({"a": 7})", R"({"a": [4]})", {{"a", gone}, {"a.0", 4}, {"a.count", 1}}},
      {R"({"a": 7})", R"({"a": []})", {{"a", 7}, {"a.count", 0}}},
      {R"({"a": [1, 2]})", R"({"a": [5]})", {{"a.0", 5}, {"a.1", 2}, {"a.count", 1}}},
      {"{}",
       R"({"a": [[1, 2], [3]]})",
       {{"a.0.1", 2}, {"a.0.count", 2}, {"a.1.0", 3}, {"a.count", 2}}},
      {R"({"a": {"count": 1e15, "5": 1, "05": 2, "6": {"b": 3}}})",
       R"({"a": 1})",
       {{"a.count", gone}, {"a.5", gone}, {"a.05", 2}, {"a.6.b", 3}}},
  };
  for (const auto& each : cases) {
    QzMapConf conf(each.first);
    conf.ExtendFromJSON(each.second);
    for (const auto& [key, expected] : each.expected) {
      const auto found = conf.GetParamNoLog<double>(key);
      EXPECT_EQ(found ? std::optional(*found) : gone, expected) << each.second << ' ' << key;
    }
  }
}

TEST(Conf, HoldersSeeLaterWritesUntilTheirKeyIsRemoved) {
  QzMapConf conf(R"({"on": false, "name": "x", "size": 1})");
  const auto on = conf.GetParam<bool>("on");
  const auto name = conf.GetParam<std::string>("name");
  const auto size = conf.GetParam<double>("size");
  conf.ExtendFromJSON(R"({"on": "1", "name": "y"})");
  conf.ExtendFromJSON(R"({"on": "FALSE", "name": 3})");
  EXPECT_TRUE(*on);
  EXPECT_EQ(*name, "y");

  EXPECT_TRUE(conf.SetParam("size", 2.0));
  EXPECT_FALSE(conf.SetParam("size", true));
  EXPECT_FALSE(conf.SetParam("other", 1.0));
  conf.ExtendFromJSON(R"({"size": [3]})");
  conf.ExtendFromJSON(R"({"size": 4})");
  EXPECT_EQ(*size, 2);
}

TEST(Conf, AMissingKeyIsToldAndReadsAsTheBuiltInValue) {
  QzMapConf conf(R"({"view": {"default_zoom": "near"}})");
  for (const char* key : {"view.default_zoom", "hardcodes.text.glyph_loads_per_frame"}) {
    EXPECT_FALSE(conf.GetParam<double>(key));
    EXPECT_EQ(*conf.GetParam<double>(key), 3);
  }
  EXPECT_EQ(*conf.GetParam<double>("unheard.of"), 0);
  EXPECT_FALSE(conf.GetParamOpt<double>("unheard.of").has_value());
  EXPECT_FALSE(conf.GetParamOpt<double>("view.default_zoom").value());
}

TEST(Conf, OnlyTheCallsThatShouldComplainDo) {
  support::LogLines log;
  QzMapConf conf(R"({"a": 1})");
  conf.GetParamNoLog<bool>("a");
  conf.GetParamOpt<bool>("b");
  conf.ExtendFromJSON(R"({"a": "abc"})");
  EXPECT_EQ(log.count(), 0);
  conf.GetParam<bool>("b");
  conf.ExtendFromJSON(R"({"a": true})");
  EXPECT_EQ(log.count(R"(LogLevel_Error(QzMapConf): QzMapConf::GetParam("b"): not found)"), 1);
  EXPECT_EQ(log.count(R"(ExtendParse("a"): expected type: bool, found: double)"), 1);
}

TEST(Conf, TheFirstObjectUnderAKeyStays) {
  QzMapConf conf;
  const auto tint = std::make_shared<QzMapCell<QzMapColor>>(QzMapColor());
  EXPECT_TRUE(conf.CreateParam("tint", tint));
  EXPECT_FALSE(conf.CreateParam("tint", std::make_shared<int>()));
  conf.ExtendFromJSON(R"({"tint": "#00ff0080"})");
  conf.ExtendFromJSON(R"({"tint": "#ff0000"})");
  EXPECT_EQ(tint->Get(), QzMapColor(0, 255, 0, 128));
}

TEST(Conf, SurvivesLongDeepAndDamagedTexts) {
  std::string list = R"({"a": [0)";
  for (int i = 1; i < 100000; ++i) list += ",1";
  EXPECT_EQ(*QzMapConf((list + "]}").c_str()).GetParam<double>("a.count"), 100000);
  for (const int depth : {900, 100000})
    QzMapConf((std::string(depth, '[') + std::string(depth, ']')).c_str());

  const std::string good = R"({"a": {"b": [1, "x\u00e9", [true]], "c": null}, "d": -1.5e3})";
  for (size_t i = 0; i < good.size(); ++i) {
    QzMapConf conf;
    conf.ExtendFromJSON(std::vector<char>(good.begin(), good.begin() + i));
    EXPECT_FALSE(conf.GetParamNoLog<double>("a.b.count"));
    for (int bit = 0; bit < 8; ++bit) {
      std::string damaged = good;
      damaged[i] = char(damaged[i] ^ 1 << bit);
      conf.ExtendFromJSON(damaged);
    }
  }
}

TEST(Conf, ATextIsReadWholeWhileMergesReplaceIt) {
  const std::string a(100, 'a'), b(200, 'b');
  QzMapConf conf;
  const auto merge = [&](const std::string& text) {
    conf.ExtendFromJSON("{\"t\":\"" + text + "\"}");
  };
  merge(a);
  const auto text = conf.GetParam<std::string>("t");
  const std::jthread writer([&] {
    for (int i = 0; i < 2000; ++i) merge(i % 2 ? a : b);
  });
  for (int i = 0; i < 5000; ++i) ASSERT_THAT(*text, testing::AnyOf(a, b));
}

}  // namespace
