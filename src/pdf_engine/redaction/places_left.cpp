#include "pdf_engine/redaction/places_left.h"

#include <algorithm>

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

/// Whole pieces as they were covered. Of short ones, names for instance, also each word by itself.
void add_wanted(const std::string& piece, std::vector<std::string>& wanted) {
  constexpr size_t shortest = 4, few_words = 3;
  std::vector<std::string> words;
  for (size_t at = 0; at < piece.size();) {
    const size_t end = std::min(piece.find(' ', at), piece.size());
    std::string word = piece.substr(at, end - at);
    word.resize(word.find_last_not_of(".,:;") + 1);
    if (!word.empty()) words.push_back(std::move(word));
    at = end + 1;
  }
  if (words.size() > few_words) words = {piece};
  for (std::string& word : words)
    if (word.size() >= shortest) wanted.push_back(std::move(word));
}

Result<std::vector<std::string>, EngineError> wanted_words(const EngineDocument& document,
                                                           const DocumentObjects& objects,
                                                           const Redact& edit) {
  std::vector<std::string> wanted = edit.words;
  content::walk::Walk walk(objects.reader);
  for (const auto& [number, marks] : TRY(marks_by_page(document, objects.pages(), edit.marks))) {
    const text_edit::PageText page = text_edit::read_page_text(walk, objects.pages()[number]);
    for (const std::string& piece : cut_text(objects.reader, page, areas_of(page, marks)).words)
      add_wanted(piece, wanted);
  }
  return wanted;
}

class Search {
 public:
  Search(const Reader& reader, const Words& words) : reader_(reader), words_(words) {}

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
    return words_.take_out_of(text);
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
  const Words& words_;
  std::set<PlaceLeft> found_;
};

}  // namespace

Ticket<std::set<PlaceLeft>> places_left(const Engine& engine, DocumentId id, Redact edit) {
  using Reply = Result<std::set<PlaceLeft>, EngineError>;
  return engine.submit<std::set<PlaceLeft>>(
      Priority::Soon, [=](EngineState& state, const EngineRequest&) -> Reply {
        const EngineDocument* document = TRY(state.document(id));
        const auto objects = TRY(DocumentObjects::read(*document));
        const Words words(TRY(wanted_words(*document, objects, edit)), edit.rules);
        if (words.empty()) return std::set<PlaceLeft>();
        return Search(objects.reader, words).run();
      });
}

}  // namespace pdf_editor::redact
