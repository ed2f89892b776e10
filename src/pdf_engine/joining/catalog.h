#pragma once

#include "pdf_engine/joining/importer.h"

namespace pdf_editor::joining {

/// The entries of the catalog that travel with pages of one document: how it opens, its language,
/// its layers, but nothing about its other pages.
std::string catalog_entries(Importer& importer, Holder holder);

/// By which files are compared whose colours are meant for the same printer or screen; empty for a
/// file that does not say.
std::string output_intents_key(const pdf::Reader& reader);

}  // namespace pdf_editor::joining
