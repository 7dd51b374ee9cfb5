/*
 * Holds the code templates for the accessors of each kind of field, then picks and fills them from
 * a field's descriptor. typeOf looks the field up in the table and ends the program on a kind that
 * value classes don't know. textsOf and variablesOf both go through it, so what they return
 * belongs to a known kind. The templates that write call copyIfProtected before they touch the
 * message, because others may still be reading a protected one.
 */
#include "Fields.h"

#include <cctype>
#include <cstdlib>
#include <iostream>
#include <set>

using google::protobuf::FieldDescriptor;

namespace {

// C: the value class, F: the field's name for accessors, f: the same with a small first letter,
// m: the field's name in the message, T: the type in accessors, M: the type in the message,
// N: the type's name for visitors, V: the visitor's operation.

constexpr FieldTexts scalar = {
    R"($T$ get$F$() const;
$C$& set$F$($T$ value);
$C$& clear$F$();
)",
    R"($T$ $C$::get$F$() const { return handle->$m$(); }
$C$& $C$::set$F$($T$ value) {
  copyIfProtected();
  handle->set_$m$(value);
  return *this;
}
)",
    "visitor.$V$(\"$f$\", handle->$m$());\n"};

// The setter drops a number that the message's enumeration doesn't know and leaves the field as it
// was. The casts work because the twin enumeration is written with the same numbers.
constexpr FieldTexts enumeration = {
    scalar.declarations,
    R"($T$ $C$::get$F$() const { return static_cast<$T$>(handle->$m$()); }
$C$& $C$::set$F$($T$ value) {
  copyIfProtected();
  if ($M$_IsValid(value)) handle->set_$m$(static_cast<$M$>(value));
  return *this;
}
)",
    scalar.visit};

// The value may be a reference to this very field, and copyIfProtected can let go of the message
// that holds it. That is why the copy is made first.
constexpr FieldTexts text = {
    R"(const std::string& get$F$() const;
$C$& set$F$(const std::string& value);
$C$& clear$F$();
)",
    R"(const std::string& $C$::get$F$() const { return handle->$m$(); }
$C$& $C$::set$F$(const std::string& value) {
  std::string copy(value);
  copyIfProtected();
  handle->set_$m$(std::move(copy));
  return *this;
}
)",
    scalar.visit};

// The getter returns a view: its pointer aims at the inner record but owns a share of the outer
// message, so the view can outlive this value. The "true" marks it as protected, so a write to the
// view copies first and doesn't reach this message. The mutable accessor passes "false", and its
// writes do reach it. The setter takes its source before copyIfProtected replaces the handle.
constexpr FieldTexts record = {
    R"($T$ get$F$() const;
$C$& set$F$(const $T$& value);
$T$ mutable$F$();
$C$& clear$F$();
)",
    R"($T$ $C$::get$F$() const {
  return $T$(std::shared_ptr<$M$>(handle, const_cast<$M$*>(&handle->$m$())), true);
}
$C$& $C$::set$F$(const $T$& value) {
  const auto source = ::Qz::sourceFor(handle, value.getHandle());
  copyIfProtected();
  handle->mutable_$m$()->CopyFrom(*source);
  return *this;
}
$T$ $C$::mutable$F$() {
  copyIfProtected();
  return $T$(std::shared_ptr<$M$>(handle, handle->mutable_$m$()), false);
}
)",
    R"(visitor.beginMessage("$N$", "$f$");
get$F$().visit(visitor);
visitor.endMessage("$N$", "$f$");
)"};

// An index beyond the end reads as a default value, and setting it changes no element. The setter
// copies first because its value may refer to an element of this field, while append has a copy of
// its own already. Count, remove and clear are only declared here; defineField in main.cpp defines
// them, since they are alike for all repeated fields.
constexpr FieldTexts repeatedScalar = {
    R"(int $f$Count() const;
$T$ get$F$(unsigned int index) const;
$C$& set$F$(unsigned int index, const $T$& value);
$C$& append$F$($T$ value);
$C$& remove$F$(unsigned int index);
$C$& clear$F$();
)",
    R"($T$ $C$::get$F$(unsigned int index) const {
  if (index >= static_cast<unsigned int>(handle->$m$_size())) return {};
  return handle->$m$(index);
}
$C$& $C$::set$F$(unsigned int index, const $T$& value) {
  $T$ copy(value);
  copyIfProtected();
  if (index < static_cast<unsigned int>(handle->$m$_size())) {
    handle->set_$m$(index, std::move(copy));
  }
  return *this;
}
$C$& $C$::append$F$($T$ value) {
  copyIfProtected();
  handle->add_$m$(std::move(value));
  return *this;
}
)",
    "for (const auto& element : handle->$m$()) visitor.$V$(\"$f$\", element);\n"};

