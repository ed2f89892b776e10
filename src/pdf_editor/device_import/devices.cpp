#include "pdf_editor/device_import/devices.h"

#include <langinfo.h>

#include <algorithm>
#include <mutex>

#include "foundation/log.h"
#include "foundation/parallel.h"

namespace pdf_editor::device_import {

using platform::DeviceError;

Result<std::vector<Device>, DeviceError> find_devices(const JobControl& job) {
  std::vector<Device> devices;
  std::optional<DeviceError> failure;
  const auto note = [&](const char* what, const DeviceError& error) {
    log_warn("pdf_editor::device_import", "{}: {}", what, error.message);
    if (!failure || failure->kind == DeviceError::Kind::NotInstalled) failure = error;
  };
  if (auto scanners = platform::find_scanners(job))
    for (auto& scanner : *scanners)
      devices.push_back({.name = scanner.name, .scanner = std::move(scanner)});
  else
    note("no look for scanners", scanners.error());
  if (auto cameras = platform::find_cameras(job))
    for (auto& camera : *cameras)
      devices.push_back({.name = camera.name, .camera = std::move(camera)});
  else
    note("no look for cameras", cameras.error());

  // Each takes a while to answer.
  std::vector<char> answers(devices.size());
  std::mutex mutex;
  for_each_parallel(devices.size(), [&](size_t i) {
    Device& device = devices[i];
    std::optional<DeviceError> error;
    if (device.scanner) {
      auto choices = platform::choices_of(*device.scanner, job);
      choices ? void(device.choices = std::move(*choices)) : void(error = choices.error());
    } else {
      auto pictures = platform::pictures_on(device.camera, job);
      pictures ? void(device.pictures = std::move(*pictures)) : void(error = pictures.error());
    }
    answers[i] = !error;
    std::lock_guard lock(mutex);
    if (error) note(device.name.c_str(), *error);
  });
  size_t i = 0;
  std::erase_if(devices, [&](const Device&) { return !answers[i++]; });
  if (devices.empty() && failure) return Err(*failure);
  return devices;
}

std::vector<Paper> papers_for(const platform::ScannerChoices& choices) {
  std::vector<Paper> papers;
  // A little may be missing at the edge.
  constexpr double missing = 3;
  for (const Paper& paper : {Paper{"A4", 210, 297},
                             {"Letter", 215.9, 279.4},
                             {"A5", 148, 210},
                             {"Legal", 215.9, 355.6},
                             {"A3", 297, 420}})
    if (paper.width <= choices.width + missing && paper.height <= choices.height + missing)
      papers.push_back({paper.name, std::min(paper.width, choices.width),
                        std::min(paper.height, choices.height)});
  const auto usual_height = reinterpret_cast<intptr_t>(::nl_langinfo(_NL_PAPER_HEIGHT));
  if (papers.size() > 1 && usual_height == 279) std::swap(papers[0], papers[1]);
  return papers;
}

}  // namespace pdf_editor::device_import
