#include "plugin/analysis/card_reader.h"

#include "gearbase/data/card/card_import.h"
#include "plugin/device/download/download_data.h"

#include <utility>

CardReader::~CardReader()
{
    m_thread = {};
}

void CardReader::start(CardReading reading)
{
    m_thread = std::jthread([this, reading](const std::stop_token &stop) {
        m_result = read(reading, stop);
        emit ended();
    });
}

CardReader::Result CardReader::read(CardReading reading, const std::stop_token &stop)
{
    SDFileMgr &card = SDFileMgr::GetSDFileMgr();
    Result result;
    bool isComplete = false;
    try {
        const auto data = std::make_shared<CKestoAutoData>();
        if (card.LoadData(*data, stop)) {
            result.hasNoSession = data->SortSessionFromDLD() <= 0;
            isComplete = !result.hasNoSession && card.ArchiveFiles(stop, reading);
        }
        result.data = data;
        result.errors = card.GetErrors();
    } catch (const std::exception &error) {
        isComplete = false;
        result.errors = card.GetErrors();
        result.errors.emplace_back(CError::EErrorType::Error, Txt::UnknownError, error.what(),
                                   Txt::UnknownError);
    }
    if (!isComplete) {
        result.data.reset();
        card.RollbackCopiedFiles();
    }
    return result;
}

CardReader::Result CardReader::takeResult()
{
    const bool isStopped = m_thread.get_stop_token().stop_requested();
    m_thread = {};
    Result result = std::exchange(m_result, {});
    if (isStopped && result.data) { // asked when everything had been read
        result.data.reset();
        SDFileMgr::GetSDFileMgr().RollbackCopiedFiles();
    }
    return result;
}
