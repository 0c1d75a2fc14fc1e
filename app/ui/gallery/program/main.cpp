// Shows every control of the kit in two themes: quillo-gallery [LEFT [RIGHT [WORD]]]
#include <QApplication>

#include "app/ui/gallery/gallery_window.h"
#include "app/ui/kit/roots.h"

int main(int argc, char** argv) {
    QApplication app(argc, argv);
    const QStringList themes = app.arguments().mid(1);
    quillo::PanelWindowRoot window(std::make_unique<quillo::GalleryWindow>(themes.value(0, QStringLiteral("default")),
                                                                           themes.value(1, QStringLiteral("light")), themes.value(2)));
    window.setWindowTitle(QStringLiteral("Quillo Studio: controls"));
    window.resize(1560, 940);
    window.show();
    return app.exec();
}
