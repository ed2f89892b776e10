#pragma once

namespace pdf_editor::workspace {

/// The keys of all commands for documents but those that only a page view hears. Once, after the
/// kit has started.
void bind_keys();

}  // namespace pdf_editor::workspace
