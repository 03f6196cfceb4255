/*
 * Maps a whole file into memory for reading, and unmaps it when its last owner lets go.
 */
#include "engine/base/FileView.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include "engine/base/Files.h"

namespace engine {

std::shared_ptr<const FileView> FileView::Open(const std::string& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return nullptr;
    const int64_t length = Files::Length(path);
    // mmap refuses a length of 0, and Length gives -1 on failure, so both count as a failed
    // mapping.
    void* start = length > 0 ? mmap(nullptr, length, PROT_READ, MAP_PRIVATE, file, 0) : MAP_FAILED;
    // The mapping stays valid without the descriptor.
    close(file);
    if (start == MAP_FAILED) return nullptr;
    return std::shared_ptr<const FileView>(
        new FileView({static_cast<const char*>(start), static_cast<size_t>(length)}));
}

FileView::~FileView() { munmap(const_cast<char*>(bytes.data()), bytes.size()); }
void FileView::GiveBack() const { madvise(const_cast<char*>(bytes.data()), bytes.size(), MADV_DONTNEED); }

}  // namespace engine
