/*
 * Runs one set of checks over the event classes named by the type lists of the message headers.
 * Each list is unpacked at compile time by expectAllSound, which calls expectSound once per class.
 * There a fresh event is compared with its own C++ type name, encoded, parsed from nothing, and
 * asked whether it can be protected. The events need no data of their own, so a class is covered
 * as soon as its list is passed in the test at the end.
 */
#include <gtest/gtest.h>

#include <boost/core/demangle.hpp>

#include "messages/car/CarConnectData.h"
#include "messages/car/CarConnectEvents.h"
#include "messages/car/ConnectorData.h"
#include "messages/car/ConnectorEvents.h"
#include "messages/internal/Audio.h"
#include "messages/internal/DigitalSpeechRecognition.h"
#include "messages/internal/FileStorage.h"
#include "messages/internal/MISLog.h"
#include "messages/internal/MapDownload.h"
#include "messages/internal/Misc.h"
#include "messages/internal/Navigation.h"
#include "messages/internal/SearchPoi.h"
#include "messages/internal/TextToSpeech.h"
#include "messages/internal/Tracking.h"
#include "messages/internal/TtsDownload.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/AudioPlayerEvents.h"
#include "messages/public/NavigationSDKBase/BacklightEvents.h"
#include "messages/public/NavigationSDKBase/DigitalSpeechRecognitionData.h"
#include "messages/public/NavigationSDKBase/DigitalSpeechRecognitionEvents.h"
#include "messages/public/NavigationSDKBase/LocationData.h"
#include "messages/public/NavigationSDKBase/LocationEvents.h"
#include "messages/public/NavigationSDKBase/MISLogData.h"
#include "messages/public/NavigationSDKBase/MISLogEvents.h"
#include "messages/public/NavigationSDKBase/MapDownloadData.h"
#include "messages/public/NavigationSDKBase/MapDownloadEvents.h"
#include "messages/public/NavigationSDKBase/MapEvents.h"
#include "messages/public/NavigationSDKBase/MapViewData.h"
#include "messages/public/NavigationSDKBase/MapViewEvents.h"
#include "messages/public/NavigationSDKBase/NavigationData.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "messages/public/NavigationSDKBase/PointOfInterestData.h"
#include "messages/public/NavigationSDKBase/PointOfInterestEvents.h"
#include "messages/public/NavigationSDKBase/SensorData.h"
#include "messages/public/NavigationSDKBase/SensorEvents.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementData.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace {

// Event must be default constructible, since the checks are about an event on which nothing was
// set. All that differs between classes is worked out from the type: its demangled name gives both
// the expected class name and, through its namespace, whether protect() may exist.
template <class Event>
void expectSound() {
  // The name given by typeid is mangled on some compilers, and the comparisons below need the
  // readable form with its namespaces.
  const std::string name = boost::core::demangle(typeid(Event).name());
  // The same lines run for all classes, so without this a failure would not say which event it
  // belongs to.
  SCOPED_TRACE(name);
  Event event;
  // rfind finds the last "::", so for a type Qz::DerUvo::Events::Address the text compared is
  // "::Address". An event whose getClassName() does not follow its class fails here.
  EXPECT_EQ("::" + event.getClassName(), name.substr(name.rfind("::")));
  // Starting with some text shows that encoding replaces the string and does not append to it.
  std::string bytes = "replaced";
  // Encoding has to succeed even for the event whose required fields are unset; only parsing is
  // strict about them.
  EXPECT_TRUE(event.serializeToString(&bytes));
  EXPECT_EQ(bytes, "");
  // Only an event with required fields refuses an empty message.
  const bool isStrict = event.getClassName() == "DsrInitializeRecognitionEngine";
  // If another event gets required fields, its name has to join the condition above, or this line
  // fails for it.
  EXPECT_EQ(event.parseFromString(""), !isStrict);
  // The bus protects what it queues for the host, and never an internal event.
  EXPECT_EQ((requires { event.protect(); }), name.find("::Internal::") == std::string::npos);
}

// The list is passed only so that its element types can be deduced; its value is not used. The
// fold over the comma calls the checks in list order, and an empty list checks nothing.
template <class... Events>
void expectAllSound(Qz::TypeList<Events...>) {
  (expectSound<Events>(), ...);
}

// A class is checked only through a list passed here, so a new message header needs its include
// above and a line of its own.
TEST(Catalogue, EveryEventHasItsNameAndAnEmptyEncoding) {
  expectAllSound(Qz::CarConnect::Events::CarConnectDataClasses());
  expectAllSound(Qz::CarConnect::Events::CarConnectEventsClasses());
  expectAllSound(Qz::CarConnect::Events::ConnectorDataClasses());
  expectAllSound(Qz::CarConnect::Events::ConnectorEventsClasses());
  expectAllSound(Qz::Events::Internal::AudioClasses());
  expectAllSound(Qz::Events::Internal::DigitalSpeechRecognitionClasses());
  expectAllSound(Qz::Events::Internal::FileStorageClasses());
  expectAllSound(Qz::Events::Internal::MISLogClasses());
  expectAllSound(Qz::Events::Internal::MapDownloadClasses());
  expectAllSound(Qz::Events::Internal::MiscClasses());
  expectAllSound(Qz::Events::Internal::NavigationClasses());
  expectAllSound(Qz::Events::Internal::SearchPoiClasses());
  expectAllSound(Qz::Events::Internal::TextToSpeechClasses());
  expectAllSound(Qz::Events::Internal::TrackingClasses());
  expectAllSound(Qz::Events::Internal::TtsDownloadClasses());
  expectAllSound(Qz::DerUvo::Events::ApplicationLifecycleEventsClasses());
  expectAllSound(Qz::DerUvo::Events::AudioPlayerEventsClasses());
  expectAllSound(Qz::DerUvo::Events::BacklightEventsClasses());
  expectAllSound(Qz::DerUvo::Events::DigitalSpeechRecognitionDataClasses());
  expectAllSound(Qz::DerUvo::Events::DigitalSpeechRecognitionEventsClasses());
  expectAllSound(Qz::DerUvo::Events::LocationDataClasses());
  expectAllSound(Qz::DerUvo::Events::LocationEventsClasses());
  expectAllSound(Qz::DerUvo::Events::MISLogDataClasses());
  expectAllSound(Qz::DerUvo::Events::MISLogEventsClasses());
  expectAllSound(Qz::DerUvo::Events::MapDownloadDataClasses());
  expectAllSound(Qz::DerUvo::Events::MapDownloadEventsClasses());
  expectAllSound(Qz::DerUvo::Events::MapEventsClasses());
  expectAllSound(Qz::DerUvo::Events::MapViewDataClasses());
  expectAllSound(Qz::DerUvo::Events::MapViewEventsClasses());
  expectAllSound(Qz::DerUvo::Events::NavigationDataClasses());
  expectAllSound(Qz::DerUvo::Events::NavigationEventsClasses());
  expectAllSound(Qz::DerUvo::Events::PointOfInterestDataClasses());
  expectAllSound(Qz::DerUvo::Events::PointOfInterestEventsClasses());
  expectAllSound(Qz::DerUvo::Events::SensorDataClasses());
  expectAllSound(Qz::DerUvo::Events::SensorEventsClasses());
  expectAllSound(Qz::DerUvo::Events::SystemEventsClasses());
  expectAllSound(Qz::DerUvo::Events::UserManagementDataClasses());
  expectAllSound(Qz::DerUvo::Events::UserManagementEventsClasses());
}

}  // namespace
