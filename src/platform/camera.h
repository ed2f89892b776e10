#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/device_program.h"

// Cameras, and phones set to transfer photos, through the system's `gphoto2`. Every call blocks.

namespace platform {

struct Camera {
  std::string name;  ///< "Canon EOS 80D"
  std::string port;  ///< "usb:001,005"
};
Result<std::vector<Camera>, DeviceError> find_cameras(const foundation::JobControl& job = {});
std::vector<Camera> read_cameras(std::string_view table);

/// The pictures on it that this program can read: "/store_00010001/DCIM/100CANON/IMG_0001.JPG".
Result<std::vector<std::string>, DeviceError> pictures_on(const Camera& camera,
                                                          const foundation::JobControl& job = {});
/// Copies one into a new file.
Result<void, DeviceError> copy_picture(const Camera& camera, const std::string& picture,
                                       const std::filesystem::path& target,
                                       const foundation::JobControl& job = {});
/// Copies small ones into `folder`, for as many as have any, and tells each one's place in the
/// list.
void copy_small_pictures(const Camera& camera, const std::vector<std::string>& pictures,
                         const std::filesystem::path& folder,
                         const std::function<void(size_t, const std::filesystem::path&)>& copied,
                         const foundation::JobControl& job = {});

}  // namespace platform
