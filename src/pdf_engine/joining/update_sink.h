/*
 * Passes new objects on to an incremental update of an existing file. The number comes from the
 * update first, and the text or stream follows under it, with generation 0.
 */
#pragma once

#include "pdf_engine/joining/sink.h"
#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::joining {

/// Adds new objects to an existing file, protected as it is.
class UpdateSink final : public Sink {
 public:
  explicit UpdateSink(pdf::update::IncrementalUpdate& update) : update_(update) {}

  uint32_t new_number() override { return update_.new_object().number; }
  void object(uint32_t number, std::string text) override {
    update_.write_object({number, 0}, std::move(text));
  }
  void stream(uint32_t number, std::string entries, const pdf::SourceBytes& data) override {
    update_.add_stream({number, 0}, entries, data);
  }
  std::string string(Holder holder, std::string_view bytes) override {
    // The key can depend on the object's number, so `holder` must be the object that the string
    // ends up in.
    return security::encrypt_string(update_.reader().security(), {holder.number, 0}, bytes);
  }

 private:
  // Borrowed: the update must outlive the sink.
  pdf::update::IncrementalUpdate& update_;
};

}  // namespace pdf_editor::joining
