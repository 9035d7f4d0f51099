// Reads any well-formed XML into a tree, built while the parser walks through the document, so that a hostile one can
// be stopped before it fills the memory. Attributes, comments and the text beside child elements are left out.
#include "text.h"
#include "tree.h"

#include <charconv>
#include <cstdio>
#include <cstring>
#include <optional>
#include <strings.h>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/framework/URLInputSource.hpp>
#include <xercesc/sax/Locator.hpp>
#include <xercesc/sax/SAXParseException.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/sax2/SAX2XMLReader.hpp>
#include <xercesc/sax2/XMLReaderFactory.hpp>
#include <xercesc/util/BinInputStream.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/util/TransService.hpp>
#include <xercesc/util/XMLUni.hpp>
#include <xercesc/util/XMLURL.hpp>
#include <zyvde-paths.h>

namespace {

// Far beyond what any document needs; a document that goes further was made to do harm.
constexpr size_t kDeepestElement = 1000;
constexpr size_t kLongestName = 1000;
constexpr size_t kLongestEntity = 500;
constexpr int kMostUses = 10;
constexpr XMLSize_t kMostEntities = 20000;

std::wstring toWide(std::u16string_view text)
{
    std::wstring wide;
    wide.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        const bool pair = text[i] >> 10 == 0xD800 >> 10 && i + 1 < text.size() && text[i + 1] >> 10 == 0xDC00 >> 10;
        wide += static_cast<wchar_t>(pair ? 0x10000 + ((text[i] & 0x3FF) << 10) + (text[i + 1] & 0x3FF) : text[i]);
        i += pair;
    }
    return wide;
}

std::u16string toUTF16(const wchar_t* text)
{
    std::u16string result;
    for (const wchar_t* end = text + std::wcslen(text); text != end;) {
        const char32_t c = de::nextCharacter(text, end);
        if (c >= 0x10000) result += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
        result += static_cast<char16_t>(c >= 0x10000 ? 0xDC00 + (c & 0x3FF) : c);
    }
    return result;
}

// Reports what the parser finds; only an error that ends the reading counts as failure.
class zyvErrorHandler : public xercesc::ErrorHandler {
  public:
    void warning(const xercesc::SAXParseException& exception) override { report(exception); }
    void error(const xercesc::SAXParseException& exception) override { report(exception); }
    void fatalError(const xercesc::SAXParseException& exception) override
    {
        report(exception);
        success_ = false;
    }
    void resetErrors() override { success_ = true; }
    bool success() const { return success_; }

  private:
    static void report(const xercesc::SAXParseException& exception)
    {
        de::Message message(DEWarning);
        write(message, exception.getSystemId());
        message << L":" << static_cast<int>(exception.getLineNumber()) << L": ";
        write(message, exception.getMessage());
    }

    static void write(de::Message& message, const XMLCh* text)
    {
        if (text)
            message << toWide(text);
        else
            message << L"(null)";
    }

    bool success_ = true;
};

class TreeBuilder : public xercesc::DefaultHandler {
  public:
    de::Tree takeTree() { return std::move(root_); }

    void setDocumentLocator(const xercesc::Locator* const locator) override { locator_ = locator; }

    void startElement(const XMLCh* const, const XMLCh* const, const XMLCh* const qname,
                      const xercesc::Attributes&) override
    {
        if (open_.size() == kDeepestElement) refuse(u"Elements are nested too deeply.");
        std::wstring name = toWide(qname);
        if (name.size() > kLongestName) refuse(u"The name of an element is too long.");
        for (wchar_t& c : name) c = de::toLower(c);
        open_.push_back({de::Strings.getIndex(name, true), nullptr, nullptr});
        text_.clear();
        textState_ = TextState::None;
    }

