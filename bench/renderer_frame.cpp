// Whole frames of a dense town with labels, 1280 x 720, drawn in software.

#include <GLES2/gl2.h>
#include <benchmark/benchmark.h>
#include <dlfcn.h>

#include <chrono>
#include <functional>

#include "gl/GLESRenderInterface.h"
#include "renderer/engine/IQzMapEngine.h"
#include "support/MadeTown.h"
#include "support/Surface.h"

namespace {

// This program stands between the engine and the GL calls that a still frame makes, so that it can
// record them, or leave them out.
std::vector<std::function<void()>>* recording = nullptr;
bool muted = false;

// Args is deduced from the function as well as from the values, so both must have exactly the same
// types; the parameters in the list below are therefore spelled with the GL types.
template <class... Args>
void relay(void (*function)(Args...), Args... args) {
  // Arguments are kept by value. A pointer is kept as a mere address, so what it points to has to
  // last until the replay, unless it is an offset into a bound buffer.
  if (recording) recording->push_back([=] { function(args...); });
  if (!muted) function(args...);
}

// The values are copied: the caller's do not last.
template <class T, class Call>
void relayValues(const T* values, size_t count, Call call) {
  if (recording)
    recording->push_back([call, copy = std::vector(values, values + count)] { call(copy.data()); });
  if (!muted) call(values);
}

}  // namespace

// Looks up the next definition of the same name behind this program's own, which is the one in the
// GL library. A plain call of the name would come back here without end. The static keeps the
// lookup to the first call.
#define REAL(name) static const auto real = decltype(&name)(dlsym(RTLD_NEXT, #name))
// The functions made from this must stay outside the unnamed namespace, or the engine's calls
// would not reach them.
#define RELAY(name, parameters, ...) \
  void name parameters {             \
    REAL(name);                      \
    relay(real, __VA_ARGS__);        \
  }
// size is the number of values in one element: glUniform4fv with a count of 2 copies 8 floats.
#define RELAY_UNIFORM(name, Type, size)                                             \
  void name(GLint slot, GLsizei count, const Type* values) {                        \
    REAL(name);                                                                     \
    relayValues(values, count* size, [=](const Type* v) { real(slot, count, v); }); \
  }

// A GL call that is not in this list goes straight to the library, neither recorded nor muted.
// glFinish() is one of them.
RELAY(glActiveTexture, (GLenum a), a)
RELAY(glBindBuffer, (GLenum a, GLuint b), a, b)
RELAY(glBindTexture, (GLenum a, GLuint b), a, b)
RELAY(glBlendFunc, (GLenum a, GLenum b), a, b)
RELAY(glClear, (GLbitfield a), a)
RELAY(glCullFace, (GLenum a), a)
RELAY(glDepthFunc, (GLenum a), a)
RELAY(glDepthMask, (GLboolean a), a)
RELAY(glDisable, (GLenum a), a)
RELAY(glDisableVertexAttribArray, (GLuint a), a)
RELAY(glDrawArrays, (GLenum a, GLint b, GLsizei c), a, b, c)
RELAY(glDrawElements, (GLenum a, GLsizei b, GLenum c, const void* d), a, b, c, d)
RELAY(glEnable, (GLenum a), a)
RELAY(glEnableVertexAttribArray, (GLuint a), a)
RELAY(glTexParameterf, (GLenum a, GLenum b, GLfloat c), a, b, c)
RELAY(glUseProgram, (GLuint a), a)
RELAY(glVertexAttribPointer, (GLuint a, GLint b, GLenum c, GLboolean d, GLsizei e, const void* f),
      a, b, c, d, e, f)
RELAY_UNIFORM(glUniform1iv, GLint, 1)
RELAY_UNIFORM(glUniform1fv, GLfloat, 1)
RELAY_UNIFORM(glUniform2fv, GLfloat, 2)
RELAY_UNIFORM(glUniform4fv, GLfloat, 4)

void glUniformMatrix4fv(GLint slot, GLsizei count, GLboolean transposed, const GLfloat* values) {
  REAL(glUniformMatrix4fv);
  relayValues(values, count * 16, [=](const GLfloat* v) { real(slot, count, transposed, v); });
}

