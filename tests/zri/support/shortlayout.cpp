#include "tests/zri/support/shortlayout.h"

#include "common/zri/markup/documents.h"
#include "platform/text.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace {

void WriteAttribute(QXmlStreamWriter& writer, const QString& name, const QString& value)
{
    writer.writeStartElement("a");
    writer.writeAttribute("n", name);
    if (value.startsWith('[') && value.endsWith(']')) {
        writer.writeAttribute("t", "258");
        for (const QString& entry : value.mid(1).chopped(1).split('|')) {
            writer.writeEmptyElement("v");
            writer.writeAttribute("v", entry);
        }
    } else {
        writer.writeAttribute("v", value);
    }
    writer.writeEndElement();
}

void StartNode(QXmlStreamWriter& writer, QStringView element, const QXmlStreamAttributes& attributes)
{
    writer.writeStartElement("n");
    writer.writeAttribute("n", (attributes.hasAttribute("n") ? attributes.value("n") : element).toString());
    if (attributes.hasAttribute("t"))
        writer.writeAttribute("t", attributes.value("t").toString());
    for (const QXmlStreamAttribute& attribute : attributes)
        if (attribute.name() != u"n" && attribute.name() != u"t")
            WriteAttribute(writer, attribute.name().toString(), attribute.value().toString());
}

} // namespace

std::string ExpandShortLayout(std::string_view text)
{
    QXmlStreamReader reader("<nr>" + QByteArray(text.data(), qsizetype(text.size())) + "</nr>");
    QByteArray document;
    QXmlStreamWriter writer(&document);
    reader.readNextStartElement();
    writer.writeStartElement("nr");
    while (!reader.atEnd()) {
        reader.readNext();
        if (reader.isStartElement())
            StartNode(writer, reader.name(), reader.attributes());
        else if (reader.isEndElement())
            writer.writeEndElement();
    }
    if (reader.hasError())
        throw std::runtime_error("line " + std::to_string(reader.lineNumber()) + ": " +
                                 reader.errorString().toStdString());
    return document.toStdString();
}

HVNodePtr ParseShortNode(std::string_view text)
{
    return ZRILibrary::parse_xml_nodes(ExpandShortLayout(text)).at(0);
}

LayoutFile::LayoutFile(std::string_view document)
{
    static int count = 0;
    const std::string name = "layout" + std::to_string(getpid()) + "_" + std::to_string(++count) + ".xml";
    m_path = std::filesystem::temp_directory_path() / name;
    std::ofstream(m_path, std::ios::binary) << document;
}

LayoutFile::~LayoutFile()
{
    unlink(m_path.c_str());
}

std::wstring LayoutFile::Path() const
{
    std::wstring path = WideFromUtf8(m_path);
    std::ranges::replace(path, L'/', L'\\');
    return path;
}
