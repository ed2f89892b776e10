/*
 * Keeps the icons of the kit in one macro list, from which both the enumerators here and the table
 * of paths behind `path` are made, so that the two cannot drift apart. An entry pairs an
 * identifier with a file name, without folder or ending. `path` leads from an enumerator to the
 * asset, and `make_icon` from there to an element. The overload that takes a string puts the path
 * together from the name, so it also reaches files that have no entry in the list. `IconName` is
 * lifted into the outer namespace, where callers use it.
 */
#pragma once

#include <cstdint>

#include "framework/elements.h"

namespace ui_component::icon {

// Icons of the kit: name in the code, name of the file in assets/icons.
#define KELVO_KIT_ICONS(X)                      \
  X(ALargeSmall, "a-large-small")               \
  X(ArrowDown, "arrow-down")                    \
  X(ArrowLeft, "arrow-left")                    \
  X(ArrowRight, "arrow-right")                  \
  X(ArrowUp, "arrow-up")                        \
  X(Asterisk, "asterisk")                       \
  X(Ban, "ban")                                 \
  X(Battery, "battery")                         \
  X(BatteryCharging, "battery-charging")        \
  X(BatteryFull, "battery-full")                \
  X(BatteryLow, "battery-low")                  \
  X(BatteryMedium, "battery-medium")            \
  X(BatteryWarning, "battery-warning")          \
  X(Bell, "bell")                               \
  X(BookOpen, "book-open")                      \
  X(Bot, "bot")                                 \
  X(Building2, "building-2")                    \
  X(Calendar, "calendar")                       \
  X(CaseSensitive, "case-sensitive")            \
  X(ChartPie, "chart-pie")                      \
  X(Check, "check")                             \
  X(ChevronDown, "chevron-down")                \
  X(ChevronLeft, "chevron-left")                \
  X(ChevronRight, "chevron-right")              \
  X(ChevronUp, "chevron-up")                    \
  X(ChevronsUpDown, "chevrons-up-down")         \
  X(CircleAlert, "circle-alert")                \
  X(CircleCheck, "circle-check")                \
  X(CircleUser, "circle-user")                  \
  X(CircleX, "circle-x")                        \
  X(Close, "close")                             \
  X(Copy, "copy")                               \
  X(Cpu, "cpu")                                 \
  X(Dash, "dash")                               \
  X(Delete, "delete")                           \
  X(Ellipsis, "ellipsis")                       \
  X(EllipsisVertical, "ellipsis-vertical")      \
  X(ExternalLink, "external-link")              \
  X(Eye, "eye")                                 \
  X(EyeOff, "eye-off")                          \
  X(File, "file")                               \
  X(FileText, "file-text")                      \
  X(Folder, "folder")                           \
  X(FolderClosed, "folder-closed")              \
  X(FolderOpen, "folder-open")                  \
  X(Frame, "frame")                             \
  X(GalleryVerticalEnd, "gallery-vertical-end") \
  X(Github, "github")                           \
  X(Globe, "globe")                             \
  X(HardDrive, "hard-drive")                    \
  X(Heart, "heart")                             \
  X(HeartOff, "heart-off")                      \
  X(Inbox, "inbox")                             \
  X(Info, "info")                               \
  X(Inspector, "inspector")                     \
  X(LayoutDashboard, "layout-dashboard")        \
  X(Loader, "loader")                           \
  X(LoaderCircle, "loader-circle")              \
  X(Map, "map")                                 \
  X(Maximize, "maximize")                       \
  X(MemoryStick, "memory-stick")                \
  X(Menu, "menu")                               \
  X(Mic, "mic")                                 \
  X(Minimize, "minimize")                       \
  X(Minus, "minus")                             \
  X(Moon, "moon")                               \
  X(Network, "network")                         \
  X(Palette, "palette")                         \
  X(PanelBottom, "panel-bottom")                \
  X(PanelBottomOpen, "panel-bottom-open")       \
  X(PanelLeft, "panel-left")                    \
  X(PanelLeftClose, "panel-left-close")         \
  X(PanelLeftOpen, "panel-left-open")           \
  X(PanelRight, "panel-right")                  \
  X(PanelRightClose, "panel-right-close")       \
  X(PanelRightOpen, "panel-right-open")         \
  X(Pause, "pause")                             \
  X(Play, "play")                               \
  X(Plus, "plus")                               \
  X(Redo, "redo")                               \
  X(Redo2, "redo-2")                            \
  X(RefreshCw, "refresh-cw")                    \
  X(Replace, "replace")                         \
  X(ResizeCorner, "resize-corner")              \
  X(RotateCw, "rotate-cw")                      \
  X(Search, "search")                           \
  X(Settings, "settings")                       \
  X(Settings2, "settings-2")                    \
  X(SortAscending, "sort-ascending")            \
  X(SortDescending, "sort-descending")          \
  X(Square, "square")                           \
  X(SquareTerminal, "square-terminal")          \
  X(Star, "star")                               \
  X(StarFill, "star-fill")                      \
  X(StarOff, "star-off")                        \
  X(Sun, "sun")                                 \
  X(ThumbsDown, "thumbs-down")                  \
  X(ThumbsUp, "thumbs-up")                      \
  X(TriangleAlert, "triangle-alert")            \
  X(Undo, "undo")                               \
  X(Undo2, "undo-2")

// The values count up from 0 in the order of the list, and `path` uses them as indexes into a
// table made from the same list. A new entry in the middle renumbers those after it, which does
// not matter to code that goes by name, but would to numbers stored somewhere. The table takes its
// length from `Undo2`: an entry added behind it gives more paths than the array has places, which
// does not compile until that length is changed as well. The type has room for 256 entries.
enum class IconName : uint8_t {
// Keeps the first argument and drops the file name: `X(ArrowDown, "arrow-down")` becomes
// `ArrowDown,` and, as the second entry, gets the value 1. The two columns are needed because a
// file name such as "redo-2" is no identifier. The comma left after the last entry is allowed in
// an enum.
#define X(name, file) name,
  // `X` has to be defined before this line and is undefined right after it, so that the next user
  // of the list can give it another meaning without a clash. An entry must not share its name with
  // a macro that is known here, as the preprocessor would replace the name before the enum sees
  // it.
  KELVO_KIT_ICONS(X)
#undef X
};
/// "icons/check.svg"
SharedString path(IconName name);

}  // namespace ui_component::icon

namespace ui_component {

using icon::IconName;

/// An icon, 16 px large, in the text colour.
framework::Svg make_icon(IconName name);
/// The same for any icon of assets/icons: `make_icon("file-plus")`.
framework::Svg make_icon(std::string_view name);

}  // namespace ui_component
