/*
 * Finds the language for a country code by walking a constant table, whose rows pair one language
 * with the countries that use it. The result points to a literal, so it stays valid for the whole
 * run and is not to be freed.
 */
#include "engine/config/CountryLanguages.h"

namespace micro {
namespace {

struct Spoken {
  const char* language;
  std::string_view countries;
};

// The codes of a row have three letters and one space between them, because the lookup steps by
// four; other spacing would shift the codes that follow.
constexpr Spoken table[] = {
    {"SPA", "ARG CHL URY MEX"},
    {"POR", "BRA PRT"},
    {"FRE", "GLP MAF BLM MTQ GUF FRA MCO ITA LUX"},
    {"DUT", "ANT"},
    {"CAT", "AND ESP"},
    {"GER", "AUT BEL LIE CHE DEU"},
    {"DAN", "DNK"},
    {"ENG", "GIB GBR IMN MLT CAN USA AUS NZL IND IDN PHL SGP"},
    {"FIN", "FIN"},
    {"GLE", "IRL"},
    {"ITA", "VAT SMR"},
    {"FRY", "NLD"},
    {"NOR", "NOR"},
    {"SWE", "SWE"},
    {"ALB", "ALB"},
    {"BUN", "BGR"},
    {"BOS", "BIH"},
    {"BET", "BLR"},
    {"CZE", "CZE"},
    {"EST", "EST"},
    {"GRL", "GRC"},
    {"SCR", "HRV"},
    {"HUN", "HUN"},
    {"LIT", "LTU"},
    {"LAV", "LVA"},
    {"MOL", "MDA"},
    {"MAT", "MKD"},
    {"SCC", "MNE SRB"},
    {"POL", "POL"},
    {"RUM", "ROU"},
    {"RUS", "RUS"},
    {"SLO", "SVK"},
    {"SLV", "SVN"},
    {"TUR", "TUR"},
    {"UKR", "UKR"},
    {"MAY", "BRN MYS"},
    {"CHI", "HKG MAC TWN"},
    {"THL", "THA"},
};

}  // namespace

const char* languageOfCountry(std::string_view country) {
  constexpr size_t codeLength = 3;
  // In "BRA PRT" the codes start at 0 and 4. The comparison is exact, so a lower-case, shorter or
  // empty code matches nothing.
  for (const auto& [language, countries] : table)
    for (size_t at = 0; at < countries.size(); at += codeLength + 1)
      if (countries.substr(at, codeLength) == country) return language;
  return nullptr;
}

}  // namespace micro
