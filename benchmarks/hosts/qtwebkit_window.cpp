// qtwebkit_window PAGE: the same as window.c, by QtWebKit.
#include <QtWebKitWidgets>

int main(int count, char** words) {
    QApplication application(count, words);
    QWebView view;
    view.resize(900, 560);
    view.load(QUrl::fromLocalFile(words[1]));
    view.show();
    view.setFocus();
    return application.exec();
}
