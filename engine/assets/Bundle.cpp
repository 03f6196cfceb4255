/*
 * Reads assets out of zip archives and gets such archives from the game's folder, a cache or the
 * web. A request finds or fetches the file, Finish marks it as used and opens it, and the bundle
 * then serves as a source whose files are unpacked and checked here. Loaded assets that are still
 * used when their bundle closes move to a common list of orphans, from which they go once no
 * handle is left. The lists of open bundles and orphans have no lock, which is why LetGo brings
 * the end of a bundle to the main thread; the archive has one, since other threads read from it.
 */
#include "engine/assets/Bundle.h"

#include <libdeflate.h>
#include <zip.h>

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/FileView.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Threads.h"

namespace fs = std::filesystem;

namespace engine {

namespace {

constexpr uint64_t largestFile = 512u << 20;  // what claims to be larger is no bundle of ours

// Plain pointers: a bundle enters in Open and leaves in Close, which its destructor calls too.
std::vector<Bundle*>& OpenBundles() {
    static std::vector<Bundle*> bundles;
    return bundles;
}

// Loaded from bundles that are closed, and still used.
std::vector<std::unique_ptr<Asset>>& Orphans() {
    static auto& orphans = *new std::vector<std::unique_ptr<Asset>>();
    return orphans;
}

// Those that nobody uses any more. What one refers to is free only after it; its end may close another bundle.
int DropOrphans() {
    int count = 0;
    for (;;) {
        auto unused = std::ranges::stable_partition(Orphans(), [](auto& one) { return one->HandleCount() > 0; });
        if (unused.empty()) return count;
        // Moved out and erased from the list before they are destroyed at the end of this round:
        // their end may close a bundle, which changes the list again. The next round finds what
        // they alone had referred to.
        const std::vector gone(std::move_iterator(unused.begin()), std::move_iterator(unused.end()));
        Orphans().erase(unused.begin(), unused.end());
        count += static_cast<int>(gone.size());
    }
}

std::string LastSegment(std::string_view address) {
    address = address.substr(0, address.find_first_of("?#"));
    return std::string(address.substr(address.rfind('/') + 1));
}

// A name that is safe in any folder; different addresses keep different names.
std::string SafeName(std::string_view name) {
    std::string safe;
    for (const unsigned char c : name) {
        // Setting bit 32 turns capital letters into small ones, so one range covers both. All else
        // is written as its hex code, the percent sign too, or two names could become one. A dot
        // in front is also escaped: ".." becomes "%2E." and can't lead out of the folder.
        const bool isPlain = (c >= '0' && c <= '9') || ((c | 32) >= 'a' && (c | 32) <= 'z') || c == '_' || c == '-';
        if (isPlain || (c == '.' && !safe.empty())) {
            safe += static_cast<char>(c);
        } else {
            safe += fmt::format("%{:02X}", c);
        }
    }
    // Measured after escaping, which makes three characters of one. FileOf takes the empty name as
    // no file.
    return safe.size() > 200 ? "" : safe;
}

std::string CacheFolder() { return Files::CacheFolder() + "/bundles"; }

BundleRequest::Fetch fetch = nullptr;
constexpr const char* half = ".half";  // of a bundle that is on its way, or stays there for the next try

}  // namespace

// ---- Bundle ----

std::string Bundle::Packaged(std::string_view name) {
    return Files::AssetFolder() + "/bundles/" + SafeName(LastSegment(name));
}

std::shared_ptr<Bundle> Bundle::Open(const std::string& file) {
    // The consistency check makes opening fail for a file whose directory does not agree with its
    // entries. It does not look at the contents; Unpack checks those.
    zip* archive = zip_open(file.c_str(), ZIP_RDONLY | ZIP_CHECKCONS, nullptr);
    if (!archive) return nullptr;
    std::shared_ptr<Bundle> bundle(new Bundle(archive, file), LetGo);
    OpenBundles().push_back(bundle.get());
    return bundle;
}

// The last to hold it may be a thread that has read from it. What closes with it is the main thread's.
void Bundle::LetGo(Bundle* bundle) {
    if (MainThread::IsCurrent()) return delete bundle;
    MainThread::Post([bundle] { delete bundle; });
}

Bundle::~Bundle() { Close(); }

// May run twice, from Unload and from the destructor; the second time it finds nothing loaded and
// no archive.
void Bundle::Close() {
    std::erase(OpenBundles(), this);
    DropOrphans();  // of the last loading screen, say
    // Has to come before Forget, which destroys all that is still in `loaded`.
    for (auto& [_, asset] : loaded)
        if (asset->HandleCount() > 0) Orphans().push_back(std::move(asset));
    Forget();
    // Waits for a thread that is reading from the archive just now; those that come later find
    // none.
    const std::lock_guard guard(lock);
    if (archive) zip_discard(std::exchange(archive, nullptr));
}

void Bundle::Unload(bool withObjects) {
    // First, so that Close finds nothing to keep as an orphan.
    if (withObjects) UnloadAll();
    Close();
}

std::vector<std::string> Bundle::Files() {
    std::vector<std::string> files;
    const std::lock_guard guard(lock);
    // Names that end with a slash are folders. A closed bundle has no files.
    for (int64_t i = 0; archive && i < zip_get_num_entries(archive, 0); ++i)
        if (const char* name = zip_get_name(archive, i, 0); name && *name && name[strlen(name) - 1] != '/')
            files.push_back(name);
    return files;
}

// All that does not lie beside the game has come later.
bool Bundle::MayBeNewer() const { return !file.starts_with(Files::AssetFolder() + "/"); }

namespace {

// As it lies in the archive: whoever has read it need not hold the archive any longer while he unpacks it.
struct PackedEntry {
    std::string bytes;
    // While `valid` is 0 nothing is known of the entry: Unpack then gives none, but does not call
    // it damaged.
    zip_stat_t about{};
    // Sets a broken entry apart from a missing one; only the broken one makes Read doubt the file.
    bool isDamaged = false;

