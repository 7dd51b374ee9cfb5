// Writes the value classes of one schema.
//
//   wrappers DESCRIPTORS SCHEMA FOLDER
//
// DESCRIPTORS is protoc's descriptor set of the schema and all that it imports. The result is
// FOLDER/<schema>.h, which knows the messages by name only, and FOLDER/<schema>.cpp.
// src/messages/ValueClass.h tells what the classes are.
#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/io/printer.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>

#include <algorithm>
#include <fstream>
#include <set>
#include <vector>

#include "Fields.h"

using google::protobuf::Descriptor;
using google::protobuf::EnumDescriptor;
using google::protobuf::FieldDescriptor;
using google::protobuf::FileDescriptor;
using google::protobuf::io::Printer;

namespace {

const std::string packageEnd = ".Impl";

// Something must stand before the ending, since valueNamespace cuts the ending off and needs a
// name to be left. "a.b.Impl" passes, ".Impl" alone doesn't.
bool hasValueClasses(const FileDescriptor& file) {
  const std::string& package = file.package();
  return package.size() > packageEnd.size() &&
         package.compare(package.size() - packageEnd.size(), packageEnd.size(), packageEnd) == 0;
}

// Public and car-connection events are protected when they are queued, internal ones never.
bool isProtectedByBus(const FileDescriptor& file) {
  return file.package().find(".Internal.") == std::string::npos;
}

// "a/b.proto" gives "a/b". Without a dot the whole name stays, since substr then runs to the end.
std::string withoutEnding(const std::string& schema) { return schema.substr(0, schema.rfind('.')); }

// Without a slash rfind gives npos, which plus 1 is 0, so the whole name stays.
std::string baseName(const std::string& schema) {
  const std::string name = withoutEnding(schema);
  return name.substr(name.rfind('/') + 1);
}

// The namespace of the value classes, as in "a::b".
std::string valueNamespace(const FileDescriptor& file) {
  // "a.b.Impl" becomes "a::b::Impl" and then "a::b". The last part is cut off whatever it is, so
  // the file must have passed hasValueClasses.
  const std::string name = messageName(file.package()).substr(2);
  return name.substr(0, name.rfind("::"));
}

// The descriptor lists fields as they were declared, which may differ from the order of their
// numbers. The visits follow the numbers, while the accessors keep the declared order.
std::vector<const FieldDescriptor*> byNumber(const Descriptor& message) {
  std::vector<const FieldDescriptor*> fields;
  for (int i = 0; i < message.field_count(); ++i) fields.push_back(message.field(i));
  std::sort(fields.begin(), fields.end(), [](const FieldDescriptor* a, const FieldDescriptor* b) {
    return a->number() < b->number();
  });
  return fields;
}

// main calls this for each message before it writes, so a schema that is refused here leaves no
// output.
void refuseWhatHasNoValueClass(const Descriptor& message) {
  if (message.nested_type_count() || message.enum_type_count() || message.extension_count() ||
      message.extension_range_count()) {
    stop(message.full_name() + ": value classes know no nested types and no extensions");
  }
}

// Names and numbers are those of the message's own enumeration, since the accessors cast between
// the two.
void declareEnumeration(const EnumDescriptor& enumeration, Printer& out) {
  out.Print("\nenum $name$ : int {\n", "name", enumeration.name());
  for (int i = 0; i < enumeration.value_count(); ++i) {
    out.Print("  $name$ = $number$,\n", "name", enumeration.value(i)->name(), "number",
              std::to_string(enumeration.value(i)->number()));
  }
  out.Print("};\n");
}

// Copies of a value share one message through the handle. A write through one of them shows in the
// others, unless the writer is protected and copyIfProtected first gives it a message of its own.
// isProtected is mutable because protect() is const, so an event that is held as constant can
// still be marked.
void declareClass(const Descriptor& message, Printer& out) {
  out.Print(R"(
class $C$ {
 public:
  $C$();
  $C$(const $C$&) = default;
  $C$& operator=(const $C$&) = default;
  // A view of a message that lives elsewhere and longer.
  explicit $C$(const Impl::$C$& message);
  // For the accessors of the records that hold this one.
  $C$(std::shared_ptr<Impl::$C$> message, bool isForReading)
      : isProtected(isForReading), handle(std::move(message)) {}

  const std::shared_ptr<Impl::$C$>& getHandle() const { return handle; }
  std::string getClassName() const;
  void copyIfProtected();
  void copyFrom(const $C$& other);
  void clear();
  bool serializeToString(std::string* bytes) const;
  bool parseFromString(const std::string& bytes);
  void visit(::Qz::EventManager::EventVisitor& visitor) const;
)",
            "C", message.name());
  // Printer puts this indent before each line until Outdent, so the texts from Fields.cpp need
  // none of their own.
  out.Indent();
  if (isProtectedByBus(*message.file())) {
    out.Print("// For the bus, when it queues the event.\n");
    out.Print("void protect() const { isProtected = true; }\n");
  }
  for (int i = 0; i < message.field_count(); ++i) {
    const FieldDescriptor& field = *message.field(i);
    const Variables variables = variablesOf(field);
    out.Print("\n");
    if (field.is_optional()) out.Print(variables, "bool has$F$() const;\n");
    out.Print(variables, textsOf(field).declarations);
  }
  out.Outdent();
  out.Print(R"(
 private:
  template <class, class>
  friend class ::Qz::Records;

  mutable bool isProtected = false;
  std::shared_ptr<Impl::$C$> handle;
};
)",
            "C", message.name());
}

