#pragma once

#include <string>
#include <vector>

namespace micro {

// One thing that the first line of an address may mean, in capitals.
struct FirstLine {
  bool operator==(const FirstLine&) const = default;
  // Whether a street of the map may be meant, whose name begins so.
  bool mayMean(const std::string& streetName) const;

  std::string street = {}, crossStreet = {}, houseNumber = {};
  std::string behindNumber = {};  // at the very end, such as a town
  bool isUnfinished = false;      // OAK CO may become OAK COURT
  bool isWhole = false;           // the street's name, as a number or a flat stood behind it
};

// The likeliest first, each once. It asks no map; whoever does takes the first that finds anything.
std::vector<FirstLine> readingsOf(const std::string& text);

// Beside which the house lies: 12 for 12A and 12BIS, else nothing.
std::string numberBeside(const std::string& houseNumber);

}  // namespace micro
