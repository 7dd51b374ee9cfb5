#include <algorithm>
#include <map>
#include <optional>

#include "messages/Constants.h"
#include "messages/conversions/Places.h"
#include "messages/server/ProtoDSRResp.pb.h"
#include "server/replies/CServerResponse.h"
#include "server/replies/PlaceConversion.h"
#include "server/replies/ReplyHandlers.h"

namespace Qz::Offboard {
namespace {

using namespace Constants;
using namespace Internal;
using namespace protocol;
using Common::Util;
using Public::PointOfInterest;

constexpr int recognised = 200;

// Empty for the kinds of parse that have none.
std::string GetCommandType(const ProtoParse& parse) {
  if (!parse.has_parsetype()) return {};
  switch (parse.parsetype()) {
    case ProtoParse::TYPE_POI_QUERY:
      return parse.poiqueryparse().command();
    case ProtoParse::TYPE_POI_RESULTS:
      return parse.poiresulstparse().command();
    case ProtoParse::TYPE_ADDRESS:
      return parse.addressparse().command();
    case ProtoParse::TYPE_AIRPORT:
      return parse.airportparse().command();
    case ProtoParse::TYPE_PERSONALIZED:
      return parse.personalizedparse().command();
    case ProtoParse::TYPE_COMMAND:
      return parse.commandparse().command();
    default:
      return {};
  }
}

std::optional<PointOfInterest> placeOf(const ProtoParse& parse) {
  switch (parse.parsetype()) {
    case ProtoParse::TYPE_POI_QUERY:
      return Messages::placeOfStop(parse.poiqueryparse().searchlocation());
    case ProtoParse::TYPE_POI_RESULTS:
      if (parse.poiresulstparse().searchresults().empty()) return std::nullopt;
      return BasePoiToInterest(parse.poiresulstparse().searchresults(0));
    case ProtoParse::TYPE_ADDRESS:
      return Messages::placeOfStop(parse.addressparse().stop());
    case ProtoParse::TYPE_AIRPORT:
      return BasePoiToInterest(parse.airportparse().airport());
    case ProtoParse::TYPE_PERSONALIZED:
      return Messages::placeOfStop(parse.personalizedparse().location());
    default:
      return std::nullopt;
  }
}

// The builders are false when the parse lacks what the command needs.
bool ConstructDriveToCommand(const ProtoParse& parse, DsrCommand& command) {
  const auto place =
      command.getCommandType() == DsrCommandType_Drive ? placeOf(parse) : PointOfInterest();
  if (place) command.setNavPoi(*place);
  return place.has_value();
}

bool ConstructMapCommand(const ProtoParse& parse, DsrCommand& command) {
  command.mutablePoi();
  if (command.getCommandType() != DsrCommandType_Map) return true;
  const bool isHere = parse.parsetype() == ProtoParse::TYPE_COMMAND ||
                      (parse.parsetype() == ProtoParse::TYPE_ADDRESS &&
                       parse.addressparse().address() == "current location");
  if (isHere)
    command.setCommandType(DsrCommandType_MapCurrentLocation);
  else if (const auto place = placeOf(parse))
    command.setPoi(*place);
  return true;
}

std::string queryOf(const ProtoStop& stop) {
  std::string query = stop.firstline();
  if (stop.has_lastline()) query += ", " + stop.lastline();
  if (stop.has_city()) query += ", " + stop.city();
  if (stop.has_state()) query += ", " + stop.state();
  if (stop.has_country()) query += ", " + stop.country();
  return query;
}

// The category of a spoken search is the kind of command that the host is told.
Public::DsrCommandType categoryOf(const ProtoPersonalizedParse& parse) {
  if (!parse.has_type()) return Public::DsrCommandType_SearchPoi;
  return parse.type() == ProtoPersonalizedParse::FAVORITE ? Public::DsrCommandType_SearchFavorite
                                                          : Public::DsrCommandType_SearchRecentStop;
}

bool ConstructSearchCommand(const ProtoParse& parse, DsrCommand& command) {
  Public::PoiSearchRequest search = command.mutableSearch();
  search.setFirstResultIndex(0).setMaxNumberOfResults(10).setSearchEntryMode(
      Public::SearchEntryMode_Speech);
  const auto searchFor = [&](const std::string& query, Public::DsrCommandType category) {
    search.setQueryString(query).setCategoryToSearch(category);
    return true;
  };
  switch (parse.parsetype()) {
    case ProtoParse::TYPE_POI_RESULTS:
      if (const auto place = placeOf(parse)) search.setNearPoi(*place);
      return !parse.poiresulstparse().name().empty() &&
             searchFor(parse.poiresulstparse().name(), Public::DsrCommandType_SearchPoi);
    case ProtoParse::TYPE_ADDRESS:
      return searchFor(queryOf(parse.addressparse().stop()), Public::DsrCommandType_SearchAddress);
    case ProtoParse::TYPE_AIRPORT:
      return searchFor(parse.airportparse().airportcode(), Public::DsrCommandType_SearchAirport);
    case ProtoParse::TYPE_PERSONALIZED:
      return searchFor(parse.personalizedparse().label(), categoryOf(parse.personalizedparse()));
    default:
      return false;
  }
}

bool ConvertDsrResponse(const ProtoParse& parse, DsrCommand& command) {
  static constexpr struct {
    const char* word;
    DsrCommandType type;
    bool (*construct)(const ProtoParse&, DsrCommand&);
  } commands[] = {
      {DSR_WORD_DRIVE, DsrCommandType_Drive, ConstructDriveToCommand},
      {DSR_WORD_DRIVE_HOME, DsrCommandType_DriveHome, ConstructDriveToCommand},
      {DSR_WORD_RESUME, DsrCommandType_Resume, ConstructDriveToCommand},
      {DSR_WORD_DRIVE_WORK, DsrCommandType_DriveWork, ConstructDriveToCommand},
      {DSR_WORD_SEARCH, DsrCommandType_Search, ConstructSearchCommand},
      {DSR_WORD_MAP, DsrCommandType_Map, ConstructMapCommand},
      {DSR_WORD_MAP_HOME, DsrCommandType_MapHome, ConstructMapCommand},
      {DSR_WORD_MAP_WORK, DsrCommandType_MapWork, ConstructMapCommand},
  };
  const std::string spoken = GetCommandType(parse);
  for (const auto& [word, type, construct] : commands)
    if (Util::Equal(spoken, word)) return construct(parse, command.setCommandType(type));
  return false;
}

// Converts the prompts of one reply, in which the bytes of a clip come only with its first use.
class PromptReader {
 public:
  void HandlePromptItem(const ProtoPromptItem& item, DsrCommand& command) {
    for (const ProtoAudioElement& element : item.elements()) {
      DsrPrompt prompt = command.addPrompts();
      prompt.setId(element.rule().id());
      for (const int32_t number : element.rule().intargs()) prompt.appendIntArgs(number);
      for (const ProtoAudioElement& argument : element.rule().elements())
        Convert(argument.message(), prompt.addNodeArgs());
    }
  }

