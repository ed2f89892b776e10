#pragma once

#include <map>
#include <optional>
#include <vector>

#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/redaction/cut_mesh.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::redact {

/// Pictures without the pixels that lie under marks.
class PictureCutter {
 public:
  PictureCutter(engine::ObjectEdits& objects, const engine::EngineDocument& document)
      : objects_(objects), document_(document) {}

  /// A copy of the picture, which `placed` takes from the unit square to the page; nothing when it
  /// cannot be read.
  std::optional<pdf::Reference> cut(pdf::Reference picture, const content::Matrix& placed,
                                    const Areas& areas);
  /// The same for one that stands in the content itself, "BI" to "EI".
  std::optional<std::string> cut_inline(std::string_view text, const content::Matrix& placed,
                                        const Areas& areas) const;
  /// See cut_mesh.h
  std::optional<pdf::Reference> mesh_of(const content::walk::Operation& operation) const {
    return redact::mesh_of(objects_.reader(), operation);
  }
  std::optional<pdf::Reference> cut_mesh(pdf::Reference shading, const content::Matrix& placed,
                                         const Areas& areas) {
    return redact::cut_mesh(objects_, shading, placed, areas);
  }

 private:
  struct PixelArea {
    uint32_t left, top, right, bottom;
  };
  static std::vector<PixelArea> pixel_areas(uint32_t width, uint32_t height,
                                            const content::Matrix& placed, const Areas& areas);
  bool clear(std::string& data, const pdf::Dictionary& picture, const content::Matrix& placed,
             const Areas& areas) const;
  std::optional<pdf::Reference> cut_samples(const pdf::FetchedObject& picture,
                                            const content::Matrix& placed, const Areas& areas);
  std::optional<pdf::Reference> cut_drawn(const pdf::FetchedObject& picture,
                                          const content::Matrix& placed, const Areas& areas);
  std::string other_entries(const pdf::FetchedObject& picture, pdf::Reference copy,
                            const content::Matrix& placed, const Areas& areas, bool keep_colours);

  engine::ObjectEdits& objects_;
  const engine::EngineDocument& document_;
  std::vector<pdf::Reference> open_;  ///< pictures, each the mask of the one before it
};

}  // namespace pdf_editor::redact