void writeHeader(const FileDescriptor& file, Printer& out) {
  out.Print(R"(// Generated from $schema$.
#pragma once

#include <memory>
#include <string>
#include <utility>

#include "messages/ValueClass.h"
)",
            "schema", file.name());
  for (int i = 0; i < file.dependency_count(); ++i) {
    // Such a schema gets no generated header that could be included.
    if (!hasValueClasses(*file.dependency(i))) continue;
    out.Print("#include \"$name$.h\"\n", "name", withoutEnding(file.dependency(i)->name()));
  }
  out.Print("\nnamespace Qz::EventManager {\nclass EventVisitor;\n}\n");
  out.Print("\nnamespace $name$ {\n\nnamespace Impl {\n", "name", valueNamespace(file));
  // Names are enough here, because the value classes hold messages by pointer. The full types come
  // from protoc's header, which the generated source includes.
  for (int i = 0; i < file.message_type_count(); ++i) {
    out.Print("class $name$;\n", "name", file.message_type(i)->name());
  }
  out.Print("}  // namespace Impl\n");
  for (int i = 0; i < file.enum_type_count(); ++i) declareEnumeration(*file.enum_type(i), out);
  out.Print("\n");
  // All classes are declared before the first is defined, since an accessor may return one that
  // stands further down.
  for (int i = 0; i < file.message_type_count(); ++i) {
    out.Print("class $name$;\n", "name", file.message_type(i)->name());
  }
  for (int i = 0; i < file.message_type_count(); ++i) declareClass(*file.message_type(i), out);

  out.Print("\nusing $name$Classes = ::Qz::TypeList<", "name", baseName(file.name()));
  for (int i = 0; i < file.message_type_count(); ++i) {
    out.Print("$comma$\n    $name$", "comma", i ? "," : "", "name", file.message_type(i)->name());
  }
  out.Print(">;\n\n}  // namespace $name$\n", "name", valueNamespace(file));
}

// Newer protobuf libraries keep fields that they do not know and write them back. Values drop them.
void defineDropUnknown(const Descriptor& message, Printer& out) {
  // The function calls itself down through the records inside, as each message keeps unknown
  // fields of its own.
  out.Print("\nvoid dropUnknownFields($C$& message) {\n", "C", message.name());
  out.Indent();
  out.Print("if (!message.unknown_fields().empty()) message.mutable_unknown_fields()->clear();\n");
  for (int i = 0; i < message.field_count(); ++i) {
    const FieldDescriptor& field = *message.field(i);
    if (!field.message_type()) continue;
    // The generated mutable_ call would create an absent record and make its field count as set,
    // hence the test with has_ before it.
    out.Print(variablesOf(field),
              field.is_repeated()
                  ? "for (auto& element : *message.mutable_$m$()) dropUnknownFields(element);\n"
                  : "if (message.has_$m$()) dropUnknownFields(*message.mutable_$m$());\n");
  }
  out.Outdent();
  out.Print("}\n");
}

