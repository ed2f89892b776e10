/*
 * Loads ONNX Runtime at run time and wraps it for the rest of the translation code. The first
 * caller of runtime() loads the library and fills a table of function pointers from ORT_FUNCTIONS;
 * later callers share that one Runtime, guarded by a mutex. Session::open reads a model with its
 * input and output names, and Session::run feeds tensors in and hands results out without copying
 * their numbers. Failures of the library arrive as an OrtStatus, which check() turns into text and
 * TRY passes on to the caller.
 */
#include "pdf_engine/translation/onnx.h"

#include <fmt/format.h>

#include <algorithm>
#include <mutex>
#include <thread>

#include "pdf_engine/translation/onnx_functions.h"
#include "platform/late_library.h"

namespace pdf_editor::translation::onnx {

namespace {

struct Functions {
#define MEMBER(place, name, ...) std::add_pointer_t<__VA_ARGS__> name = nullptr;
  // Turns a row of the table into a member: ROW(24, SetIntraOpNumThreads, ...) becomes a null
  // pointer of that name and signature, which start_runtime fills from place 24.
  ORT_FUNCTIONS(MEMBER)
#undef MEMBER
};

/// The library with its one environment. It stays until the program ends.
struct Runtime : Functions {
  OrtEnv* environment = nullptr;
  OrtMemoryInfo* memory = nullptr;
  OrtAllocator* allocator = nullptr;

