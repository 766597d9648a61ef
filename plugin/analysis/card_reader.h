#pragma once

#include "common/foundation/texts/error_record.h"
#include "gearbase/main_pane.h"

#include <QObject>

#include <memory>
#include <thread>
#include <vector>

/// Reads the memory card whose dump the main window has checked, on a thread of its own: the data, and a copy
/// of its files in the import's archive. Nothing on the card changes.
class CardReader : public QObject
{
    Q_OBJECT
public:
    struct Result {
        std::shared_ptr<CKestoBaseData> data; ///< none when the reading was stopped or failed
        std::vector<CError> errors;
        bool hasNoSession = false;
    };

    /// Stops and waits.
    ~CardReader() override;

    void start(CardReading reading);
    /// Only asks; ended() follows.
    void stop() { m_thread.request_stop(); }
    bool isReading() const { return m_thread.joinable(); }
    /// After ended().
    Result takeResult();

signals:
    void ended();

private:
    static Result read(CardReading reading, const std::stop_token &stop);

    Result m_result; ///< of the thread until it has been joined
    std::jthread m_thread;
};
