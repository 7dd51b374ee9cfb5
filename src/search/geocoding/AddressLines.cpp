#include "search/geocoding/AddressLines.h"

#include "search/common/SearchText.h"
#include "search/geocoding/GeoCodingImpl.h"

namespace micro {
namespace {

using Tokens = std::vector<std::string>;

void append(std::string& line, const char* separator, const std::string& part) {
  if (!part.empty()) (line += line.empty() ? "" : separator) += part;
}

void takeZipCode(Tokens& tokens, std::string& zipCode) {
  const auto isNumber = [&](size_t fromEnd, size_t digits) {
    const std::string& token = tokens[tokens.size() - fromEnd];
    return token.size() == digits && Text::IsStringAllNumber(token);
  };
  if (tokens.size() > 1 && isNumber(1, 4) && isNumber(2, 5)) tokens.pop_back();  // 65801-0001
  if (tokens.empty() || !Text::IsStringAllNumber(tokens.back())) return;
  zipCode = tokens.back();
  tokens.pop_back();
}

// Takes the longest run of tokens at the end with which a city begins. A run may become one only as
// it grows, as JOSE does with SAN.
std::string BackTrackCityString(const GeoCodingImpl& map, Tokens& tokens,
                                const std::string& country, const std::string& state) {
  std::string candidate, city;
  size_t begin = tokens.size();
  for (size_t i = tokens.size(); i-- > 0 && candidate.size() <= longestSearchText;) {
    candidate = candidate.empty() ? tokens[i] : tokens[i] + ' ' + candidate;
    std::vector<CityCenterAddress> cities;
    map.GetCityCandidates(country, state, candidate, cities);
    if (cities.empty() && !city.empty()) break;
    if (cities.empty()) continue;
    city = candidate;
    begin = i;
  }
  tokens.resize(begin);
  return city;
}

}  // namespace

void ParseStreetText(const std::string& line, std::string& street, std::string& crossStreet,
                     std::string& houseNumber, bool keepPunctuation) {
  const Tokens tokens = tokensOf(line);
  const std::string& first = tokens[0];
  const bool hasNumber =
      tokens.size() > 1 && !first.empty() && first.back() >= '0' && first.back() <= '9';
  houseNumber = hasNumber ? cleaned(first, true) : "";
  std::string names[2] = {hasNumber ? "" : first, ""};
  bool isBehindSeparator = false;
  for (const std::string& token : std::span(tokens).subspan(1))
    if (token == "AT" || token == "@" || token == "AND")
      isBehindSeparator = true;
    else
      names[isBehindSeparator] += ' ' + token;
  street = keepPunctuation ? Text::Trim(names[0]) : cleaned(names[0]);
  crossStreet = keepPunctuation ? Text::Trim(names[1]) : cleaned(names[1]);
  if (crossStreet.size() > street.size()) street.swap(crossStreet);
}

void ConstructTwoBoxString(FullAddress& address) {
  const CombinedAddress& parts = address.combined;
  address.firstLine = parts.houseNumber.empty() ? "" : parts.houseNumber + ' ';
  address.firstLine += parts.street;
  if (!parts.crossStreet.empty()) address.firstLine += " @ " + parts.crossStreet;
  address.secondLine = parts.city;
  append(address.secondLine, ", ", parts.state);
  append(address.secondLine, " ", parts.zipCode);
}

void splitIntoLines(const GeoCodingImpl& map, const std::string& text, FullAddress& address) {
  std::string work = Text::StringToUpper(text);
  Text::EraseDelim(work, false);
  Tokens tokens = tokensOf(work);
  while (!tokens.empty() && tokens.back().empty()) tokens.pop_back();

  if (!tokens.empty() && map.IsValidCountry(tokens.back())) {
    if (address.country.empty()) address.country = tokens.back();
    tokens.pop_back();
  }
  std::string zipCode, state;
  takeZipCode(tokens, zipCode);
  map.BackTrackStateString(address.country, tokens, state);
  if (tokens.empty()) {
    append(address.secondLine, "", state.empty() ? zipCode : state);
    return;
  }
  if (!state.empty()) takeZipCode(tokens, zipCode);

  address.secondLine = BackTrackCityString(map, tokens, address.country, state);
  append(address.secondLine, " ", state);
  if (!zipCode.empty()) address.secondLine += ' ' + zipCode;
  address.firstLine += joined(tokens);
}

}  // namespace micro
