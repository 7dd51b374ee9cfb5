#include "server/Support.h"

#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/descriptor_database.h>
#include <google/protobuf/dynamic_message.h>
#include <google/protobuf/text_format.h>

#include <set>

#include "foundation/util/FileSystem.h"
#include "server/transport/NetworkManager.h"
#include "support/Folders.h"

namespace server_tests {
namespace {

using namespace google::protobuf;

struct Schemas {
  Schemas() {
    std::set<std::string> known;
    for (const auto& entry :
         std::filesystem::recursive_directory_iterator(support::buildPath("generated/messages"))) {
      if (entry.path().extension() != ".descriptors") continue;
      FileDescriptorSet files;
      files.ParseFromString(readFile(entry.path().string()));
      for (const auto& file : files.file())
        if (known.insert(file.name()).second) database.Add(file);
    }
  }

  SimpleDescriptorDatabase database;
  DescriptorPool pool{&database};
  DynamicMessageFactory factory;
};

std::unique_ptr<Message> newMessage(const std::string& type) {
  static Schemas& schemas = *new Schemas;
  const Descriptor* descriptor = schemas.pool.FindMessageTypeByName(
      type.find('.') == type.npos ? "com.quilfex.framework.protocol." + type : type);
  if (!descriptor) throw std::invalid_argument("no such message: " + type);
  return std::unique_ptr<Message>(schemas.factory.GetPrototype(descriptor)->New());
}

}  // namespace

std::string encode(const std::string& type, const std::string& text) {
  const auto message = newMessage(type);
  EXPECT_TRUE(TextFormat::ParseFromString(text, message.get())) << type << ": " << text;
  return message->SerializePartialAsString();
}

std::string decode(const std::string& type, const std::string& bytes) {
  const auto message = newMessage(type);
  EXPECT_TRUE(message->ParsePartialFromString(bytes)) << type;
  return message->ShortDebugString();
}

std::future<Texts> Question::send() const {
  const auto answers = std::make_shared<Collector<std::string>>();
  send_(answers);
  return answers->promise.get_future();
}

Texts Question::answersTo(const std::vector<Package>& packages) const {
  const auto answers = std::make_shared<Collector<std::string>>();
  const ReplyHandlerPtr handler = handler_(answers);
  const Qz::Proxies::CServerRequest request;
  for (const auto& [name, data] : packages) handler->GetResponse(request, name, data);
  handler->ReplyEnded(request);
  return answers->answers;
}

Texts Question::spell(Texts answers) const {
  for (std::string& answer : answers)
    answer = answer.starts_with("ok") ? "ok " + normal(resultType_, answer.substr(2))
                                      : "error " + normal(errorType_, answer.substr(5));
  return answers;
}

WithServer::WithServer() {
  Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder.path());
  Qz::Network::NetworkManager::GetInstance()->SetRetryPause({});
  serveSamples(server);
}

Public::ServiceLocatorUpdateRequest WithServer::locator(Texts keys) const {
  if (keys.empty())
    Qz::Common::Util::Split(
        "SearchPoi ValidateAirport OneBox AutoSuggestList ValidateAddress Reverse_Geocoding "
        "Decimated_MultiRouteWithSegment Static_Route Chunked_Dynamic_Route Chunk_Selection_Route "
        "Chunk_CheckSelected_Deviation Get_Extra_Edge Traffic_Selected_Reroute GET_ETA "
        "Traffic_Avoid_Incidents_Reroute Traffic_Avoid_Selected_Seg_Deci_Reroute STOP_SESSION "
        "Traffic_Static_Avoid_Selected_Seg_Deci_Reroute Traffic_Min_Delay_Deci_Reroute "
        "Traffic_Static_Min_Delay_Deci_Reroute Traffic_Summary Traffic_Alerts_Moving_Map "
        "GetMissingAudio BillBoardAds ClientLogging urlfortrackingpolicy dsr",
        " ", keys);
  Public::ServiceLocatorUpdateRequest event;
  for (const std::string& key : keys)
    event.addServices().setName(key).setUrl(server.url("/" + key));
  return event;
}

}  // namespace server_tests
