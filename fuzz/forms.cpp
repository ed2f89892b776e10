/*
 * Opens the input as a document, reads its form fields and draws up to 200 of them into an
 * incremental update, whose result is dropped.
 */
#include "pdf_engine/acroform/appearance.h"
#include "pdf_engine/pdf/page_tree.h"

using namespace pdf_editor::pdf;
using namespace pdf_editor::pdf::acroform;

/// Draws every widget of the form anew.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  auto reader = Reader::open(SourceBytes::borrow({reinterpret_cast<const char*>(data), size}));
  if (!reader) return 0;
  auto update = update::IncrementalUpdate::open(*reader);
  if (!update) return 0;
  const FormTree tree(*reader);
  WidgetAppearances appearances(tree, *update);
  constexpr size_t most = 200;
  size_t count = 0;
  for (Reference id : reader->live_object_ids()) {
    auto record = FieldRecord::read(tree, id);
    // Only ids that give a record are counted. The 201st raises count above the limit, and from
    // there on the loop runs through the rest without drawing.
    if (!record || ++count > most) continue;
    const WidgetLook look = WidgetLook::read(tree, *record);
    if (record->is_button())
      (void)appearances.button(*record, look);
    else
      (void)appearances.text(*record, look, record->values);
  }
  (void)appearances.finish();
  return 0;
}
