#pragma once

#include <optional>

#include "pdf_engine/compression/level.h"
#include "ui/sheet.h"

namespace pdf_editor::compress {

/// How much smaller the copy shall be.
class CompressSheet : public ui::Sheet {
 public:
  /// `size`: the document's bytes on the disk, if they are known.
  CompressSheet(std::optional<uint64_t> size, bool is_signed)
      : size_(size), is_signed_(is_signed) {}

  compression::Level level() const { return level_; }

  SharedString title() const override;
  SharedString detail() const override;
  SharedString button() const override;
  framework::Element beside_buttons(framework::Window& window) override;
  framework::Element render(framework::Window& window) override;

 private:
  std::optional<uint64_t> size_;
  bool is_signed_;
  compression::Level level_ = compression::Level::Medium;
};

}  // namespace pdf_editor::compress
