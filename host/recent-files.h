// The files that were opened or saved last, newest first. They are settings of the application.
#pragma once

#include <filesystem>
#include <vector>

namespace zyv {

class Application;

class RecentFiles {
  public:
    explicit RecentFiles(Application& application) : application_(application) {}

    std::vector<std::filesystem::path> all() const;
    // Its folder is also where the next file dialog starts.
    void add(const std::filesystem::path& file);
    void remove(const std::filesystem::path& file);

  private:
    void store(const std::vector<std::filesystem::path>& files);

    Application& application_;
};

} // namespace zyv
