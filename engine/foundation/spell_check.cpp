/*
 * Finds misspelt words by letting ICU cut a text into words and asking Hunspell about each that
 * has letters. Words are UTF-16 outside and in the dictionary's own encoding inside, so they are
 * converted on the way in, and suggestions on the way out. The factory turns a language into the
 * path of a dictionary; get_checker() stores what it answers, null included, so a language is
 * looked up on disk once.
 */
#include "foundation/spell_check.h"

#include "foundation/encodings.h"
#include "foundation/late_libraries.h"
#include "foundation/text_convert.h"

#include <unicode/ubrk.h>
#include <hunspell.hxx>

#include <filesystem>
#include <memory>
#include <optional>

namespace tool {

namespace {

struct break_closer {
    void operator()(UBreakIterator* words) const { ubrk_close(words); }
};

class spell_checker_impl final : public spell_checker {
public:
    spell_checker_impl(const std::string& path, const std::string& language)
        : dictionary_((path + ".aff").c_str(), (path + ".dic").c_str()),
          encoding_(dictionary_.get_dict_encoding().c_str()) {
        UErrorCode status = U_ZERO_ERROR;
        words_.reset(ubrk_open(UBRK_WORD, language.c_str(), nullptr, 0, &status));
    }

    bool check(const ustring& text, const callback& tell) override {
        UErrorCode status = U_ZERO_ERROR;
        // ICU doesn't copy the text but points into it. That holds for this call, and the next one
        // sets another text before it reads.
        ubrk_setText(words_.get(), text.c_str(), text.length(), &status);
        if (U_FAILURE(status)) return true;
        bool is_well = true;
        int start = ubrk_first(words_.get());
        // "Teh cat" has boundaries at 0, 3, 4 and 7, so "Teh" is told as start 0, length 3. The
        // step moves `start` along for skipped pieces too.
        for (int end; (end = ubrk_next(words_.get())) != UBRK_DONE; start = end) {
            int kind = ubrk_getRuleStatus(words_.get());
            // Spaces, punctuation and numbers have a status outside this range.
            if (kind < UBRK_WORD_LETTER || kind >= UBRK_WORD_LETTER_LIMIT) continue;
            wchars word(text.c_str() + start, size_t(end - start));
            // Addresses and names of files come as one word.
            if (word.contains(u'.') || is_known(word)) continue;
            is_well = false;
            tell(SPELL_CORRECTIVE_ACTION::get_suggestions, unsigned(start), unsigned(end - start), {});
        }
        return is_well;
    }

    array<ustring> suggest(const ustring& word) override {
        array<ustring> suggestions;
        std::optional<std::string> encoded = encode(word);
        if (!encoded) return suggestions;
        for (const std::string& s : dictionary_.suggest(*encoded))
            suggestions.push(decode_text(bytes_of(s), encoding_));
        return suggestions;
    }

private:
    // Nothing when the dictionary's encoding doesn't have all of its letters.
    std::optional<std::string> encode(wchars word) const {
        array<byte> encoded;
        if (!encode_text(word, encoding_, encoded)) return {};
        // An encoder may put a substitute for a letter it lacks, so only a word that survives the
        // way back counts. One that doesn't is reported by check() and gets no suggestions.
        if (decode_text(encoded, encoding_) != word) return {};
        return std::string(encoded.begin(), encoded.end());
    }

    bool is_known(wchars word) {
        std::optional<std::string> encoded = encode(word);
        return encoded && dictionary_.spell(*encoded);
    }

    // Has to stay before encoding_: members are initialised in this order, and the encoding is
    // read from the dictionary.
    Hunspell dictionary_;
    string encoding_;
    std::unique_ptr<UBreakIterator, break_closer> words_;
};

// The folders where systems put them.
constexpr const char* folders[] = {"/usr/share/hunspell", "/usr/share/myspell/dicts", "/usr/local/share/hunspell"};

class spell_checker_factory_impl final : public spell_checker_factory {
    handle<spell_checker> create_checker(const ustring& language) override {
        std::string name(utf8::from_wchars(language).view());
        // "en-us" becomes "en_us" here and "en_US" below. Without an underscore find() gives npos,
        // and the loop doesn't run.
        std::replace(name.begin(), name.end(), '-', '_');
        // Files have the country in capitals; pages needn't.
        for (size_t i = name.find('_'); i < name.size(); ++i) name[i] = char(uchar::to_upper(uint8_t(name[i])));
        // A slash would lead to other folders, and an empty name would match files that begin with
        // an underscore.
        if (name.empty() || name.find('/') != name.npos) return nullptr;
        std::error_code error;
        for (const char* folder : folders) {
            std::string path = std::string(folder) + "/" + name;
            if (std::filesystem::exists(path + ".dic", error)) return new spell_checker_impl(path, name);
        }
        // "en" stands for any English.
        std::string found;
        for (const char* folder : folders) {
            for (const auto& file : std::filesystem::directory_iterator(folder, error)) {
                std::filesystem::path path = file.path();
                if (path.extension() != ".dic" || !path.stem().string().starts_with(name + "_")) continue;
                std::string stem = path.replace_extension();
                // Folders are listed in no fixed order, so the smallest path wins, to get the same
                // dictionary each time: en_AU before en_GB. The folder is part of the comparison,
                // so /usr/local comes before /usr/share.
                if (found.empty() || stem < found) found = stem;
            }
        }
        return found.empty() ? nullptr : new spell_checker_impl(found, name);
    }
};

}  // namespace

handle<spell_checker_factory> create_spell_checker_factory() {
    if (!has_library("hunspell")) return nullptr;
    std::error_code error;
    for (const char* folder : folders) {
        // One folder is enough, even an empty one; whether it has the language shows in
        // create_checker().
        if (std::filesystem::exists(folder, error)) return new spell_checker_factory_impl;
    }
    return nullptr;
}

}  // namespace tool