    // An element becomes a node when its text is complete; it has one exactly when it has no child elements.
    void endElement(const XMLCh* const, const XMLCh* const, const XMLCh* const) override
    {
        Element element = std::move(open_.back());
        open_.pop_back();
        sDETreeRep* node = nullptr;
        if (element.firstChild) {
            node = de::createTreeRep(element.name);
        } else {
            const std::wstring text = toWide(text_);
            size_t first = 0, end = text.size();
            while (first < end && de::isSpace(text[first])) ++first;
            while (first < end && de::isSpace(text[end - 1])) --end;
            node = de::createTreeRep(element.name, std::wstring_view(text).substr(first, end - first));
        }
        node->child = element.firstChild.release();
        if (open_.empty()) {
            root_.reset(node);
            return;
        }
        Element& parent = open_.back();
        if (parent.lastChild)
            parent.lastChild->next = node;
        else
            parent.firstChild.reset(node);
        parent.lastChild = node;
        textState_ = TextState::Complete;
    }

    void characters(const XMLCh* const text, const XMLSize_t length) override
    {
        if (textState_ == TextState::Complete) return;
        text_.append(text, length);
        textState_ = TextState::Open;
    }

    // The first piece of text counts; a CDATA section, a comment or an instruction ends it.
    void startCDATA() override { textState_ = textState_ == TextState::None ? TextState::Open : TextState::Complete; }
    void endCDATA() override { textState_ = TextState::Complete; }
    void comment(const XMLCh* const, const XMLSize_t) override { interrupt(); }
    void processingInstruction(const XMLCh* const, const XMLCh* const) override { interrupt(); }

    // Parameter entities that hold others can unfold without end, and the parser doesn't count them.
    void internalEntityDecl(const XMLCh* const name, const XMLCh* const value) override
    {
        const std::u16string_view text = value;
        if (text.size() > kLongestEntity) refuse(u"The text of an entity is too long.");
        if (*name == u'%' && text.find(u'%') != text.npos) refuse(u"An entity of the grammar refers to others.");
    }

    // The parser's table for checking an element's content can double with every time that the same name may occur.
    void elementDecl(const XMLCh* const, const XMLCh* const model) override
    {
        std::map<std::u16string_view, int> uses;
        const std::u16string_view text = model;
        for (size_t first = 0, end = 0; end != text.npos; first = end + 1) {
            end = text.find_first_of(u"(),|?*+", first);
            const std::u16string_view name = text.substr(first, end - first);
            if (!name.empty() && ++uses[name] > kMostUses) refuse(u"The grammar of an element is too complicated.");
        }
    }

    // A document may not pull in other files or ask other machines: whoever opens it would send or show their content.
    xercesc::InputSource* resolveEntity(const XMLCh* const, const XMLCh* const systemId) override
    {
        de::Message(DEWarning) << toWide(systemId ? systemId : u"")
                               << L": not read, since a document must be complete.";
        static const XMLByte nothing = 0;
        return new xercesc::MemBufInputSource(&nothing, 0, systemId);
    }

  private:
    struct Element {
        int name;
        de::Tree firstChild;
        sDETreeRep* lastChild;
    };
    enum class TextState { None, Open, Complete };

    void interrupt()
    {
        if (textState_ == TextState::Open) textState_ = TextState::Complete;
    }

    [[noreturn]] void refuse(const char16_t* reason) const { throw xercesc::SAXParseException(reason, *locator_); }

    de::Tree root_;
    std::vector<Element> open_;
    std::u16string text_;
    TextState textState_ = TextState::None;
    const xercesc::Locator* locator_ = nullptr;
};

// Files are opened here, since the parser translates their names to the character set of the locale.
class FileStream : public xercesc::BinInputStream {
  public:
    explicit FileStream(std::FILE* file) : file_(file) {}
    ~FileStream() override { std::fclose(file_); }
    XMLFilePos curPos() const override { return position_; }
    XMLSize_t readBytes(XMLByte* const bytes, const XMLSize_t count) override
    {
        const size_t read = std::fread(bytes, 1, count, file_);
        position_ += read;
        return read;
    }
    const XMLCh* getContentType() const override { return nullptr; }

  private:
    std::FILE* file_;
    XMLFilePos position_ = 0;
};

