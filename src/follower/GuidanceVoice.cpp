/*
 * Chooses the guidance that is due, hands it to the audio manager and requests the clips that a
 * route needs. ChoosePrompt asks CheckSegmentAudio for the kind of prompt and fills a Prompt from
 * the route's segments; playing it is a separate call of Play. AddAudio attaches clips to the
 * segments and sets the audioReady flag, on which automatic prompts depend. The audio manager is
 * fetched from the service for each use and may be missing, in which case nothing is played or
 * requested.
 */
#include "follower/GuidanceVoice.h"

#include <algorithm>
#include <cctype>
#include <tuple>

#include "follower/route/Shapes.h"
#include "prompts/AudioManager.h"

namespace Qz::Navigation {

namespace {

using Guidance::AudioData;
using Guidance::firstDynamicAudioId;

constexpr int32_t rerouteClip = 29;
constexpr int32_t chimeClip = 64;  // in the place of a prompt while guidance isn't spoken

// Empty when there are no clips.
template <class Events>
Segment::Audio nodeOf(Events&& clips) {
  auto node = std::make_shared<Guidance::AudioDataNode>();
  node->FromAudioVector(clips);
  return node->children.empty() ? nullptr : node;
}

template <class Condition>
Guidance::Clips clipsOf(const Segment::Audio& node, Condition condition) {
  Guidance::Clips clips;
  if (!node) return clips;
  for (const auto& child : node->children)
    if (child->audio && condition(*child->audio)) clips.push_back(child->audio);
  return clips;
}

// Measures from the first point to the first one that differs from it, going on into later edges,
// since two equal points have no direction. The answer is -1 when all points are equal or there
// are none.
int32_t headingAtStartOf(const Segment& segment) {
  const Point* first = nullptr;
  for (const Edge& edge : segment.edges) {
    for (const Point& point : edge.points) {
      if (!first) first = &point;
      if (point != *first) return static_cast<int32_t>(GetHeadingToNorth(*first, point));
    }
  }
  return -1;
}

// The number and the letter, which is 1 for "A" and 0 for none. "1B" stands in the name alone; of
// "48A-B", which parts farther on, the number is enough.
std::pair<int32_t, int32_t> exitOf(const Segment& segment) {
  const std::string& name = segment.exitName;
  // With an exitNumber of 48, "48A" gives 48 and 1, while "48" and "48A-B" give 48 and 0. With -1,
  // "1B" gives 1 and 2. A name that begins without a digit, or with a number other than a known
  // exitNumber, leaves exitNumber as it is and gives no letter.
  const size_t end = std::min(name.find_first_not_of("0123456789"), name.size());
  int32_t number = segment.exitNumber;
  if (end == 0 || (number != -1 && name.substr(0, end) != std::to_string(number)))
    return {number, 0};
  Common::Util::StrToInt(name.substr(0, end), number);
  // A letter counts only as the last character, directly after the digits. The cast is needed
  // because toupper is undefined for negative char values.
  const int letter =
      end + 1 == name.size() ? std::toupper(static_cast<unsigned char>(name[end])) : 0;
  return {number, letter >= 'A' && letter <= 'Z' ? letter - 'A' + 1 : 0};
}

// The host's clips come by their ids alone.
bool beginsWithBadClip(const Segment::Audio& node) {
  const AudioData* clip =
      node && !node->children.empty() ? node->children[0]->audio.get() : nullptr;
  return clip && clip->audioId < firstDynamicAudioId && !clip->data.empty();
}

std::string doneFlagsOf(const Segment& segment) {
  std::string text;
  for (const bool done :
       {segment.infoDone, segment.prepareDone, segment.actionDone, segment.adiDone})
    text += done ? "1," : "0,";
  return text;
}

DerUvo::Events::VoiceGuidanceType guidanceTypeOf(PromptKind kind) {
  using namespace DerUvo::Events;
  if (kind == PromptKind::INFO) return VOICE_GUIDANCE_TYPE_INFO;
  return kind == PromptKind::PREP ? VOICE_GUIDANCE_TYPE_PREPARE : VOICE_GUIDANCE_TYPE_ACTION;
}

}  // namespace

std::shared_ptr<Guidance::AudioManager> GuidanceVoice::Manager() const {
  return state_.service->GetAudioManager();
}

std::shared_ptr<Guidance::AudioManager> GuidanceVoice::Speaker() const {
  return state_.enableAudio ? Manager() : nullptr;
}

// ---- Directions

std::optional<GuidanceVoice::Prompt> GuidanceVoice::ChoosePrompt(bool userRequested,
                                                                 int32_t segmentIndex) {
  const RoutePosition& position = state_.position;
  const NavigationMode mode = state_.navigationMode;
  // A given segment skips the check of what is due: it is described as INFO over its full length,
  // in whatever mode has a route. A negative index means the current segment, and that needs
  // Guidance mode.
  if (mode != NavigationMode::NoRoute && segmentIndex >= 0) {
    Prompt prompt = BuildNormalComposeParam(segmentIndex);
    const Segment* segment = state_.routes.GetSegmentByIndex(position.routeId, segmentIndex);
    prompt.audioType = PromptKind::INFO;
    prompt.distance = segment ? segment->lengthInMeters : 0;
    return prompt;
  }
  if (mode != NavigationMode::Guidance) {
    agentLog("PlayVoiceGuidance() bad playType.");
    return std::nullopt;
  }

  const std::optional<PromptKind> kind = CheckSegmentAudio(userRequested);
  if (!kind) return std::nullopt;
  Prompt prompt;
  // The segment is not null, as CheckSegmentAudio names no kind without one. An ADI prompt gets
  // the current segment's own clips and starting heading, and nothing about the segments after it.
  if (kind == PromptKind::ADI) {
    prompt.dataAudio = position.GetSegment()->dataAudio;
    prompt.heading = headingAtStartOf(*position.GetSegment());
  } else {
    if (!userRequested) state_.service->BroadcastGuidancePlayNotification(guidanceTypeOf(*kind));
    prompt = BuildNormalComposeParam(position.index.segment);
    prompt.distance = position.distanceToTurn;
  }
  prompt.audioType = *kind;
  return prompt;
}

std::optional<PromptKind> GuidanceVoice::CheckSegmentAudio(bool repeat) {
  const RoutePosition& position = state_.position;
  Segment* segment = position.GetSegment();
  const auto audio = Manager();
  // Nothing is chosen while a clip is playing, and nothing is queued; a later call decides afresh
  // from the distance it finds then.
  if (!segment || (audio && audio->IsPlayingAudio())) return std::nullopt;

  const Approach approach{
      .distance = position.distanceToTurn,
      .speed = state_.drive.speed,
      .onRoute = state_.onRoute,
      .isAtStart = position.index.segment == 0 && !state_.drive.nearDestination,
      .repeat = repeat,
      .muted = !state_.enableAudio,
  };
  // The done flags are written here and again in the log line below, which shows whether they
  // changed in between.
  std::string trace = doneFlagsOf(*segment) + ' ';
  const auto kind = decidePrompt(*segment, position.GetSegment(1), approach, trace);
  if (!kind) return std::nullopt;
  // Only an automatic prompt with audio switched on is held back for its clips. If postponePrompt
  // answers true, this call gives no prompt; otherwise the prompt goes ahead although the clips
  // are not ready.
  if (!repeat && !approach.muted && !IsAudioReady(*segment, *kind)) {
    if (postponePrompt(*segment, *kind)) return std::nullopt;
    trace += " waiting for audio ";
  }
  agentLog("CheckSegmentAudio() flags:", repeat, ',', state_.onRoute, ',', state_.onRoad, ' ',
           trace, ' ', doneFlagsOf(*segment), "  retType = ", *kind, " retVal = 1");
  return kind;
}

bool GuidanceVoice::IsAudioReady(const Segment& segment, PromptKind kind) const {
  // Until AddAudio has run for the route, nothing is ready. After that ADI alone needs each of its
  // clips in the cache; without an audio manager they count as cached.
  if (!state_.drive.audioReady) return false;
  if (kind != PromptKind::ADI) return true;
  const auto audio = Manager();
  return segment.dataAudio &&
         std::ranges::all_of(segment.dataAudio->children, [&](const auto& child) {
           return !audio || audio->CheckAudioCache(child->audio);
         });
}

// Collects the clips and turns of the segment and of up to two after it. Whatever does not exist
// keeps its default, so the last segment has no next turn, and an unknown segment yields little
// more than the destination's clips. The heading is -1, as only ADI prompts set one.
GuidanceVoice::Prompt GuidanceVoice::BuildNormalComposeParam(int32_t segmentIndex) const {
  Prompt prompt;
  prompt.heading = -1;
  const Route* route = state_.position.GetRoute();
  if (!route) return prompt;
  prompt.destinationAudio = route->destinationAudio;

  const Segment* current = route->GetSegment(segmentIndex);
  if (!current) return prompt;
  prompt.dataAudio = current->dataAudio;
  prompt.actionAudio = current->actionAudio;
  prompt.prepareAudio = current->prepareAudio;
  prompt.infoAudio = current->infoAudio;
  prompt.tightTurn = current->EndsInTightTurn();
  prompt.turnType = current->turnType;
  std::tie(prompt.exitNumber, prompt.exitLetter) = exitOf(*current);

  if (const Segment* next = route->GetSegment(segmentIndex + 1)) {
    prompt.nextDataAudio = next->dataAudio;
    prompt.nextTightTurn = next->EndsInTightTurn();
    prompt.nextTurnType = next->turnType;
    std::tie(prompt.nextExitNumber, prompt.nextExitLetter) = exitOf(*next);
    if (beginsWithBadClip(next->dataAudio))
      agentLog.error("PlayVoiceGuidance() bad segment audio!");
  }
  if (const Segment* secondNext = route->GetSegment(segmentIndex + 2))
    prompt.secondNextDataAudio = secondNext->dataAudio;
  return prompt;
}

bool GuidanceVoice::Play(const Prompt& prompt, bool userRequested) {
  const auto audio = Manager();
  if (!audio) return false;
  // With audio switched off the chime stands in, and the answer is false because no guidance was
  // handed over.
  if (!state_.enableAudio) {
    audio->PlayNavigationAudio(chimeClip, Guidance::PLAY_PRIORITY_HIGH);
    return false;
  }
  audio->PlayGuidanceAudio(prompt, userRequested);
  return true;
}

// ---- Alerts

void GuidanceVoice::AnnounceReroute() {
  // Open requests stay: the vehicle may return to its route before a new one comes.
  if (const auto audio = Speaker())
    audio->PlayNavigationAudio(rerouteClip, Guidance::PLAY_PRIORITY_HIGH);
}

void GuidanceVoice::PlayCameraAhead() {
  if (const auto audio = Speaker()) audio->PlayCameraAhead();
}

void GuidanceVoice::PlaySpeedTrap(int32_t distance) {
  if (const auto audio = Speaker()) audio->PlaySpeedTrap(distance);
}

void GuidanceVoice::PlayIncident(int32_t distance, int32_t type, const ClipEvents& street,
                                 const ClipEvents& location, int32_t laneClosed) {
  if (const auto audio = Speaker())
    audio->PlayIncident(distance, type, nodeOf(street), nodeOf(location), laneClosed);
}

// ---- Clips

void GuidanceVoice::AddAudio(const Events::Internal::Guidance& guidance) {
  const auto destination = std::make_shared<Guidance::AudioDataNode>();
  destination->FromAudioVector(guidance.allDestination());
  const auto save = [this](auto&& clips, Segment::Audio& kept) {
    // An empty delivery leaves the clips that are already kept in place. The request goes out
    // either way, for those of the kept clips that still lack data.
    if (auto node = nodeOf(clips)) kept = std::move(node);
    SendRequestForAudio(kept);
  };
  for (const auto& routeAudio : guidance.allRouteAudio()) {
    // The guidance may name a route or a segment that is not held here; its clips are skipped and
    // the rest are still taken.
    Route* route = state_.routes.GetRouteById(idOf(routeAudio.getRouteId()));
    if (!route) continue;
    for (const auto& audio : routeAudio.allSegmentAudio()) {
      Segment* segment = route->GetSegment(audio.getSegmentIndex());
      if (!segment) continue;
      save(audio.allData(), segment->dataAudio);
      save(audio.allActionData(), segment->actionAudio);
      save(audio.allPrepData(), segment->prepareAudio);
      save(audio.allInfoData(), segment->infoAudio);
    }
    route->destinationAudio = destination;
    SendRequestForAudio(destination);
  }
  // From here on IsAudioReady can answer true for the current route.
  state_.drive.audioReady = true;
}

void GuidanceVoice::SendRequestForAudio(const Segment::Audio& node) {
  const auto isMissing = [](const AudioData& clip) {
    // Clips with lower ids belong to the host and carry no data, so an empty one is missing only
    // from firstDynamicAudioId upwards.
    return clip.audioId >= firstDynamicAudioId && clip.data.empty();
  };
  if (const auto audio = Manager()) audio->AddAudioRequests(clipsOf(node, isMissing));
}

void GuidanceVoice::RetrieveTrafficSummaryAudios(const Events::Internal::TrafficSegment& segment) {
  for (const auto& incident : segment.allIncidents()) {
    SendRequestForAudio(nodeOf(incident.allStreetAudio()));
    SendRequestForAudio(nodeOf(incident.allLocationAudio()));
  }
}

void GuidanceVoice::SynthesizeStreetNames(Route& route, std::optional<int32_t> turnInto) {
  const auto audio = Manager();
  if (!audio) return;
  const auto isUnspoken = [](const AudioData& clip) { return clip.isTts && clip.data.empty(); };
  // Each name is built with the turnType of the segment before it; the caller supplies the value
  // for the first. That is why turnInto also moves on past a segment without a street name, which
  // keeps the clips it has.
  for (const auto& segment : route.segments) {
    if (!segment->displayStreetName.empty())
      segment->dataAudio = audio->BuildTTSAudioNode(turnInto, segment->displayStreetName);
    if (segment->dataAudio) audio->AddAudioRequests(clipsOf(segment->dataAudio, isUnspoken));
    turnInto = segment->turnType;
  }
}

void GuidanceVoice::ForgetClips() {
  const auto audio = Manager();
  if (!audio) return;
  audio->CancelAllAudioRequests();
  audio->RemoveTemporaryFiles();
}

// Unlike ForgetClips, this also stops what is playing, and it leaves the temporary files alone.
void GuidanceVoice::Silence() {
  const auto audio = Manager();
  if (!audio) return;
  audio->CancelAllAudioRequests();
  audio->StopPlaying();
}

}  // namespace Qz::Navigation
