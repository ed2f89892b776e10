#include <array>

#include "pdf_engine/export/export_document.h"
#include "pdf_engine/probe/opened.h"

namespace pdf_editor::probe {

namespace {

int export_file(const Arguments& arguments) {
  using exports::Format;
  constexpr std::array<std::pair<std::string_view, Format>, 5> formats{
      {{"txt", Format::Text},
       {"docx", Format::Word},
       {"csv", Format::Csv},
       {"xlsx", Format::Excel},
       {"pptx", Format::PowerPoint}}};
  const auto format =
      std::ranges::find(formats, arguments.files[1], [](auto& it) { return it.first; });
  if (format == formats.end()) stop("the formats are docx, xlsx, pptx, txt and csv");
  const Opened file(arguments);
  exports::ExportOptions options{.format = format->second, .target = arguments.files[2]};
  for (uint32_t page = 0; page < file.document.pages->size(); ++page) options.pages.push_back(page);
  need(exports::export_document(file.engine, file.id(), options));
  return 0;
}

constexpr Command commands[] = {
    {"export", "FILE docx|xlsx|pptx|txt|csv OUT [--password P]", 3, export_file},
};

}  // namespace

std::span<const Command> export_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
