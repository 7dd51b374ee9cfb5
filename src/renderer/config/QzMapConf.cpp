/*
 * Keeps settings as typed cells in a sorted map with flat keys: {"a": {"b": [5, 6]}} becomes
 * a.b.0, a.b.1 and a.b.count, which is 2. ExtendFromJSON merges a text over what is there,
 * SetParam changes a cell that exists, Create adds one, and Find looks one up by key and type. New
 * values are written into the existing cell, so whoever shares it sees them. One mutex guards the
 * map; MergeNode, SetOrCreate and RemoveArray count on their caller to hold it.
 */
#include "renderer/config/QzMapConf.h"

#include <cjson/cJSON.h>

#include <charconv>
#include <sstream>

#include "foundation/log/TopicLog.h"

const char configs_default_engine_json[] =
#include "renderer/config/default_engine.json.inc"
    ;
const char configs_default_view_json[] =
#include "renderer/config/default_view.json.inc"
    ;

namespace {

Qz::Foundation::Topic& topic() { return *QzMapConf::ConfigurationTopic(); }

const char* nameOf(const std::type_info& type) {
  if (type == typeid(QzMapCell<bool>)) return "bool";
  if (type == typeid(QzMapCell<double>)) return "double";
  if (type == typeid(QzMapCell<std::string>)) return "string";
  return type.name();
}

std::string about(const char* operation, std::string_view key) {
  return std::string("QzMapConf::") + operation + "(\"" + std::string(key) + "\"): ";
}

std::string mismatch(const std::type_info& expected, const std::type_info& found) {
  return std::string("expected type: ") + nameOf(expected) + ", found: " + nameOf(found);
}

// The result tells only whether the cell has this type. Text that cannot be read leaves the old
// value, and still ends the search for a type.
template <class T>
bool setFromText(QzMapCell<T>* cell, std::optional<T> (*read)(const std::string&),
                 const std::string& text) {
  if (!cell) return false;
  if (const auto value = read(text)) cell->Set(*value);
  return true;
}

// The number that fills the whole text.
template <class T>
std::optional<T> wholeNumber(const std::string& text, std::ios_base& (*base)(std::ios_base&)) {
  std::istringstream stream(text);
  stream.imbue(std::locale::classic());
  T value{};
  // The end must be reached, so "1.5" is a number but "1.5m" is not. The classic locale keeps the
  // dot as the decimal sign whatever the program's locale is.
  if (stream >> base >> value && stream.eof()) return value;
  return std::nullopt;
}

}  // namespace

// The cast from void is sound only if the type names what the cell really holds, so whoever fills
// an entry must pass a matching pair.
template <class T>
QzMapCell<T>* QzMapConf::Entry::As() const {
  return *type == typeid(QzMapCell<T>) ? static_cast<QzMapCell<T>*>(cell.get()) : nullptr;
}

QzMapConf::QzMapConf(const char* json) {
  if (json) ExtendFromJSON(json);
}

std::shared_ptr<QzMapConf> QzMapConf::DefaultEngine() {
  return std::make_shared<QzMapConf>(configs_default_engine_json);
}

std::shared_ptr<QzMapConf> QzMapConf::DefaultView() {
  return std::make_shared<QzMapConf>(configs_default_view_json);
}

Qz::Foundation::Topic* QzMapConf::ConfigurationTopic() {
  static Qz::Foundation::Topic topic("QzMapConf");
  return &topic;
}

void QzMapConf::ExtendFromJSON(std::string_view json) {
  // The copy gives the parser the terminating zero that a view may lack. A text that does not
  // parse changes nothing.
  const std::unique_ptr<cJSON, decltype(&cJSON_Delete)> root(cJSON_Parse(std::string(json).c_str()),
                                                             cJSON_Delete);
  if (!root) return;
  std::lock_guard lock(mutex_);
  MergeNode(*root, "", false);
}