// Beyond the end, the getter gives a protected view of the default instance, and the mutable
// accessor gives a new value that belongs to no message, so writes to it don't arrive here. What
// add returns is a view of the new element that writes through. The visits go through the range of
// all elements, which makes a value for each record.
constexpr FieldTexts repeatedRecord = {
    R"(int $f$Count() const;
::Qz::Records<$T$, $M$> all$F$() const;
$T$ get$F$(unsigned int index) const;
$T$ mutable$F$(unsigned int index);
$T$ add$F$();
$C$& append$F$(const $T$& value);
$C$& set$F$(unsigned int index, const $T$& value);
$C$& remove$F$(unsigned int index);
$C$& clear$F$();
)",
    R"(::Qz::Records<$T$, $M$> $C$::all$F$() const {
  return {handle, const_cast<$M$* const*>(handle->$m$().data()), handle->$m$_size()};
}
$T$ $C$::get$F$(unsigned int index) const {
  const bool exists = index < static_cast<unsigned int>(handle->$m$_size());
  const $M$& element = exists ? handle->$m$(index) : $M$::default_instance();
  return $T$(std::shared_ptr<$M$>(handle, const_cast<$M$*>(&element)), true);
}
$T$ $C$::mutable$F$(unsigned int index) {
  copyIfProtected();
  if (index >= static_cast<unsigned int>(handle->$m$_size())) return $T$();
  return $T$(std::shared_ptr<$M$>(handle, handle->mutable_$m$(index)), false);
}
$T$ $C$::add$F$() {
  copyIfProtected();
  return $T$(std::shared_ptr<$M$>(handle, handle->add_$m$()), false);
}
$C$& $C$::append$F$(const $T$& value) {
  const auto source = ::Qz::sourceFor(handle, value.getHandle());
  copyIfProtected();
  handle->add_$m$()->CopyFrom(*source);
  return *this;
}
$C$& $C$::set$F$(unsigned int index, const $T$& value) {
  const auto source = ::Qz::sourceFor(handle, value.getHandle());
  copyIfProtected();
  if (index < static_cast<unsigned int>(handle->$m$_size())) {
    handle->mutable_$m$(index)->CopyFrom(*source);
  }
  return *this;
}
)",
    R"(for (const auto& element : all$F$()) {
  visitor.beginMessage("$N$", "$f$");
  element.visit(visitor);
  visitor.endMessage("$N$", "$f$");
}
)"};

struct Type {
  const FieldTexts* single;
  const FieldTexts* repeated;  // none: no such field is known
  const char* accessor;        // none: named after the type's declaration
  // Empty for records, whose texts call the visit of the inner value instead.
  const char* visit;
  // Fills N, which is printed for repeated fields and for records. It stays empty for kinds that
  // can't repeat, and variablesOf sets it for records.
  const char* visitedAs;
};

// The numbers are plain C++ types, not those of <cstdint>, since those differ between platforms and
// visitors override operations by them.
const std::map<FieldDescriptor::Type, Type> types = {
    {FieldDescriptor::TYPE_INT32,
     {&scalar, &repeatedScalar, "int", "visitInt32", "boost::int32_t"}},
    {FieldDescriptor::TYPE_UINT32,
     {&scalar, &repeatedScalar, "unsigned int", "visitUInt32", "boost::uint32_t"}},
    {FieldDescriptor::TYPE_INT64, {&scalar, nullptr, "long long", "visitInt64", ""}},
    {FieldDescriptor::TYPE_UINT64, {&scalar, nullptr, "unsigned long long", "visitUInt64", ""}},
    {FieldDescriptor::TYPE_FLOAT, {&scalar, nullptr, "float", "visitFloat", ""}},
    {FieldDescriptor::TYPE_DOUBLE, {&scalar, nullptr, "double", "visitDouble", ""}},
    {FieldDescriptor::TYPE_BOOL, {&scalar, nullptr, "bool", "visitBool", ""}},
    {FieldDescriptor::TYPE_STRING,
     {&text, &repeatedScalar, "std::string", "visitString", "std::string"}},
    {FieldDescriptor::TYPE_BYTES, {&text, nullptr, "std::string", "visitString", ""}},
    {FieldDescriptor::TYPE_ENUM, {&enumeration, nullptr, nullptr, "visitEnum", ""}},
    {FieldDescriptor::TYPE_MESSAGE, {&record, &repeatedRecord, nullptr, "", ""}},
};

