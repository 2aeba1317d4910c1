#include "mirandol/ChordField.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QRegularExpression>
#include <QTextCursor>

#include "platform/NumberField.h"

ChordField::ChordField(QWidget* parent) : CTextField(parent) {
    setLineWrapMode(NoWrap);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    document()->setDocumentMargin(2);
}

void ChordField::ShowPlayed(const QByteArray& chords, int bytes) {
    const QString text = QString::fromUtf8(chords);
    const int length = static_cast<int>(QString::fromUtf8(chords.left(bytes)).size());
    if (length == played_.length && text == played_.chords) return;
    played_.chords = text;
    played_.length = length;
    played_.rehighlight();
    if ((isReadOnly() || !hasFocus()) && text == Text()) ScrollTo(length);
}

void ChordField::PlayedPart::highlightBlock(const QString& text) {
    if (text != chords) return;
    QTextCharFormat bold;
    bold.setFontWeight(QFont::Bold);
    setFormat(0, length, bold);
}

/// Into the middle, so that what comes next is seen too.
void ChordField::ScrollTo(int position) {
    QTextCursor place(document());
    place.setPosition(position);
    QScrollBar& bar = *horizontalScrollBar();
    bar.setValue(bar.value() + cursorRect(place).x() - viewport()->width() / 2);
}

void ChordField::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        emit Committed();
    else
        CTextField::keyPressEvent(event);
}

void ChordField::focusOutEvent(QFocusEvent* event) {
    CTextField::focusOutEvent(event);
    if (EndsEdit(*event)) emit Committed();
}

void ChordField::insertFromMimeData(const QMimeData* source) {
    static const QRegularExpression breaks(R"(\R|\t)");
    insertPlainText(source->text().replace(breaks, " "));
}
