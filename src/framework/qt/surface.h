#pragma once

#include <QBackingStore>
#include <QBasicTimer>
#include <QImage>
#include <QWindow>
#include <optional>

#include "framework/platform.h"
#include "framework/qt/access_bridge.h"
#include "framework/qt/input_method.h"
#include "framework/qt/pointer.h"

namespace framework::qt {

/// A frameless window as Qt knows it: its events, its pixels, its place. It outlives the
/// framework's window until the event that closed it is over; its client is then one that does
/// nothing.
class Surface final : public QWindow {
 public:
  Surface(const WindowOptions& options, PlatformWindowClient& client);
  ~Surface() override;
  /// The framework lets go: hides the window and deletes it soon.
  void dismiss();

  Size logical_size() const;
  Bounds normal_bounds() const;
  float scale() const { return static_cast<float>(devicePixelRatio()); }
  bool is_maximized() const;
  bool is_active() const { return told_active_; }
  void set_maximized(bool maximized);
  void start_move();
  void start_resize(ResizeEdge edge);

  void request_frame();
  RenderTarget target();
  void present(std::span<const Bounds> damage);

  PlatformWindowClient& client() { return *client_; }
  AccessBridge& access() { return access_; }
  void text_input_changed();
  /// Sends the news of one or several frames to screen readers, once this event is over.
  void access_tree_changed();

  QAccessibleInterface* accessibleRoot() const override;

 protected:
  bool event(QEvent* event) override;
  void exposeEvent(QExposeEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void moveEvent(QMoveEvent* event) override;

 private:
  void schedule_frame();
  void draw_frame();
  void flush(const QRegion& device_pixels);
  void remember_bounds();
  void watch_scale();
  void scale_may_have_changed();
  void key(QKeyEvent& event);
  bool drag(QEvent& event);
  void follow_pointer();
  void hand_over();
  void activation_changed();

  PlatformWindowClient* client_;
  Pointer pointer_{client_};
  InputMethod input_method_{client_};
  AccessBridge access_{*this};
  QBasicTimer access_timer_;

  QBackingStore store_{this};
  QImage pixels_;           ///< what the last frame left; the backing store need not keep it
  bool shows_all_ = false;  // since the last request of the desktop to show the window
  float told_scale_ = 0;
  QMetaObject::Connection scale_watch_;
  bool frame_requested_ = false;
  QBasicTimer frame_timer_;
  Instant next_frame_;

  QRect normal_;
  bool fills_display_ = false;  ///< maximised by ourselves, for want of a window manager
  bool told_active_ = false;
  bool handed_over_ = false;  ///< the window manager moves or resizes it

  /// A move or resize that we do ourselves, for want of a window manager.
  struct Dragged {
    Qt::Edges edges;
    QPoint pointer;
    QRect bounds;
  };
  std::optional<Dragged> dragged_;
};

}  // namespace framework::qt
