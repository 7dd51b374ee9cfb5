#include "maneuvers/builder/Signs.h"

#include <charconv>

#include "maneuvers/names/Text.h"
#include "maneuvers/records/Angles.h"

namespace micro {
namespace {

using namespace ruvadav;

constexpr auto npos = std::string_view::npos;

// An entry is a tag, a number of bytes, a comma and the value.
std::string_view ExtractField(std::string_view entry, std::string_view tag) {
  const std::size_t start = entry.find(tag);
  const std::size_t comma = start == npos ? npos : entry.find(',', start);
  if (comma == npos) return {};
  std::size_t size = 0;
  const auto read = std::from_chars(entry.data() + start + tag.size(), entry.data() + comma, size);
  return entry.substr(comma + 1, read.ec == std::errc::result_out_of_range ? npos : size);
}

void ExtractAlias(std::string_view text, std::string_view tag, std::uint8_t kind, Names& signs) {
  tokenizer entries(text, "|");
  for (auto entry = entries.parseToken(); !entry.empty(); entry = entries.parseToken()) {
    std::string name = StandardizerStreetName(ExtractField(entry, tag));
    if (!name.empty()) signs.push_back({std::move(name), kind});
  }
}

void append(Names& to, const Names& from) { to.insert(to.end(), from.begin(), from.end()); }

void addExit(NavRoute& route, int index, const CVexSignage& signage) {
  const auto isMotorway = [](const Edge* edge) {
    return edge && edge->roadType == 0 && !edge->isRamp();
  };
  if (!isMotorway(route.GetEdgeAt(index)) || !isMotorway(route.GetEdgeAt(index + 1))) return;
  const auto known = std::ranges::find(route.exits, index, &RUVADAV_SIGNPOST::edgeIndex);
  if (known == route.exits.end()) return route.exits.push_back({signage.signs, index});
  append(known->signs, signage.signs);
}

NavJunctionMedia toMedia(const Qz::MapDb::JVItem& item) {
  static constexpr std::string_view formats[] = {"OBJ", "TGA", "JPG", "GIF", "WAV", "BMP", "MTL"};
  const auto* format = std::ranges::find(formats, item.format);
  return {item.kind - '0', item.name.name,
          format == std::end(formats) ? 0 : static_cast<int>(format - formats) + 1};
}

// Follows a view back from the edge where it ends.
void attachView(std::span<const Relations> relations, std::size_t index, std::uint32_t id,
                NavRoute& route) {
  while (index-- > 0) {
    const auto& views = relations[index].views;
    if (views.empty()) continue;
    const auto view = std::ranges::find_if(views, [id](const auto& each) {
      return each.id == id && isOneOf(each.role, {role::begin, role::otherBegin, role::middle});
    });
    if (view == views.end()) return;
    if (view->role == role::middle) continue;
    route.edges[index].hasJunctionView = true;
    std::ranges::transform(view->items, std::back_inserter(route.attributes[index].junctionViews),
                           toMedia);
    return;
  }
}

}  // namespace

std::string StandardizerStreetName(std::string_view text) {
  text = text.substr(0, text.find('\\'));
  const std::size_t slashes = text.find("//"), colon = text.find(':');
  std::string name(text.substr(0, std::min(slashes, colon)));
  if (slashes == npos) return name;
  const std::string_view second =
      text.substr(0, colon > slashes ? colon : npos).substr(slashes + 2);
  return second.empty() ? name : name.append(" ").append(second);
}

CVexSignage ConvertSRInfoToCVexSignage(const Qz::MapDb::SRInfo& record) {
  CVexSignage signage{record.id, record.kind, {}};
  ExtractAlias(record.routeNumbers, "%&R=", RUVADAV_SIGN::RouteNumber, signage.signs);
  ExtractAlias(record.officialNames, "%ON=", RUVADAV_SIGN::Street, signage.signs);
  ExtractAlias(record.exitNumbers, "%@X=", RUVADAV_SIGN::ExitNumber, signage.signs);
  ExtractAlias(record.placeNames, "%PN=", RUVADAV_SIGN::PN, signage.signs);
  ExtractAlias(record.otherDestinations, "%OD=", RUVADAV_SIGN::OD, signage.signs);
  return signage;
}

void ParseSignInfo(std::span<const Relations> relations, NavRoute& route) {
  struct Signpost {
    int edge;
    const CVexSignage* signage;
  };
  std::vector<Signpost> pending, next;
  for (int i = 0; i < std::ssize(relations); ++i) {
    const auto& here = relations[i].signs;
    if (here.empty()) continue;
    for (const CVexSignage& signage : here) {
      if (signage.role == role::begin) next.push_back({i, &signage});
    }
    for (const Signpost& post : pending) {
      const auto found = std::ranges::find(here, post.signage->id, &CVexSignage::id);
      if (found == here.end()) {
        addExit(route, post.edge, *post.signage);
      } else if (found->role == role::end) {
        append(route.edges[post.edge].signs, post.signage->signs);
      } else {
        next.push_back(post);
      }
    }
    pending.swap(next);
    next.clear();
  }
  for (const Signpost& post : pending) addExit(route, post.edge, *post.signage);
}

void ParseJunctionViewInfo(std::span<const Relations> relations, NavRoute& route) {
  for (std::size_t i = 0; i < relations.size(); ++i) {
    for (const auto& view : relations[i].views) {
      if (view.role == role::end) attachView(relations, i, view.id, route);
    }
  }
}

}  // namespace micro
