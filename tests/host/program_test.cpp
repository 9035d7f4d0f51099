// The program as somebody runs it from a shell: what it prints, what it answers, and what it saves.
#include <algorithm>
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
    static std::string sample(const std::string& name) { return ZYV_SOURCE_DIR "/samples/" + name + ".zyv "; }
    // Objects with names of their own may come in another order.
    static std::string sorted(std::string text)
    {
        std::ranges::sort(text);
        return text;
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
    // Objects are known by their labels.
    const std::string figure = run("").output;
    EXPECT_NE(figure.find("point3 S = (2, 2, 1)  [point_by_two_coplanar_lines3 "), std::string::npos) << figure;
    expect("--set A.x=3", 0,
           "point3 A = (3, 0, 0)\npoint3 E = (3/2, 3, 3/2)\npoint3 F = (9/2, 0, 0)\npoint3 S = (3, 2, 1)\n");

    const std::string followed = "real width = 6 cm\nreal height = 8 cm\n"
                                 "expression area = 48 cm^2\nexpression diagonal = 10 cm\n"
                                 "glabel area_label = area: 48 cm^2\n";
    expect(values + "--set width=6 --set height=8 --save " + file("h\xc3\xb6he.zyv"), 0, followed);

    // A free point moves, and with it what was measured and what is written about it.
    expect("--set A.x=-3 --set A.y=1.1 " + sample("triangle"), 0,
           "point3 A = (-3, 11/10, 0)\narea3 %26 = 9.1084 cm^2\nglabel %28 = ABD: 9.11 cm^2\n"
           "area3 %30 = 18.2168 cm^2\nglabel %32 = ADC: 18.22 cm^2\n");
    expect("--set B.x=0 --set B.y=0 " + sample("medians"), 0,
           "point3 B = (0, 0, 0)\ntriangle3 %14 is undefined\npoint3 D = (0, 3, 3/2)\npoint3 F = (0, 0, 0)\n"
           "point3 S is undefined\n");

    // A saved document opens as it was, and saves as it is.
    const Result reopened = run(file("h\xc3\xb6he.zyv") + " --save " + file("again.zyv"));
    EXPECT_EQ(reopened.exitCode, 0);
    EXPECT_NE(reopened.output.find("expression diagonal = 10 cm  ["), std::string::npos) << reopened.output;
    expect(file("again.zyv") + " --set width=6", 0, "");
}

TEST_F(ProgramTest, OpensAndSavesAllSamples)
{
    for (const auto& entry : std::filesystem::directory_iterator(ZYV_SOURCE_DIR "/samples")) {
        const std::string path = entry.path().string();
        const Result opened = run(path + " --save " + file("copy.zyv"));
        EXPECT_EQ(opened.exitCode, 0) << path;
        EXPECT_GT(std::ranges::count(opened.output, '\n'), 5) << path;
        EXPECT_EQ(opened.output.find("undefined"), std::string::npos) << opened.output;
        EXPECT_EQ(sorted(run(file("copy.zyv")).output), sorted(opened.output));
    }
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
    EXPECT_NE(run(file("damaged.zyv")).output.find("real r = 1\n"), std::string::npos);
    expect(values + "--set width", 1, "NAME=VALUE");
    expect(values + "--set depth=1", 1, "no object 'depth'");
    expect(values + "--set width=long", 1, "'width' can't be 'long'");
    expect(values + "--set width.weight=1", 1, "'width.weight' can't be '1'");
    expect(values + "--set area=1", 1, "'area' is computed");
    expect("--save /nowhere/it.zyv", 1, "could not be written");
    expect(">/dev/full", 1, "");
}

} // namespace
