#pragma once

#include <string>

namespace Qz::EventManager {

// Walks the fields of an event without knowing its type: an event's `visit` calls it once for each
// present field, in the order of the field numbers. Names are the fields' names in camelCase, type
// names those of the value classes in full ("Qz::DerUvo::Events::Location"); elements of repeated
// plain fields are "std::string", "boost::int32_t" and "boost::uint32_t".
class EventVisitor {
 public:
  virtual void visitInt32(const std::string& name, int value) = 0;
  virtual void visitUInt32(const std::string& name, unsigned int value) = 0;
  virtual void visitString(const std::string& name, const std::string& value) = 0;
  virtual void visitEnum(const std::string& name, int value) = 0;
  virtual void visitInt64(const std::string& name, long long value) = 0;
  virtual void visitUInt64(const std::string& name, unsigned long long value) = 0;
  virtual void visitDouble(const std::string& name, double value) = 0;
  virtual void visitFloat(const std::string& name, float value) = 0;
  virtual void visitBool(const std::string& name, bool value) = 0;
  virtual void beginMessage(const std::string& type, const std::string& name) = 0;
  virtual void endMessage(const std::string& type, const std::string& name) = 0;
  virtual void beginRepeated(const std::string& elementType, const std::string& name,
                             int count) = 0;
  virtual void endRepeated(const std::string& elementType, const std::string& name, int count) = 0;
  virtual ~EventVisitor() = default;
};

}  // namespace Qz::EventManager
