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

bool clipboard_owner_answers(Duration patience) {
  std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> x(xcb_connect(nullptr, nullptr),
                                                                 xcb_disconnect);
  if (xcb_connection_has_error(x.get())) return true;
  xcb_window_t window = xcb_generate_id(x.get());
  xcb_create_window(x.get(), XCB_COPY_FROM_PARENT, window, root(x.get()), 0, 0, 1, 1, 0,
                    XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
  // Without an owner the server answers by itself.
  xcb_convert_selection(x.get(), window, atom(x.get(), "CLIPBOARD"), atom(x.get(), "TARGETS"),
                        atom(x.get(), "KELVO_TARGETS"), XCB_CURRENT_TIME);
  xcb_flush(x.get());
  Instant end = foundation::monotonic_now() + patience;
  while (true) {
    while (auto* event = xcb_poll_for_event(x.get())) {
      int type = event->response_type & 0x7f;
      std::free(event);
      if (type == XCB_SELECTION_NOTIFY) return true;
    }
    auto left = std::chrono::ceil<std::chrono::milliseconds>(end - foundation::monotonic_now());
    pollfd wait{xcb_get_file_descriptor(x.get()), POLLIN, 0};
    if (left <= 0ms || poll(&wait, 1, static_cast<int>(left.count())) < 0) return false;
  }
}

}  // namespace framework::qt