const Type& typeOf(const FieldDescriptor& field) {
  const auto found = types.find(field.type());
  // The comparison with end() has to come first, since the last test reads the entry. To protobuf
  // a map is a repeated record, so without a test of its own it would pass as one.
  const bool known = found != types.end() && !field.is_map() && !field.is_extension() &&
                     field.containing_oneof() == nullptr &&
                     (!field.is_repeated() || found->second.repeated != nullptr);
  if (!known) stop(field.full_name() + ": value classes have no fields of this kind");
  return found->second;
}

// With std::toupper "userId" becomes "UserId". The cast is needed because these functions aren't
// defined for the negative values that a plain char can have. The name must not be empty.
std::string withFirst(std::string name, int (*change)(int)) {
  name[0] = static_cast<char>(change(static_cast<unsigned char>(name[0])));
  return name;
}

// The field's name in the code that protoc generates.
std::string memberName(const std::string& field) {
  static const std::set<std::string> reserved = {
      "alignas", "alignof",  "and",       "and_eq",    "asm",      "auto",     "bitand",
      "bitor",   "bool",     "break",     "case",      "catch",    "char",     "class",
      "compl",   "const",    "constexpr", "continue",  "decltype", "default",  "delete",
      "do",      "double",   "else",      "enum",      "explicit", "export",   "extern",
      "false",   "float",    "for",       "friend",    "goto",     "if",       "inline",
      "int",     "long",     "mutable",   "namespace", "new",      "noexcept", "not",
      "not_eq",  "nullptr",  "operator",  "or",        "or_eq",    "private",  "protected",
      "public",  "register", "return",    "short",     "signed",   "sizeof",   "static",
      "struct",  "switch",   "template",  "this",      "throw",    "true",     "try",
      "typedef", "typeid",   "typename",  "union",     "unsigned", "using",    "virtual",
      "void",    "volatile", "while",     "xor",       "xor_eq"};
  std::string name;
  // Made small before the look-up, so a field "Default" becomes "default" and then "default_", as
  // protoc names it.
  for (const unsigned char letter : field) name += static_cast<char>(std::tolower(letter));
  return reserved.count(name) ? name + "_" : name;
}

}  // namespace

// Doesn't return, so callers such as typeOf can go on as if their check had held.
void stop(const std::string& reason) {
  std::cerr << "wrappers: " << reason << "\n";
  std::exit(1);
}

std::string messageName(const std::string& fullName) {
  // The leading "::" makes the name start at the global namespace, so it means the same inside the
  // generated ones. Callers that need it without cut off 2 characters.
  std::string name = "::";
  for (const char letter : fullName) name += letter == '.' ? "::" : std::string(1, letter);
  return name;
}

std::string valueName(const std::string& fullName) {
  std::string name = messageName(fullName);
  const std::string part = "::Impl::";
  const auto at = name.rfind(part);
  if (at == std::string::npos) stop(fullName + " has no value class");
  // Erases the 6 characters "::Impl" and leaves the "::" after them: "::a::b::Impl::C" becomes
  // "::a::b::C".
  return name.erase(at, part.size() - 2);
}

const FieldTexts& textsOf(const FieldDescriptor& field) {
  const Type& type = typeOf(field);
  // Neither pointer is null here: each entry has texts for single fields, and typeOf refuses
  // repeated ones without theirs.
  return field.is_repeated() ? *type.repeated : *type.single;
}

// An int32 field "userId" gives F as "UserId", f as "userId", m as "userid" and T as "int".
Variables variablesOf(const FieldDescriptor& field) {
  const Type& type = typeOf(field);
  Variables variables = {{"C", field.containing_type()->name()},
                         {"F", withFirst(field.name(), std::toupper)},
                         {"f", withFirst(field.name(), std::tolower)},
                         {"m", memberName(field.name())},
                         {"V", type.visit},
                         {"N", type.visitedAs}};
  // These kinds get no M, which just the texts for enumerations and records use.
  if (type.accessor) {
    variables["T"] = type.accessor;
    return variables;
  }
  const std::string& declared =
      field.enum_type() ? field.enum_type()->full_name() : field.message_type()->full_name();
  variables["T"] = valueName(declared);
  variables["M"] = messageName(declared);
  // Visitors get the name without the leading "::", as in "a::b::C".
  if (field.message_type()) variables["N"] = valueName(declared).substr(2);
  return variables;
}
