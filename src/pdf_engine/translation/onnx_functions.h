/*
 * Describes the C interface of ONNX Runtime as far as onnx.cpp needs it, without the library's own
 * header. ORT_FUNCTIONS is a table that takes a macro and applies it to its rows; onnx.cpp expands
 * it once to declare the function pointers and once to fill them from the library's list. The
 * pointers are cast without a check, so a wrong place or signature still compiles and shows only
 * when the function is called.
 */
#pragma once

#include <cstddef>
#include <cstdint>

// The functions of ONNX Runtime that this program calls. Its interface is one long list of them in
// an order that never changes: each row here names a place in it.

namespace pdf_editor::translation::onnx {

// These stay incomplete: the program holds pointers that the library hands out and does not look
// inside. Separate types let the compiler refuse one handle in place of another.
struct OrtStatus;
struct OrtEnv;
struct OrtSession;
struct OrtSessionOptions;
struct OrtRunOptions;
struct OrtValue;
struct OrtMemoryInfo;
struct OrtAllocator;
struct OrtTypeInfo;
struct OrtTensorTypeAndShapeInfo;

// The layout must match the library's, as the exported OrtGetApiBase returns a pointer to it and
// GetApi is called through it directly.
struct OrtApiBase {
  // Null if the library does not know the version asked for. The list comes back untyped, since it
  // is read by place.
  const void* (*GetApi)(uint32_t version);
  const char* (*GetVersionString)();
};

// The library's own numbers, passed as plain int where its interface has enums. Tensor::type_
// holds numbers of this kind.
enum { OrtFloat = 1, OrtInt64 = 7, OrtBool = 9 };      // ONNXTensorElementDataType
enum { OrtWarnings = 2 };                              // OrtLoggingLevel
enum { OrtArenaAllocator = 1, OrtDefaultMemory = 0 };  // OrtAllocatorType, OrtMemType

// A row holds place, name and signature. The signature has commas of its own, so the expanding
// macros take it as `...`. ROW(10, CreateSessionOptions, OrtStatus*(OrtSessionOptions**)) gives a
// member CreateSessionOptions that is filled from places[10]. Functions that return OrtStatus* go
// through Runtime::check, while the Release ones return nothing. A new row needs the place that
// the function has in the library's list, counted from 0.
#define ORT_FUNCTIONS(ROW)                                                                        \
  ROW(2, GetErrorMessage, const char*(const OrtStatus*))                                          \
  ROW(3, CreateEnv, OrtStatus*(int level, const char* id, OrtEnv**))                              \
  ROW(6, DisableTelemetryEvents, OrtStatus*(const OrtEnv*))                                       \
  ROW(7, CreateSession,                                                                           \
      OrtStatus*(const OrtEnv*, const char* path, const OrtSessionOptions*, OrtSession**))        \
  ROW(9, Run,                                                                                     \
      OrtStatus*(OrtSession*, const OrtRunOptions*, const char* const* inputs,                    \
                 const OrtValue* const*, size_t, const char* const* outputs, size_t, OrtValue**)) \
  ROW(10, CreateSessionOptions, OrtStatus*(OrtSessionOptions**))                                  \
  ROW(24, SetIntraOpNumThreads, OrtStatus*(OrtSessionOptions*, int))                              \
  ROW(30, SessionGetInputCount, OrtStatus*(const OrtSession*, size_t*))                           \
  ROW(31, SessionGetOutputCount, OrtStatus*(const OrtSession*, size_t*))                          \
  ROW(33, SessionGetInputTypeInfo, OrtStatus*(const OrtSession*, size_t, OrtTypeInfo**))          \
  ROW(36, SessionGetInputName, OrtStatus*(const OrtSession*, size_t, OrtAllocator*, char**))      \
  ROW(37, SessionGetOutputName, OrtStatus*(const OrtSession*, size_t, OrtAllocator*, char**))     \
  ROW(49, CreateTensorWithDataAsOrtValue,                                                         \
      OrtStatus*(const OrtMemoryInfo*, void*, size_t, const int64_t* shape, size_t, int type,     \
                 OrtValue**))                                                                     \
  ROW(51, GetTensorMutableData, OrtStatus*(OrtValue*, void**))                                    \
  ROW(55, CastTypeInfoToTensorInfo,                                                               \
      OrtStatus*(const OrtTypeInfo*, const OrtTensorTypeAndShapeInfo**))                          \
  ROW(60, GetTensorElementType, OrtStatus*(const OrtTensorTypeAndShapeInfo*, int*))               \
  ROW(61, GetDimensionsCount, OrtStatus*(const OrtTensorTypeAndShapeInfo*, size_t*))              \
  ROW(62, GetDimensions, OrtStatus*(const OrtTensorTypeAndShapeInfo*, int64_t*, size_t))          \
  ROW(65, GetTensorTypeAndShape, OrtStatus*(const OrtValue*, OrtTensorTypeAndShapeInfo**))        \
  ROW(69, CreateCpuMemoryInfo, OrtStatus*(int allocator, int memory, OrtMemoryInfo**))            \
  ROW(76, AllocatorFree, OrtStatus*(OrtAllocator*, void*))                                        \
  ROW(78, GetAllocatorWithDefaultOptions, OrtStatus*(OrtAllocator**))                             \
  ROW(93, ReleaseStatus, void(OrtStatus*))                                                        \
  ROW(95, ReleaseSession, void(OrtSession*))                                                      \
  ROW(96, ReleaseValue, void(OrtValue*))                                                          \
  ROW(98, ReleaseTypeInfo, void(OrtTypeInfo*))                                                    \
  ROW(99, ReleaseTensorTypeAndShapeInfo, void(OrtTensorTypeAndShapeInfo*))                        \
  ROW(100, ReleaseSessionOptions, void(OrtSessionOptions*))                                       \
  ROW(130, AddSessionConfigEntry,                                                                 \
      OrtStatus*(OrtSessionOptions*, const char* key, const char* value))

}  // namespace pdf_editor::translation::onnx
