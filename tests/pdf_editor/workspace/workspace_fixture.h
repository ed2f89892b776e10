#pragma once

#include <gtest/gtest.h>

#include "framework/testing.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/preferences/preferences.h"
#include "pdf_editor/workspace/key_bindings.h"
#include "pdf_editor/workspace/workspace.h"
#include "pdf_engine/engine/sample.h"
#include "shell/actions.h"
#include "shell/home.h"
#include "ui/brand.h"
#include "ui/notice.h"
#include "ui_component/init.h"
#include "ui_kit/open_window.h"

using namespace framework;
using namespace pdf_editor;
using workspace::DocumentPtr;
using workspace::Workspace;
namespace fs = std::filesystem;

/// The main window, with files that a user may break.
class WorkspaceTest : public HomeTest {
 protected:
  WorkspaceTest() {
    ui_component::init();
    ui::brand::install_themes("Kelvo PDF");
    shell::preferences::install(preferences::record({}));
    shell::install_actions();
    workspace::bind_keys();
    view = ui_kit::open_window<Workspace>({.size = {1180, 820}}, [](Window& it) {
      return make_entity<Workspace>(std::vector<fs::path>(), it);
    });
    desktop.settle();
  }

  fs::path file(const std::string& name, const std::string& bytes = engine::sample_pdf()) {
    engine::write_file(home_ / name, bytes);
    return home_ / name;
  }
  void protect(const fs::path& path, security::ProtectionRequest request) {
    auto document = engine::need(engine::test_engine().open_document(file("plain.pdf")).wait());
    engine::need(engine::test_engine().protect(document.document, {request, path}).wait());
    engine::test_engine().close_document(document.document);
  }
  /// Into the sheet that asks for a password.
  void enter(std::string_view password) {
    desktop.wait_until([&] { return desktop.window().has("input-state"); });
    desktop.advance(1s);
    desktop.window().type(password).press("enter");
  }
  void open(const std::vector<fs::path>& files) {
    size_t tabs = view->tabs().size() + files.size();
    view.update([&](Workspace& it) { it.open_files(files); });
    desktop.wait_until([&] { return view->tabs().size() == tabs; });
  }
  void press(std::string_view keys) {
    desktop.window().press(keys);
    wait();
  }
  void wait() {
    desktop.wait_until([&] {
      return std::ranges::none_of(view->tabs(), [](auto& it) { return it.document->is_busy(); });
    });
  }
  /// Answers the open question: 0 saves, 1 gives the changes up, 2 cancels.
  void answer(int button) {
    desktop.window().click(fmt::format("answer-{}", button));
    wait();
    desktop.advance(1s);
  }
  bool asks_about(const std::string& name) {
    auto question = fmt::format("Do you want to save the changes to “{}”?", name);
    return desktop.window().find(Role::Alert, question).has_value();
  }
  std::string notice() const {
    return ui::Notice::current() ? ui::Notice::current()->text.str() : "";
  }
  const engine::DocumentSnapshot& state() const { return view->active_tab()->document->state(); }

  /// The pages of the file on disk: "one two".
  static std::string saved(const fs::path& path) {
    auto document = engine::need(engine::test_engine().open_document(path).wait());
    std::string text = engine::words(document);
    engine::test_engine().close_document(document.document);
    return text;
  }

  TestApp desktop;
  Entity<Workspace> view;
};
