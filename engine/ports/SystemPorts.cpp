#include "ports/PortLayer.h"

namespace {

struct SystemPorts final : PortLayer {
    std::vector<std::string> Destinations() override { return {}; }
    std::vector<std::string> Sources() override { return {}; }
    std::unique_ptr<OutPort> OpenOut(int) override { return nullptr; }
    std::unique_ptr<InPort> OpenIn(int, bool, Received) override { return nullptr; }
    std::unique_ptr<OutPort> OpenSynth() override { return nullptr; }
};

}  // namespace

std::unique_ptr<PortLayer> PortLayer::System() { return std::make_unique<SystemPorts>(); }
