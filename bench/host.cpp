/*
 * Measures the two ways between the host and the native event bus. Inwards, serialized packets
 * pass through jniState to a handler on the bus's thread, against parsing them by hand and posting
 * to a Boost.Asio loop. Outwards, an event put on the bus goes to a Java connector in a virtual
 * machine inside this process, against calling that connector directly through JNI. packetOf makes
 * the packets for the inward runs and for the direct calls.
 */
#include <benchmark/benchmark.h>
#include <dlfcn.h>

#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/post.hpp>
#include <latch>
#include <thread>

#include "host/JniCodecsInitializer.h"
#include "host/connector/JniState.h"
#include "messages/public/NavigationSDKBase/AudioPlayerEvents.h"
#include "messages/public/NavigationSDKBase/LocationData.h"
#include "messages/public/NavigationSDKBase/LocationEvents.h"

namespace {

using namespace Qz::EventManager;
using Qz::CarConnect::Events::ConnectorPacket;
using Qz::DerUvo::Events::LocationUpdatedRequest;
using Qz::DerUvo::Events::PlayAudio;

// Serializes twice: the event into data, then a packet that holds data and the event's class name.
// packetInReference undoes the layers in the opposite order.
template <typename Event>
std::string packetOf(const Event& event) {
  std::string data, bytes;
  event.serializeToString(&data);
  ConnectorPacket packet;
  packet.setEventName(event.getClassName()).setEventData(data);
  packet.serializeToString(&bytes);
  return bytes;
}

// ---- In: bursts of packets from the host to the thread that handles their events.
constexpr int burst = 1000;

std::string locationPacket() {
  LocationUpdatedRequest update;
  update.mutableLocation().setLatitude(52.5).setLongitude(13.4).setSpeedInMS(13).setHeading(90);
  return packetOf(update);
}

// The benchmark's thread sets done and left before it sends a burst, when the previous one has
// been handled in full. During the burst only the handling thread touches them.
class Follower : EventHandler<LocationUpdatedRequest> {
 public:
  std::latch* done = nullptr;
  int left = 0;

