#include "platform/base/file_attributes.h"

#include <linux/limits.h>
#include <sys/xattr.h>

#include <string>
#include <vector>

namespace qm {

void CopyFileAttributes(const FileHandle& from, const FileHandle& to) {
    std::vector<char> names(XATTR_LIST_MAX), value(XATTR_SIZE_MAX);  // the system allows no more
    const ssize_t size = flistxattr(from.Descriptor(), names.data(), names.size());
    for (ssize_t at = 0; at < size;) {
        const std::string name = names.data() + at;
        at += std::ssize(name) + 1;
        if (!name.starts_with("user.")) continue;
        const ssize_t length =
            fgetxattr(from.Descriptor(), name.c_str(), value.data(), value.size());
        if (length >= 0)
            fsetxattr(to.Descriptor(), name.c_str(), value.data(), static_cast<size_t>(length), 0);
    }
}

}  // namespace qm
