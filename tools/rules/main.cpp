/*
 * Assembles one rule file from a table of wordings and a rule's text; each step runs only if the
 * one before succeeded, and `error` holds the reason of the failed one.
 */
#include <fstream>
#include <iostream>
#include <sstream>

#include "rules/Assembler.h"

int main(int count, char** arguments) {
  if (count != 4) {
    std::cerr << "usage: assemble_rule WORDINGS RULE OUTPUT\n";
    return 2;
  }
  std::string error = "can't be read";
  std::ostringstream text;
  // Inserting nothing sets the failure bit of `text`, so an unreadable or empty rule keeps the
  // initial error.
  text << std::ifstream(arguments[2]).rdbuf();
  const auto wordings = text ? rules::readWordings(arguments[1], error) : std::nullopt;
  const auto file = wordings ? rules::assemble(text.str(), *wordings, error) : std::nullopt;
  // Flushed so that a failed write shows in the tested stream.
  if (file && std::ofstream(arguments[3], std::ios::binary) << *file << std::flush) return 0;
  std::cerr << arguments[2] << ": " << (file ? "its file can't be written" : error) << '\n';
  return 1;
}
