/*
 * Turns the choices for the next signature into JSON in the state file and back. load() starts
 * from the defaults and replaces just those values whose JSON type fits, so an absent or damaged
 * file still gives usable choices. save() writes the fields under the keys that load() looks up,
 * and both lists must be kept in step.
 */
#include "pdf_editor/sign/signing_choices.h"

#include <algorithm>
#include <array>

#include "foundation/json.h"
#include "shell/folders.h"
#include "shell/state_files.h"

namespace pdf_editor::sign {

namespace {

// In the order of KeySource, since save() indexes this with the enum and load() casts the position
// back: "token" is at 1, which is KeySource::Card.
constexpr std::array<std::string_view, 3> sources = {"computer", "token", "file"};

constexpr const char* file_name = "signing.json";

/// Null stands for a text that was never chosen.
Json text_or_null(const std::string& text) {
  return text.empty() ? Json() : Json(text);
}

}  // namespace

SigningChoices SigningChoices::load() {
  SigningChoices choices;
  const auto json = foundation::parse_json(shell::read_state_file(file_name));
  if (!json || !json->is_object()) return choices;

  // The type is tested before the value is taken, so a number under a text's key leaves `to` as it
  // was.
  const auto read = [&]<class T>(const char* key, bool (Json::*is_right)() const noexcept, T& to) {
    const auto found = json->find(key);
    if (found != json->end() && ((*found).*is_right)()) to = found->template get<T>();
  };
  // Goes through a string because some targets are paths; a null or missing value arrives as empty
  // text.
  const auto read_text = [&](const char* key, auto& to) {
    std::string value;
    read(key, &Json::is_string, value);
    to = value;
  };
  std::string source;
  read_text("source", source);
  read_text("certificate", choices.certificate);
  read_text("cert_id", choices.cert_id);
  read_text("module", choices.module);
  read_text("token_serial", choices.token_serial);
  read_text("token_label", choices.token_label);
  read_text("reason", choices.reason);
  read_text("location", choices.location);
  read("visible", &Json::is_boolean, choices.visible);
  read("hand", &Json::is_boolean, choices.hand);
  read("timestamp", &Json::is_boolean, choices.timestamp);
  read_text("tsa_url", choices.tsa_url);
  read_text("tsa_user", choices.tsa_user);
  if (const auto saved = json->find("tsa_saved"); saved != json->end() && saved->is_array())
    for (const Json& login : *saved)
      if (login.is_string()) choices.tsa_saved.push_back(login.get<std::string>());

  // An unknown or absent source becomes File if a certificate path was saved. This has to come
  // before the check below, which may empty that path.
  const auto known = std::ranges::find(sources, source);
  if (known != sources.end())
    choices.source = static_cast<KeySource>(known - sources.begin());
  else if (!choices.certificate.empty())
    choices.source = KeySource::File;

  // What has been deleted since would only fail later.
  std::error_code error;
  // With an error code the check returns false instead of throwing; a path that is empty already
  // just stays empty.
  if (!std::filesystem::is_regular_file(choices.certificate, error)) choices.certificate.clear();
  if (!std::filesystem::is_regular_file(choices.module, error)) choices.module.clear();
  return choices;
}

void SigningChoices::save() const {
  const Json json = {{"source", sources[static_cast<size_t>(source)]},
                     {"certificate", text_or_null(certificate)},
                     {"cert_id", text_or_null(cert_id)},
                     {"module", text_or_null(module)},
                     {"token_serial", token_serial},
                     {"token_label", token_label},
                     {"reason", reason},
                     {"location", location},
                     {"visible", visible},
                     {"hand", hand},
                     {"timestamp", timestamp},
                     {"tsa_url", tsa_url},
                     {"tsa_user", tsa_user},
                     {"tsa_saved", tsa_saved}};
  shell::save_state_file("signing.json", foundation::write_json(json, 2));
}

}  // namespace pdf_editor::sign
