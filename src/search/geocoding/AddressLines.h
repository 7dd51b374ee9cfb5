#pragma once

#include <string>

#include "search/records/FullAddress.h"

// The two lines in which people write an address.
namespace micro {

class GeoCodingImpl;

// "12 MAIN ST AND 1ST AVE", in capitals. Of two streets, the longer name is taken for the street.
void ParseStreetText(const std::string& line, std::string& street, std::string& crossStreet,
                     std::string& houseNumber, bool keepPunctuation = false);

// Writes a candidate's lines from its parts.
void ConstructTwoBoxString(FullAddress& address);

// Takes country, zip code, state and city from the end of a text, as far as the map knows them;
// what is left is the first line.
void splitIntoLines(const GeoCodingImpl& map, const std::string& text, FullAddress& address);

}  // namespace micro
