#include <gmock/gmock.h>

#include "mapdb/text/AdminAreaInfoHelper.h"

namespace {

using namespace Qz::MapDb;
using testing::ElementsAre;

// "%L3" with "SAN" gives "%L3=3,SAN"; a side's mark stands behind the tag.
std::string part(const std::string& tag, const std::string& name) {
  return tag + '=' + std::to_string(name.size()) + ',' + name;
}

std::vector<Admin> parseRaw(const std::string& text, bool trim = true) {
  std::vector<Admin> admins;
  AdminAreaInfoHelper::ParseRawAdminInfo(text, admins, trim, "%IC", "%L2", "%L3", "%L4");
  return admins;
}

TEST(AdminAreaInfoHelper, ReadsShortTexts) {
  std::vector<Admin> admins;
  AdminAreaInfoHelper::ParseAdminInfo("us!san diego!ca;a!b;fr!paris:fre\\parigi:ita!idf!louvre",
                                      admins, true);
  EXPECT_THAT(admins, ElementsAre(Admin("US", "CA", "SAN DIEGO", ""),
                                  Admin("FR", "IDF", "PARIS\\PARIGI", "LOUVRE")));
  Admin admin("stays", "", "", "");
  EXPECT_FALSE(AdminAreaInfoHelper::ParseAdmin("a!b!c!d!e", admin, false));
  EXPECT_EQ(admin.GetCountry(), "stays");
}

TEST(AdminAreaInfoHelper, ReadsAnAreaForEachSideOfARoad) {
  const std::string state = part("%IC", "us") + part("%L2", "ca");
  EXPECT_THAT(parseRaw(state + part("%L3", "San Diego")),
              ElementsAre(Admin("US", "CA", "SAN DIEGO", "")));
  const std::string both = state + part("%L3+", "San Diego") + part("%L3-", "La Jolla:ENG");
  EXPECT_THAT(parseRaw(both),
              ElementsAre(Admin("US", "CA", "SAN DIEGO", ""), Admin("US", "CA", "LA JOLLA", "")));
  EXPECT_THAT(parseRaw(both, false)[1].GetCity(), "LA JOLLA:ENG");
  EXPECT_THAT(parseRaw(state + part("%L3+", "San Diego")),
              ElementsAre(Admin("US", "CA", "SAN DIEGO", "")));

  Admin sides[2];
  AdminAreaInfoHelper::ParseAdminAreaRaw(both, sides);
  EXPECT_THAT(sides,
              ElementsAre(Admin("US", "CA", "SAN DIEGO", ""), Admin("US", "CA", "LA JOLLA", "")));
  AdminAreaInfoHelper::ParseAdminAreaRaw(state, sides);
  EXPECT_THAT(sides, ElementsAre(Admin("US", "CA", "", ""), Admin("US", "CA", "", "")));
}

TEST(AdminAreaInfoHelper, CollectsTheValuesOfATag) {
  const auto collect = [](const std::string& text, bool firstOnly) {
    AdminAreaInfoHelper::Parts parts;
    AdminAreaInfoHelper::GetPartPage(text, "%L2", ",", parts, firstOnly);
    return parts;
  };
  using Parts = AdminAreaInfoHelper::Parts;
  const std::string text = part("%L2+", "CA") + part("%L2", "NV") + part("%L2-", "OR");
  EXPECT_EQ(collect(text, true), (Parts{{"+", "CA"}}));  // the one for both sides ends the search
  EXPECT_EQ(collect(text + part("%L2+", "WA"), false),
            (Parts{{"+", "CA\\WA"}, {"&", "NV"}, {"-", "OR"}}));
  EXPECT_EQ(collect("%L2=20,ABC", true), (Parts{{"&", "ABC"}}));
  for (const char* bad : {"%L2=ABC", "%L2", "%L2+", "%L", ""})
    EXPECT_EQ(collect(bad, true), Parts{}) << bad;
}

TEST(AdminAreaInfoHelper, CollectsPostalCodes) {
  std::set<std::string> codes;
  AdminAreaInfoHelper::ParseZipCode(part("%PS+", "94085") + part("%PS-", "94086"), codes);
  EXPECT_THAT(codes, ElementsAre("94085", "94086"));
  codes.clear();
  AdminAreaInfoHelper::GetPartPage("%PS=(1|2);%PS=(3", "%PS", ")", "(", codes);
  EXPECT_THAT(codes, ElementsAre("1", "3"));
}

}  // namespace
