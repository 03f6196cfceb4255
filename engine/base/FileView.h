#pragma once

// A file's bytes, without reading it: the system brings in what is looked at, and takes it away when memory is short.
//
//     if (auto picture = FileView::Open(path)) Show(picture->Bytes());

namespace engine {

class FileView {
public:
    static std::shared_ptr<const FileView> Open(const std::string& path);  // none if it can't be opened, or is empty
    ~FileView();
    FileView(const FileView&) = delete;
    std::string_view Bytes() const { return bytes; }
    void GiveBack() const;  // nobody needs to look at it for now

private:
    explicit FileView(std::string_view bytes) : bytes(bytes) {}
    const std::string_view bytes;
};

}  // namespace engine
