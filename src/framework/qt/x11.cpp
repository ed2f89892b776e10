#include "framework/qt/x11.h"

#include <poll.h>
#include <xcb/xcb.h>

#include <QGuiApplication>
#include <QWindow>
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>

namespace framework::qt {
namespace {

template <class T>
using Reply = std::unique_ptr<T, decltype(&std::free)>;

xcb_connection_t* connection() {
  auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  return x11 ? x11->connection() : nullptr;
}

xcb_window_t root(xcb_connection_t* x) {
  return xcb_setup_roots_iterator(xcb_get_setup(x)).data->root;
}

xcb_atom_t atom(xcb_connection_t* x, std::string_view name) {
  auto asked = xcb_intern_atom(x, 0, static_cast<uint16_t>(name.size()), name.data());
  Reply<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(x, asked, nullptr), &std::free);
  return reply ? reply->atom : XCB_ATOM_NONE;
}

/// "... _TIME12345" at the end of a startup id; 0 if it has none.
uint32_t time_of(const std::string& startup_id) {
  size_t at = startup_id.rfind("_TIME");
  if (at == std::string::npos) return 0;
  return static_cast<uint32_t>(std::strtoul(startup_id.c_str() + at + 5, nullptr, 10));
}

/// The startup notification protocol sends texts in pieces of 20 bytes.
void tell_started(xcb_connection_t* x, xcb_window_t window, const std::string& startup_id) {
  std::string text = "remove: ID=\"";
  for (char c : startup_id) {
    if (c == '"' || c == '\\') text += '\\';
    text += c;
  }
  text += '"';
  xcb_client_message_event_t message{.response_type = XCB_CLIENT_MESSAGE,
                                     .format = 8,
                                     .window = window,
                                     .type = atom(x, "_NET_STARTUP_INFO_BEGIN")};
  for (size_t sent = 0; sent <= text.size(); sent += 20) {  // the closing 0 goes too
    std::memset(message.data.data8, 0, 20);
    std::memcpy(message.data.data8, text.data() + sent, std::min<size_t>(20, text.size() - sent));
    xcb_send_event(x, 0, root(x), XCB_EVENT_MASK_PROPERTY_CHANGE,
                   reinterpret_cast<const char*>(&message));
    message.type = atom(x, "_NET_STARTUP_INFO");
  }
}

/// Asks for what is copied, kind by kind.
class TextRequest {
 public:
  TextRequest(Copied what, Duration patience, const JobControl& job)
      : x_(xcb_connect(nullptr, nullptr), xcb_disconnect), patience_(patience), job_(job) {
    if (xcb_connection_has_error(x_.get())) return;
    window_ = xcb_generate_id(x_.get());
    const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(x_.get(), XCB_COPY_FROM_PARENT, window_, root(x_.get()), 0, 0, 1, 1, 0,
                      XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK,
                      &events);
    selection_ = atom(x_.get(), what == Copied::Clipboard ? "CLIPBOARD" : "PRIMARY");
    property_ = atom(x_.get(), "KELVO_TEXT");
    in_pieces_ = atom(x_.get(), "INCR");
  }

  std::optional<std::string> read(std::string_view kind) {
    if (!window_) return std::nullopt;
    // Without an owner the server answers by itself.
    xcb_convert_selection(x_.get(), window_, selection_, atom(x_.get(), kind), property_,
                          XCB_CURRENT_TIME);
    const auto answer = wait_for(XCB_SELECTION_NOTIFY);
    if (!answer) {
      window_ = 0;  // whoever is silent now has no other kind either
      return std::nullopt;
    }
    const auto* notice = reinterpret_cast<const xcb_selection_notify_event_t*>(answer.get());
    if (notice->property == XCB_ATOM_NONE) return std::nullopt;
    Piece piece = take_piece();
    if (piece.type != in_pieces_) return std::move(piece.bytes);
    for (std::string all; all.size() <= most; all += piece.bytes) {
      do {
        const auto change = wait_for(XCB_PROPERTY_NOTIFY);
        if (!change) return std::nullopt;
        const auto* it = reinterpret_cast<const xcb_property_notify_event_t*>(change.get());
        if (it->atom == property_ && it->state == XCB_PROPERTY_NEW_VALUE) break;
      } while (true);
      piece = take_piece();
      if (piece.bytes.empty()) return all;
    }
    return std::nullopt;
  }