  /// An error, as the text that the library gives it.
  Result<void, std::string> check(OrtStatus* status) const {
    // Null means success. The message belongs to the status, so it is copied before the status is
    // released.
    if (!status) return {};
    std::string message = GetErrorMessage(status);
    ReleaseStatus(status);
    return Err(std::move(message));
  }
};

Result<Runtime, std::string> start_runtime() {
  constexpr uint32_t version = 24;
  static const platform::LateLibrary library("libonnxruntime.so");
  const auto get =
      library.is_there() ? library.function<const OrtApiBase*()>("OrtGetApiBase") : nullptr;
  const void* list = get ? get()->GetApi(version) : nullptr;
  if (!list) return Err(std::string("the ONNX Runtime library could not be loaded"));

  Runtime runtime;
  // The interface is a struct of function pointers, read here as an array. GetErrorMessage and
  // ReleaseStatus must be filled before the first check, as check() calls them on failure.
  const auto* places = static_cast<void* const*>(list);
#define FILL(place, name, ...) \
  runtime.name = reinterpret_cast<decltype(runtime.name)>(places[place]);
  ORT_FUNCTIONS(FILL)
#undef FILL
  TRY(runtime.check(runtime.CreateEnv(OrtWarnings, "kelvo", &runtime.environment)));
  TRY(runtime.check(runtime.DisableTelemetryEvents(runtime.environment)));
  TRY(runtime.check(
      runtime.CreateCpuMemoryInfo(OrtArenaAllocator, OrtDefaultMemory, &runtime.memory)));
  TRY(runtime.check(runtime.GetAllocatorWithDefaultOptions(&runtime.allocator)));
  return runtime;
}

Result<const Runtime*, std::string> runtime() {
  static std::mutex mutex;
  static std::optional<Runtime> started;
  std::lock_guard lock(mutex);
  // A failed start leaves `started` empty, so the next call tries again. Once set it does not
  // change, so the pointer stays valid after the lock is gone.
  if (!started) started = TRY(start_runtime());
  return &*started;
}

template <class T, class Release>
auto owned(T* value, Release release) {
  return std::unique_ptr<T, Release>(value, release);
}

/// These models are small: more threads only wait for each other.
int thread_count() {
  // 16 hardware threads give 4, 6 give 3, and 0, which stands for an unknown number, gives 1.
  return static_cast<int>(std::clamp(std::thread::hardware_concurrency() / 2, 1u, 4u));
}

Result<Tensor::Shape, std::string> shape_of(const Runtime& it,
                                            const OrtTensorTypeAndShapeInfo* info) {
  size_t count = 0;
  TRY(it.check(it.GetDimensionsCount(info, &count)));
  Tensor::Shape shape(count);
  TRY(it.check(it.GetDimensions(info, shape.data(), count)));
  return shape;
}

Result<Tensor::Shape, std::string> input_shape(const Runtime& it, const OrtSession* session,
                                               size_t index) {
  OrtTypeInfo* type = nullptr;
  TRY(it.check(it.SessionGetInputTypeInfo(session, index, &type)));
  const auto release = owned(type, it.ReleaseTypeInfo);
  // A view into `type`, not to be released itself. shape_of copies the numbers before `type` goes.
  const OrtTensorTypeAndShapeInfo* info = nullptr;
  TRY(it.check(it.CastTypeInfoToTensorInfo(type, &info)));
  if (!info) return Tensor::Shape();
  return shape_of(it, info);
}

}  // namespace

Tensor::Tensor(Shape shape, std::vector<float> values) : shape_(std::move(shape)), type_(OrtFloat) {
  // The vector moves to the heap and is shared, so `data_` and `floats_` still point at it when
  // the tensor is copied or moved.
  const auto kept = std::make_shared<std::vector<float>>(std::move(values));
  data_ = kept->data();
  bytes_ = kept->size() * sizeof(float);
  floats_ = *kept;
  keep_ = kept;
}

Tensor::Tensor(Shape shape, std::vector<int64_t> values)
    : shape_(std::move(shape)), type_(OrtInt64) {
  const auto kept = std::make_shared<std::vector<int64_t>>(std::move(values));
  data_ = kept->data();
  bytes_ = kept->size() * sizeof(int64_t);
  keep_ = kept;
}

Tensor Tensor::flag(bool value) {
  Tensor tensor;
  const auto kept = std::make_shared<bool>(value);
  tensor.shape_ = {1};
  tensor.type_ = OrtBool;
  tensor.data_ = kept.get();
  tensor.bytes_ = sizeof(bool);
  tensor.keep_ = kept;
  return tensor;
}

Result<Session, std::string> Session::open(const std::filesystem::path& model) {
  const Runtime& it = *TRY(runtime());
  OrtSessionOptions* options = nullptr;
  TRY(it.check(it.CreateSessionOptions(&options)));
  const auto release = owned(options, it.ReleaseSessionOptions);
  TRY(it.check(it.SetIntraOpNumThreads(options, thread_count())));
  // Waiting threads would keep all cores busy.
  TRY(it.check(it.AddSessionConfigEntry(options, "session.intra_op.allow_spinning", "0")));
  OrtSession* opened = nullptr;
  TRY(it.check(it.CreateSession(it.environment, model.c_str(), options, &opened)));

  Session session;
  // Owned from here on, so that an error while names and shapes are read still closes the session.
  session.session_ = std::shared_ptr<void>(
      opened, [&it](void* old) { it.ReleaseSession(static_cast<OrtSession*>(old)); });
  const auto name = [&](auto get, size_t index) -> Result<std::string, std::string> {
    char* text = nullptr;
    TRY(it.check(get(opened, index, it.allocator, &text)));
    // The library allocated the text, so its own allocator must free it after the copy.
    std::string copy = text;
    TRY(it.check(it.AllocatorFree(it.allocator, text)));
    return copy;
  };
  size_t count = 0;
  TRY(it.check(it.SessionGetInputCount(opened, &count)));
  for (size_t i = 0; i < count; ++i)
    session.inputs_.push_back(
        {TRY(name(it.SessionGetInputName, i)), TRY(input_shape(it, opened, i))});
  TRY(it.check(it.SessionGetOutputCount(opened, &count)));
  for (size_t i = 0; i < count; ++i)
    session.outputs_.push_back(TRY(name(it.SessionGetOutputName, i)));
  return session;
}

Result<std::vector<Tensor>, std::string> Session::run(std::span<const Named> inputs,
                                                      std::span<const std::string> outputs) const {
  const Runtime& it = *TRY(runtime());
  using Value = std::unique_ptr<OrtValue, decltype(it.ReleaseValue)>;
  std::vector<Value> given;
  std::vector<const OrtValue*> values;
  std::vector<std::string> names;
  for (const auto& [name, tensor] : inputs) {
    OrtValue* value = nullptr;
    // The value borrows the tensor's memory instead of copying it, so the inputs must live until
    // Run returns.
    TRY(it.check(it.CreateTensorWithDataAsOrtValue(it.memory, tensor.data_, tensor.bytes_,
                                                   tensor.shape_.data(), tensor.shape_.size(),
                                                   tensor.type_, &value)));
    given.emplace_back(value, it.ReleaseValue);
    values.push_back(value);
    names.emplace_back(name);
  }
  // The pointers are taken after `names` is complete: while it grows, short strings move and their
  // c_str() with them. The copies are needed because a string_view need not end in a null
  // character.
  std::vector<const char*> input_names, output_names;
  for (const std::string& name : names) input_names.push_back(name.c_str());
  for (const std::string& name : outputs) output_names.push_back(name.c_str());
  std::vector<OrtValue*> results(outputs.size(), nullptr);
  const auto done = it.check(it.Run(static_cast<OrtSession*>(session_.get()), nullptr,
                                    input_names.data(), values.data(), values.size(),
                                    output_names.data(), outputs.size(), results.data()));
  // Results are taken over before the error is looked at, so that those of a failed run are
  // released too. The deleter also runs for null entries, hence its test.
  std::vector<std::shared_ptr<OrtValue>> kept;
  for (OrtValue* value : results)
    kept.emplace_back(value, [&it](OrtValue* old) {
      if (old) it.ReleaseValue(old);
    });
  TRY(done);

  std::vector<Tensor> answer;
  for (const auto& value : kept) {
    OrtTensorTypeAndShapeInfo* info = nullptr;
    TRY(it.check(it.GetTensorTypeAndShape(value.get(), &info)));
    const auto release = owned(info, it.ReleaseTensorTypeAndShapeInfo);
    Tensor tensor;
    tensor.shape_ = TRY(shape_of(it, info));
    TRY(it.check(it.GetTensorElementType(info, &tensor.type_)));
    TRY(it.check(it.GetTensorMutableData(value.get(), &tensor.data_)));
    // A scalar has no dimensions and keeps the size 1; a shape of {1, 5, 512} gives 2560.
    size_t size = 1;
    for (const int64_t dimension : tensor.shape_) size *= static_cast<size_t>(dimension);
    if (tensor.type_ == OrtFloat) {
      tensor.floats_ = {static_cast<const float*>(tensor.data_), size};
      tensor.bytes_ = size * sizeof(float);
    }
    // The numbers stay in the library's value, which lives as long as a tensor holds it.
    tensor.keep_ = value;
    answer.push_back(std::move(tensor));
  }
  return answer;
}

}  // namespace pdf_editor::translation::onnx
