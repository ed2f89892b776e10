#pragma once

#include "framework/scroll.h"
#include "framework/window.h"

// The Settings window. Every control takes effect at once.

namespace shell::settings {

/// A page of the window: one of the shell's own below, or the key of one that the application adds.
using Section = SharedString;
inline const Section general = "General", appearance = "Appearance", ai_connect = "AiConnect",
                     about = "About";

/// Opens the window, or brings the open one to the front.
void open_window();
/// The same, at a certain page.
void show_section(Section section);

class Settings final : public framework::View {
 public:
  void show(Section section);
  framework::Element render(framework::Window& window) override;

 private:
  framework::Element navigation(const framework::Window& window);
  framework::Element body() const;

  Section section_ = general;
  framework::ScrollHandle scroll_;
  framework::FocusHandle focus_ = framework::FocusHandle::create();
};

}  // namespace shell::settings