    static PackedEntry Read(zip* archive, const std::string& name) {
        PackedEntry entry;
        auto& about = entry.about;
        constexpr zip_uint64_t known = ZIP_STAT_SIZE | ZIP_STAT_COMP_SIZE | ZIP_STAT_CRC | ZIP_STAT_COMP_METHOD;
        if (!archive || zip_stat(archive, name.c_str(), 0, &about) != 0 || (about.valid & known) != known) return {};
        // Before any memory is taken, since both sizes are merely what the archive claims.
        if (std::max(about.size, about.comp_size) > largestFile) return {};
        zip_file_t* stream = zip_fopen(archive, name.c_str(), ZIP_FL_COMPRESSED);
        entry.isDamaged = !stream;
        if (!stream) return entry;
        // A failed read gives -1, which counts as no bytes here; the comparison below then finds
        // the entry too short.
        entry.bytes.resize_and_overwrite(about.comp_size, [&](char* start, size_t) {
            return std::max<int64_t>(zip_fread(stream, start, about.comp_size), 0);
        });
        entry.isDamaged = entry.bytes.size() < about.comp_size;
        zip_fclose(stream);
        return entry;
    }

    // libzip would do it too, in thrice the time: most of what opening the garden takes.
    std::optional<std::string> Unpack() {
        if (isDamaged || !about.valid) return {};
        if (about.comp_method == ZIP_CM_DEFLATE) {
            // The packed bytes move aside, because `bytes` is filled anew with the unpacked ones.
            const std::string packed = std::exchange(bytes, {});
            const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> unpacker{
                libdeflate_alloc_decompressor(), libdeflate_free_decompressor};
            bytes.resize_and_overwrite(about.size, [&](char* start, size_t) {
                // With no place given for the actual length, success means that exactly
                // `about.size` bytes came out. A failure leaves the string empty.
                return libdeflate_deflate_decompress(unpacker.get(), packed.data(), packed.size(), start, about.size,
                                                     nullptr) == LIBDEFLATE_SUCCESS
                           ? about.size
                           : 0;
            });
        }
        // Entries that were stored without packing come straight here, so they are checked by
        // length and checksum as well.
        isDamaged = bytes.size() != about.size || libdeflate_crc32(0, bytes.data(), bytes.size()) != about.crc;
        if (isDamaged) return {};
        return std::move(bytes);
    }
};

}  // namespace

// Once more from the web, if it came from there.
static void Doubt(const std::string& file) {
    // Runs on whatever thread has read the file.
    if (BundleCache::Doubted && file.starts_with(CacheFolder())) BundleCache::Doubted(file);
}

// Lets libzip unpack, so that it can stop after the first bytes, and holds the lock all the while.
// A file with fewer bytes gives what it has.
std::optional<std::string> Bundle::ReadStart(const std::string& name, size_t enough) const {
    const std::lock_guard guard(lock);
    zip_file_t* stream = archive ? zip_fopen(archive, name.c_str(), 0) : nullptr;
    if (!stream) return std::nullopt;
    std::string bytes;
    bytes.resize_and_overwrite(
        enough, [&](char* start, size_t) { return std::max<int64_t>(zip_fread(stream, start, enough), 0); });
    zip_fclose(stream);
    return bytes;
}

std::optional<std::string> Bundle::Read(const std::string& name) const {
    // The lock ends with this lambda, so several threads can unpack at the same time.
    auto entry = [&] {
        const std::lock_guard guard(lock);
        return PackedEntry::Read(archive, name);
    }();
    auto bytes = entry.Unpack();
    if (entry.isDamaged) Doubt(file);
    return bytes;
}

std::function<std::string()> Bundle::ReaderOf(std::string name) const {
    // Takes along all it needs, and nothing of the bundle: each call opens an archive of its own
    // over the bytes of the view, so it needs neither the lock nor an open bundle.
    return [name = std::move(name), file = file, whole = FileView::Open(file)] {
        std::optional<std::string> bytes;
        zip_source_t* source =
            whole ? zip_source_buffer_create(whole->Bytes().data(), whole->Bytes().size(), 0, nullptr) : nullptr;
        if (zip* again = source ? zip_open_from_source(source, ZIP_RDONLY, nullptr) : nullptr) {
            bytes = PackedEntry::Read(again, name).Unpack();
            // The archive owns the source once it is open and frees it here. It reads from the
            // view's bytes, so it goes before they are given back.
            zip_discard(again);
            whole->GiveBack();
        } else {
            // If opening has failed, the source is still ours.
            zip_source_free(source);
        }
        if (!bytes) {
            LogError("'{}' can't be read from {}", name, file);
            Doubt(file);
        }
        return std::move(bytes).value_or("");
    };
}

std::vector<std::pair<std::string, std::string>> Bundle::ReadAll() {
    std::vector<std::pair<std::string, std::string>> all;
    // Files() has let go of the lock when the loop starts; Read takes it again for each file. What
    // can't be read is left out.
    for (auto& file : Files())
        if (auto bytes = Read(file)) all.emplace_back(file, std::move(*bytes));
    return all;
}

void Bundle::UnloadFromAny(Asset& asset) {
    // Named with its class because Bundle::Unload hides the inherited one.
    for (auto* bundle : OpenBundles()) bundle->AssetSource::Unload(asset);
    std::erase_if(Orphans(), [&](auto& orphan) { return orphan.get() == &asset; });
}

int Bundle::UnloadUnusedOfAll() {
    // Orphans first: what they refer to in an open bundle becomes unused only with them.
    int count = DropOrphans();
    for (auto* bundle : OpenBundles()) count += bundle->UnloadUnused();
    return count;
}

void PackBundle(const std::string& file, const std::vector<std::pair<std::string, std::string>>& entries) {
    Files::Write(file, "");  // makes the folder
    Files::Delete(file);     // else it would stay for its owner alone
    zip_t* zip = zip_open(file.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (auto& [name, text] : entries) {
        // libzip does not copy the text and reads it only in zip_close, so `entries` must stay
        // unchanged until then.
        const auto place =
            zip ? zip_file_add(zip, name.c_str(), zip_source_buffer(zip, text.data(), text.size(), 0), 0) : -1;
        // A fixed time instead of the present one, or the same entries would give different files.
        if (place >= 0) zip_file_set_mtime(zip, static_cast<zip_uint64_t>(place), 315532800, 0);
    }
    if (!zip || zip_close(zip) != 0)
        throw std::runtime_error(
            fmt::format("Can't write '{}': {}", file, zip ? zip_strerror(zip) : "it can't be opened"));
}

// ---- Cache ----

std::string BundleCache::FileOf(std::string_view address) {
    const std::string name = SafeName(LastSegment(address));
    return name.empty() ? "" : CacheFolder() + "/" + name;
}

bool BundleCache::Contains(std::string_view address) {
    const std::string file = FileOf(address);
    return !file.empty() && Files::Exists(file);
}

int64_t BundleCache::Size() {
    int64_t size = 0;
    for (auto& file : Files::List(CacheFolder())) size += Files::Length(CacheFolder() + "/" + file);
    return size;
}

void BundleCache::Clear() { Files::Delete(CacheFolder()); }

void BundleCache::DropUnused(int64_t seconds, const std::vector<std::string>& wanted) {
    std::set<std::string> kept;
    for (auto& address : wanted) kept.insert(FileOf(address));
    // Finish sets the time of writing at each use, so this compares with the last use. Negative
    // seconds put the limit into the future, and then all that is not wanted goes.
    const int64_t oldest = Clock::UtcMilliseconds() / 1000 - seconds;
    for (auto& name : Files::List(CacheFolder()))
        if (const std::string file = CacheFolder() + "/" + name;
            !kept.contains(file) && Files::WrittenAt(file) < oldest)
            Files::Delete(file);
}

// ---- Requests ----

struct BundleRequest::Way {
    Fetching fetching;
    Download download;
    bool isOver = false;
    std::string error;

    // Requests for the same file share one download for as long as one of them holds it. One that
    // is over is not given out again, so that a new request after a failure tries anew.
    static std::shared_ptr<Way> To(const std::string& file, const std::string& address) {
        static std::map<std::string, std::weak_ptr<Way>> all;
        auto& known = all[file];
        auto way = known.lock();
        if (!way || way->isOver) {
            way = std::make_shared<Way>(fetch(address, file + half));
            known = way;
        }
        return way;
    }
    // Each request that waits moves the download on by asking. The file gets its real name only
    // when it is complete, so whatever lies under that name can be opened at once. After the end
    // or a failure the fetching is not asked again.
    bool IsOver(const std::string& file) {
        try {
            if (isOver || !fetching(download)) return isOver;
            Files::Rename(file + half, file);
        } catch (const std::exception& failure) {
            error = failure.what();
        }
        return isOver = true;
    }
};

void BundleRequest::SetFetch(Fetch how) { fetch = how; }

BundleRequest::BundleRequest(std::string address, bool opensAtOnce)
    : address(std::move(address)), opensAtOnce(opensAtOnce) {}

BundleRequest::~BundleRequest() = default;

void BundleRequest::Send() {
    if (std::exchange(isSent, true)) return;
    if (address.starts_with("http://")) {
        error = "Bundles come over https only";
        return;
    }
    const bool isWeb = address.starts_with("https://");
    file = isWeb ? BundleCache::FileOf(address) : Bundle::Packaged(address);
    if (address.starts_with("file://") && !Files::Exists(file)) file = address.substr(7);
    if (file.empty()) {
        error = "The address names no file";
    } else if (isWeb && !Files::Exists(file)) {
        if (!fetch) {
            error = "There is no way to the web";
            return;
        }
        std::error_code ignored;  // then nothing can be written there
        fs::create_directories(fs::path(file).parent_path(), ignored);
        way = Way::To(file, address);
    } else {
        Finish();
    }
}

void BundleRequest::Finish() const {
    std::error_code ignored;
    const std::chrono::sys_time now{std::chrono::milliseconds(Clock::UtcMilliseconds())};
    // The time of writing tells when a bundle was last used.
    if (file.starts_with(CacheFolder())) fs::last_write_time(file, std::chrono::file_clock::from_sys(now), ignored);
    if (!Files::Exists(file)) {
        error = fmt::format("'{}' does not exist", file);
    } else if (opensAtOnce) {
        bundle = Bundle::Open(file);
    }
}

// An error counts as done as well. A request that was never sent does not get done.
bool BundleRequest::IsDone() const {
    if (!isSent) return false;
    if (way) {
        if (!way->IsOver(file)) return false;
        error = way->error;
        received = std::exchange(way->download.received, 0);  // once, however many have waited for it
        // From now on the result is settled: later calls neither ask the download nor finish
        // again.
        way = nullptr;
        if (error.empty()) Finish();
    }
    return true;
}

// IsDone comes first, since it moves the download on and may let go of `way`. If it says no and
// there is no `way`, nothing was sent yet.
float BundleRequest::Progress() const { return IsDone() ? 1 : way ? way->download.progress : 0; }

std::shared_ptr<Bundle> BundleRequest::TakeBundle() {
    if (!IsDone() || !error.empty()) return nullptr;
    // Opens it now if the request was told not to, or tries once more if that has failed.
    if (!bundle) bundle = Bundle::Open(file);
    // A file that can't be opened would fail again and again: the next request shall fetch it anew.
    if (!bundle && file.starts_with(CacheFolder())) Files::Delete(file);
    return bundle;
}

}  // namespace engine
