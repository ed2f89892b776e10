#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "framework/element.h"
#include "pdf_editor/document/document.h"
#include "pdf_editor/viewer/pdf_viewer.h"

namespace pdf_editor::tool {

class ToolHost;

using DocumentPtr = framework::Entity<document::Document>;

/// The documents of the main window, for what does not know the window: tools, assistants. Call it
/// outside of updates of the window's own view, as all functions of tools are.
class OpenDocuments : public framework::View {
 public:
  virtual std::vector<DocumentPtr> documents() const = 0;
  virtual DocumentPtr active_document() const = 0;
  virtual framework::Entity<viewer::PdfViewer> active_viewer() const = 0;
  /// What lies over the document's pages; empty if it was closed.
  virtual framework::Entity<ToolHost> tool_host(const DocumentPtr& document) const = 0;

  /// In a tab of its own, or in the one that it has. The error is what the user was told, if
  /// anything. Who has just made the file knows its password: the user is not asked for it again.
  using Opened = Result<DocumentPtr, SharedString>;
  virtual Task<Opened> open_document(std::filesystem::path file,
                                     std::optional<std::string> password = {}) = 0;
  /// A tab for a document that was made, such as several files joined.
  virtual void add_document(DocumentPtr document, framework::Window& window) = 0;
  /// Its tab comes to the front, once what was typed in the other is in its document.
  virtual void show_document(const DocumentPtr& document, framework::Window& window) = 0;
  /// As the Save command does: asks where to, if there is no file yet. False if it is not saved.
  virtual Task<bool> save_document(DocumentPtr document) = 0;
};

/// Whether a file is open here with changes that are not in it yet. What reads the file itself does
/// not see them.
bool has_unsaved_changes(const framework::WeakEntity<OpenDocuments>& documents,
                         const std::filesystem::path& file);

}  // namespace pdf_editor::tool
