#include "common/foundation/texts/notifier.h"

#include <QTextStream>

#include <mutex>
#include <utility>

namespace
{

/// Serves while no other is installed.
class ConsoleNotifier : public Notifier
{
public:
    void tell(const QString &message) override { QTextStream(stderr) << message << '\n'; }
    void tell(const std::vector<CError> &errors) override
    {
        for (const CError &error : errors)
            tell(error.GetTypeStr() + ": " + error.GetMsg());
    }
    void open(const QString &path) override { tell(path); }
};

std::mutex mutex;
std::shared_ptr<Notifier> installed = std::make_shared<ConsoleNotifier>();
Notifier *inFront = nullptr;

} // namespace

Notifier &Notifier::current()
{
    const std::lock_guard lock(mutex);
    return inFront ? *inFront : *installed;
}

void Notifier::install(std::shared_ptr<Notifier> notifier)
{
    const std::lock_guard lock(mutex);
    installed = notifier ? std::move(notifier) : std::make_shared<ConsoleNotifier>();
}

void Notifier::putInFront(Notifier *notifier)
{
    const std::lock_guard lock(mutex);
    inFront = notifier;
}
