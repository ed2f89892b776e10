#pragma once

#include "framework/platform.h"
#include "framework/qt/surface.h"
#include "framework/window_order.h"

namespace framework::qt {

/// What the framework holds of a window.
class QtWindow final : public PlatformWindow, public OrderedWindow {
 public:
  /// `activation_token`: the right to come to the front, for the next `activate` of any window.
  QtWindow(const WindowOptions& options, PlatformWindowClient& client,
           std::shared_ptr<std::string> activation_token);
  ~QtWindow() override;

  Size size() const override { return surface_->logical_size(); }
  Bounds bounds() const override { return surface_->normal_bounds(); }
  float scale() const override { return surface_->scale(); }
  bool is_active() const override { return surface_->is_active(); }
  bool is_maximized() const override { return surface_->is_maximized(); }
  void show() override { surface_->setVisible(true); }
  void stay_above(PlatformWindow& other) override;
  void set_title(const std::string& title) override;
  void set_edited(bool edited) override;
  void activate() override;
  void minimize() override;
  void toggle_maximized() override { surface_->set_maximized(!is_maximized()); }
  void start_move() override { surface_->start_move(); }
  void start_resize(ResizeEdge edge) override { surface_->start_resize(edge); }
  void set_cursor(Cursor cursor) override;
  void request_frame() override { surface_->request_frame(); }
  RenderTarget target() override { return surface_->target(); }
  void present(std::span<const Bounds> damage) override { surface_->present(damage); }
  void text_input_changed() override { surface_->text_input_changed(); }
  void access_tree_changed() override { surface_->access_tree_changed(); }
  bool is_accessibility_active() const override;

  Task<std::optional<size_t>> prompt(PromptOptions options) override;
  Task<std::optional<std::vector<std::filesystem::path>>> open_dialog(
      OpenDialogOptions options) override;
  Task<std::optional<std::filesystem::path>> save_dialog(SaveDialogOptions options) override;

 private:
  void show_title();

  Surface* surface_;
  std::shared_ptr<std::string> activation_token_;
  std::string title_;
  bool edited_ = false;
  Cursor cursor_ = Cursor::Arrow;
};

}  // namespace framework::qt
