// Writes trees as element-only XML: every element on a line of its own, holding either its text or its children.
#include "local-file.h"
#include "text.h"
#include "tree.h"

namespace {

struct Special {
    wchar_t character;
    const wchar_t* escaped;
};
constexpr Special kSpecials[] = {
    {L'"', L"&quot;"}, {L'&', L"&amp;"}, {L'\'', L"&apos;"}, {L'<', L"&lt;"}, {L'>', L"&gt;"}};

const Special* findSpecial(wchar_t c)
{
    for (const Special& special : kSpecials)
        if (special.character == c) return &special;
    return nullptr;
}

// XML has no way to write the other characters, and a file that holds one can't be read again.
bool isAllowed(char32_t c)
{
    return c == '\t' || c == '\n' || c == '\r' || (c >= 0x20 && c < 0xD800) || (c >= 0xE000 && c < 0xFFFE) ||
           (c >= 0x10000 && c < 0x110000);
}

class Writer {
  public:
    Writer(const de::StringTable& strings, sDEOutStream& out) : strings_(strings), out_(out) {}
    ~Writer() { flush(); }

    void writeChain(const sDETreeRep* node)
    {
        for (; node; node = node->next) {
            const wchar_t* name = strings_.getString(node->name);
            if (!name) continue; // An element that the vocabulary can't name would spoil the whole file.
            buffer_.append(indent_, L' ').append(L"<").append(name).append(L">");
            if (node->child) {
                buffer_ += L'\n';
                indent_ += 4;
                writeChain(node->child);
                indent_ -= 4;
                buffer_.append(indent_, L' ');
            } else if (node->text) {
                writeText(node->text);
            }
            buffer_.append(L"</").append(name).append(L">\n");
            if (buffer_.size() > 1 << 15) flush();
        }
    }

  private:
    void flush()
    {
        if (!buffer_.empty()) out_.putString(out_.context, buffer_.data(), static_cast<int>(buffer_.size()));
        buffer_.clear();
    }

    void writeText(std::wstring_view text)
    {
        // A CDATA section can't hold references, nor its own end.
        int specials = 0;
        bool plain = true;
        for (const wchar_t c : text) {
            specials += findSpecial(c) != nullptr;
            plain = plain && c <= 127 && isAllowed(static_cast<char32_t>(c));
        }
        if (plain && specials == 0) {
            buffer_ += text;
        } else if (plain && specials > 6 && text.find(L"]]>") == text.npos) {
            buffer_.append(L"<![CDATA[\n").append(text).append(L"\n]]>");
        } else {
            const wchar_t* end = text.data() + text.size();
            for (const wchar_t* p = text.data(); p != end;) writeEscaped(de::nextCharacter(p, end));
        }
    }

    void writeEscaped(char32_t c)
    {
        if (!isAllowed(c)) return;
        if (c > 127)
            buffer_.append(L"&#").append(std::to_wstring(static_cast<unsigned>(c))).append(L";");
        else if (const Special* special = findSpecial(static_cast<wchar_t>(c)))
            buffer_ += special->escaped;
        else
            buffer_ += static_cast<wchar_t>(c);
    }

    const de::StringTable& strings_;
    sDEOutStream& out_;
    std::wstring buffer_;
    size_t indent_ = 0;
};

} // namespace

int DESerializeTreeRep(const sDETreeRep* tree, sDEOutStream* stream)
{
    DE_REQUIRE(tree && stream, -1);
    Writer(de::Strings, *stream).writeChain(tree);
    return 0;
}

int DESerializeTreeRepToLocalFile(const sDETreeRep* tree, const wchar_t* path)
{
    DE_REQUIRE(path, 0);
    const auto file = de::LocalFile::create(path);
    if (!file) return 0;
    sDEOutStream stream{[](void* context, const wchar_t* text, int length) {
                            const std::string bytes = de::toUTF8({text, static_cast<size_t>(length)});
                            static_cast<de::LocalFile*>(context)->write(bytes.data(), bytes.size());
                        },
                        file.get()};
    constexpr std::wstring_view declaration = L"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    stream.putString(stream.context, declaration.data(), static_cast<int>(declaration.size()));
    Writer(de::Strings, stream).writeChain(tree);
    return file->commit();
}
