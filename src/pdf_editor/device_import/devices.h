#pragma once

#include <optional>

#include "platform/camera.h"
#include "platform/scanner.h"

namespace pdf_editor::device_import {

/// What pictures can come from.
struct Device {
  std::string name;
  std::optional<platform::Scanner> scanner;  ///< else it is a camera
  platform::ScannerChoices choices;
  platform::Camera camera;
  std::vector<std::string> pictures;  ///< on the camera
};

/// All that are connected, with what they offer. The error is that of a device that did not answer,
/// when there is no other. Blocks.
Result<std::vector<Device>, platform::DeviceError> find_devices(const JobControl& job);

/// Paper that a scanner may be given, in millimetres.
struct Paper {
  const char* name;
  double width, height;
};
/// Those that it can see; the usual one of the user's country first, if it is among them.
std::vector<Paper> papers_for(const platform::ScannerChoices& choices);

}  // namespace pdf_editor::device_import
