#pragma once

#include <QByteArray>
#include <QSyntaxHighlighter>

#include "platform/Controls.h"

/// One line of chords, of which the part that has been played is bold. That touches neither caret nor selection.
class ChordField final : public CTextField {
    Q_OBJECT
public:
    explicit ChordField(QWidget* parent);

    /// Marks the first bytes of the text that plays, for as long as the field shows that text.
    void ShowPlayed(const QByteArray& chords, int bytes);

signals:
    /// The user has pressed Return or left the field.
    void Committed();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void insertFromMimeData(const QMimeData* source) override;

private:
    struct PlayedPart final : QSyntaxHighlighter {
        using QSyntaxHighlighter::QSyntaxHighlighter;
        void highlightBlock(const QString& text) override;

        QString chords;
        int length = 0;
    };

    void ScrollTo(int position);

    PlayedPart played_{document()};
};