// Writes the functions that are alike for all kinds of fields and takes the rest from Fields.cpp.
// Together they must define each function that the declarations there name, and none twice.
void defineField(const FieldDescriptor& field, Printer& out) {
  const Variables variables = variablesOf(field);
  if (field.is_optional()) {
    out.Print(variables, "bool $C$::has$F$() const { return handle->has_$m$(); }\n");
  }
  // The removed element trades places with the last one, so the order isn't kept: removing index 0
  // of a, b, c leaves c, b. An index beyond the end removes nothing.
  if (field.is_repeated()) {
    out.Print(variables, R"(int $C$::$f$Count() const { return handle->$m$_size(); }
$C$& $C$::remove$F$(unsigned int index) {
  copyIfProtected();
  auto& elements = *handle->mutable_$m$();
  if (index >= static_cast<unsigned int>(elements.size())) return *this;
  elements.SwapElements(index, elements.size() - 1);
  elements.RemoveLast();
  return *this;
}
)");
  }
  out.Print(variables, R"($C$& $C$::clear$F$() {
  copyIfProtected();
  handle->clear_$m$();
  return *this;
}
)");
  out.Print(variables, textsOf(field).definitions);
}

void defineVisit(const Descriptor& message, Printer& out) {
  // A message without fields has an empty body, which is why the parameter is marked as possibly
  // unused.
  out.Print(
      "\nvoid $C$::visit([[maybe_unused]] ::Qz::EventManager::EventVisitor& visitor) const {\n",
      "C", message.name());
  out.Indent();
  for (const FieldDescriptor* field : byNumber(message)) {
    const Variables variables = variablesOf(*field);
    if (field->is_repeated()) {
      // A repeated field without elements is still announced, with a count of 0, while an optional
      // field that isn't set is passed over.
      out.Print(variables, "visitor.beginRepeated(\"$N$\", \"$f$\", $f$Count());\n");
    }
    if (field->is_optional()) out.Print(variables, "if (has$F$()) {\n");
    out.Print(variables, textsOf(*field).visit);
    if (field->is_optional()) out.Print("}\n");
    if (field->is_repeated()) {
      out.Print(variables, "visitor.endRepeated(\"$N$\", \"$f$\", $f$Count());\n");
    }
  }
  out.Outdent();
  out.Print("}\n");
}

// The constructor for a view owns nothing, as its deleter is empty, so the message must outlive
// the value and its copies. copyIfProtected can pass *this because copyFrom builds the new message
// before it lets go of the old one, which others may go on reading. serializeToString also writes
// a message that lacks required fields, while parseFromString gives false for one.
void defineClass(const Descriptor& message, Printer& out) {
  out.Print(R"(
$C$::$C$() : handle(std::make_shared<Impl::$C$>()) {}
$C$::$C$(const Impl::$C$& message)
    : handle(const_cast<Impl::$C$*>(&message), [](Impl::$C$*) {}) {}

std::string $C$::getClassName() const { return "$C$"; }

void $C$::copyIfProtected() {
  if (isProtected) copyFrom(*this);
}

void $C$::copyFrom(const $C$& other) {
  handle = std::make_shared<Impl::$C$>(*other.handle);
  isProtected = false;
}

void $C$::clear() {
  copyIfProtected();
  handle->Clear();
}

bool $C$::serializeToString(std::string* bytes) const {
  return handle->SerializePartialToString(bytes);
}

bool $C$::parseFromString(const std::string& bytes) {
  const std::string copy(bytes);  // they may lie in this value
  copyIfProtected();
  const bool isWhole = handle->ParseFromString(copy);
  dropUnknownFields(*handle);
  return isWhole;
}
)",
            "C", message.name());
  for (int i = 0; i < message.field_count(); ++i) {
    out.Print("\n");
    defineField(*message.field(i), out);
  }
  defineVisit(message, out);
}