namespace {

constexpr float frameSeconds = 1 / 60.0f;

struct Town {
  Town() {
    const auto map = std::make_shared<support::MadeMap>();
    support::makeTown(*map, 80);
    engine = IQzMapEngine::CreateMapEngine(std::make_shared<Qz::Graphics::GLESRenderInterface>(),
                                           map, nullptr);
    // The town has few names: letting them repeat fills the screen with labels.
    const std::string_view settings = R"({"cull": {"road_label_count": 50}, "view": {
        "max_2d_road_text_duplicate_count": 50}})";
    const auto conf = engine->GetDefaultConfig();
    engine->AddConfig(conf, std::vector(settings.begin(), settings.end()));
    view = engine->CreateView(conf, 0, 0, 1280, 720, 80, 1);
    engine->SetBool(view, eParameterBool_ShowAdi, false);
    engine->SetRenderingMode(view, eRenderingMode_2DNorthUp);
    engine->Notify(eEvent_ReloadRoutes);
    settle();
  }

  void settle() {
    engine->SetTransitionTime(view, 0);
    lookAt({0, 0});
    // Builds tiles and runs the map's clock: 270 updates of 0.2 s and, in each tenth round, a
    // drawn frame of 1/60 s. That is over 54 seconds, with only 30 frames to draw.
    for (int i = 0; i < 300; ++i) {
      engine->Build();
      i % 10 ? engine->Update(0.2f) : frame();
    }
  }
  void lookAt(support::Spot spot) {
    engine->LookAt(view, spot.latitude(), spot.longitude(), 0);
    engine->SetZoomLevel(view, 2.4f);
  }
  // Renders without a call to Build(). glFinish() waits until all is drawn, so that the drawing
  // falls within the time measured.
  void frame() {
    engine->UpdateAndRender(frameSeconds);
    glFinish();
  }

  support::Surface surface{1280, 720};
  IQzMapEnginePtr engine;
  const IQzMapEngine::View* view;
};

// One town serves all benchmarks here, so each has to leave it as it found it.
Town& town() {
  static Town& one = *new Town;
  return one;
}

void stillFrame(benchmark::State& state) {
  Town& map = town();
  for (auto _ : state) map.frame();
}

void bareLoop(benchmark::State& state) {
  std::vector<std::function<void()>> calls;
  Town& map = town();
  // One frame is drawn and recorded at the same time, and its picture kept for the comparison. The
  // pointer must be null again before calls goes out of scope.
  recording = &calls;
  map.frame();
  recording = nullptr;
  const support::Picture drawn = map.surface.picture();
  for (auto _ : state) {
    // These call the library directly, not the functions above; glFinish() is added because it was
    // not recorded.
    for (const auto& call : calls) call();
    glFinish();
  }
  if (map.surface.picture() != drawn) state.SkipWithError("the loop draws another picture");
  state.counters["calls"] = double(calls.size());
}

void ownShare(benchmark::State& state) {
  Town& map = town();
  muted = true;
  for (auto _ : state) map.frame();
  // The town is shared, and the benchmarks after this one draw for real.
  muted = false;
}

// Of two seconds over five kilometres. Tiles are made between the frames, as by a build thread.
void slowestFrameOfAFlight(benchmark::State& state) {
  Town& map = town();
  for (auto _ : state) {
    map.engine->SetTransitionTime(map.view, 2);
    map.lookAt({4000, 3000});
    std::chrono::duration<double> slowest{};
    // 180 frames of 1/60 s are 3 seconds, the 2 of the flight and one more.
    for (int i = 0; i < 180; ++i) {
      map.engine->Build();
      const auto start = std::chrono::steady_clock::now();
      map.frame();
      slowest = std::max<decltype(slowest)>(slowest, std::chrono::steady_clock::now() - start);
    }
    state.SetIterationTime(slowest.count());
    // Brings the map back to the origin and to rest, as the still frame timed next needs it.
    map.engine->Notify(eEvent_Reset);
    map.settle();
  }
}

// The aim itself stands for the reference here.
void twoMilliseconds(benchmark::State& state) {
  for (auto _ : state) state.SetIterationTime(2e-3);
}

BENCHMARK(stillFrame)->Name("a still frame against its bare GL calls/ours");
BENCHMARK(bareLoop)->Name("a still frame against its bare GL calls/reference");
BENCHMARK(ownShare)->Name("a still frame without GL against 2 ms/ours");
BENCHMARK(twoMilliseconds)
    ->Name("a still frame without GL against 2 ms/reference")
    ->UseManualTime();
BENCHMARK(slowestFrameOfAFlight)
    ->Name("the slowest frame of a flight against a still one/ours")
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK(stillFrame)->Name("the slowest frame of a flight against a still one/reference");

}  // namespace
