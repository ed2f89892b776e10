/*
 * Keeps the choice of a signing certificate from one of three sources: the computer's store, a
 * card reached through a module, or a certificate file. Slow reading runs in background tasks,
 * which put their results into the fields afterwards and ask for a redraw. Each source has its own
 * choice, and the active source decides which one counts. The last fingerprint is shared between
 * the sources, so a new listing can select the same certificate again. The key is taken last, once
 * a usable certificate and any PIN it needs are there.
 */
#include "pdf_editor/sign/key_picker.h"

#include <algorithm>

#include "certstore/certificate_file.h"
#include "certstore/computer_keys.h"
#include "foundation/lower_case.h"
#include "foundation/texts.h"
#include "framework/app.h"
#include "pdf_editor/sign/panel.h"
#include "ui/secret_input.h"

// What is chosen, and where it comes from. How it looks stands in key_picker_view.cpp.

namespace pdf_editor::sign {

using namespace framework;
using certstore::CertificateSummary;
using certstore::SignError;
using certstore::SigningKey;
using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;
namespace token = certstore::token;

namespace {

int64_t now() {
  return std::chrono::floor<std::chrono::seconds>(foundation::wall_now())
      .time_since_epoch()
      .count();
}

/// What the field holds; it is empty then.
Secret take_secret(const InputPtr& field) {
  // Copied before the field is cleared; the other way round the secret would be empty.
  Secret secret(std::string_view(field->value()));
  field.update([](InputBaseState& it) { it.set_value(""); });
  return secret;
}

/// Those that can sign come first, then by name; of two with one name, the one that lasts longer.
void put_in_order(std::vector<certstore::Certificate>& certificates) {
  // The sort keys are worked out once per certificate, not at each comparison. `ends` is negated
  // so that ascending order puts the later end first: ends of 1000 and 2000 become -1000 and
  // -2000, and -2000 sorts first. False sorts before true, which puts usable certificates on top.
  struct Row {
    bool is_unusable;
    std::string name;
    int64_t ends;
    certstore::Certificate certificate;
  };
  std::vector<Row> rows;
  for (const auto& certificate : certificates) {
    // A certificate that is listed twice is kept once, at its first place.
    if (std::ranges::find(rows, certificate, &Row::certificate) != rows.end()) continue;
    const auto summary = CertificateSummary::of(certificate);
    rows.push_back({!is_usable(certificate, summary), foundation::lower_case(summary.subject_name),
                    -summary.not_after, certificate});
  }
  std::ranges::stable_sort(
      rows, {}, [](const Row& it) { return std::tie(it.is_unusable, it.name, it.ends); });
  certificates.clear();
  for (Row& row : rows) certificates.push_back(std::move(row.certificate));
}

/// Why the certificate of a file cannot sign now; empty when it can.
SharedString problem_with(const CertificateSummary& summary) {
  // The usage comes first, since no date can mend it. Both date limits are inclusive: a
  // certificate that ends exactly now still passes.
  if (!summary.signing_usage || !summary.document_usage) return tr("sign.error.not_for_signing");
  if (summary.not_after < now())
    return tr("sign.expired_file", {{"date", date_text(summary.not_after)}});
  if (now() < summary.not_before)
    return tr("sign.early_file", {{"date", date_text(summary.not_before)}});
  return {};
}

}  // namespace

bool is_usable(const certstore::Certificate& certificate, const CertificateSummary& summary) {
  // The clock is read at each call, so a certificate that was usable when it was listed can fail
  // here later.
  return certificate.key().kind != certstore::KeyKind::Unsupported && summary.signing_usage &&
         summary.document_usage && summary.covers(now());
}

KeyPicker::KeyPicker(const SigningChoices& choices)
    : source_(choices.source),
      remembered_(choices.cert_id),
      modules_(token::installed_modules()),
      module_(choices.module),
      token_serial_(choices.token_serial),
      token_label_(choices.token_label),
      pin_(ui::secret_input()),
      file_(choices.certificate),
      file_password_(ui::secret_input()) {
  // Whether the key is ready depends on the PIN text, so listeners must hear of each change, not
  // just this view.
  subscribe<InputEvent>(pin_, [this](const InputEvent& event) {
    if (event.kind == InputEvent::Kind::Change) changed();
  });
  // The file password does not count for readiness, so a redraw is enough. Typing removes the old
  // problem, which was about the earlier text.
  subscribe<InputEvent>(file_password_, [this](const InputEvent& event) {
    if (event.kind == InputEvent::Kind::Change) file_problem_ = {};
    if (event.kind == InputEvent::Kind::Enter) unlock_file();
    notify();
  });
  // Cards are not searched here even when they are the remembered source; that waits for a press
  // or a new module.
  if (source_ == KeySource::Computer) list_computer();
}

KeyPicker::~KeyPicker() {
  card_search_.cancel();
}

void KeyPicker::changed() {
  emit(KeyChanged{});
  notify();
}

void KeyPicker::choose_source(KeySource source) {
  source_ = source;
  // Coming back to this source keeps the earlier result, even a failed one; the refresh button
  // searches again.
  if (source == KeySource::Computer && computer_.state == Listing<Certificate>::State::NotLoaded)
    list_computer();
  changed();
}

// --- What is chosen ------------------------------------------------------------------------------

std::optional<CertificateSummary> KeyPicker::chosen_summary() const {
  // Usability is tested again at each question, so a choice that expires while the panel is open
  // stops counting.
  const auto of = [](const Certificate& certificate) -> std::optional<CertificateSummary> {
    auto summary = CertificateSummary::of(certificate);
    return is_usable(certificate, summary) ? std::optional(std::move(summary)) : std::nullopt;
  };
  switch (source_) {
    case KeySource::Computer:
      return computer_choice_ ? of(*computer_choice_) : std::nullopt;
    case KeySource::Card:
      return card_choice_ ? of(card_choice_->certificate) : std::nullopt;
    case KeySource::File:
      // The signer's own certificate stands first in the chain, which must not be empty here.
      return file_key_ ? of(file_key_->chain.front()) : std::nullopt;
  }
  return std::nullopt;
}

bool KeyPicker::is_ready() const {
  // A reader with its own PIN pad asks for the PIN itself, so the field may stay empty then.
  const bool needs_pin = source_ == KeySource::Card && card_choice_ && !card_choice_->token.pin_pad;
  return has_certificate() && !(needs_pin && pin_->value().empty());
}

SharedString KeyPicker::signer_name() const {
  const auto summary = chosen_summary();
  return summary ? SharedString(summary->subject_name) : SharedString();
}

// Call it only when `is_ready()` holds: the choice of the active source is read without a test.
// The returned functions hold copies, so they can run in the background while the picker changes.
KeyPicker::OpenKey KeyPicker::take_key() {
  using Key = Result<SigningKey, SignError>;
  switch (source_) {
    case KeySource::Computer:
      return [name = computer_choice_->fingerprint()](const std::optional<Secret>& password,
                                                      const JobControl&) -> Key {
        return certstore::computer::key_of(name, password);
      };
    case KeySource::Card: {
      std::optional<Secret> pin;
      // Without a PIN pad the typed PIN moves out of the field, so a second call would find it
      // empty. With one, `pin` stays unset.
      if (!card_choice_->token.pin_pad) pin = take_secret(pin_);
      return [module = module_.string(), choice = *card_choice_, pin](
                 const std::optional<Secret>&, const JobControl& job) -> Key {
        return token::card_key(module, choice.token, choice.certificate, pin, job);
      };
    }
    case KeySource::File:
      return [key = *file_key_](const std::optional<Secret>&, const JobControl&) -> Key {
        return key;
      };
  }
  return {};
}

void KeyPicker::add_to(SigningChoices& choices) const {
  choices.source = source_;
  choices.certificate = file_;
  choices.module = module_;
  choices.cert_id = remembered_;
  // Until a card is chosen, the token remembered from last time is passed on, so saving early does
  // not lose it.
  choices.token_serial = card_choice_ ? card_choice_->token.serial : token_serial_;
  choices.token_label = card_choice_ ? card_choice_->token.label : token_label_;
}

// --- The computer's certificates -----------------------------------------------------------------

void KeyPicker::list_computer() {
  // Set before the task starts, so that it cannot overwrite the state the task sets at its end.
  computer_.state = Listing<Certificate>::State::Loading;
  computer_.search = spawn(find_computer_keys());
  notify();
}

Task<void> KeyPicker::find_computer_keys() {
  auto found = co_await app().background([] {
    auto keys = certstore::computer::list_keys();
    if (keys) put_in_order(*keys);
    return keys;
  });
  using State = Listing<Certificate>::State;
  computer_.state = found ? State::Loaded : State::Failed;
  if (found) {
    computer_.items = std::move(*found);
    // The present choice goes before the remembered one. If the wanted certificate is gone or no
    // longer usable, nothing is chosen.
    const std::string wanted = computer_choice_ ? computer_choice_->fingerprint() : remembered_;
    computer_choice_.reset();
    for (const Certificate& certificate : computer_.items)
      if (certificate.fingerprint() == wanted &&
          is_usable(certificate, CertificateSummary::of(certificate)))
        computer_choice_ = certificate;
  } else {
    computer_.problem = tr("sign.computer_failed", {{"error", found.error()}});
  }
  notify();
}

// --- Cards ---------------------------------------------------------------------------------------

void KeyPicker::set_module(std::filesystem::path module) {
  module_ = std::move(module);
  // The choice belongs to a token of the old module and must not be used with the new one.
  card_choice_.reset();
  list_cards();
  changed();
}

Task<void> KeyPicker::choose_module() {
  Task<std::optional<std::vector<std::filesystem::path>>> answer;
  // The window is held only to open the dialog; the waiting happens after `update` has returned. A
  // cancelled dialog leaves the module as it was.
  window().update(
      [&](Window& it) { answer = it.prompt_for_paths({.title = tr("sign.choose_module").str()}); });
  const auto chosen = co_await std::move(answer);
  if (chosen && !chosen->empty()) set_module(chosen->front());
}

SharedString KeyPicker::module_name() const {
  // Compares the files themselves, so another spelling of the path or a link still matches. With
  // `error`, a path that cannot be read counts as no match instead of throwing.
  const auto known = std::ranges::find_if(modules_, [this](const token::KnownModule& it) {
    std::error_code error;
    return std::filesystem::equivalent(it.path, module_, error);
  });
  return known != modules_.end() ? SharedString(known->name)
                                 : SharedString(module_.filename().string());
}

void KeyPicker::list_cards() {
  // The running search is cancelled through its old control before a fresh one replaces it;
  // afterwards that control could not be reached from here.
  card_search_.cancel();
  card_search_ = JobControl::watched();
  cards_.items.clear();
  cards_.state = Listing<TokenKeys>::State::Loading;
  cards_.search = spawn(find_cards(card_search_));
  notify();
}

Task<void> KeyPicker::find_cards(JobControl job) {
  auto found = co_await app().background(
      [module = module_.string(), job] { return token::list_tokens(module, job); });
  using State = Listing<TokenKeys>::State;
  cards_.state = found ? State::Loaded : State::Failed;
  if (found) {
    cards_.items = std::move(*found);
    restore_card_choice();
  } else {
    cards_.problem = certstore::error_text(found.error());
  }
  notify();
}

void KeyPicker::restore_card_choice() {
  // Must come before the reset, because `add_to` prefers the token of the present choice.
  SigningChoices last;
  add_to(last);
  card_choice_.reset();
  for (const TokenKeys& card : cards_.items) {
    // A known serial decides alone: with "A1" remembered, card "B2" is passed over. With just a
    // label known, a card matches if it has the same label and no serial. With neither, any card
    // may hold the certificate.
    const bool is_the_one = !last.token_serial.empty() ? last.token_serial == card.serial
                            : !last.token_label.empty()
                                ? card.serial.empty() && last.token_label == card.label
                                : true;
    if (!is_the_one) continue;
    for (const Certificate& certificate : card.keys)
      if (!card_choice_ && certificate.fingerprint() == remembered_ &&
          is_usable(certificate, CertificateSummary::of(certificate)))
        card_choice_ = CardChoice{card, certificate};
  }
}

// --- A file --------------------------------------------------------------------------------------

Task<void> KeyPicker::choose_file() {
  Task<std::optional<std::vector<std::filesystem::path>>> answer;
  window().update([&](Window& it) {
    answer = it.prompt_for_paths({.title = tr("sign.choose_certificate").str(),
                                  .filters = {{"PKCS#12", {"*.p12", "*.pfx"}}},
                                  .folder = file_.parent_path()});
  });
  const auto chosen = co_await std::move(answer);
  if (!chosen || chosen->empty()) co_return;
  file_ = chosen->front();
  // The opened key and the password belong to the earlier file; until the new one is unlocked,
  // this source has no certificate.
  file_key_.reset();
  file_problem_ = {};
  file_password_.update([](InputBaseState& it) { it.set_value(""); });
  window().update([&](Window& it) { it.focus(file_password_->focus_handle()); });
  changed();
}

void KeyPicker::unlock_file() {
  // Enter in the field and the button both lead here; one opening runs at a time.
  if (opening_file_ || file_.empty()) return;
  opening_file_ = true;
  file_problem_ = {};
  // The password is copied and stays in the field, so a mistyped one can be corrected.
  spawn(open_file(Secret(std::string_view(file_password_->value())))).detach();
  notify();
}

Task<void> KeyPicker::open_file(Secret password) {
  const auto file = file_;
  auto key = co_await app().background(
      [file, password] { return certstore::open_certificate_file(file, password); });
  // Cleared before the early return, or the file chosen meanwhile could never be unlocked.
  opening_file_ = false;
  if (file != file_) co_return notify();  // another one was chosen meanwhile
  if (key) {
    file_password_.update([](InputBaseState& it) { it.set_value(""); });
    // A key that cannot sign now is kept all the same, so its details can be shown beside the
    // reason. These lines read `key` before it is moved from.
    file_problem_ = problem_with(key->summary);
    remembered_ = key->chain.front().fingerprint();
    file_key_ = std::move(*key);
  } else {
    file_problem_ = certstore::error_text(key.error());
    // With the text selected, the next keystroke replaces the wrong password.
    file_password_.update([](InputBaseState& it) { it.select_all(); });
  }
  notify();
}

}  // namespace pdf_editor::sign
