// Everything that a user can start on a document, in the order of the tool panel. This is the one
// place that knows the tools: menus, panel, toolbar, keys and start screen follow it. The file is
// included more than once; tools.cpp says what the words mean.
//
//   TOOL(redact, redact)      the ToolType `pdf_editor::redact::redact` of the folder redact. One
//                             whose action is pdf::Print, pdf::SendByEmail or pdf::ToggleAssistant
//                             has a button in the toolbar, too
//   COMMAND(Find, ...)        the action `pdf::Find`, which the window itself handles
//   LAYER(forms)              `pdf_editor::forms::make_layer`: lies over every document's pages

#ifndef SECTION
#define SECTION(title)
#endif
#ifndef TOOL
#define TOOL(folder, name)
#endif
#ifndef COMMAND
#define COMMAND(Action, title, icon)
#endif
#ifndef LAYER
#define LAYER(folder)
#endif

SECTION("tools.comments"_text)
TOOL(marks, highlight)
TOOL(marks, underline)
TOOL(marks, strike_out)
TOOL(marks, text)
TOOL(marks, note)
TOOL(marks, write_signature)
TOOL(marks, insert_picture)
TOOL(marks, draw)
TOOL(marks, rectangle)
TOOL(marks, ellipse)
TOOL(marks, line)
TOOL(marks, arrow)
TOOL(marks, stamp)
TOOL(marks, check)

SECTION("tools.edit"_text)
TOOL(content_edit, edit_content)
TOOL(redact, redact)
TOOL(crop, crop)
TOOL(crop, remove_crop)
TOOL(stamps, watermark)
TOOL(stamps, header_footer)
TOOL(stamps, page_numbers)

SECTION("tools.forms"_text)
TOOL(forms, fill_and_sign)
TOOL(forms, design_forms)
TOOL(marks, check)
TOOL(forms, fill_from_history)
TOOL(forms, add_text_field)
TOOL(forms, add_check_box)
TOOL(forms, add_link)

SECTION("tools.pages"_text)
COMMAND(RotateRight, "menu.rotate_right"_text, "icons/rotate-cw.svg")
COMMAND(RotateLeft, "menu.rotate_left"_text, "icons/rotate-ccw.svg")
COMMAND(MovePagesUp, "menu.move_pages_up"_text, "icons/arrow-up-to-line.svg")
COMMAND(MovePagesDown, "menu.move_pages_down"_text, "icons/arrow-down-to-line.svg")
TOOL(organizer, insert_from_file)
COMMAND(InsertBlankPage, "menu.insert_blank_page"_text, "icons/square-plus.svg")
COMMAND(DuplicatePages, "menu.duplicate_pages"_text, "icons/copy-plus.svg")
TOOL(organizer, extract_pages)
TOOL(organizer, split_pages)
COMMAND(DeletePages, "menu.delete_pages"_text, "icons/trash.svg")
TOOL(organizer, organizer)
TOOL(merge, merge)

SECTION("tools.document"_text)
TOOL(assistant, assistant)
COMMAND(Find, "menu.find"_text, "icons/search.svg")
TOOL(print, print)
TOOL(send, send_by_email)
TOOL(bookmarks, bookmarks)
TOOL(focus, focus_view)
TOOL(recognise, recognise_text)
TOOL(translate, translate_document)
TOOL(protect, protect)
TOOL(sign, sign)
TOOL(sign, check_signatures)
TOOL(compress, compress)
TOOL(exporting, export_pages)
TOOL(converting, convert_to_pdf)
TOOL(batch, batch)
TOOL(compare, compare)
TOOL(repair, repair_tool)
TOOL(device_import, import_from_device)
COMMAND(SaveAs, "menu.save_as"_text, "icons/save.svg")

// Layers, the lowest first
LAYER(crop)
LAYER(content_edit)
LAYER(forms)
LAYER(marks)

#undef SECTION
#undef TOOL
#undef COMMAND
#undef LAYER
