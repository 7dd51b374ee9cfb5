/*
 * Loads an XML configuration into a TinyXML document and finds its elements by dotted paths. Load
 * parses the text, then Visit maps each path to a handle, through which settings are read and
 * changed; OrvikXmlHandle walks the tree at each call instead. The elements belong to the
 * document, so handles go stale when the next Load replaces it.
 */
#include "mapdb/common/OrvikConfig.h"

#include <strings.h>
#include <tinyxml.h>

#include <cstdlib>
#include <string_view>

#include "foundation/util/Numbers.h"
#include "foundation/util/Util.h"
#include "mapdb/common/XmlTags.h"

namespace Qz::MapDb {
namespace {

constexpr size_t longestName = 255;

// Checks how lead and following bytes alternate, not which characters they encode.
bool isUtf8(std::string_view text) {
  int due = 0;  // bytes of a character
  for (const char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    // A byte of the form 10xxxxxx must come exactly when a character still waits for one.
    if ((byte >> 6 == 2) != (due > 0)) return false;
    // A lead byte sets how many must follow: 0xE2 gives 1 + 1 + 0 = 2, ASCII gives 0.
    due = due > 0 ? due - 1 : (byte >= 0xC0) + (byte >= 0xE0) + (byte >= 0xF0);
  }
  return due == 0;
}

}  // namespace

const TiXmlElement* OrvikXmlHandle::ToElement() const {
  return node_ ? node_->ToElement() : nullptr;
}

OrvikXmlHandle OrvikXmlHandle::GetHandle(const char* path) const {
  if (!path || !node_) return OrvikXmlHandle();
  // The walk starts at the document, whichever node this handle holds, so a path begins with the
  // root element's name.
  const TiXmlNode* node = node_->GetDocument();
  for (std::string_view rest = path; node;) {
    const size_t dot = rest.find('.');
    const std::string name(rest.substr(0, dot));
    if (dot == std::string_view::npos)
      return OrvikXmlHandle(node->FirstChildElement(name.substr(0, longestName).c_str()));
    // A longer name ends the search here, while the last name of a path is cut to this length and
    // still looked up.
    if (name.size() > longestName) break;
    node = node->FirstChildElement(name.c_str());
    rest.remove_prefix(dot + 1);
  }
  return OrvikXmlHandle();
}

const char* OrvikConfigHandle::GetName() const { return element_ ? element_->Value() : nullptr; }

OrvikConfigHandle OrvikConfigHandle::GetChildHandle(const char* name) const {
  if (!element_) return OrvikConfigHandle();
  // A null name takes the first child element of whatever name.
  return OrvikConfigHandle(name ? element_->FirstChildElement(name)
                                : element_->FirstChildElement());
}

OrvikConfigHandle OrvikConfigHandle::GetSiblingHandle(const char* name) const {
  if (!element_) return OrvikConfigHandle();
  return OrvikConfigHandle(name ? element_->NextSiblingElement(name)
                                : element_->NextSiblingElement());
}

const char* OrvikConfigHandle::GetSetting(const char* name) const {
  return element_ && name ? element_->Attribute(name) : nullptr;
}

bool OrvikConfigHandle::GetSetting(const char* name, std::vector<std::string>& pieces) const {
  const char* const text = GetSetting(name);
  if (!text) return false;
  pieces.clear();
  std::string_view rest = text;
  // An empty text gives no pieces, but empty pieces beside commas are kept: "a,,b" gives three and
  // "a," gives two.
  for (bool more = !rest.empty(); more;) {
    const size_t comma = rest.find(',');
    pieces.emplace_back(rest.substr(0, comma));
    more = comma != std::string_view::npos;
    if (more) rest.remove_prefix(comma + 1);
  }
  return true;
}

bool OrvikConfigHandle::GetSetting(const char* name, double& number) const {
  const char* const text = GetSetting(name);
  // An empty attribute counts as missing, and the caller's number stays as it was.
  if (!text || !*text) return false;
  number = Foundation::readNumber(text);
  return true;
}

bool OrvikConfigHandle::GetSetting(const char* name, int32_t& number) const {
  const char* const text = GetSetting(name);
  if (!text || !*text) return false;
  // Reading stops at the first character that is no digit: "12px" gives 12, and a text without a
  // number gives 0.
  number = static_cast<int32_t>(std::strtol(text, nullptr, 10));
  return true;
}

bool OrvikConfigHandle::GetSetting(const char* name, bool& flag) const {
  const char* const text = GetSetting(name);
  const bool isTrue = text && strcasecmp(text, "true") == 0;
  // Other texts than true and false, in whatever case, fail and leave the flag alone.
  if (!isTrue && (!text || strcasecmp(text, "false") != 0)) return false;
  flag = isTrue;
  return true;
}

bool OrvikConfigHandle::UpdateSetting(const char* name, const char* value) {
  if (!element_ || !name || !*name || !value) return false;
  // Changes the document in memory, so other handles to the same element see the new value.
  element_->SetAttribute(name, value);
  return true;
}

OrvikXmlHandle OrvikConfigHandle::ToXmlHandle() const { return OrvikXmlHandle(element_); }

OrvikConfigFile::OrvikConfigFile() = default;
OrvikConfigFile::~OrvikConfigFile() = default;

bool OrvikConfigFile::Load(const std::string& path) {
  // The handles point into the old document, so they go before it does.
  elements_.clear();
  document_ = std::make_unique<TiXmlDocument>();
  const std::string tags = tagsOf(Common::Util::ReadFileFromPath(path));
  // In UTF-8 the parser would take the quote behind a broken character for its rest.
  document_->Parse(tags.c_str(), nullptr,
                   isUtf8(tags) ? TIXML_ENCODING_UTF8 : TIXML_ENCODING_LEGACY);
  if (document_->Error()) return false;
  TiXmlElement* const root = document_->FirstChildElement();
  if (root) Visit(root, "");
  return root != nullptr;
}

void OrvikConfigFile::Visit(TiXmlElement* element, const std::string& prefix) {
  const std::string path = prefix + element->Value();
  // The first element of a path wins. A later sibling of the same name is left out together with
  // its children; GetSiblingHandle still reaches it.
  if (!elements_.emplace(path, OrvikConfigHandle(element)).second) return;
  for (TiXmlElement* child = element->FirstChildElement(); child;
       child = child->NextSiblingElement())
    Visit(child, path + '.');
}

bool OrvikConfigFile::Load(const std::string& path, const std::vector<AttrStru>& overrides) {
  if (!Load(path)) return false;
  // Applied in order. The first override that fails ends the loading with false, while those
  // before it stay in the document.
  for (const AttrStru& setting : overrides) {
    // "a.b.c" names attribute c of element a.b.
    const size_t dot = setting.key.rfind('.');
    const std::string name = dot == std::string::npos ? setting.key : setting.key.substr(dot + 1);
    if (!UpdateSetting(setting.key.substr(0, dot), name.c_str(), setting.value.c_str()))
      return false;
  }
  return true;
}

OrvikConfigHandle OrvikConfigFile::GetConfigHandle(const std::string& elementPath) const {
  const auto found = elements_.find(elementPath);
  // An unknown path gives an empty handle, whose getters answer null or false, so lookups can be
  // chained without a check.
  return found == elements_.end() ? OrvikConfigHandle() : found->second;
}

}  // namespace Qz::MapDb