 private:
  void handle(const LocationUpdatedRequest&) override {
    // Counts down to the last event of the burst, so the latch is released once and not 1000
    // times.
    if (--left == 0) done->count_down();
  }
};

void packetIn(benchmark::State& state) {
  JniCodecsInitializer::build(2);
  Follower follower;
  EventBus& bus = *EventBus::getMain();
  std::thread thread([&] { bus.commandLoop.run(0); });
  const std::string bytes = locationPacket();
  for (auto _ : state) {
    std::latch done(1);
    follower.done = &done;
    follower.left = burst;
    for (int i = 0; i < burst; ++i) Qz::Qzlink::Jni::jniState().sendPacketToNativeBus(bytes);
    done.wait();
  }
  bus.commandLoop.stop();
  thread.join();
}
BENCHMARK(packetIn)->Name("1000 packets in/ours")->UseRealTime();

void packetInReference(benchmark::State& state) {
  boost::asio::io_context loop(1);
  // Keeps run() from returning while the queue is empty between bursts.
  const auto work = boost::asio::make_work_guard(loop);
  std::thread thread([&] { loop.run(); });
  const std::string bytes = locationPacket();
  for (auto _ : state) {
    // The latch itself counts the 1000 events here, one for each posted function.
    std::latch done(burst);
    for (int i = 0; i < burst; ++i) {
      ConnectorPacket packet;
      packet.parseFromString(bytes);
      LocationUpdatedRequest event;
      event.parseFromString(packet.getEventData());
      // The event is captured by value though the function doesn't read it, so that handing over a
      // copy is part of the time.
      boost::asio::post(loop, [event, &done] { done.count_down(); });
    }
    done.wait();
  }
  loop.stop();
  thread.join();
}
BENCHMARK(packetInReference)->Name("1000 packets in/reference")->UseRealTime();

// ---- Out: one event until the host's method has returned.
struct JavaHost {
  // Belongs to the thread that created the machine. The direct calls must therefore run on the
  // thread that first called javaHost.
  JNIEnv* env = nullptr;
  jobject connector = nullptr;
  jmethodID sendToJavaBus = nullptr;
};

// A virtual machine in this process, with a connector that takes each packet and drops it.
const JavaHost& javaHost() {
  // Made once, as JNI doesn't support several virtual machines in one process.
  static const JavaHost host = [] {
    JavaHost made;
    // The library is loaded at run time, so the program need not link to it. Its symbols are made
    // global for libraries loaded later.
    const auto create = reinterpret_cast<decltype(&JNI_CreateJavaVM)>(
        dlsym(dlopen(JVM_LIBRARY, RTLD_NOW | RTLD_GLOBAL), "JNI_CreateJavaVM"));
    // A small heap that is all in memory, or the first to fill it would pay for the others.
    std::string texts[] = {"-Djava.class.path=" HOST_CLASSES, "-Xms32m", "-Xmx32m",
                           "-XX:+AlwaysPreTouch", "-XX:+UseSerialGC"};
    JavaVMOption options[std::size(texts)] = {};
    // optionString is a pointer to mutable characters, hence the strings in texts, which outlive
    // the call to create.
    for (size_t i = 0; i < std::size(texts); ++i) options[i].optionString = texts[i].data();
    // JNI_FALSE makes an unknown option an error.
    JavaVMInitArgs arguments{JNI_VERSION_1_8, std::size(options), options, JNI_FALSE};
    JavaVM* vm = nullptr;
    create(&vm, reinterpret_cast<void**>(&made.env), &arguments);
    const jclass predicate = made.env->FindClass("java/util/function/Predicate");
    const jmethodID isEqual = made.env->GetStaticMethodID(
        predicate, "isEqual", "(Ljava/lang/Object;)Ljava/util/function/Predicate;");
    // A ready-made predicate that is true only for null, so it gives false for any byte array.
    const jobject isNull = made.env->CallStaticObjectMethod(predicate, isEqual, nullptr);
    const jclass type = made.env->FindClass("com/quilfex/qzlink/jni/Connector");
    made.connector = made.env->NewObject(
        type, made.env->GetMethodID(type, "<init>", "(Ljava/util/function/Predicate;)V"), isNull);
    // The signature takes a byte[] and returns a boolean, which the direct call must match with
    // CallBooleanMethod.
    made.sendToJavaBus = made.env->GetMethodID(type, "sendToJavaBus", "([B)Z");
    Qz::Qzlink::Jni::jniState().init(made.env, made.connector);
    JniCodecsInitializer::build(2);
    return made;
  }();
  return host;
}

PlayAudio audio(size_t size) {
  PlayAudio event;
  event.setByteStream(std::string(size, 'a'));
  return event;
}

void eventOut(benchmark::State& state, size_t size) {
  // Called for its effect: the connector has to be in place before the first broadcast.
  javaHost();
  EventBus& bus = *EventBus::getMain();
  const PlayAudio event = audio(size);
  for (auto _ : state) {
    bus.broadcast(event);
    // The queue is worked off on this thread until no command is left, so the delivery falls
    // within the iteration.
    while (bus.commandLoop.runNextCommand()) {
    }
  }
}

// The packet is serialized once before the loop. What remains is the new array, the copy into it,
// the call and the release.
void eventOutReference(benchmark::State& state, size_t size) {
  const JavaHost& host = javaHost();
  const std::string bytes = packetOf(audio(size));
  const auto length = static_cast<jsize>(bytes.size());
  for (auto _ : state) {
    const jbyteArray array = host.env->NewByteArray(length);
    host.env->SetByteArrayRegion(array, 0, length, reinterpret_cast<const jbyte*>(bytes.data()));
    host.env->CallBooleanMethod(host.connector, host.sendToJavaBus, array);
    // This thread never returns into Java, which would free local references, so they would pile
    // up without this.
    host.env->DeleteLocalRef(array);
  }
}

BENCHMARK_CAPTURE(eventOut, , 100)->Name("event of 100 bytes out/ours");
BENCHMARK_CAPTURE(eventOutReference, , 100)->Name("event of 100 bytes out/reference");
BENCHMARK_CAPTURE(eventOut, , 50'000)->Name("event of 50 kB out/ours");
BENCHMARK_CAPTURE(eventOutReference, , 50'000)->Name("event of 50 kB out/reference");

}  // namespace
