#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>

#include "Delivered.h"

namespace {

const std::filesystem::path manual = CONTENT "help";

std::string Page(const std::filesystem::path& file) {
    std::ifstream stream(file);
    return {std::istreambuf_iterator<char>(stream), {}};
}

}  // namespace

TEST(Manual, HasWhatItsPagesLinkTo) {
    const std::regex link("(?:href|src)=\"([^\"#]*)(?:#([^\"]*))?\"");
    int links = 0;
    for (const auto& file : std::filesystem::directory_iterator(manual)) {
        if (file.path().extension() != ".htm") continue;
        const std::string page = Page(file.path());
        for (std::sregex_iterator found(page.begin(), page.end(), link), end; found != end; ++found, ++links) {
            const std::string name = (*found)[1], place = (*found)[2];
            const std::filesystem::path target = name.empty() ? file.path() : manual / name;
            EXPECT_TRUE(std::filesystem::is_regular_file(target)) << file.path() << " " << name;
            if (place.empty()) continue;
            EXPECT_NE(Page(target).find("id=\"" + place + '"'), std::string::npos) << file.path() << " #" << place;
        }
    }
    EXPECT_GT(links, 0);
}

TEST(Manual, TellsBarAndTempoOfEachStyle) {
    const std::string page = Page(manual / "styles.htm");
    for (const auto& [name, style] : Styles()) {
        const TimeSignature signature = style->SignatureAt(style->FirstTick(1));
        std::string row = std::regex_replace(std::filesystem::path(name).stem().string(), std::regex("&"), "&amp;");
        row += "</td><td>" + std::to_string(signature.numerator) + '/' + std::to_string(signature.denominator);
        row += "</td><td class=\"number\">" + std::to_string(style->tempo) + '<';
        EXPECT_NE(page.find("<td>" + row), std::string::npos) << row;
    }
}