class FileSource : public xercesc::InputSource {
  public:
    FileSource(std::string path, const XMLCh* nameInMessages) : InputSource(nameInMessages), path_(std::move(path)) {}
    xercesc::BinInputStream* makeStream() const override
    {
        std::FILE* file = std::fopen(path_.c_str(), "rb");
        return file ? new FileStream(file) : nullptr;
    }

  private:
    std::string path_;
};

// The path that the URL of a local file stands for; nothing for any other URL.
std::optional<std::string> localPath(std::string_view url)
{
    constexpr std::string_view scheme = "file:";
    if (strncasecmp(url.data(), scheme.data(), scheme.size()) != 0) return {};
    url = url.substr(scheme.size(), url.find_first_of("?#") - scheme.size());
    for (const std::string_view host : {"//localhost/", "///"})
        if (url.starts_with(host)) url.remove_prefix(host.size() - 1);
    if (url.starts_with("//")) return {};

    std::string path;
    for (size_t i = 0; i < url.size(); ++i) {
        if (url[i] != '%') {
            path += url[i];
            continue;
        }
        unsigned char byte = 0;
        const char* digits = url.data() + i + 1;
        if (i + 2 >= url.size() || std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2) return {};
        path += static_cast<char>(byte);
        i += 2;
    }
    return path;
}

std::unique_ptr<xercesc::SAX2XMLReader> initializeParser(TreeBuilder& builder, zyvErrorHandler& handler,
                                                         xercesc::SecurityManager& limits)
{
    using xercesc::XMLUni;
    std::unique_ptr<xercesc::SAX2XMLReader> parser(xercesc::XMLReaderFactory::createXMLReader());
    parser->setFeature(XMLUni::fgSAX2CoreNameSpaces, false);
    parser->setFeature(XMLUni::fgXercesSchema, false);
    // A document is checked against its grammar when it declares one.
    parser->setFeature(XMLUni::fgSAX2CoreValidation, true);
    parser->setFeature(XMLUni::fgXercesDynamic, true);
    limits.setEntityExpansionLimit(kMostEntities);
    parser->setProperty(XMLUni::fgXercesSecurityManager, &limits);
    parser->setContentHandler(&builder);
    parser->setLexicalHandler(&builder);
    parser->setDeclarationHandler(&builder);
    parser->setEntityResolver(&builder);
    parser->setErrorHandler(&handler);
    return parser;
}

template <class MakeSource> sDETreeRep* parseTreeRep(MakeSource makeSource)
{
    TreeBuilder builder;
    zyvErrorHandler handler;
    xercesc::SecurityManager limits;
    try {
        const auto source = makeSource();
        const auto parser = initializeParser(builder, handler, limits);
        parser->parse(source);
        return handler.success() ? builder.takeTree().release() : nullptr;
    } catch (const xercesc::SAXParseException& exception) {
        handler.fatalError(exception);
    } catch (const xercesc::XMLException& exception) {
        de::Message(DEWarning) << toWide(exception.getMessage());
    } catch (...) {
        de::Message(DEWarning) << L"Could not read an XML document.";
    }
    return nullptr;
}

} // namespace

sDETreeRep* DEParseTreeRepFromLocalFile(const wchar_t* path)
{
    DE_REQUIRE(path, nullptr);
    return parseTreeRep([&] { return FileSource(de::narrowPath(path), toUTF16(path).c_str()); });
}

sDETreeRep* DEParseTreeRepFromURL(const char* url)
{
    DE_REQUIRE(url, nullptr);
    if (const auto path = localPath(url))
        return parseTreeRep([&] {
            const auto bytes = reinterpret_cast<const XMLByte*>(url);
            return FileSource(*path, xercesc::TranscodeFromStr(bytes, std::strlen(url), "UTF-8").str());
        });
    return parseTreeRep([&] { return xercesc::URLInputSource(xercesc::XMLURL(url)); });
}

sDETreeRep* DEParseTreeRepFromString(const char* bytes, int length)
{
    DE_REQUIRE(bytes && length > 0, nullptr);
    return parseTreeRep([&] {
        return xercesc::MemBufInputSource(reinterpret_cast<const XMLByte*>(bytes), static_cast<XMLSize_t>(length),
                                          "Memory");
    });
}
