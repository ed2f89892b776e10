#include "pdf_engine/text_edit/edits.h"

#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/text_edit/write.h"

namespace pdf_editor::text_edit {
namespace {

using namespace engine;
using Kind = EngineError::Kind;

std::u32string characters(std::string_view utf8) {
  std::u32string text;
  while (!utf8.empty()) text += pdf::fonts::without_ligature(pdf::take_character(utf8));
  return text;
}

}  // namespace

EditResult ReplaceWord::apply(EngineState& state, EngineDocument& document) const {
  FoundPage place = TRY(resolve_page(document.pages, page));
  auto objects = TRY(ObjectEdits::begin(document));
  content::walk::Walk walk(objects->reader());
  PageModel model = PageModel::read(walk, objects->pages()[place.entry.engine_page]);
  auto edit = find_text(model, characters(old_text));
  if (!edit) return Err(EngineError(Kind::TextNotEditable));
  edit->changes.front().text = characters(new_text);
  LetterCase letters(objects->reader(), model.page);
  PageChange change = TRY(change_text(model, letters, *edit));
  TRY(write_change(*objects, model, change, letters));

  Edited edited{*document.pages, {}};
  edited.changes.push_back(TRY(std::move(*objects).commit(document)));
  state.refresh(document, edited.pages[place.position]);
  return edited;
}

}  // namespace pdf_editor::text_edit