// Recurses only into children, whose depth the parser limits.
void QzMapConf::MergeNode(const cJSON& node, const std::string& key, bool isElement) {
  if (cJSON_IsObject(&node)) {
    for (const cJSON* member = node.child; member; member = member->next)
      MergeNode(*member, key.empty() ? member->string : key + "." + member->string, false);
    return;
  }
  if (cJSON_IsArray(&node)) {
    // A plain value under this key gives way to the array, but an empty array leaves it in place.
    if (node.child) entries_.erase(key);
    int count = 0;
    for (const cJSON* element = node.child; element; element = element->next)
      MergeNode(*element, QzMapAppendIndex(key, count++), true);
    SetOrCreate<double>(QzMapValueCountAddress(key), count);
    return;
  }
  if (cJSON_IsBool(&node))
    SetOrCreate<bool>(key, cJSON_IsTrue(&node));
  else if (cJSON_IsNumber(&node))
    SetOrCreate(key, node.valuedouble);
  else if (cJSON_IsString(&node))
    SetOrCreate<std::string>(key, node.valuestring);
  else
    return;
  // The reverse case: a plain value takes the place of an array under its key. A JSON null has
  // returned above and changes nothing.
  if (!isElement) RemoveArray(key);
}

// The type of an existing cell wins. Text is converted for a bool, number or colour cell, so "1"
// sets a bool to true; a bool or number for a cell of another type is only logged.
template <class T>
void QzMapConf::SetOrCreate(const std::string& key, const T& value) {
  const auto found = entries_.find(key);
  if (found == entries_.end()) {
    entries_.emplace(key, Entry{&typeid(QzMapCell<T>), std::make_shared<QzMapCell<T>>(value)});
    return;
  }
  const Entry& entry = found->second;
  if (auto* cell = entry.As<T>()) return cell->Set(value);

  if constexpr (std::is_same_v<T, std::string>) {
    if (setFromText(entry.As<bool>(), QzMapBoolFromString, value) ||
        setFromText(entry.As<double>(), QzMapDoubleFromString, value) ||
        setFromText(entry.As<QzMapColor>(), QzMapColorFromString, value))
      return;
    QZ_LOG(topic(), Warning) << about("SetOrCreateParam", key)
                             << "attempt to set a: " << nameOf(*entry.type) << " from: \"" << value
                             << '"';
  } else {
    QZ_LOG(topic(), Warning) << about("ExtendParse", key)
                             << mismatch(typeid(QzMapCell<T>), *entry.type);
  }
}

// Walks the keys that exist: the count comes from outside and may be any number.
void QzMapConf::RemoveArray(const std::string& key) {
  const auto counted = entries_.find(QzMapValueCountAddress(key));
  if (counted == entries_.end() || !counted->second.As<double>()) return;
  const double count = counted->second.As<double>()->Get();
  entries_.erase(counted);

  const std::string prefix = key + ".";
  for (auto at = entries_.lower_bound(prefix);
       at != entries_.end() && at->first.starts_with(prefix);) {
    const std::string& name = at->first;
    int64_t index = -1;
    std::from_chars(name.data() + prefix.size(), name.data() + name.size(), index);
    // With key "a" and a count of 2, a.0 and a.1 go. The comparison with the rebuilt name spares
    // a.01 and a.0.b, and a name without a number keeps the index -1.
    const bool isElement =
        index >= 0 && double(index) < count && name == QzMapAppendIndex(key, index);
    // Erasing ends the life of the entry that the name refers to, so the name must not be used
    // after this.
    at = isElement ? entries_.erase(at) : std::next(at);
  }
}

// Three answers: nothing if the key is missing, a null pointer if its value has another type, and
// otherwise the cell, shared with the map.
std::optional<std::shared_ptr<void>> QzMapConf::Find(std::string_view key,
                                                     const std::type_info& type,
                                                     Complain complain) const {
  std::lock_guard lock(mutex_);
  const auto found = entries_.find(key);
  if (found == entries_.end()) {
    if (complain == Complain::Always)
      QZ_LOG(topic(), Error) << about("GetParam", key) << "not found";
    return std::nullopt;
  }
  if (*found->second.type == type) return found->second.cell;
  if (complain != Complain::Never)
    QZ_LOG(topic(), Error) << about(complain == Complain::Always ? "GetParam" : "GetParamOpt", key)
                           << mismatch(type, *found->second.type);
  return std::shared_ptr<void>();
}

