/*
 * Keeps what signing needs from one click to the next: the user's choices, the box on the page,
 * and the state of a running job. press(), drag() and release() fill drag_ and then placed_;
 * apply() leads to the coroutine sign_document(); the drawing methods read the same members. While
 * is_signing_ is set, no new press is taken and no second signing starts.
 */
#pragma once

#include "pdf_editor/sign/key_picker.h"
#include "pdf_editor/sign/signature_list.h"
#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/signatures/sign_pdf.h"

namespace pdf_editor::sign {

extern const tool::ToolType sign;
extern const tool::ToolType check_signatures;

/// Adds a digital signature: who signs, what the signature says, and where it stands. The signed
/// document is a copy, which opens when it is done.
class SignTool : public tool::Tool {
 public:
  explicit SignTool(const tool::ToolContext& context);
  ~SignTool() override;

  // The panel
  framework::Element render(framework::Window& window) override;
  framework::Element below_buttons(framework::Window& window) const override;
  bool is_working() const override { return is_signing_; }
  bool can_apply() const override;
  void apply(framework::Window& window) override;

  // The box on the page
  framework::Element over_page(const viewer::PagePlace& place, framework::Window& window) override;
  bool press(const viewer::PagePress& press, framework::Window& window) override;
  void drag(viewer::PagePoint to, framework::Window& window) override;
  void release(framework::Window& window) override;
  std::optional<framework::Cursor> hover(std::optional<viewer::PagePoint> point,
                                         framework::Window& window) override;

 private:
  using DocumentPtr = tool::DocumentPtr;
  // Holds the page's key and not its index, since pages may move; place() turns it into a
  // position.
  struct Placed {
    engine::PageKey page;
    engine::Rect box;
  };
  // `from` decides the page; of `to` only the point is used.
  struct Drag {
    viewer::PagePoint from, to;
  };

  const DocumentPtr& document() const { return viewer_->document(); }
  bool takes_presses() const { return visible_ && !is_signing_; }
  // Empty without a box, and also when its page is no longer in the document.
  std::optional<SignaturePlace> place() const;
  void follow_pages();

  bool has_usable_server() const;
  std::string login_address() const;
  std::string login() const;  ///< "user@server", empty without a user
  void forget_password();
  Task<void> remove_password(std::string user, std::string address);

  // What the background gets in place of the tool itself.
  struct Work;
  SigningChoices choices() const;
  Task<void> sign_document();
  Task<std::optional<std::filesystem::path>> ask_for_target();
  SignRequest request() const;
  void fail(SharedString why);

  bool must_save() const;
  void save_first();

  // How it looks (sign_panel.cpp)
  void add_list(framework::Container& to);
  void add_details(framework::Container& to);
  void add_place(framework::Container& to);
  void add_timestamp(framework::Container& to);

  framework::Entity<viewer::PdfViewer> viewer_;
  framework::WeakEntity<tool::OpenDocuments> documents_;
  framework::Entity<SignatureList> signatures_;
  framework::Entity<KeyPicker> keys_;
  bool shows_list_ = false;

  InputPtr reason_, location_, server_, user_, password_;
  // These have no value until the constructor's body sets them from the last choices.
  bool visible_, hand_, timestamp_;
  // Logins as login() writes them, for which a password is stored; the passwords are not here.
  std::vector<std::string> saved_logins_;

  std::optional<Placed> placed_;
  std::optional<Drag> drag_;

  bool is_signing_ = false;
  JobControl job_;
  // Shown by below_buttons() while nothing is being signed; empty when there is no problem.
  SharedString problem_;
};

}  // namespace pdf_editor::sign
