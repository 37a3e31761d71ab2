// Zip archives: read whole into memory, and written.
#pragma once

#include "foundation/dictionary.h"

#include <functional>

namespace tool {

// Whether these bytes begin as a zip archive does.
bool is_zip(bytes);

// The items of an archive by name, in its order. Views and documents serve addresses from it, scripts read it.
class cabinet : public resource_x<cabinet> {
public:
    class item : public resource_x<item> {
    public:
        string name;
        bool is_folder = false;
        uint32_t attributes = 0;  // the archive's external ones
        array<byte> data;
    };

    // Adds what the archive holds, up to the first item that is damaged or needs another password. False when it has
    // such an item, whose name is told, or can't be read at all. Of items of one name the first counts.
    bool load_zip(bytes archive, const string& password = {}, string* broken_item = nullptr);
    void add_item(const string& name, array<byte> data, uint32_t attributes = 0, bool is_folder = false);

    int item_count() const { return items_.size(); }
    const handle<item>& item_at(int index) const { return items_.at(index).value; }
    // Null when there is none. The letter case counts.
    item* find_item(const string& name) const;
    // False for folders too. The cabinet keeps the data.
    bool get_file_data(const string& name, bytes& data) const;

private:
    dictionary<string, handle<item>> items_;
};

// Gives the next entry to write; false when there is none. What it throws ends the writing, and reaches the caller.
using zip_producer = std::function<bool(string& name, array<byte>& data, uint32_t& attributes)>;

// False when anything failed. Memory then holds what came before, and a file is as it was.
bool zip_to_memory(const zip_producer&, array<byte>& out);
bool zip_to_file(const string& path, const zip_producer&, const string& password = {});

}  // namespace tool
