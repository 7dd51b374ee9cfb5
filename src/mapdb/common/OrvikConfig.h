#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

class TiXmlDocument;
class TiXmlElement;
class TiXmlNode;

// Settings in XML files: the attributes of elements. Handles point into the document of their file
// and are valid until it is loaded again or destroyed. Nothing is written back.
namespace Qz::MapDb {

class OrvikXmlHandle {
 public:
  explicit OrvikXmlHandle(const TiXmlNode* node = nullptr) : node_(node) {}
  virtual ~OrvikXmlHandle() = default;

  bool IsEmpty() const { return !node_; }
  const TiXmlElement* ToElement() const;
  // The element that a path of names with "." between them leads to, always from the document on.
  OrvikXmlHandle GetHandle(const char* path) const;

 private:
  const TiXmlNode* node_;
};

class OrvikConfigHandle {
 public:
  explicit OrvikConfigHandle(TiXmlElement* element = nullptr) : element_(element) {}
  bool operator==(const OrvikConfigHandle&) const = default;

  bool IsEmpty() const { return !element_; }
  const char* GetName() const;  // null for an empty handle

  // Empty handles when there is no such element. A null name stands for any.
  OrvikConfigHandle GetChildHandle(const char* name = nullptr) const;
  OrvikConfigHandle GetSiblingHandle(const char* name = nullptr) const;

  const char* GetSetting(const char* name) const;  // null when it is absent
  // These answer false, and leave the target alone, when the setting is absent; numbers and flags
  // also when it is empty, and flags when it is neither "true" nor "false" in any case.
  bool GetSetting(const char* name, std::vector<std::string>& pieces) const;  // between commas
  bool GetSetting(const char* name, double& number) const;
  bool GetSetting(const char* name, int32_t& number) const;
  bool GetSetting(const char* name, bool& flag) const;
  bool UpdateSetting(const char* name, const char* value);

  OrvikXmlHandle ToXmlHandle() const;

 private:
  TiXmlElement* element_;
};

// A setting that replaces the file's: "Root.Element.attribute" and its value.
struct AttrStru {
  std::string key;
  std::string value;
};

class OrvikConfigFile {
 public:
  OrvikConfigFile();
  ~OrvikConfigFile();
  OrvikConfigFile(const OrvikConfigFile&) = delete;
  OrvikConfigFile& operator=(const OrvikConfigFile&) = delete;

  bool Load(const std::string& path);
  // False when an override names no element; the earlier ones then hold.
  bool Load(const std::string& path, const std::vector<AttrStru>& overrides);

  // By the names from the root on, with "." between them. Of elements with the same path only the
  // first one is found; its siblings are reached with GetSiblingHandle.
  OrvikConfigHandle GetConfigHandle(const std::string& elementPath) const;

  const char* FindSetting(const std::string& elementPath, const char* name) const {
    return GetConfigHandle(elementPath).GetSetting(name);
  }
  template <typename Target>
  bool FindSetting(const std::string& elementPath, const char* name, Target& target) const {
    return GetConfigHandle(elementPath).GetSetting(name, target);
  }
  bool UpdateSetting(const std::string& elementPath, const char* name, const char* value) {
    return GetConfigHandle(elementPath).UpdateSetting(name, value);
  }

 private:
  void Visit(TiXmlElement* element, const std::string& prefix);

  std::unique_ptr<TiXmlDocument> document_;
  std::map<std::string, OrvikConfigHandle> elements_;
};

}  // namespace Qz::MapDb
