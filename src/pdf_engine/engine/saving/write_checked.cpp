#include "pdf_engine/engine/saving/write_checked.h"

#include <cerrno>
#include <cstring>

#include "platform/file_replacement.h"

namespace pdf_editor::save {

using namespace engine;
namespace fs = std::filesystem;

namespace {

EngineError error_of(const platform::FileError& failure) {
  if (failure.code == EACCES && failure.action == "replacing") return EngineError::Kind::ReadOnly;
  if (failure.code == EISDIR) return EngineError::write_failed("the target is a folder");
  return EngineError::write_failed(std::strerror(failure.code));
}

template <class T>
Result<T, EngineError> told(Result<T, platform::FileError> result) {
  if (!result) return Err(error_of(result.error()));
  if constexpr (!std::is_void_v<T>)
    return std::move(*result);
  else
    return {};
}

fs::path backup_of(const fs::path& target) {
  return target.parent_path() / (target.stem().string() + ".bak.pdf");
}

}  // namespace

Result<void, EngineError> write_checked(const fs::path& target, const pdf::ByteChain& bytes,
                                        const FileCheck& check, const WriteOptions& options) {
  auto file = TRY(told(platform::FileReplacement::begin(target)));
  for (std::string_view piece : bytes.pieces()) TRY(told(file.write(piece)));

  auto written = pdf::SourceBytes::read_file(file.new_file());
  if (!written) return Err(EngineError::write_failed(written.error()));
  auto opened = LoadedPdf::load(std::move(*written), options.password);
  if (!opened) return Err(EngineError::write_failed("the written file does not open"));
  TRY(check(*opened));

  if (options.backup == KeepBackup::Yes && fs::exists(file.target())) {
    auto old = pdf::SourceBytes::read_file(file.target());
    if (!old) return Err(EngineError::write_failed(old.error()));
    TRY(write_file_atomically(backup_of(file.target()), *old));
  }
  return told(file.commit());
}

Result<void, EngineError> write_file_atomically(const fs::path& target, std::string_view bytes) {
  return told(platform::replace_file(target, bytes));
}

}  // namespace pdf_editor::save
