#pragma once

#include <QObject>
#include <memory>
#include <span>
#include <vector>

class QAction;
class QMenu;
class QMenuBar;
struct MenuItem;

/// The program's menus. They are made once and stand in the bar of every main window. What an item does is the Command
/// of its name.
class MenuBar1 : public QObject {
    Q_OBJECT
public:
    MenuBar1();
    ~MenuBar1() override;

    void PutInto(QMenuBar& bar) const;

    /// Shows the items that belong to a main window; edition is GlobalStuff::ProductCode.
    void ShowItems(int32_t window, int32_t edition);

    /// Enables what can be done now and writes the captions that change. Runs before a menu opens and before a
    /// shortcut.
    void EnableItems();

    /// What Undo takes a step back in: the engine's slot of the style or the song.
    static int32_t UndoSlot();

    QAction* Item(const QString& name) const;
    QStringList ItemNames() const;

private:
    QMenu* AddMenu(const QString& caption, std::span<const MenuItem> items);
    void Fill(QMenu* menu, std::span<const MenuItem> items);

    std::vector<std::unique_ptr<QMenu>> menus_;
    std::vector<std::pair<const MenuItem*, QAction*>> items_;
};
