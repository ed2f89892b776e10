#include "pdf_engine/joining/file_as_pdf.h"
#include "pdf_engine/probe/opened.h"
#include "platform/file_replacement.h"

namespace pdf_editor::probe {
namespace {

int convert_file(const Arguments& arguments) {
  auto pdf = joining::file_as_pdf(arguments.files[0]);
  if (!pdf) {
    constexpr const char* reasons[] = {
        "this kind of file cannot be converted", "the file is damaged or not what its name says",
        "the file is too large to convert", "the file is protected with a password"};
    stop(reasons[static_cast<size_t>(pdf.error())]);
  }
  auto file = platform::FileReplacement::begin(arguments.files[1]);
  if (!file) stop(file.error().message());
  if (auto written = file->write(pdf->view()); !written) stop(written.error().message());
  if (auto done = file->commit(); !done) stop(done.error().message());
  return 0;
}

constexpr Command commands[] = {
    {"convert", "FILE OUT.pdf", 2, convert_file},
};

}  // namespace

std::span<const Command> conversion_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
