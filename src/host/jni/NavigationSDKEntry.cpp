/*
 * Exports the host's NavigationSDK methods. init prepares the stored settings, the codecs and the
 * crash handler and starts the system in the one SdkSlot; uninit stops it. The other calls, apart
 * from getDeviceType and debugCrash, borrow the SDK object from the slot and do nothing if there
 * is none. Calls that begin with a text go through callWithText, which gives a default result when
 * there is no object or text.
 */
#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "host/JniCodecsInitializer.h"
#include "host/NavigationSDK.h"
#include "host/NavigationSDKUtil.h"
#include "host/SdkSlot.h"
#include "host/StartSteps.h"
#include "host/jni/Entry.h"
#include "platform/CrashHandler.h"
#include "platform/HostVm.h"

using Qz::guarded;
using Qz::NavigationSDK;
using Qz::Platform::textOf;

namespace {

// Never destroyed: a system that still runs when the process ends is left alone.
Qz::SdkSlot& slot() {
  static auto* const instance = new Qz::SdkSlot;
  return *instance;
}

void installCrashHandlerOnce() {
  const std::string& folder = Qz::Foundation::SimpleFileSystem::GetDataCachePath();
  // Returning ahead of the static leaves the installation open for a later init, once a cache path
  // has been set. After the first attempt its result stays, even if it was false.
  if (folder.empty()) return;
  static const bool isInstalled = Qz::Platform::installCrashHandler(folder);
  static_cast<void>(isInstalled);
}

// Calls an operation of the SDK object that takes the host's text first.
template <typename Operation, typename... Arguments>
auto callWithText(const char* method, JNIEnv* env, jstring text, Operation operation,
                  Arguments... arguments) {
  using Result = std::invoke_result_t<Operation, NavigationSDK&, std::string, Arguments...>;
  // Without an SDK object or a text the caller gets a default Result: 0 for a number, an empty
  // container for the pixels. guarded gives the same after an exception.
  return guarded(method, [&]() -> Result {
    if (const auto sdk = slot().borrow())
      if (const auto copy = textOf(env, text)) return (sdk.get()->*operation)(*copy, arguments...);
    return Result();
  });
}

}  // namespace

NATIVE_METHOD(void, deruvo_NavigationSDK_init)(JNIEnv*, jobject) {
  guarded(__func__, [] {
    Qz::upgradeStoredData();  // the device's type is a setting
    JniCodecsInitializer::build(JniCodecsInitializer::hostBusIdOfDevice());
    installCrashHandlerOnce();
    // Comes last, so the codecs are built and the crash handler has had its turn before the system
    // starts.
    slot().start();
  });
}

NATIVE_METHOD(void, deruvo_NavigationSDK_uninit)(JNIEnv*, jobject) {
  // Only the slot is stopped here; the codecs and the crash handler aren't touched.
  guarded(__func__, [] { slot().stop(); });
}

NATIVE_METHOD(jstring, deruvo_NavigationSDK_getDeviceType)(JNIEnv* env, jobject) {
  return guarded(__func__, [&] {
    std::string type;
    Qz::Common::SecretSettingFileHelper::GetInstance()->GetValue("DeviceType", type);
    return env->NewStringUTF(type.c_str());
  });
}

NATIVE_METHOD(void, deruvo_NavigationSDK_debugCrash)(JNIEnv*, jobject) {
  Qz::NavigationSDKUtil::DebugCrash();
}

NATIVE_METHOD(void, deruvo_NavigationSDK_initMapEngine)
(JNIEnv* env, jobject, jstring configuration) {
  callWithText(__func__, env, configuration, &NavigationSDK::CreateMapEngine);
}

NATIVE_METHOD(void, deruvo_NavigationSDK_loadConfiguration)
(JNIEnv* env, jobject, jstring configuration) {
  callWithText(__func__, env, configuration, &NavigationSDK::LoadConfiguration);
}

NATIVE_METHOD(void, deruvo_NavigationSDK_render)(JNIEnv*, jobject) {
  guarded(__func__, [] {
    if (const auto sdk = slot().borrow()) sdk->Render();
  });
}

NATIVE_METHOD(void, deruvo_NavigationSDK_startBuildingAtInterval)
(JNIEnv*, jobject, jint interval) {
  guarded(__func__, [&] {
    if (const auto sdk = slot().borrow())
      sdk->StartBuildingAtInterval(static_cast<std::uint32_t>(interval));
  });
}

NATIVE_METHOD(void, deruvo_NavigationSDK_stopBuilding)(JNIEnv*, jobject) {
  guarded(__func__, [] {
    if (const auto sdk = slot().borrow()) sdk->StopBuilding();
  });
}

// The macros write one exported function for each gesture. __func__ is expanded inside that
// function, so a failure is logged under its own name. TOUCH_METHOD(handleTap, HandleTap), for
// instance, gives Java_com_quilfex_deruvo_NavigationSDK_handleTap, which calls
// NavigationSDK::HandleTap with the view, x and y.
#define TOUCH_METHOD(name, operation)                                   \
  NATIVE_METHOD(void, deruvo_NavigationSDK_##name)                      \
  (JNIEnv * env, jobject, jstring view, jfloat x, jfloat y) {           \
    callWithText(__func__, env, view, &NavigationSDK::operation, x, y); \
  }
#define PINCH_METHOD(name, operation)                                          \
  NATIVE_METHOD(void, deruvo_NavigationSDK_##name)                             \
  (JNIEnv * env, jobject, jstring view, jfloat x, jfloat y, jfloat pinch) {    \
    callWithText(__func__, env, view, &NavigationSDK::operation, x, y, pinch); \
  }
TOUCH_METHOD(handleTouchBegin, HandleTouchBegin)
TOUCH_METHOD(handleTouchMove, HandleTouchMove)
TOUCH_METHOD(handleTouchEnd, HandleTouchEnd)
TOUCH_METHOD(handleTap, HandleTap)
PINCH_METHOD(handlePinchBegin, HandlePinchBegin)
PINCH_METHOD(handlePinchMove, HandlePinchMove)
PINCH_METHOD(handlePinchEnd, HandlePinchEnd)

NATIVE_METHOD(jint, deruvo_NavigationSDK_getOGLEngineState)(JNIEnv* env, jobject, jstring view) {
  return callWithText(__func__, env, view, &NavigationSDK::GetOGLEngineState);
}

NATIVE_METHOD(jbyteArray, deruvo_NavigationSDK_getSnapshot)
(JNIEnv* env, jobject, jstring view, jint x, jint y, jint width, jint height) {
  const auto pixels =
      callWithText(__func__, env, view, &NavigationSDK::GetSnapshot, x, y, width, height);
  // Also empty when there was no SDK object or no text, or when the operation threw; the host gets
  // null for each of these.
  if (pixels.empty()) return nullptr;
  const auto size = static_cast<jsize>(pixels.size());
  const jbyteArray result = env->NewByteArray(size);  // a failure stays pending for the host's call
  if (result)
    env->SetByteArrayRegion(result, 0, size, reinterpret_cast<const jbyte*>(pixels.data()));
  return result;
}