// The functions for records of other schemas are defined in the sources of those.
void declareForeignDropUnknown(const FileDescriptor& file, Printer& out) {
  // Several fields may hold the same foreign record, for which one declaration is enough.
  std::set<const Descriptor*> foreign;
  for (int i = 0; i < file.message_type_count(); ++i) {
    for (const FieldDescriptor* field : byNumber(*file.message_type(i))) {
      const Descriptor* record = field->message_type();
      // Addresses can be compared because a pool keeps one descriptor for each file. The insertion
      // reports false for a record that was declared before.
      if (!record || record->file() == &file || !foreign.insert(record).second) continue;
      out.Print("namespace $package$ { void dropUnknownFields($name$&); }\n", "package",
                messageName(record->file()->package()).substr(2), "name", record->name());
    }
  }
}

void writeSource(const FileDescriptor& file, Printer& out) {
  const std::string name = withoutEnding(file.name());
  out.Print(R"(// Generated from $name$.proto.
#include "$name$.h"

#include "bus/EventVisitor.h"
#include "$name$.pb.h"

)",
            "name", name);
  // The generated code calls dropUnknownFields without a namespace, and the compiler finds it
  // through the namespace of the argument. For that, the foreign functions must be declared before
  // the first call, and outside the namespaces opened below.
  declareForeignDropUnknown(file, out);
  out.Print("\nnamespace $name$ {\n\nnamespace Impl {\n", "name", valueNamespace(file));
  // All are declared before the first is defined, since records can hold each other in either
  // order.
  for (int i = 0; i < file.message_type_count(); ++i) {
    out.Print("void dropUnknownFields($C$& message);\n", "C", file.message_type(i)->name());
  }
  for (int i = 0; i < file.message_type_count(); ++i) defineDropUnknown(*file.message_type(i), out);
  out.Print("\n}  // namespace Impl\n");
  for (int i = 0; i < file.message_type_count(); ++i) defineClass(*file.message_type(i), out);
  out.Print("\n}  // namespace $name$\n", "name", valueNamespace(file));
}

// The whole text is collected before the file is opened, so a stop() inside write leaves an
// existing file as it was.
void writeFile(const std::string& path, void (*write)(const FileDescriptor&, Printer&),
               const FileDescriptor& schema) {
  std::string text;
  {
    // The block must end before text is used: the printer gives the unused rest of its buffer back
    // to the stream only when it is destroyed.
    google::protobuf::io::StringOutputStream stream(&text);
    Printer printer(&stream, '$');
    write(schema, printer);
  }
  std::ofstream file(path, std::ios::binary);
  file << text;
  // Bytes may wait in the stream's buffer, so some errors show only after a flush. A folder that
  // doesn't exist ends the program here too, since none is created.
  if (!file.flush()) stop("cannot write " + path);
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 4) stop("usage: wrappers DESCRIPTORS SCHEMA FOLDER");
  const std::string schema = arguments[2];
  const std::string folder = arguments[3];

  google::protobuf::FileDescriptorSet files;
  std::ifstream input(arguments[1], std::ios::binary);
  if (!files.ParseFromIstream(&input)) stop(std::string("cannot read ") + arguments[1]);
  google::protobuf::DescriptorPool pool;
  // BuildFile needs the imports of a file to be in the pool already. This counts on the order of
  // protoc, which puts imports before the files that use them.
  for (const auto& file : files.file()) {
    if (!pool.BuildFile(file)) stop("cannot resolve " + file.name());
  }
  const FileDescriptor* file = pool.FindFileByName(schema);
  if (!file || !hasValueClasses(*file)) stop(schema + " has no value classes");
  for (int i = 0; i < file->message_type_count(); ++i) {
    refuseWhatHasNoValueClass(*file->message_type(i));
  }
  // Folders in the schema's name are kept: "a/b.proto" with the folder "out" gives "out/a/b.h" and
  // "out/a/b.cpp".
  const std::string name = folder + "/" + withoutEnding(schema);
  // Writing the header passes each field through variablesOf, so an unknown kind of field ends the
  // program before either file is opened.
  writeFile(name + ".h", writeHeader, *file);
  writeFile(name + ".cpp", writeSource, *file);
}
