// pack_resources OUT FILE…: packs files, and all that lies in folders, into an archive (see
// foundation/resource_archive.h), as the text of an array of bytes that a program includes. A file's number is its
// place among the names in ascending order. It is found by its path as it is given here, "img/logo.svg". Where that
// begins with "/", only the file's own name counts, or its path within the folder that is given.
#include "foundation/lzf.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

namespace fs = std::filesystem;

struct item {
    std::string name;
    std::string stored;
    size_t expanded_size = 0;
};

item read_item(const fs::path& path, std::string name) {
    std::ifstream file(path, std::ios::binary);
    std::string content{std::istreambuf_iterator<char>(file), {}};
    if (!file) throw std::runtime_error(path.string() + " can't be read");
    for (char& c : name) {
        if (c < 0) throw std::runtime_error(path.string() + ": names of resources are ASCII");
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';  // they are looked up in any letter case
    }

    std::vector<tool::byte> block(content.size());
    size_t size = tool::lzf::compress({reinterpret_cast<tool::byte*>(content.data()), content.size()}, block);
    if (!size) return {name, content};  // a picture, mostly
    return {name, std::string(block.begin(), block.begin() + long(size)), content.size()};
}

// Hidden files, as editors leave them, and the archive itself stay out of it.
void read_folder(const fs::path& folder, const fs::path& output, std::vector<item>& items) {
    const fs::path start = folder.is_absolute() ? folder : ".";
    for (fs::recursive_directory_iterator i(folder); i != fs::recursive_directory_iterator(); ++i) {
        const fs::path& path = i->path();
        std::error_code no_output_yet;
        if (path.filename().string().starts_with('.'))
            i.disable_recursion_pending();
        else if (i->is_regular_file() && !fs::equivalent(path, output, no_output_yet))
            items.push_back(read_item(path, path.lexically_normal().lexically_relative(start)));
    }
}

class search_tree {
public:
    explicit search_tree(const std::vector<item>& items) : items_(items) { add(0, items.size(), 0); }

    // Character, lower, equal, higher.
    std::vector<std::array<uint16_t, 4>> nodes;

private:
    // The names from first to last share what comes before this position. The middle one's character makes the root.
    uint16_t add(size_t first, size_t last, size_t position) {
        if (first == last) return 0xFFFF;
        auto at = [&](size_t item) { return uint16_t(items_[item].name.c_str()[position]); };
        size_t from = (first + last) / 2, to = from;
        uint16_t character = at(from);
        while (from > first && at(from - 1) == character) --from;
        while (to < last && at(to) == character) ++to;

        size_t node = nodes.size();
        if (node >= 0xFFFF) throw std::runtime_error("the names need too many nodes");
        nodes.push_back({character});
        uint16_t lower = add(first, from, position);
        uint16_t equal = character ? add(from, to, position + 1) : uint16_t(from + 1);
        uint16_t higher = add(to, last, position);
        nodes[node] = {character, lower, equal, higher};
        return uint16_t(node);
    }

    const std::vector<item>& items_;
};

std::string pack(const std::vector<item>& items) {
    std::string archive("QAr\0", 4);
    auto add = [&](size_t number, int size) {
        for (; size; --size, number >>= 8) archive += char(number);
    };
    search_tree tree(items);
    add(tree.nodes.size(), 4);
    for (const auto& node : tree.nodes) {
        for (uint16_t field : node) add(field, 2);
    }
    add(items.size(), 4);
    size_t offset = archive.size() + items.size() * 12;
    for (const item& i : items) {
        add(offset, 4);
        add(i.stored.size(), 4);
        add(i.expanded_size, 4);
        offset += i.stored.size();
    }
    for (const item& i : items) archive += i.stored;
    return archive;
}

void write_as_text(const std::string& archive, const char* path) {
    std::string text;
    for (size_t i = 0; i < archive.size(); ++i) {
        text += std::to_string(tool::byte(archive[i]));
        text += i % 32 == 31 ? ",\n" : ",";
    }
    std::ofstream file(path, std::ios::binary);
    file << text;
    if (!file.flush()) throw std::runtime_error(std::string(path) + " can't be written");
}

}  // namespace

int main(int count, char** arguments) try {
    if (count < 2) throw std::runtime_error("pack_resources OUT FILE…: of a folder with its whole path, the names begin behind it");
    std::vector<item> items;
    for (int i = 2; i < count; ++i) {
        const fs::path path = arguments[i];
        if (fs::is_directory(path))
            read_folder(path, arguments[1], items);
        else
            items.push_back(read_item(path, path.is_absolute() ? path.filename() : path.lexically_normal()));
    }
    std::ranges::sort(items, {}, &item::name);
    const auto twin = std::ranges::adjacent_find(items, {}, &item::name);
    if (twin != items.end()) throw std::runtime_error(twin->name + " is the name of two files");
    write_as_text(pack(items), arguments[1]);
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
