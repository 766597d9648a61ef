#include "common/foundation/texts/held_messages.h"

#include "common/foundation/texts/notifier.h"

#include <functional>
#include <mutex>
#include <thread>
#include <utility>

namespace
{

std::mutex mutex;
int holds = 0;

/// Serves while messages are held.
class WaitingNotifier : public Notifier
{
public:
    void tell(const QString &message) override
    {
        add({[message](Notifier &notifier) { notifier.tell(message); }, message});
    }
    void confirm(const QString &message) override
    {
        add({[message](Notifier &notifier) { notifier.confirm(message); }, message});
    }
    void tell(const std::vector<CError> &errors) override
    {
        add({[errors](Notifier &notifier) { notifier.tell(errors); }, {}});
    }
    void open(const QString &path) override
    {
        add({[path](Notifier &notifier) { notifier.open(path); }, {}});
    }

    struct Message {
        std::function<void(Notifier &)> tell;
        QString text; ///< of a plain message
        std::thread::id teller = std::this_thread::get_id();

        bool isOwnText() const { return !text.isEmpty() && teller == std::this_thread::get_id(); }
    };
    std::vector<Message> messages; ///< under the mutex

private:
    void add(Message message)
    {
        {
            const std::lock_guard lock(mutex);
            if (holds > 0)
                return messages.push_back(std::move(message));
        }
        message.tell(Notifier::current()); // another thread has asked for the notifier just before the end
    }
};

WaitingNotifier waiting;

} // namespace

HeldMessages::HeldMessages()
{
    const std::lock_guard lock(mutex);
    ++holds;
    Notifier::putInFront(&waiting);
}

HeldMessages::~HeldMessages()
{
    std::vector<WaitingNotifier::Message> messages;
    {
        const std::lock_guard lock(mutex);
        if (--holds == 0) {
            messages.swap(waiting.messages);
            Notifier::putInFront(nullptr);
        }
    }
    for (const WaitingNotifier::Message &message : messages)
        message.tell(Notifier::current());
}

QStringList HeldMessages::takeTexts()
{
    const std::lock_guard lock(mutex);
    QStringList texts;
    for (const WaitingNotifier::Message &message : waiting.messages)
        if (message.isOwnText())
            texts << message.text;
    std::erase_if(waiting.messages, std::mem_fn(&WaitingNotifier::Message::isOwnText));
    return texts;
}
