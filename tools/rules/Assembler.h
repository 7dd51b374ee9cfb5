#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "rules/Wordings.h"

namespace rules {

// The bytes of a ".rbn" file. None, and the reason in `error`, when the text is no rule.
//
// A rule is declarations and then statements, each a list in brackets; ";" starts a comment.
//
//   (integers turn exit) (nodes street) (variables n)    name the arguments, in their order
//   (say "turn left" street (+ 1000 n))                  a quoted wording is the id of its clip
//   (return ...)                                         says the same way, and ends the rule
//   (if condition then [else])   (do ...)   (set n value)
//   (case value (6 statement...) ((12 14) statement...) (else statement...))
//   (exists name)   (and a b)   (or a b)   (not a)   > < = != >= <=   + - * / %
std::optional<std::string> assemble(std::string_view text, const Wordings& wordings,
                                    std::string& error);

}  // namespace rules
