// A file is written beside the one that it replaces, brought to the disk, and renamed: whoever looks, now or after a
// crash, sees the old content or the new one. The writer holds a lock on the new file, which ends with the process: so
// the next save knows what a killed one has left, and clears it away.
#include "local-file.h"

#include <zyvde-paths.h>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace de {

namespace {

constexpr char side_beginning[] = ".zyv-", side_ending[] = ".part";

void clearAwayLeftovers(const fs::path& folder)
{
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename();
        if (!name.starts_with(side_beginning) || !name.ends_with(side_ending)) continue;
        const int file = open(entry->path().c_str(), O_RDWR | O_NOFOLLOW | O_CLOEXEC);
        if (file < 0) continue;
        if (flock(file, LOCK_EX | LOCK_NB) == 0) std::remove(entry->path().c_str());
        close(file);
    }
}

} // namespace

std::unique_ptr<LocalFile> LocalFile::create(const wchar_t* path)
{
    std::unique_ptr<LocalFile> result(new LocalFile);
    result->path_ = narrowPath(path);
    std::error_code error;
    const fs::file_status old = fs::status(result->path_, error);
    if (fs::exists(old)) {
        // Renaming would replace even a protected file.
        if (fs::is_directory(old) || access(result->path_.c_str(), W_OK) != 0) return nullptr;
        if (!fs::is_regular_file(old)) {
            result->file_ = std::fopen(result->path_.c_str(), "wb");
            return result->file_ ? std::move(result) : nullptr;
        }
        result->path_ = fs::canonical(result->path_, error); // a link stays, and what it leads to is replaced
        if (error) return nullptr;
    }

    const fs::path folder = result->path_.parent_path();
    clearAwayLeftovers(folder.empty() ? "." : folder);
    static int serial = 0;
    for (;;) {
        const std::string number = std::to_string(getpid()) + "-" + std::to_string(++serial);
        result->side_ = folder / (side_beginning + number + side_ending);
        result->file_ = std::fopen(result->side_.c_str(), "wbxe");
        if (!result->file_ && errno == EEXIST) continue;
        if (!result->file_) return nullptr;
        flock(fileno(result->file_), LOCK_EX);
        if (fs::exists(result->side_, error) || error) break;
        std::fclose(result->file_); // another process cleared it away before it was locked
    }
    if (fs::exists(old)) fs::permissions(result->side_, old.permissions(), error);
    return result;
}

LocalFile::~LocalFile()
{
    if (!file_) return;
    std::fclose(file_);
    if (!side_.empty()) std::remove(side_.c_str());
}

void LocalFile::write(const void* bytes, size_t count)
{
    if (std::fwrite(bytes, 1, count, file_) != count) failed_ = true;
}

bool LocalFile::commit()
{
    failed_ |= std::fflush(file_) != 0;
    // Some file systems have nothing to bring to a disk and answer that the question makes no sense.
    if (!side_.empty()) failed_ |= fsync(fileno(file_)) != 0 && errno != EINVAL && errno != ENOSYS;
    const int lock = dup(fileno(file_)); // until the file has its name
    failed_ |= std::fclose(file_) != 0;
    file_ = nullptr;
    if (!side_.empty()) {
        failed_ = failed_ || std::rename(side_.c_str(), path_.c_str()) != 0;
        if (failed_) std::remove(side_.c_str());
    }
    close(lock);
    return !failed_;
}

} // namespace de

namespace {

struct ByteSink : sDEByteStreamToLocalFile {
    std::unique_ptr<de::LocalFile> file;
};

void putBytes(void* context, const void* bytes, int count)
{
    if (count > 0) static_cast<ByteSink*>(context)->file->write(bytes, static_cast<size_t>(count));
}

} // namespace

sDEByteStreamToLocalFile* DEGetByteStreamToLocalFile(const wchar_t* path)
{
    DE_REQUIRE(path, nullptr);
    auto file = de::LocalFile::create(path);
    if (!file) return nullptr;
    auto* sink = new ByteSink;
    sink->putBytes = putBytes;
    sink->context = sink;
    sink->file = std::move(file);
    return sink;
}

int DEDestroyByteStreamToLocalFile(sDEByteStreamToLocalFile* stream)
{
    DE_REQUIRE(stream, 0);
    const std::unique_ptr<ByteSink> sink(static_cast<ByteSink*>(stream));
    return sink->file->commit();
}
