#include <fmt/core.h>

#include <array>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/json.h"
#include "foundation/log.h"
#include "foundation/time.h"
#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/protection.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/probe/command.h"
#include "pdf_engine/save/rewrite.h"
#include "platform/file_replacement.h"

// A tool for developers: what the program's own PDF layer makes of a file.

namespace {

using foundation::Json;
using pdf_editor::pdf::SourceBytes;
using pdf_editor::pdf::reader::OpenOptions;
using pdf_editor::pdf::reader::Reader;
using pdf_editor::probe::Arguments;
using pdf_editor::probe::Command;

int fail(std::string_view message) {
  fmt::print(stderr, "pdf-probe: {}\n", message);
  return 1;
}

int info(const Arguments& arguments) {
  const auto bytes = SourceBytes::map_file(arguments.files[0]);
  if (!bytes) return fail(bytes.error());

  Json report;
  std::string problem;
  const auto reader = Reader::open(*bytes, {.password = arguments.option("--password")});
  if (!reader) {
    problem = reader.error().message();
  } else {
    const auto pages = pdf_editor::pdf::read_page_tree(*reader);
    if (!pages) problem = pages.error().message();
    report["version"] = reader->version();
    report["pages"] = pages ? pages->pages.size() : 0;
    report["objects"] = reader->live_object_ids().size();
    report["encrypted"] = reader->is_encrypted();
    report["revision"] = reader->security().revision;
    report["repaired"] = reader->was_repaired();
  }
  report["error"] = problem.empty() ? Json() : Json(problem);
  fmt::print("{}\n", foundation::write_json(report));
  return problem.empty() ? 0 : fail(problem);
}

Result<Reader, std::string> open(const Arguments& arguments) {
  auto reader = Reader::open(TRY(SourceBytes::read_file(arguments.files[0])),
                             {.password = arguments.option("--password")});
  if (!reader) return Err(reader.error().message());
  return std::move(*reader);
}

int write(const pdf_editor::pdf::ByteChain& bytes, const Arguments& arguments) {
  auto file = platform::FileReplacement::begin(arguments.files[1]);
  if (!file) return fail(file.error().message());
  for (std::string_view piece : bytes.pieces())
    if (auto written = file->write(piece); !written) return fail(written.error().message());
  const auto done = file->commit();
  return done ? 0 : fail(done.error().message());
}

/// Says in the document information that the document was changed now.
int append(const Arguments& arguments) {
  const auto reader = open(arguments);
  if (!reader) return fail(reader.error());
  auto update = pdf_editor::pdf::update::IncrementalUpdate::open(*reader);
  if (!update) return fail(update.error().message());

  const WallTime now = foundation::wall_now();
  pdf_editor::pdf::ObjectText date;
  date.text(pdf_editor::pdf::date::format_pdf_date(
      std::chrono::floor<std::chrono::seconds>(now).time_since_epoch().count(),
      foundation::to_local(now).utc_offset_minutes));
  const pdf_editor::pdf::Object* info = reader->trailer().get("Info");
  if (info && info->reference() && reader->resolve(*info).dictionary()) {
    update->set_value(*info->reference(), {"ModDate"}, date);
  } else {
    const pdf_editor::pdf::Reference id = update->add_object("<< >>");
    update->set_value(id, {"ModDate"}, date);
    update->set_info(id);
  }
  const auto result = std::move(*update).finish();
  return result ? write(result->bytes, arguments) : fail(result.error().message());
}

int write_anew(const Reader& reader, pdf_editor::security::ObjectEncryptor* encryptor,
               const Arguments& arguments) {
  const auto bytes = pdf_editor::pdf::save::rewrite(reader, encryptor);
  return bytes ? write(*bytes, arguments) : fail(bytes.error().message());
}

int rewrite(const Arguments& arguments) {
  const auto reader = open(arguments);
  if (!reader) return fail(reader.error());
  const auto protection = pdf_editor::security::existing_protection(*reader);
  if (!protection) return fail(protection.error().message());
  return write_anew(*reader, protection->get(), arguments);
}

int protect(const Arguments& arguments) {
  const auto reader = open(arguments);
  if (!reader) return fail(reader.error());
  pdf_editor::security::ProtectionRequest request{.user_password = arguments.option("--user")};
  if (arguments.options.contains("--owner")) request.owner_password = arguments.option("--owner");
  const auto protection = pdf_editor::security::new_protection(
      pdf_editor::security::build_password_protection(request));
  return write_anew(*reader, protection.get(), arguments);
}

int unprotect(const Arguments& arguments) {
  const auto reader = open(arguments);
  return reader ? write_anew(*reader, nullptr, arguments) : fail(reader.error());
}

constexpr std::array commands = {
    Command{"info", "FILE [--password P]", 1, info},
    Command{"append", "FILE OUT [--password P]", 2, append},
    Command{"rewrite", "FILE OUT [--password P]", 2, rewrite},
    Command{"protect", "FILE OUT --user U [--owner O] [--password P]", 2, protect},
    Command{"unprotect", "FILE OUT --password P", 2, unprotect},
};

std::vector<Command> all_commands() {
  std::vector<Command> all(commands.begin(), commands.end());
  for (const auto more : {
           pdf_editor::probe::engine_commands(),
           pdf_editor::probe::export_commands(),
           pdf_editor::probe::form_commands(),
           pdf_editor::probe::page_commands(),
           pdf_editor::probe::print_commands(),
           pdf_editor::probe::conversion_commands(),
           pdf_editor::probe::recognition_commands(),
           pdf_editor::probe::batch_commands(),
           pdf_editor::probe::redaction_commands(),
           pdf_editor::probe::signature_commands(),
           pdf_editor::probe::translation_commands(),
           pdf_editor::probe::text_edit_commands(),
       })
    all.insert(all.end(), more.begin(), more.end());
  return all;
}

int print_usage() {
  for (const Command& command : all_commands())
    fmt::print(stderr, "pdf-probe {} {}\n", command.name, command.usage);
  return 2;
}

}  // namespace

int main(int count, char** values) {
  foundation::set_log_filter("warn");
  Arguments arguments;
  for (int i = 2; i < count; ++i) {
    const std::string value = values[i];
    if (!value.starts_with("--"))
      arguments.files.push_back(value);
    else if (i + 1 < count)
      arguments.options[value] = values[++i];
    else
      return print_usage();
  }
  for (const Command& command : all_commands())
    if (count > 1 && command.name == values[1] && command.takes(arguments.files.size()))
      return command.run(arguments);
  return print_usage();
}