 private:
  void Convert(const ProtoAudioMessage& message, AudioDataVector clips) {
    if (const ProtoResourceInfo& info = message.info(); info.id() > 0)
      return Fill(info, clips.addData().setAudioId(info.id()).setAudioVersion(
                            std::to_string(info.version())));
    for (const ProtoAudioElement& part : message.elements())
      Fill(part.message().info(), clips.addData());
  }

  void Fill(const ProtoResourceInfo& info, AudioData clip) {
    if (info.has_data()) {
      m_audioCache.emplace(info.id(), &info.data());
      clip.setAudioData(info.data());
    } else if (const auto known = m_audioCache.find(info.id()); known != m_audioCache.end()) {
      clip.setAudioData(*known->second);
    }
  }

  std::map<int32_t, const std::string*> m_audioCache;
};

// Of one speech recognition: its first package is the answer, whatever its name.
class DsrChunkResponse : public CServerResponse<DsrInitializeRecognitionEngine> {
 public:
  using CServerResponse::CServerResponse;

 private:
  void HandleResponse(std::string_view, std::string_view data) override {
    logSpeech("DsrChukReponse :: enter HandleResponse :: cancelled = 0, data size = " +
              std::to_string(data.size()) + " , handled = 0");
    ProtoDSRResp message;
    if (!message.ParsePartialFromArray(data.data(), static_cast<int>(data.size()))) message.Clear();
    if (IsValidDsrResponse(message))
      Answer(message);
    else
      logSpeech("DsrChukReponse :: is not valid");
    logSpeech("DsrChukReponse :: left HandleResponse");
  }

  bool IsValidDsrResponse(const ProtoDSRResp& message) {
    Public::DsrError error;
    if (message.status() != recognised) {
      logSpeech("DsrChukReponse :: IsValidDsrResponse :: status is not 200");
      error.setCode(Public::DsrError_ServerStatus);
    } else if (message.results().empty() || message.results(0).parses().empty() ||
               GetCommandType(message.results(0).parses(0)).empty()) {
      logSpeech(
          "DsrChukReponse :: server did not return an error, but returned an uninterpretable "
          "result");
      error.setCode(Public::DsrError_UninterpretableResult);
    } else {
      return true;
    }
    if (message.has_errormessage()) error.setErrorString(message.errormessage());
    FailureResponse(error);
    return false;
  }

  void Answer(const ProtoDSRResp& message) {
    DsrCommand command;
    if (!ConvertDsrResponse(message.results(0).parses(0), command))
      return FailureResponse(Public::DsrError().setCode(Public::DsrError_UninterpretableResult));
    PromptReader prompts;
    for (const auto& item : message.promptitem()) prompts.HandlePromptItem(item, command);
    SuccessResponse(command);
  }

  void HandleError(QzUrl::ErrorCode code) override {
    logSpeech("DsrChunkResponse:: network erorr :: error code = " + Util::ConvertToString(code) +
              ", cancelled = 0, handled 0");
    FailureResponse(Public::DsrError().setCode(Public::DsrError_Network));
  }
};

}  // namespace

ReplyHandlerPtr makeReplyHandler(const Request<DsrInitializeRecognitionEngine>& request) {
  return std::make_shared<DsrChunkResponse>(request);
}

}  // namespace Qz::Offboard
