// The program as somebody runs it from a shell: what it prints, what it answers, and what it saves.
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>

namespace {

const std::string values = ZYV_SOURCE_DIR "/samples/values.zyv ";

struct ProgramTest : testing::Test {
    struct Result {
        int exitCode;
        std::string output; // with what it complained about
    };

    // The C locale is the least that a program finds.
    static Result run(const std::string& arguments)
    {
        const std::string command = "LC_ALL=C " ZYV_LIBRARY_DIR "/../bin/zyv " + arguments + " 2>&1";
        std::FILE* pipe = popen(command.c_str(), "r");
        Result result;
        for (int c; (c = std::fgetc(pipe)) != EOF;) result.output += static_cast<char>(c);
        result.exitCode = WEXITSTATUS(pclose(pipe));
        return result;
    }
    static void expect(const std::string& arguments, int exitCode, const std::string& output)
    {
        const Result result = run(arguments);
        EXPECT_EQ(result.exitCode, exitCode) << arguments;
        if (exitCode == 0)
            EXPECT_EQ(result.output, output) << arguments;
        else
            EXPECT_NE(result.output.find(output), std::string::npos) << result.output;
    }
    std::string file(const std::string& name) const { return "'" + (folder_ / name).string() + "'"; }

    void SetUp() override
    {
        std::string name = (std::filesystem::temp_directory_path() / "zyv-test-XXXXXX").string();
        ASSERT_NE(mkdtemp(name.data()), nullptr);
        folder_ = name;
    }
    void TearDown() override { std::filesystem::remove_all(folder_); }

    std::filesystem::path folder_;
};

TEST_F(ProgramTest, PrintsWhatFollowsFromAChange)
{
    const std::string figure = run("").output;
    EXPECT_NE(figure.find("point3 centre = (2.0000, 2.0000, 1.0000)\n"), std::string::npos) << figure;
    const std::string moved = run("--set A.x=3").output;
    EXPECT_NE(moved.find("point3 centre = (3.0000, 2.0000, 1.0000)\n"), std::string::npos) << moved;
    EXPECT_EQ(moved.find("side_middle_a ="), std::string::npos) << "it doesn't depend on A";

    const std::string followed = "real width = 6.0000 cm\nreal height = 8.0000 cm\n"
                                 "expression area = 48.0000 cm^2\nexpression diagonal = 10.0000 cm\n"
                                 "glabel area_label = 48.0000 cm^2\n";
    expect(values + "--set width=6 --set height=8 --save " + file("h\xc3\xb6he.zyv"), 0, followed);

    // A free point moves, and with it what was measured.
    expect("--set A.x=-3 --set A.y=1 " ZYV_SOURCE_DIR "/samples/triangle.zyv", 0,
           "point3 A = (-3.0000, 1.0000, 0.0000)\nreal left_area = 9.1924 cm^2\nreal right_area = 18.3848 cm^2\n");

    // A saved document opens as it was, and saves as it is.
    const Result reopened = run(file("h\xc3\xb6he.zyv") + " --save " + file("again.zyv"));
    EXPECT_EQ(reopened.exitCode, 0);
    EXPECT_NE(reopened.output.find("expression diagonal = 10.0000 cm\n"), std::string::npos) << reopened.output;
    expect(file("again.zyv") + " --set width=6", 0, "");
}

TEST_F(ProgramTest, SaysWhatWentWrong)
{
    std::ofstream(folder_ / "damaged.zyv") << "<document><real><id>r</id><value>1</value><nonsense>?</nonsense></real>"
                                              "</document>";
    std::ofstream(folder_ / "number.zyv") << "<real><value>1</value></real>";
    expect("a b", 2, "--save FILE");
    expect("--unheard-of", 2, "--save FILE");
    expect("/nowhere.zyv", 1, "'/nowhere.zyv' could not be read");
    expect(file("number.zyv"), 1, "is not a document");
    const auto size = std::filesystem::file_size(folder_ / "damaged.zyv");
    expect(file("damaged.zyv") + " --save " + file("damaged.zyv"), 1, "parts of ");
    EXPECT_EQ(std::filesystem::file_size(folder_ / "damaged.zyv"), size) << "what wasn't read would be lost";
    EXPECT_NE(run(file("damaged.zyv")).output.find("real r = 1.0000\n"), std::string::npos);
    expect(values + "--set width", 1, "NAME=VALUE");
    expect(values + "--set depth=1", 1, "no object 'depth'");
    expect(values + "--set width=long", 1, "'width' can't be 'long'");
    expect(values + "--set width.weight=1", 1, "'width.weight' can't be '1'");
    expect(values + "--set area=1", 1, "'area' is computed");
    expect("--save /nowhere/it.zyv", 1, "could not be written");
    expect(">/dev/full", 1, "");
}

} // namespace
