// Reads the command line, and starts the program from wherever it is installed.

#include "application.h"

#include <QApplication>
#include <QMessageBox>

#include <iostream>

namespace fs = std::filesystem;

namespace {

constexpr char usage[] = "Usage: zyv [DOCUMENT...]                    open the documents, or a new one\n"
                         "       zyv --export PICTURE.png DOCUMENT    draw the first page of the document\n";

bool hasDisplay()
{
    return std::ranges::any_of(std::array{"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"},
                               [](const char* name) { return !qEnvironmentVariableIsEmpty(name); });
}

zyv::Application::Folders installation()
{
    const fs::path top = fs::path(QApplication::applicationDirPath().toStdU32String()).parent_path();
    return {top / "lib", top / "share" / "zyv"};
}

int work(const std::vector<fs::path>& files)
{
    zyv::Application application(installation());
    application.ended = [] { QApplication::exit(); };
    application.showMainWindow();
    for (const fs::path& file : files) application.documents().open(file);
    if (application.documents().all().empty()) application.documents().create();
    return QApplication::exec();
}

} // namespace

int main(int argc, char** argv)
{
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments == std::vector<std::string>{"--help"}) {
        std::cout << usage;
        return 0;
    }
    const bool exports = arguments.size() == 3 && arguments[0] == "--export";
    const std::vector<fs::path> files(arguments.begin() + exports, arguments.end());
    if (std::ranges::any_of(files, [](const fs::path& file) { return file.native().starts_with('-'); })) {
        std::cerr << usage;
        return 2;
    }
    if (!hasDisplay()) {
        std::cerr << "There is no display. To export without one: xvfb-run zyv --export PICTURE.png DOCUMENT\n";
        return 1;
    }

    zyv::chooseSurfaceFormat();
    const QApplication qt(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    try {
        if (!exports) return work(files);
        return zyv::Application(installation()).documents().exportFirstPage(files[1], files[0]) ? 0 : 1;
    } catch (const std::runtime_error& failure) {
        std::cerr << failure.what() << '\n';
        if (!exports) QMessageBox::critical(nullptr, "zyv", failure.what());
        return 1;
    }
}
