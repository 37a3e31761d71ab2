// The examples in README.md and docs/.
#pragma once

#include "source_folder.h"

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

namespace tests {

// A file that can't be opened gives an empty text, not an error.
inline std::string read_file(const std::filesystem::path& path) {
    return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
}

struct document_example {
    std::string heading;  // that it stands below; the second one there has " 2" behind it
    std::string language;
    std::string text;
};

// A line that begins with a fence opens or closes an example, so a # inside one is text and no
// heading. The count starts again at each heading and takes in examples of every language, so
// whoever drops some of them later doesn't change the numbers of the rest.
inline std::vector<document_example> examples_in(const char* document) {
    std::vector<document_example> all;
    std::ifstream page(std::string(SOURCE_FOLDER "/") + document);
    std::string heading;
    int count = 0;
    bool is_inside = false;
    for (std::string line; std::getline(page, line);) {
        if (line.starts_with("```")) {
            is_inside = !is_inside;
            if (is_inside)
                all.push_back({heading + (++count > 1 ? " " + std::to_string(count) : ""), line.substr(3), ""});
        } else if (is_inside) {
            all.back().text += line + "\n";
        } else if (line.starts_with("#")) {
            // Without a space find gives npos, and npos + 1 is 0, so the whole line becomes the
            // heading.
            heading = line.substr(line.find(' ') + 1);
            count = 0;
        }
    }
    return all;
}

}  // namespace tests
