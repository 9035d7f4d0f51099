#include "screen.h"

#include "host/application.h"

#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <string>
#include <sys/prctl.h>
#include <unistd.h>

namespace {

struct Home {
    std::string path = std::filesystem::temp_directory_path() / "zyv-test-XXXXXX";
    Home()
    {
        if (!mkdtemp(path.data())) std::abort();
    }
    ~Home()
    {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
};

// The server chooses a free number itself, and writes it when it is ready.
std::string startServer()
{
    int ends[2];
    if (pipe(ends) < 0) return {};
    const std::string channel = std::to_string(ends[1]);
    if (fork() == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        const int nowhere = open("/dev/null", O_WRONLY);
        dup2(nowhere, STDOUT_FILENO);
        dup2(nowhere, STDERR_FILENO);
        execlp("Xvfb", "Xvfb", "-displayfd", channel.c_str(), "-screen", "0", "2560x1600x24", "-dpi", "96", "-noreset",
               "-nolisten", "tcp", nullptr);
        _exit(127);
    }
    close(ends[1]);
    std::string number;
    for (char c; read(ends[0], &c, 1) == 1 && c != '\n';) number += c;
    close(ends[0]);
    return number;
}

} // namespace

bool usePrivateScreen()
{
    static const Home home;
    const std::string number = startServer();
    setenv("DISPLAY", (":" + number).c_str(), 1);
    setenv("QT_QPA_PLATFORM", "xcb", 1);
    setenv("XDG_CONFIG_HOME", home.path.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", home.path.c_str(), 1);
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);

    zyv::chooseSurfaceFormat();
    return !number.empty();
}
