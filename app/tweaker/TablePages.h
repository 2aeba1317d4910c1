#pragma once

#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "shared/files/FileTypes.h"
#include "tweaker/Rule.h"

class QTabWidget;

/// A page of the tweaker with one of a rule's two conversion tables: a list of its 128 entries, beside it the controls
/// that edit the selected one, below it Import, Export and Reset. Each change stores the entry in the engine.
class TablePage : public QWidget {
public:
    /// Lists a rule's table and selects its first entry. With TweakerRule::none the list stays, and nothing is stored.
    void Show(int32_t rule);

protected:
    struct Entry {
        int32_t deleted = 0;
        int32_t becomes = 0;   // a note's new pitch; a controller stays what it is
        int32_t increase = 0;  // in percent
    };

    /// What the engine and the files know of a kind of table.
    struct Table {
        QString title;  // behind "Import" and "Export"
        FileType type;
        QStringList names;  // of the entries
        Entry (*read)(int32_t rule, int32_t number);
        void (*store)(int32_t rule, int32_t number, Entry entry);
        void (*reset)(int32_t rule);
        int32_t (*load)(int32_t rule, const uint8_t* data, int32_t size);
        int32_t (*savePrepare)(int32_t rule);
    };

    TablePage(Table table, const QString& deleteCaption);

    CListBox list_{this};
    CCheckBox delete_;
    PopUpMenuZeph becomes_{this};
    NumberField increase_{this};
    PushButton import_{"Import", this}, export_{"Export", this}, reset_{"Reset", this};

private:
    Entry Read(int32_t number) const;
    QString RowText(int32_t number) const;
    void ShowEntry();
    void StoreEntry();
    void Import();
    void Export();
    void Reset();

    Table table_;
    int32_t rule_ = TweakerRule::none;
    int32_t entry_ = -1;  // the one in the controls; the list's selection may be a step ahead
};

// Each becomes the next page of the panel.

class NotePage final : public TablePage {
public:
    explicit NotePage(QTabWidget& tabs);

private:
    static Table Notes();
};

class ControllerPage final : public TablePage {
public:
    explicit ControllerPage(QTabWidget& tabs);

private:
    static Table Controllers();
};
