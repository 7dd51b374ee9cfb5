#pragma once

#include <google/protobuf/descriptor.h>

#include <map>
#include <string>

// The texts that one field adds to the value class of its message. `$name$` stands for a variable
// of `variablesOf`.
struct FieldTexts {
  const char* declarations;
  const char* definitions;
  const char* visit;
};

using Variables = std::map<std::string, std::string>;

// "a.b.Impl.C" as "::a::b::Impl::C", and without Impl as its value class or enumeration twin.
std::string messageName(const std::string& fullName);
std::string valueName(const std::string& fullName);

// Both end the program with a message on a kind of field that value classes do not know.
const FieldTexts& textsOf(const google::protobuf::FieldDescriptor& field);
Variables variablesOf(const google::protobuf::FieldDescriptor& field);

[[noreturn]] void stop(const std::string& reason);
