// The start of every test program with windows.

#include "screen.h"

#include <gtest/gtest.h>
#include <QApplication>

#include <clocale>

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    if (GTEST_FLAG_GET(list_tests)) return RUN_ALL_TESTS();
    if (!usePrivateScreen()) {
        std::cerr << "Xvfb could not be started.\n";
        return 1;
    }
    const QApplication application(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    return RUN_ALL_TESTS();
}
