// What fontconfig has answered programs of this user, kept in a file of the user's cache: reading all of its rules
// takes a program that starts longer than reading its page.
#pragma once

#include <map>
#include <string>

#include <fontconfig/fontconfig.h>

#include <ctime>

namespace xskia {

// Without locks of its own.
class font_answers {
public:
    // Answers of before hold as long as the fonts, the rules, the language and the program are the same.
    font_answers();
    // Whether the last program found all of its answers here.
    bool were_enough() const { return is_known_ && !was_short_; }

    const std::string* find(const std::string& question) const;
    void add(const std::string& question, const std::string& answer);

    // The rules and folders from which answers come from now on, read since that time.
    void come_from(FcConfig*, const timespec& since);
    // For the next program. Who can't write there does without.
    void keep();

private:
    void read(const std::string& text);

    std::string path_;     // empty where nothing can be kept
    std::string sources_;  // lines with the state and the path of each file and folder
    std::map<std::string, std::string> answers_;
    bool is_known_ = false, is_changed_ = false;
    bool was_short_ = false, is_short_ = false;  // of answers to the last program, and to this one
};

}  // namespace xskia
