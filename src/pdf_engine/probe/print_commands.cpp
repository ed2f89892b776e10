#include <cstdio>
#include <fstream>

#include "pdf_engine/content/page_ranges.h"
#include "pdf_engine/printing/print_file.h"
#include "pdf_engine/probe/opened.h"

namespace pdf_editor::probe {
namespace {

/// What a printer would get.
int print_pages(const Arguments& arguments) {
  using namespace printing;
  Paper paper;
  if (std::sscanf(arguments.option("--paper", "595x842").c_str(), "%lfx%lf", &paper.width,
                  &paper.height) != 2)
    stop("the paper is WIDTHxHEIGHT in points");
  paper.printable = {0, 0, paper.width, paper.height};
  const Fit fit = arguments.option("--fit") == "enlarge" ? Fit::Enlarge : Fit::Shrink;
  Opened file(arguments);
  const auto pages = content::every_page(file.document.pages->size());
  const PrintFile sheets = need(make_print_file(file.engine, file.document, pages, paper, fit));
  std::ofstream out(arguments.files[1], std::ios::binary);
  for (std::string_view piece : sheets.sheets.pieces())
    out.write(piece.data(), static_cast<std::streamsize>(piece.size()));
  if (!out.flush()) stop("the file could not be written");
  return 0;
}

constexpr Command commands[] = {
    {"print", "FILE OUT [--paper 595x842] [--fit shrink|enlarge]", 2, print_pages},
};

}  // namespace

std::span<const Command> print_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
