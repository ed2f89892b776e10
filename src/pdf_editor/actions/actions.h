#pragma once

#include "framework/action.h"

// The commands of documents. Only what the program can do is declared here: menus, toolbars and key
// bindings leave out the rest.

namespace pdf {

// Files and tabs
KELVO_ACTION(pdf, Open);
KELVO_ACTION(pdf, ClearRecent);
KELVO_ACTION(pdf, Save);
KELVO_ACTION(pdf, SaveAs);
KELVO_ACTION(pdf, NextTab);
KELVO_ACTION(pdf, PreviousTab);
KELVO_ACTION(pdf, Undo);
KELVO_ACTION(pdf, Redo);

// The selected pages, or the page in view
KELVO_ACTION(pdf, RotateLeft);
KELVO_ACTION(pdf, RotateRight);
KELVO_ACTION(pdf, DeletePages);
KELVO_ACTION(pdf, InsertBlankPage);
KELVO_ACTION(pdf, DuplicatePages);
KELVO_ACTION(pdf, MovePagesUp);
KELVO_ACTION(pdf, MovePagesDown);
KELVO_ACTION(pdf, InsertFromFile);
KELVO_ACTION(pdf, ExtractPages);
KELVO_ACTION(pdf, SplitPages);
KELVO_ACTION(pdf, CropPages);
KELVO_ACTION(pdf, RemoveCrop);

// Choosing pages where all are shown
KELVO_ACTION(pdf, SelectAllPages);
KELVO_ACTION(pdf, SelectPreviousPage);
KELVO_ACTION(pdf, SelectNextPage);
KELVO_ACTION(pdf, SelectPageAbove);
KELVO_ACTION(pdf, SelectPageBelow);
KELVO_ACTION(pdf, ExtendSelectionPrevious);
KELVO_ACTION(pdf, ExtendSelectionNext);
KELVO_ACTION(pdf, OpenSelectedPage);

// Viewing
KELVO_ACTION(pdf, ZoomIn);
KELVO_ACTION(pdf, ZoomOut);
KELVO_ACTION(pdf, ActualSize);
KELVO_ACTION(pdf, AutomaticZoom);
KELVO_ACTION(pdf, FitWidth);
KELVO_ACTION(pdf, FitPage);
KELVO_ACTION(pdf, ToggleSidebar);
KELVO_ACTION(pdf, ToggleToolPanel);
KELVO_ACTION(pdf, ToggleAssistant);
KELVO_ACTION(pdf, ShowBookmarks);
KELVO_ACTION(pdf, ToggleFocusView);
KELVO_ACTION(pdf, PreviousPage);
KELVO_ACTION(pdf, NextPage);
KELVO_ACTION(pdf, GoToPage);  ///< asks for its number
KELVO_ACTION(pdf, ScrollUp);
KELVO_ACTION(pdf, ScrollDown);
KELVO_ACTION(pdf, ScrollLeft);
KELVO_ACTION(pdf, ScrollRight);
KELVO_ACTION(pdf, ScrollPageUp);
KELVO_ACTION(pdf, ScrollPageDown);
KELVO_ACTION(pdf, ScrollHome);
KELVO_ACTION(pdf, ScrollEnd);

// What is on the page
KELVO_ACTION(pdf, DeleteMark);
KELVO_ACTION(pdf, Copy);
KELVO_ACTION(pdf, Paste);
KELVO_ACTION(pdf, SelectAll);
KELVO_ACTION(pdf, Find);
KELVO_ACTION(pdf, FindNext);
KELVO_ACTION(pdf, FindPrevious);
KELVO_ACTION(pdf, Dismiss);

// Forms
KELVO_ACTION(pdf, FillAndSign);
KELVO_ACTION(pdf, FillFromHistory);

// Tools that notices lead to
KELVO_ACTION(pdf, CheckSignatures);
KELVO_ACTION(pdf, RecogniseText);

/// Carries a place in a list; made only in code.
#define KELVO_NUMBERED_ACTION(Name)                                \
  struct Name {                                                    \
    static constexpr std::string_view action_name = "pdf::" #Name; \
    uint64_t index = 0;                                            \
    bool operator==(const Name&) const = default;                  \
  };                                                               \
  KELVO_REGISTER(Name)
KELVO_NUMBERED_ACTION(ShowTab);     ///< among the window's tabs
KELVO_NUMBERED_ACTION(OpenRecent);  ///< among the recent files
#undef KELVO_NUMBERED_ACTION

}  // namespace pdf
