#include "tests/support/test_home.h"

#include <gtest/gtest.h>

TestHome::TestHome() : m_before(qgetenv("KVO_HOME"))
{
    qputenv("KVO_HOME", m_folder.path().toUtf8());
}

TestHome::~TestHome()
{
    qputenv("KVO_HOME", m_before);
}
