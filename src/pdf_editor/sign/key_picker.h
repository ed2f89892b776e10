#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "certstore/token.h"
#include "framework/window.h"
#include "pdf_editor/sign/signing_choices.h"
#include "platform/secret.h"
#include "ui_base/input/state.h"

namespace pdf_editor::sign {

using InputPtr = framework::Entity<ui_base::input::InputBaseState>;

/// It may sign documents, and can do so today.
bool is_usable(const certstore::Certificate& certificate,
               const certstore::CertificateSummary& summary);

/// Something that is looked for in the background.
template <class T>
struct Listing {
  enum class State : uint8_t { NotLoaded, Loading, Loaded, Failed };
  State state = State::NotLoaded;
  std::vector<T> items = {};
  SharedString problem = {};
  Task<void> search = {};
};

/// Another certificate was chosen, or the PIN is being typed.
struct KeyChanged {};

/// Where the signer takes the certificate from, and which one it is.
class KeyPicker : public framework::View {
 public:
  explicit KeyPicker(const SigningChoices& choices);
  ~KeyPicker() override;

  /// A certificate that can sign is chosen.
  bool has_certificate() const { return chosen_summary().has_value(); }
  /// It can sign now: a PIN that it needs has been typed.
  bool is_ready() const;
  SharedString signer_name() const;

  /// Makes the chosen key ready. It blocks: call it in the background. Fails with KeychainLocked
  /// when the computer's certificates want a password.
  using OpenKey = std::function<Result<certstore::SigningKey, certstore::SignError>(
      const std::optional<Secret>& password, const JobControl& job)>;
  /// Takes the PIN along: its field is empty then.
  OpenKey take_key();

  void add_to(SigningChoices& choices) const;

  framework::Element render(framework::Window& window) override;

 private:
  using Certificate = certstore::Certificate;
  using TokenKeys = certstore::token::TokenKeys;
  struct CardChoice {
    TokenKeys token;
    Certificate certificate;
  };

  void changed();
  void choose_source(KeySource source);
  std::optional<certstore::CertificateSummary> chosen_summary() const;

  void list_computer();
  Task<void> find_computer_keys();
  void list_cards();
  Task<void> find_cards(JobControl job);
  void restore_card_choice();
  void set_module(std::filesystem::path module);
  Task<void> choose_module();
  SharedString module_name() const;
  Task<void> choose_file();
  void unlock_file();
  Task<void> open_file(Secret password);

  // How it looks (key_picker_view.cpp)
  framework::Element refresh_button();
  void add_computer(framework::Container& to);
  void add_cards(framework::Container& to);
  void add_tokens(framework::Container& to);
  void add_file(framework::Container& to);

  KeySource source_;
  std::string remembered_;  ///< the fingerprint of the certificate that was chosen last

  Listing<Certificate> computer_;
  std::optional<Certificate> computer_choice_;

  std::vector<certstore::token::KnownModule> modules_;
  std::filesystem::path module_;
  std::string token_serial_, token_label_;  ///< of the token that was chosen last
  Listing<TokenKeys> cards_;
  std::optional<CardChoice> card_choice_;
  JobControl card_search_;
  InputPtr pin_;

  std::filesystem::path file_;
  std::optional<certstore::SigningKey> file_key_;
  SharedString file_problem_;
  bool opening_file_ = false;
  InputPtr file_password_;
};

}  // namespace pdf_editor::sign
