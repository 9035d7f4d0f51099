// How fast the pointer moves: how far it has come in the last tenth of a second. The times are those of its events,
// since the program may read them late.
#pragma once

#include <QElapsedTimer>
#include <QPointF>

#include <algorithm>
#include <cmath>
#include <deque>

namespace deqt {

class MouseSpeedData {
  public:
    // Centimetres per second. Above the higher one the pointer is fast, and stays so until it falls below the lower.
    void setRange(double one, double other)
    {
        low_ = std::min(one, other);
        high_ = std::max(one, other);
    }

    void resetMouseSpeed()
    {
        samples_.clear();
        speed_ = {};
    }

    // The place is in centimetres, with y downwards.
    void calculateMouseSpeed(QPointF place, double timeInMS)
    {
        // Until its next event, the pointer stays where it was.
        while (samples_.size() > 1 && samples_[1].time <= timeInMS - span) samples_.pop_front();
        speed_ = {};
        if (!samples_.empty() && timeInMS > samples_.front().time) {
            const QPointF way = place - samples_.front().place;
            speed_ = QPointF(way.x(), -way.y()) * 1000 / std::min(timeInMS - samples_.front().time, span);
        }
        samples_.push_back({timeInMS, place});
        sinceLast_.start();
    }

    // Centimetres per second, with y upwards.
    QPointF getCurrentMouseSpeed() const { return sinceLast_.hasExpired(int(span)) ? QPointF() : speed_; }

    bool checkCurrentMouseSpeed() // is it fast?
    {
        const QPointF now = getCurrentMouseSpeed();
        const double speed = std::hypot(now.x(), now.y());
        return fast_ = speed > high_ || (fast_ && speed >= low_);
    }

  private:
    static constexpr double span = 100; // milliseconds

    struct Sample {
        double time;
        QPointF place;
    };
    std::deque<Sample> samples_;
    QElapsedTimer sinceLast_;
    QPointF speed_;
    double low_ = 0.04, high_ = 0.16;
    bool fast_ = false;
};

} // namespace deqt