 private:
  static constexpr size_t most = size_t{256} << 20;
  struct Piece {
    xcb_atom_t type = XCB_ATOM_NONE;
    std::string bytes;
  };

  /// Taking it tells the other program to go on.
  Piece take_piece() {
    const auto asked =
        xcb_get_property(x_.get(), 1, window_, property_, XCB_GET_PROPERTY_TYPE_ANY, 0, most / 4);
    const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(x_.get(), asked, nullptr),
                                                &std::free);
    if (!reply) return {};
    const auto length = static_cast<size_t>(xcb_get_property_value_length(reply.get()));
    return {reply->type, {static_cast<const char*>(xcb_get_property_value(reply.get())), length}};
  }

  Reply<xcb_generic_event_t> wait_for(int type) {
    const Instant end = foundation::monotonic_now() + patience_;
    xcb_flush(x_.get());
    while (!job_.is_cancelled() && !xcb_connection_has_error(x_.get())) {
      while (auto* event = xcb_poll_for_event(x_.get())) {
        Reply<xcb_generic_event_t> taken(event, &std::free);
        if ((event->response_type & 0x7f) == type) return taken;
      }
      const Duration left = end - foundation::monotonic_now();
      if (left <= 0ms) break;
      pollfd wait{xcb_get_file_descriptor(x_.get()), POLLIN, 0};
      const auto time =
          std::chrono::ceil<std::chrono::milliseconds>(std::min<Duration>(left, 200ms));
      poll(&wait, 1, static_cast<int>(time.count()));
    }
    return {nullptr, &std::free};
  }

  std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> x_;
  Duration patience_;
  const JobControl& job_;
  xcb_window_t window_ = 0;
  xcb_atom_t selection_ = 0, property_ = 0, in_pieces_ = 0;
};

}  // namespace

bool has_window_manager() {
  auto* x = connection();
  if (!x) return QGuiApplication::platformName().startsWith("wayland");
  auto asked =
      xcb_get_property(x, 0, root(x), atom(x, "_NET_SUPPORTING_WM_CHECK"), XCB_ATOM_WINDOW, 0, 1);
  Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(x, asked, nullptr), &std::free);
  return reply && xcb_get_property_value_length(reply.get()) > 0;
}

bool activate_with(QWindow& window, const std::string& startup_id) {
  auto* x = connection();
  if (!x) return false;
  auto id = static_cast<xcb_window_t>(window.winId());
  xcb_client_message_event_t message{.response_type = XCB_CLIENT_MESSAGE,
                                     .format = 32,
                                     .window = id,
                                     .type = atom(x, "_NET_ACTIVE_WINDOW")};
  message.data.data32[0] = 1;  // an application asks
  message.data.data32[1] = time_of(startup_id);
  xcb_send_event(x, 0, root(x),
                 XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                 reinterpret_cast<const char*>(&message));
  tell_started(x, id, startup_id);
  xcb_flush(x);
  return true;
}

std::optional<std::string> text_of_other_program(Copied what, Duration patience,
                                                 const JobControl& job) {
  TextRequest request(what, patience, job);
  for (const char* kind : {"UTF8_STRING", "text/plain;charset=utf-8"})
    if (auto text = request.read(kind)) return text;
  // Latin-1, as very old programs have it.
  const auto text = request.read("STRING");
  return text ? std::optional(QString::fromLatin1(*text).toStdString()) : std::nullopt;
}

}  // namespace framework::qt
