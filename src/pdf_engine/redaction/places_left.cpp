#include "pdf_engine/redaction/places_left.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "foundation/utf8.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/redaction/cut_page.h"
#include "pdf_engine/redaction/marked_areas.h"
#include "pdf_engine/redaction/words.h"

namespace pdf_editor::redact {

using namespace engine;
using pdf::Dictionary;
using pdf::Object;
using pdf::Reader;

namespace {

/// What was covered, and by what other texts show that they repeat it.
struct Covered {
  std::vector<std::string> words;  ///< each by itself
  /// Of short pieces, names for instance, every word that is long enough, and the whole. Of longer
  /// ones two neighbours, as single words of a sentence stand everywhere.
  std::vector<std::string> telling;

  void add(const std::string& piece) {
    constexpr size_t shortest = 4, few_words = 3;
    const size_t first = words.size();
    for (size_t at = 0; at < piece.size();) {
      const size_t end = std::min(piece.find(' ', at), piece.size());
      std::string word = piece.substr(at, end - at);
      word.resize(word.find_last_not_of(".,:;") + 1);
      if (!word.empty()) words.push_back(std::move(word));
      at = end + 1;
    }
    const bool is_short = words.size() - first <= few_words;
    if (is_short && piece.size() >= shortest) telling.push_back(piece);
    for (size_t i = first; i < words.size(); ++i) {
      if (words[i].size() < shortest) continue;
      if (is_short)
        telling.push_back(words[i]);
      else if (i > first && words[i - 1].size() >= shortest)
        telling.push_back(words[i - 1] + ' ' + words[i]);
    }
  }
};

Result<Covered, EngineError> covered_by(const EngineDocument& document,
                                        const DocumentObjects& objects, const Redact& edit) {
  Covered covered{.words = edit.words, .telling = edit.words};
  content::walk::Walk walk(objects.reader);
  for (const auto& [number, marks] : TRY(marks_by_page(document, objects.pages(), edit.marks))) {
    const text_edit::PageText page = text_edit::read_page_text(walk, objects.pages()[number]);
    for (const std::string& piece : cut_text(objects.reader, page, areas_of(page, marks)).words)
      covered.add(piece);
  }
  return covered;
}

bool has_letters(const std::string& text) {
  return std::ranges::any_of(foundation::to_utf32(text),
                             [](char32_t it) { return u_isalpha(static_cast<UChar32>(it)); });
}

class Search {
 public:
  Search(const Reader& reader, const Covered& covered, WordRules rules)
      : reader_(reader),
        words_(covered.words, {.whole_words = true}),
        telling_(covered.telling, rules) {}

  std::set<PlaceLeft> run() {
    if (auto info = reader_.resolve_dictionary(
            reader_.trailer().get("Info") ? *reader_.trailer().get("Info") : Object()))
      for (const pdf::DictEntry& entry : info->entries)
        if (holds(entry.value)) found_.insert(PlaceLeft::Properties);
    if (auto catalog = reader_.catalog())
      if (const Object* metadata = catalog->dictionary()->get("Metadata");
          metadata && holds(*metadata))
        found_.insert(PlaceLeft::Properties);
    for (pdf::Reference id : reader_.live_object_ids())
      if (auto object = reader_.get_object(id)) visit(object->value, 0);
    if (is_drawn_from_form(reader_)) found_.insert(PlaceLeft::FormFields);
    return std::move(found_);
  }

 private:
  bool holds(const Object& value) const {
    std::string text;
    if (const std::string* bytes = value.string()) {
      text = pdf::decode_text_string(*bytes);
    } else if (value.reference()) {
      const auto object = reader_.get_object(*value.reference());
      if (!object) return false;
      if (!object->is_stream) return object->value.string() && holds(object->value);
      const auto data = reader_.decode_stream(*object);
      if (data) text = data->data.view();
      if (text.starts_with("\xfe\xff")) text = pdf::decode_text_string(text);
    }
    // A heading stands in its bookmark without its number, and as one line.
    std::string left = text;
    return telling_.take_out_of(text) ||
           (value.string() && has_letters(left) && words_.take_out_of(left) && !has_letters(left));
  }

  void visit(const Object& value, int depth) {
    if (depth > 50) return;
    if (const auto* elements = value.array())
      for (const pdf::Spanned& element : *elements) visit(element.value, depth + 1);
    const Dictionary* dictionary = value.dictionary();
    if (!dictionary) return;
    const Object *title = dictionary->get("Title"), *script = dictionary->get("JS");
    if (title && dictionary->get("Parent") && holds(*title)) found_.insert(PlaceLeft::Bookmarks);
    if (script && holds(*script)) found_.insert(PlaceLeft::Scripts);
    if (dictionary->get("EF")) found_.insert(PlaceLeft::Attachments);
    for (const pdf::DictEntry& entry : dictionary->entries) visit(entry.value, depth + 1);
  }

  const Reader& reader_;
  const Words words_, telling_;
  std::set<PlaceLeft> found_;
};

}  // namespace

Ticket<std::set<PlaceLeft>> places_left(const Engine& engine, DocumentId id, Redact edit) {
  using Reply = Result<std::set<PlaceLeft>, EngineError>;
  return engine.submit<std::set<PlaceLeft>>(
      Priority::Soon, [=](EngineState& state, const EngineRequest&) -> Reply {
        const EngineDocument* document = TRY(state.document(id));
        const auto objects = TRY(DocumentObjects::read(*document));
        const Covered covered = TRY(covered_by(*document, objects, edit));
        if (covered.words.empty()) return std::set<PlaceLeft>();
        return Search(objects.reader, covered, edit.rules).run();
      });
}

}  // namespace pdf_editor::redact
