#include <fmt/core.h>

#include "foundation/json.h"
#include "pdf_engine/probe/command.h"
#include "pdf_engine/signatures/read_signatures.h"

namespace pdf_editor::probe {

using namespace sign;
using foundation::Json;

namespace {

template <class T>
Json or_null(const std::optional<T>& value) {
  return value ? Json(*value) : Json();
}

Json describe(const ChainResult& chain) {
  constexpr const char* kinds[] = {"SelfSigned", "Root", "MissingIssuer", "BrokenChain"};
  return {{"result", kinds[static_cast<size_t>(chain.kind)]}, {"name", chain.name}};
}

Json describe(const SignatureReport& report) {
  Json json;
  json["field"] = report.field_name;
  json["status"] = name_of(report.status);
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
  json["page"] = report.page ? Json(*report.page + 1) : Json();
  return json;
}

int signatures(const Arguments& arguments) {
  const auto file = pdf::SourceBytes::map_file(arguments.files[0]);
  if (!file) return fmt::print(stderr, "{}\n", file.error()), 1;
  Json list = Json::array();
  for (const SignatureReport& report : read_signatures(*file, arguments.option("--password")))
    list.push_back(describe(report));
  fmt::print("{}\n", foundation::write_json(list, 2));
  return 0;
}

constexpr Command commands[] = {
    {"signatures", "FILE [--password P]", 1, signatures},
};

}  // namespace

std::span<const Command> signature_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
