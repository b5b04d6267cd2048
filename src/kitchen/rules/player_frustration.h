#pragma once
#include <string>
#include <string_view>

namespace game {
class CorvaneContext;
}

namespace kitchen {

// Whoever loses a level again and again gets more for each dish there, until he has won it.
class PlayerFrustration {
public:
    explicit PlayerFrustration(const game::CorvaneContext& context) : context_(context) {}

    static std::string getLevelLossesScalarId(std::string_view level) { return "losses_" + std::string(level); }
    int getLevelLosses(std::string_view level) const;
    void addLevelLosses(std::string_view level) const;
    double getFrustrationMultiplier(std::string_view level) const;  // a part of the price, 0 for none

private:
    const game::CorvaneContext& context_;
};

}  // namespace kitchen
