#pragma once

#include "pdf_editor/ai/arguments.h"
#include "pdf_editor/ai/tool_run.h"

// What each tool of the catalog does. They call what menus and panels of the window call.

namespace pdf_editor::ai {

// Looking, see reading.cpp
Task<ToolReply> app_status(RunPtr run, NoArgs);
Task<ToolReply> list_documents(RunPtr run, NoArgs);
Task<ToolReply> get_page_count(RunPtr run, DocArgs args);
Task<ToolReply> get_page_text(RunPtr run, PageTextArgs args);
Task<ToolReply> render_page(RunPtr run, RenderArgs args);
Task<ToolReply> search_text(RunPtr run, SearchArgs args);
Task<ToolReply> get_selection(RunPtr run, NoArgs);

// Pages, see page_tools.cpp
Task<ToolReply> rotate_pages(RunPtr run, RotateArgs args);
Task<ToolReply> delete_pages(RunPtr run, PagesArgs args);
Task<ToolReply> move_pages(RunPtr run, MoveArgs args);

// Texts on all pages, see stamp_tools.cpp
Task<ToolReply> add_watermark(RunPtr run, WatermarkArgs args);
Task<ToolReply> add_page_numbers(RunPtr run, PageNumberArgs args);
Task<ToolReply> add_header_footer(RunPtr run, HeaderFooterArgs args);

// Marks and redaction, see mark_tools.cpp
Task<ToolReply> highlight_text(RunPtr run, HighlightArgs args);
Task<ToolReply> add_text_box(RunPtr run, TextBoxArgs args);
Task<ToolReply> add_note(RunPtr run, NoteArgs args);
Task<ToolReply> redact_text(RunPtr run, SearchArgs args);

// Forms, see form_tools.cpp
Task<ToolReply> list_form_fields(RunPtr run, DocArgs args);
Task<ToolReply> fill_form_field(RunPtr run, FillArgs args);

// Files and new documents, see file_tools.cpp
Task<ToolReply> extract_pages(RunPtr run, PagesArgs args);
Task<ToolReply> merge_documents(RunPtr run, MergeArgs args);
Task<ToolReply> flatten(RunPtr run, DocArgs args);
Task<ToolReply> compress(RunPtr run, CompressArgs args);
Task<ToolReply> export_pages(RunPtr run, ExportArgs args);
Task<ToolReply> open_file(RunPtr run, OpenArgs args);
/// These open the window's own sheets: the user does the rest there.
Task<ToolReply> recognise_text(RunPtr run, DocArgs args);
Task<ToolReply> protect_with_password(RunPtr run, DocArgs args);

}  // namespace pdf_editor::ai
