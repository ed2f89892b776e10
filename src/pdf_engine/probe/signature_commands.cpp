/*
 * Signs a PDF with a key from a certificate file, and prints the signatures of a PDF as JSON.
 * Signing opens the key first, then fills a request with the time and, if a box is given, the
 * place and look of a visible signature, and hands it to sign_file with the output path. Listing
 * turns each report into a JSON object. Errors come back as values here and end in fail, which
 * makes the exit code 1.
 */
#include <fmt/core.h>

#include <cstdio>

#include "certstore/certificate_file.h"
#include "foundation/json.h"
#include "foundation/time.h"
#include "pdf_engine/probe/command.h"
#include "pdf_engine/signatures/read_signatures.h"
#include "pdf_engine/signatures/sign_pdf.h"

namespace pdf_editor::probe {

using namespace sign;
using foundation::Json;

namespace {

int fail(std::string_view why) {
  fmt::print(stderr, "{}\n", why);
  return 1;
}

// Turns an empty optional into JSON null, so that a key stays in the object even when its value is
// unknown.
template <class T>
Json or_null(const std::optional<T>& value) {
  return value ? Json(*value) : Json();
}

Json describe(const ChainResult& chain) {
  // Indexed by chain.kind: the names must stand in the order of its enum.
  constexpr const char* kinds[] = {"SelfSigned", "Root", "MissingIssuer", "BrokenChain"};
  return {{"result", kinds[static_cast<size_t>(chain.kind)]}, {"name", chain.name}};
}

// The same keys are written for every signature, with null for what is missing, so a reader of the
// output need not test whether a key exists.
Json describe(const SignatureReport& report) {
  Json json;
  json["field"] = report.field_name;
  json["status"] = name_of(report.status);
  // The subject of the certificate goes before the name that the report itself holds, which is
  // used only when there is no certificate.
  json["signer"] =
      report.certificate ? Json(report.certificate->subject_name) : or_null(report.name);
  json["chain"] = report.chain ? describe(*report.chain) : Json();
  json["time"] = or_null(report.signing_time);
  json["timestamp"] = report.timestamp ? Json{{"authority", report.timestamp->authority},
                                              {"time", report.timestamp->time},
                                              {"verified", report.timestamp->verified}}
                                       : Json();
  json["document_timestamp"] = report.document_timestamp;
  json["valid_at_signing_time"] = or_null(report.valid_at_signing_time);
  json["covers_to"] = report.signed_end;
  // The report counts pages from 0, the output from 1.
  json["page"] = report.page ? Json(*report.page + 1) : Json();
  return json;
}

int signatures(const Arguments& arguments) {
  const auto file = pdf::SourceBytes::map_file(arguments.files[0]);
  if (!file) return fail(file.error());
  Json list = Json::array();
  for (const SignatureReport& report : read_signatures(*file, arguments.option("--password")))
    list.push_back(describe(report));
  fmt::print("{}\n", foundation::write_json(list, 2));
  return 0;
}

/// "1,72,72,200,80": the page from 1, then the box in points from its top left corner.
std::optional<SignaturePlace> read_place(const std::string& text, const pdf::Reader& reader) {
  // The page is checked against 1 and the page count while it still counts from 1. All five
  // numbers must be read, or there is no place at all.
  SignaturePlace place;
  const auto pages = pdf::page_entries(reader);
  if (!pages ||
      std::sscanf(text.c_str(), "%u,%f,%f,%f,%f", &place.page, &place.box.x, &place.box.y,
                  &place.box.width, &place.box.height) != 5 ||
      place.page < 1 || place.page > pages->size())
    return std::nullopt;
  // From here on place.page is an index from 0: the 1 in the example above becomes 0. The
  // decrement has to come after the range check, since 0 would wrap round.
  const pdf::PageEntry& page = (*pages)[--place.page];
  const pdf::Rect visible = pdf::visible_box(page);
  place.page_width = static_cast<float>(visible.width());
  place.page_height = static_cast<float>(visible.height());
  // The visible box is measured before rotation. At 90 or 270 degrees the quotient is 1 or 3,
  // which is odd, so the sides change places; at 180 it is 2 and they stay.
  if (page.rotate.value_or(0) / 90 % 2 != 0) std::swap(place.page_width, place.page_height);
  return place;
}

int sign(const Arguments& arguments) {
  const std::string& file = arguments.files[0];
  auto key =
      certstore::open_certificate_file(arguments.files[1], Secret(arguments.option("--secret")));
  if (!key) return fail(certstore::error_text(key.error()));
  // The clock is read once, so that the time and its offset from UTC belong to the same moment.
  const WallTime now = foundation::wall_now();
  SignRequest request{
      .key = std::move(*key),
      .signing_time = std::chrono::floor<std::chrono::seconds>(now).time_since_epoch().count(),
      .utc_offset_minutes = foundation::to_local(now).utc_offset_minutes};
  // Only a visible signature needs the file opened here, to check the page and take its size.
  // Without a box, request.place stays empty.
  if (arguments.options.contains("--box")) {
    const auto bytes = pdf::SourceBytes::map_file(file);
    if (!bytes) return fail(bytes.error());
    const auto reader = pdf::Reader::open(*bytes, {.password = arguments.option("--password")});
    if (!reader) return fail(reader.error().message());
    request.place = read_place(arguments.option("--box"), *reader);
    if (!request.place) return fail("--box wants PAGE,X,Y,WIDTH,HEIGHT of a page that exists");
    // The name is taken from request.key, as key itself has been moved from by now.
    request.look.lines = {request.key.summary.subject_name, "Digitally signed"};
  }
  TimestampServer server{.address = arguments.option("--timestamp")};
  // Without an address the pointer is null, and sign_file is given no timestamp server.
  const auto done = sign_file(request, file, arguments.option("--password"), arguments.files[2],
                              server.address.empty() ? nullptr : &server);
  return done ? 0 : fail(certstore::error_text(done.error()));
}

constexpr Command commands[] = {
    {"sign", "FILE CERT.p12 OUT --secret S [--box PAGE,X,Y,W,H] [--timestamp URL] [--password P]",
     3, sign},
    {"signatures", "FILE [--password P]", 1, signatures},
};

}  // namespace

std::span<const Command> signature_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
