// How fast the pointer moves, from its last three places.
#pragma once

#include <QPointF>

#include <algorithm>
#include <cmath>
#include <vector>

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
    void calculateMouseSpeed(QPointF place, double nowInMS)
    {
        constexpr size_t kept = 3;
        constexpr double rest = 500;
        speed_ = {};
        if (samples_.size() == kept && nowInMS > samples_.front().time &&
            !(place == samples_.back().place && nowInMS - samples_.back().time > rest)) {
            const QPointF way = place - samples_.front().place;
            speed_ = QPointF(way.x(), -way.y()) * 1000 / (nowInMS - samples_.front().time);
        }
        if (!samples_.empty() && samples_.back().time == nowInMS) samples_.pop_back();
        if (samples_.size() == kept) samples_.erase(samples_.begin());
        samples_.push_back({nowInMS, place});
    }

    QPointF getCurrentMouseSpeed() const { return speed_; } // centimetres per second, with y upwards

    bool checkCurrentMouseSpeed() // is it fast?
    {
        const double speed = std::hypot(speed_.x(), speed_.y());
        return fast_ = speed > high_ || (fast_ && speed >= low_);
    }

  private:
    struct Sample {
        double time;
        QPointF place;
    };
    std::vector<Sample> samples_;
    QPointF speed_;
    double low_ = 0.04, high_ = 0.16;
    bool fast_ = false;
};

} // namespace deqt
