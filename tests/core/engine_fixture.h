// Starts the engine with the real kernel for each test, and collects what it says.
#pragma once

#include <gtest/gtest.h>
#include <sstream>
#include <zyvde.h>

class EngineTest : public testing::Test {
  protected:
    void SetUp() override
    {
        ASSERT_EQ(DEInitialize(L"", ZYV_LIBRARY_DIR), 1);
        listen();
    }
    void TearDown() override { EXPECT_EQ(DETerminate(), 1); }

    void listen()
    {
        const sDEConsole console{de::wostreamSendCommandProc, de::wostreamPutStringProc,
                                 static_cast<std::wostream*>(&messages_)};
        DESetConsole(&console);
    }

    // What the console received since the last call.
    std::wstring messages()
    {
        std::wstring text = messages_.str();
        messages_.str({});
        return text;
    }

  private:
    std::wostringstream messages_;
};
