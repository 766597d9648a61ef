#include "common/foundation/files/safe_path.h"

#include <algorithm>

std::optional<QString> safeChild(const QString &root, const QString &name)
{
    const auto isForbidden = [](QChar c) {
        return c == '/' || c == '\\' || c.category() == QChar::Other_Control;
    };
    if (root.isEmpty() || name.isEmpty() || name == "." || name == ".." ||
        std::ranges::any_of(name, isForbidden) || name.toUtf8().size() > 255)
        return std::nullopt;
    return root.endsWith('/') ? root + name : root + '/' + name;
}
