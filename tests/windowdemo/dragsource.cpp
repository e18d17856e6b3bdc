// Simulates the desktop's file manager: a square from which a file can be dragged.

#include <QApplication>
#include <QDrag>
#include <QMimeData>
#include <QUrl>
#include <QWidget>

namespace {

class File : public QWidget {
    void mousePressEvent(QMouseEvent*) override
    {
        auto* const drag = new QDrag(this); // Qt deletes it
        auto* const content = new QMimeData;
        content->setUrls({QUrl::fromLocalFile("/tmp/a file.xml")});
        drag->setMimeData(content);
        drag->exec(Qt::CopyAction);
    }
};

} // namespace

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    File file;
    file.setWindowFlag(Qt::X11BypassWindowManagerHint);
    file.setGeometry(1100, 600, 60, 60);
    file.show();
    return QApplication::exec();
}
