#include "pdf_engine/compression/usage.h"

#include <cmath>
#include <tuple>

#include "pdf_engine/save/rewrite.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::compression {

using content::Matrix;
using pdf::Dictionary;
using pdf::FetchedObject;
using pdf::Object;
using pdf::Reader;
using pdf::Reference;
namespace walk = content::walk;

namespace {

using Drawn = Usage::Drawn;

void enlarge(Drawn& drawn, double width, double height) {
  drawn.width = std::max(drawn.width, width);
  drawn.height = std::max(drawn.height, height);
}

class Surveyor : public walk::Visitor {
 public:
  Surveyor(const Reader& reader, Usage& usage) : reader_(reader), walk_(reader), usage_(usage) {}

  void page(Reference id) {
    const auto page = reader_.get_object(id);
    if (!page || !page->dictionary()) return;
    unit_ = reader_.resolve(*page->dictionary(), "UserUnit").number().value_or(1);
    note(walk_.page(id, *this));
    if (const auto notes = references_of(reader_, reader_.resolve(*page->dictionary(), "Annots")))
      for (Reference note : *notes) appearances(note);
    ++page_number_;
  }

  /// A form that nothing draws now: a script or another program may, in any size.
  void spare_form(Reference id) {
    if (entered_.contains(id)) return;
    unit_ = INFINITY;
    note(walk_.form(id, {}, *this));
  }

  // As the walk tells it
  bool enter(const walk::Stream& stream) override {
    if (!stream.object) return true;
    entered_.insert(*stream.object);
    const Matrix& m = stream.matrix;
    // Thousands of pages may draw the same letterhead.
    last_ = Visit(*stream.object, unit_, m.a, m.b, m.c, m.d,
                  state_ ? state_->text.font_object : std::nullopt);
    return visits_.insert(last_).second;
  }
  void begin(const walk::Stream& stream) override {
    // Without resources of its own it may show other things each time.
    if (stream.object && !stream.dictionary->find("Resources")) visits_.erase(last_);
  }
  void operation(const walk::Operation& operation) override { state_ = &operation.state; }
  void end(const walk::Stream&) override { state_ = nullptr; }

  void picture(const walk::Picture& picture) override {
    if (!picture.object) return;
    const Matrix& m = picture.operation.state.matrix;
    enlarge(usage_.pictures[*picture.object], unit_ * std::hypot(m.a, m.b),
            unit_ * std::hypot(m.c, m.d));
  }

  void text(const walk::ShownText& shown) override {
    const auto& font = shown.operation.state.text.font_object;
    if (!font || shown.glyphs.empty()) return;
    if (font != font_) {
      font_ = font;
      letters_ = &known_[*font];
      letters_->resize(0x10000);
    }
    bool is_new = false;
    for (const walk::Glyph& glyph : shown.glyphs) {
      if (glyph.code.value >= letters_->size()) {
        usage_.whole_fonts.insert(*font);
      } else if (!(*letters_)[glyph.code.value]) {
        (*letters_)[glyph.code.value] = is_new = true;
        usage_.codes[*font].insert(glyph.code.value);
      }
    }
    if (!is_new) return;
    std::vector<uint32_t>& pages = usage_.first_shown[*font];
    if (pages.empty() || pages.back() != page_number_) pages.push_back(page_number_);
  }

 private:
  using Visit =
      std::tuple<Reference, double, double, double, double, double, std::optional<Reference>>;

  void note(walk::Outcome outcome) {
    if (outcome != walk::Outcome::Complete) usage_.complete = false;
    state_ = nullptr;
  }

  void appearances(Reference note) {
    const auto object = reader_.get_object(note);
    if (!object || !object->dictionary()) return;
    const auto looks = reader_.resolve_dictionary(reader_.resolve(*object->dictionary(), "AP"));
    if (!looks) return;
    const auto place = pdf::read_box(reader_, reader_.resolve(*object->dictionary(), "Rect"));
    for (std::string_view key : {"N", "R", "D"}) {
      const Object* look = looks->get(key);
      if (!look) continue;
      const auto target =
          look->reference() ? reader_.get_object(*look->reference())
                            : Result<FetchedObject, pdf::ReadError>(FetchedObject{.value = *look});
      if (!target) continue;
      if (target->is_stream) {
        appearance(*target, place);
      } else if (const Dictionary* states = target->dictionary()) {
        for (const pdf::DictEntry& state : states->entries)
          if (state.value.reference())
            if (const auto form = reader_.get_object(*state.value.reference()))
              appearance(*form, place);
      }
    }
  }

  /// Readers stretch the form's box to the note's place.
  void appearance(const FetchedObject& form, const std::optional<pdf::Box>& place) {
    if (!form.is_stream) return;
    const Matrix own = content::form_matrix(reader_, *form.dictionary());
    Matrix stretch;
    if (const auto box = pdf::read_box(reader_, reader_.resolve(*form.dictionary(), "BBox"));
        box && place) {
      const pdf::Rect shown = content::bounds(own, {(*box)[0], (*box)[1], (*box)[2], (*box)[3]});
      if (shown.width() > 0 && shown.height() > 0) {
        stretch.a = std::abs((*place)[2] - (*place)[0]) / shown.width();
        stretch.d = std::abs((*place)[3] - (*place)[1]) / shown.height();
      }
    }
    note(walk_.form(form.id, stretch, *this));
  }

  const Reader& reader_;
  walk::Walk walk_;
  Usage& usage_;
  double unit_ = 1;
  uint32_t page_number_ = 0;
  const walk::GraphicsState* state_ = nullptr;
  std::unordered_set<Reference> entered_;
  std::set<Visit> visits_;
  Visit last_;
  std::unordered_map<Reference, std::vector<bool>> known_;
  std::optional<Reference> font_;
  std::vector<bool>* letters_ = nullptr;
};

}  // namespace

Usage survey_usage(const Reader& reader, const JobControl& job) {
  Usage usage;
  Surveyor surveyor(reader, usage);
  const auto tree = pdf::read_page_tree(reader);
  if (!tree) return usage.complete = false, usage;
  for (const pdf::PageEntry& entry : tree->pages) {
    if (job.is_cancelled()) return usage.complete = false, usage;
    surveyor.page(entry.page);
  }

  std::vector<std::pair<Reference, Reference>> masks;  // picture, mask
  const auto visited = pdf::save::visit_reachable_objects(
      reader, [&](const FetchedObject& object) -> Result<void, pdf::save::RewriteError> {
        const Dictionary* dictionary = object.dictionary();
        if (!dictionary) return {};
        if (!object.is_stream) {
          // Pages that are not shown, but kept for scripts.
          if ((dictionary->has_name("Type", "Page") || dictionary->has_name("Type", "Template")) &&
              !tree->index_of.contains(object.id.number))
            surveyor.page(object.id);
        } else if (dictionary->has_name("Subtype", "Form")) {
          surveyor.spare_form(object.id);
        } else if (dictionary->has_name("Subtype", "Image")) {
          for (std::string_view key : {"SMask", "Mask"})
            if (const Object* mask = dictionary->get(key); mask && mask->reference())
              masks.emplace_back(object.id, *mask->reference());
        }
        return {};
      });
  if (!visited) usage.complete = false;
  for (const auto& [picture, mask] : masks)
    if (const auto drawn = usage.pictures.find(picture); drawn != usage.pictures.end()) {
      const Drawn size = drawn->second;
      enlarge(usage.pictures[mask], size.width, size.height);
    }
  return usage;
}

}  // namespace pdf_editor::compression
