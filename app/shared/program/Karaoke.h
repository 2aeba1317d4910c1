#pragma once

#include <QImage>
#include <QString>
#include <cstdint>

// What the karaoke display uses at the moment. Control texts of a song may change it; the user's own choice stays in
// Settings.h.
namespace GlobalStuff {

inline QString KaraokeFontName = "Comic Sans MS";
inline int32_t KaraokeFontSize = 36;
inline bool bRightToLeft = false;
inline bool bSubtitles = false;
inline bool bKaraokeBarscrolling = false;
inline QImage KaraokePicture;  // behind the lyrics; null for none

}  // namespace GlobalStuff
