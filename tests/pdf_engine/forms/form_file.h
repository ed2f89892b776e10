#pragma once

#include "pdf_engine/engine/sample.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::forms {

/// Fields stand from object 5 on; the page shows the widgets. Object 4 is an empty appearance.
inline std::string form_pdf(std::string_view form, std::string_view widgets,
                            const std::vector<std::string>& fields, int rotate = 0) {
  std::vector<std::string> objects = {
      fmt::format("<< /Type /Catalog /Pages 2 0 R /AcroForm << {} /DA (/Helv 0 Tf 0 g) >> >>",
                  form),
      "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 400 600] >>",
      fmt::format("<< /Type /Page /Parent 2 0 R /Rotate {} /Annots [{}] >>", rotate, widgets),
      "<< /Type /XObject /Subtype /Form /BBox [0 0 9 9] /Length 3 >>\nstream\nq Q\nendstream",
  };
  objects.insert(objects.end(), fields.begin(), fields.end());
  return pdf::small_pdf(objects);
}

inline std::string widget(std::string_view entries, int width = 60) {
  return fmt::format("<< /Type /Annot /Subtype /Widget /F 4 /Rect [10 10 {} 30] {} >>", 10 + width,
                     entries);
}

/// A form that is changed, saved, and read again by its bytes alone.
class FormFile {
 public:
  explicit FormFile(std::string bytes) : original_(std::move(bytes)), bytes_(original_) {
    engine::write_file(folder_ / "form.pdf", bytes_);
    document_ = engine::need(engine::test_engine().open_document(folder_ / "form.pdf").wait());
  }
  Result<engine::DocumentSnapshot, engine::EngineError> edit(engine::DocumentEdit edit) {
    return engine::test_engine().apply_edit(id(), std::move(edit)).wait();
  }
  void save() {
    engine::need(engine::test_engine().save(id()).wait());
    std::string now = engine::read_file(folder_ / "form.pdf");
    EXPECT_TRUE(now.starts_with(original_)) << "only what changes is written";
    bytes_ = std::move(now);
  }

  /// "/V", "/AP/N", "/Kids/0": what stands there as text; of a stream its data.
  std::string at(uint32_t object, std::string_view path) const {
    auto file = pdf::open_pdf(bytes_);
    pdf::Object value{pdf::Reference{object, 0}};
    while (!path.empty()) {
      size_t end = std::min(path.find('/', 1), path.size());
      std::string key(path.substr(1, end - 1));
      pdf::Object holder = file.resolve(value);
      const pdf::Object* next = holder.dictionary() ? holder.dictionary()->get(key) : nullptr;
      if (const auto* list = holder.array())
        if (size_t index = std::stoul(key); index < list->size()) next = &(*list)[index].value;
      if (!next) return "none";
      value = *next;
      path.remove_prefix(end);
    }
    if (value.reference())
      if (auto stream = file.get_object(*value.reference()); stream && stream->is_stream)
        return std::string(file.stream_data(*stream)->view());
    value = file.resolve(value);
    if (value.string()) return pdf::decode_text_string(*value.string());
    return value.name() ? "/" + *value.name() : pdf::write::write_value(value);
  }

  engine::DocumentId id() const { return document_.document; }
  uint64_t page_id() const { return document_.pages->front().key.id; }

 private:
  engine::TestFolder folder_;
  std::string original_, bytes_;
  engine::DocumentSnapshot document_;
};

}  // namespace pdf_editor::forms
