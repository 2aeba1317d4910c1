#include "play/Player.h"

#include <algorithm>
#include <system_error>
#include <utility>

#include "play/Clock.h"
#include "play/Take.h"
#include "play/Transport.h"

namespace {

/// The last bar with sound. A note that ends on a bar line doesn't reach into the next bar.
int32_t LastBar(const CMidiSequence& song) {
    const int32_t end = song.LastTick();
    int32_t id = song.Last();
    while (id && song.At(id).ticks == end && IsNoteOff(song.At(id).status)) id = song.At(id).previous;
    return song.BarAt(song.At(id).ticks == end ? end : end - 1);
}

}  // namespace

Player::Player(Transport& transport, CMidiPort& port, MidiMessageOut& out, Take& take, const StyleSound& sound,
               const Mutes& mutes)
    : transport_(transport), port_(port), out_(out), take_(take), sound_(sound), mutes_(mutes) {}

Player::~Player() {
    if (thread_.joinable()) thread_.join();
}

bool Player::Play(std::shared_ptr<const CMidiSequence> song, const PlayOrder& order, const CChord& chord) {
    if (playing_) return false;
    if (thread_.joinable()) thread_.join();
    order_ = order;
    song_ = std::move(song);
    score_ = MakeScore(chord);
    next_ = nullptr;
    if (!transport_.Begin(score_->start, score_->song->ticksPerQuarter)) return false;

    take_.Begin(order.record);
    const Performance::Options options{order.repeat && score_->end < INT32_MAX, order.record && order.metronome,
                                       order.halfTempo};
    performance_ = std::make_unique<Performance>(options, *score_, transport_, port_, out_, sound_, mutes_);
    playing_ = true;
    try {
        thread_ = Clock::StartThread([this] {
            performance_->Run();
            take_.End(performance_->End());
            playing_ = false;
            transport_.End();
        });
    } catch (const std::system_error&) {
        take_.Begin(false);
        playing_ = false;
        transport_.End();
        return false;
    }
    return true;
}

void Player::Stop() noexcept { transport_.RequestStop(); }

void Player::Follow(const CChord& chord) {
    if (!playing_) {
        song_ = nullptr;
        score_ = nullptr;
        next_ = nullptr;
        return;
    }
    if (song_->ChangeCount() == changeCount_ && chord == chord_) return;
    std::unique_ptr<const Score> score = MakeScore(chord);
    const bool waited = performance_->HandOver(score.get()) != nullptr;
    if (!waited && next_) score_ = std::move(next_);
    next_ = std::move(score);
}

void Player::ReleaseNotes() noexcept {
    if (playing_) performance_->ReleaseNotes();
}

/// A copy of the song with the range in ticks, which follows the bars.
std::unique_ptr<const Score> Player::MakeScore(const CChord& chord) {
    changeCount_ = song_->ChangeCount();
    chord_ = chord;

    auto score = std::make_unique<Score>();
    score->song = song_->Copy();
    score->style = dynamic_cast<const CStyle*>(score->song.get());
    score->chord = chord;
    const CMidiSequence& song = *score->song;
    score->start = song.BarStart(std::max(order_.startBar, 1));
    if (!playing_ && !order_.record && score->start > song.LastTick())
        score->end = score->start;  // behind the song there is nothing to play, but room for more
    else if (order_.endBar > 0)
        score->end = song.BarStart(order_.endBar + 1);
    else if (order_.record)
        score->end = INT32_MAX;
    else if (order_.repeat)
        score->end = song.BarStart(std::max(LastBar(song), order_.startBar) + 1);
    else
        score->end = song.LastTick() + 1;
    return score;
}