std::shared_ptr<void> QzMapConf::BuiltIn(std::string_view key, const std::type_info& type) {
  // The two texts have no key in common.
  static const QzMapConf* const both = [] {
    // Never deleted, so the defaults can still be read while static objects are destroyed at exit.
    auto* made = new QzMapConf(configs_default_engine_json);
    made->ExtendFromJSON(configs_default_view_json);
    return made;
  }();
  return both->Find(key, type, Complain::Never).value_or(nullptr);
}

template <class T>
std::vector<QzMapParam<T>> QzMapConf::GetArray(const std::string& key) const {
  std::vector<QzMapParam<T>> elements;
  const double count = *GetParamNoLog<double>(QzMapValueCountAddress(key));
  // A fractional count is rounded down: 2.5 gives two elements.
  for (int index = 0; index + 1 <= count; ++index) {
    auto element = GetParamNoLog<T>(QzMapAppendIndex(key, index));
    // Stopping at the first gap keeps each element's position equal to its index, and a count that
    // is far too high costs one failed lookup. QzMapReadList goes on past gaps, and so returns the
    // indices as well.
    if (!element) break;
    elements.push_back(std::move(element));
  }
  return elements;
}

// The template's body is only in this file, so another element type needs its own line here.
template std::vector<QzMapParam<bool>> QzMapConf::GetArray(const std::string&) const;
template std::vector<QzMapParam<double>> QzMapConf::GetArray(const std::string&) const;
template std::vector<QzMapParam<std::string>> QzMapConf::GetArray(const std::string&) const;

// Neither creates nor converts: a missing key or a cell of another type is logged and gives false.
template <class T>
bool QzMapConf::SetParam(std::string_view key, T value) {
  std::lock_guard lock(mutex_);
  const auto found = entries_.find(key);
  if (found == entries_.end()) {
    QZ_LOG(topic(), Error) << about("SetParam", key) << "no such parameter";
    return false;
  }
  auto* cell = found->second.template As<T>();
  if (!cell) {
    QZ_LOG(topic(), Error) << about("SetParam", key)
                           << mismatch(typeid(QzMapCell<T>), *found->second.type);
    return false;
  }
  cell->Set(value);
  return true;
}

template bool QzMapConf::SetParam(std::string_view, bool);
template bool QzMapConf::SetParam(std::string_view, double);

bool QzMapConf::Create(std::string_view key, const std::type_info& type,
                       std::shared_ptr<void> object) {
  std::lock_guard lock(mutex_);
  // An existing entry is left as it was, and the new object is not stored.
  if (entries_.emplace(key, Entry{&type, std::move(object)}).second) return true;
  QZ_LOG(topic(), Error) << about("CreateParam", key) << "parameter already exists";
  return false;
}

std::string QzMapAppendIndex(const std::string& key, int64_t index) {
  return key + "." + std::to_string(index);
}

std::string QzMapValueCountAddress(const std::string& key) { return key + ".count"; }

// The match is exact, so "True" gives nothing.
std::optional<bool> QzMapBoolFromString(const std::string& text) {
  if (text == "true" || text == "1") return true;
  if (text == "false" || text == "0") return false;
  return std::nullopt;
}

std::optional<double> QzMapDoubleFromString(const std::string& text) {
  return wholeNumber<double>(text, std::dec);
}

std::optional<QzMapColor> QzMapColorFromString(const std::string& text) {
  // One sign and eight digits: "#ff000080" gives red 255 and alpha 128. Names and shorter forms,
  // which QzMapColor's own constructor reads, give nothing here.
  if (text.size() != 9 || text[0] != '#') return std::nullopt;
  const auto rgba = wholeNumber<uint32_t>(text.substr(1), std::hex);
  if (!rgba) return std::nullopt;
  return QzMapColor::FromRgba(*rgba);
}
