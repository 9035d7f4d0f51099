// Files that are replaced as a whole or not at all.
#pragma once

#include <cstdio>
#include <filesystem>
#include <memory>

namespace de {

class LocalFile {
  public:
    // Null when the file can't be written there.
    static std::unique_ptr<LocalFile> create(const wchar_t* path);
    ~LocalFile();
    LocalFile(const LocalFile&) = delete;

    void write(const void* bytes, size_t count);
    // Closes the file and gives it its name. False when anything was not written: what had that name is still there.
    bool commit();

  private:
    LocalFile() = default;

    std::FILE* file_ = nullptr;
    std::filesystem::path path_;
    std::filesystem::path side_; // what is being written; empty for a device or a pipe, which is written in place
    bool failed_ = false;
};

} // namespace de
