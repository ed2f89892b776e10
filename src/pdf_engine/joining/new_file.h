#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "pdf_engine/joining/sink.h"
#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/pdf/object_streams.h"
#include "pdf_engine/pdf/security.h"

namespace pdf_editor::joining {

/// Puts together a whole new file. What is no stream goes packed into object streams.
class NewFile final : public Sink {
 public:
  /// `version` is "1.7"; without an encryptor the file is not protected.
  explicit NewFile(std::string version, security::ObjectEncryptor* encryptor = nullptr);

  uint32_t new_number() override { return next_number_++; }
  void object(uint32_t number, std::string text) override;
  void stream(uint32_t number, std::string entries, const pdf::SourceBytes& data) override;
  std::string string(Holder holder, std::string_view bytes) override;

  pdf::ByteChain finish(uint32_t root, std::optional<uint32_t> info) &&;

 private:
  using Kind = pdf::CrossReferenceRows::Kind;
  struct Place {
    Kind kind = Kind::Free;
    uint64_t first = 0;
    uint16_t second = 0;
  };
  void place(uint32_t number, Place place);
  void finish_object_stream();
  void begin(uint32_t number);
  void write_plain_stream(uint32_t number, std::string_view entries, const pdf::SourceBytes& data);

  security::ObjectEncryptor* encryptor_;
  pdf::ByteChain bytes_;
  std::vector<Place> places_;
  uint32_t next_number_ = 1;
  pdf::ObjectPack pack_;    // that is being filled
  uint32_t container_ = 0;  // the number that it will have
};

}  // namespace pdf_editor::joining
