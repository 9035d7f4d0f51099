// Figures without pages, as the engine stores them.

#include "wandering_figure.h"

#include <filesystem>
#include <fstream>
#include <iterator>

using namespace names;

namespace {

class StoredFigures : public WanderingFigure, public testing::WithParamInterface<std::string> {
  protected:
    void SetUp() override
    {
        WanderingFigure::SetUp();
        DESetStringIndex(L"document", 6061); // as the program does
        const de::Class<> document_class{
            .id = 6061,
            .stored = {{tavroml_version, [](std::wstring& text) { text = DEFileVersion; }, 1}},
            .messages = {{query_accept_member, 1}}};
        ASSERT_EQ(de::registerClass(document_class), 1);
        std::ifstream file(ZYV_SOURCE_DIR "/tests/documents/figures/" + GetParam() + ".zyv", std::ios::binary);
        bytes_ = {std::istreambuf_iterator(file), {}};
        sDETreeRep* tree = DEParseTreeRepFromString(bytes_.data(), static_cast<int>(bytes_.size()));
        int problems = 0;
        DEDestroyObject(document);
        document = DEParseObjectChecked(tree, nullptr, nullptr, &problems);
        DEDestroyTreeRep(tree);
        ASSERT_NE(document, nullptr);
        EXPECT_EQ(problems, 0);
    }
    std::string bytes_;
};

// Opening a figure and storing it again gives the same file, and so does a figure that was moved about and back.
TEST_P(StoredFigures, StayWhatTheyAre)
{
    computeAll();
    std::wstring stored;
    de::utf8Decode(stored, bytes_);
    stored.erase(0, stored.find(L"<document>"));
    expectText(stored, "opened and computed");
    if (freeRelations().empty()) return; // numbers only
    expectToStay(1000);
    EXPECT_TRUE(wasUndefined);
}

std::vector<std::string> allFigures()
{
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator(ZYV_SOURCE_DIR "/tests/documents/figures"))
        names.push_back(file.path().stem().string());
    std::ranges::sort(names);
    return names;
}

INSTANTIATE_TEST_SUITE_P(All, StoredFigures, testing::ValuesIn(allFigures()), [](const auto& info) {
    std::string name = info.param;
    std::erase(name, '-');
    return name;
});

} // namespace
