#pragma once

#include <QFileInfo>
#include <QStringList>

/// A kind of files, told by the extension; small and capital letters are the same.
struct FileType {
    QString Name;
    QStringList Extensions;  // without dot

    bool Has(const QString& path) const { return Extensions.contains(QFileInfo(path).suffix(), Qt::CaseInsensitive); }

    /// For a file dialog, some of which tell small letters from capital ones.
    QString Filter() const {
        QStringList patterns;
        for (const QString& extension : Extensions) patterns << "*." + extension << "*." + extension.toUpper();
        return Name + " (" + patterns.join(' ') + ')';
    }
};

namespace FileTypes {

inline const FileType StyleFiles{"Styles", {"sty", "prs", "pst", "sst", "bcs"}};
inline const FileType CfgFiles{"Configurations", {"cfg"}};
inline const FileType TweakerScheme{"Tweaker schemes", {"tws"}};
inline const FileType NoteConversionTable{"Note conversion tables", {"nct"}};
inline const FileType CtrlConversionTable{"Controller conversion tables", {"cct"}};
inline const FileType InsFiles{"Instrument definitions", {"ins"}};
inline const FileType PictureFiles{"Pictures", {"jpg", "png", "gif", "bmp"}};
inline const FileType MidifilesAndStyles{"MIDI files", {"mid", "kar", "sty", "prs", "pst", "sst", "bcs"}};
inline const FileType Playlists{"Playlists", {"lst"}};
inline const FileType SongFiles{"Songs", {"sng"}};
inline const FileType MidiAndKarFiles{"MIDI files", {"mid", "kar"}};
inline const FileType Template{"Templates", {"tmp"}};

}  // namespace FileTypes
