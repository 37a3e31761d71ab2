// @import, @include, @font-face and @image-map: what a sheet brings from elsewhere.
#include "css/sheet_parser.h"
#include "css/values/value_evaluation.h"
#include "dom/document.h"
#include "dom/early_files.h"
#include "dom/page_changes.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "net/request.h"
#include "platform/application.h"
#include "view/request_rights.h"

namespace html {

using tool::value;

// ---- @import

// Rules are sorted by the key of their sheet: what is imported goes between the rules before and after it.
void sheet_parser::read_import() {
    // The address is copied out of the token before read_until moves the lexer on. What stands
    // between the address and the semicolon is the media text, which may be empty.
    int token = lexer_.next_value_token();
    tool::string url(lexer_.token_utf8());
    tool::wchars media;
    if ((token != css_token::string && token != css_token::url) || !lexer_.read_until(';', media))
        return skip(statement_, debug_severity::rejected, "in @import statement at (%s(%d))\n");
    import(tool::url::combine(source_.url, url), media);

    // This must come after import, which copies source_ with the old key. The imported sheet keeps
    // that key and the rest of this one gets a greater one: "A" becomes "B", and "z", which has no
    // successor here, becomes "zB", which sorts behind "z". The key must not be empty, as its last
    // character is read.
    tool::string& key = source_.origin_key;
    if (key[size_t(key.length() - 1)] < 'z')
        ++key.mutable_chars()[key.length() - 1];
    else
        key += 'B';
}

// Starts from a copy of this sheet's source and replaces what differs. Built-in sheets are parsed
// on the spot; others go through a request, which needs a document with a view.
void sheet_parser::import(const tool::string& url, tool::wchars media) {
    constexpr int deepest = 32;
    sheet_source imported = source_;
    // The sheet's own address is compared apart from the chain because it is added to the chain
    // only for the sheet that is imported, a few lines below.
    if (url == source_.url || source_.import_chain.contains(url) || source_.import_chain.size() == deepest) {
        report(debug_severity::rejected, "@import of %s inside itself at (%s(%d))\n", url);
        return;
    }
    constexpr int most = 1000;
    // Counted for the whole document, not for one chain. Sheets that each import two others double
    // in number at every level without ever importing themselves, which the test of the chain
    // wouldn't notice.
    if (owner_ && ++owner_->imported_sheets > most)
        return report(debug_severity::rejected, "@import of %s, one of too many, at (%s(%d))\n", url);
    imported.url = url;
    imported.line = 1;
    imported.media = media;
    imported.import_chain.push(source_.url);
    imported.condition = condition_;

    // Such a sheet is parsed to its end by a parser of its own before this one reads its next
    // statement. It needs no view, so it also works without a document.
    constexpr tool::chars built_in("fenlow:");
    if (url.to_slice().starts_with(built_in)) {
        tool::ustring name = tool::utf8::to_wide_string(url.to_slice().skip(built_in.length()));
        tool::ustring text = tool::utf8::to_wide_string(gool::application::instance().get_builtin_resource(name));
        return sheet_parser(*bag_, owner_, imported, text).read_sheet();
    }
    html::view* v = owner_ ? owner_->view() : nullptr;
    if (!v) return;
    // The sheet may arrive when this parser is long gone, so the request carries what is needed to
    // go on. parse_arrived_sheet builds a source from these fields again: one that is added to
    // sheet_source has to be passed on in both places, or loaded sheets lose it.
    tool::handle<request> load = new request(url, request::data_type::style);
    load->initiator = owner_;
    load->cause = imported.given_by;
    load->origin_key = imported.origin_key;
    load->media = imported.media;
    load->import_chain = imported.import_chain;
    load->condition = imported.condition;
    // What is at hand is read before the next statement, which may refer to it. The document reads the rest when it
    // arrives.
    const bool is_read_now = is_at_hand(url);
    // Marked before the request is issued, so that a sheet that arrives during the call is left to
    // the lines below.
    if (is_read_now) load->set_consumed();
    issue_request(*v, load, is_read_now);
    // Goes on only with a sheet that has arrived and whose mark is as it was left above. A sheet
    // that wasn't at hand but came at once is unmarked and is read here too; if somebody else has
    // marked it in the meantime, it has been dealt with.
    if (load->get_progress() != request::progress::succeeded || load->is_consumed() != is_read_now) return;
    load->set_consumed();
    parse_arrived_sheet(*bag_, *owner_, *load);
}

// What a sheet says of its own encoding, in its first bytes, or its server. Others are written like their page.
static tool::string encoding_of(const request& sheet, const document& owner) {
    constexpr std::string_view start = "@charset \"";
    const tool::bytes data = sheet.data_bytes();
    // Looks no further than 64 bytes: a name whose closing quote lies behind them isn't found. The
    // smaller of the two lengths keeps short sheets within their data.
    const std::string_view text(reinterpret_cast<const char*>(data.begin()), std::min<size_t>(data.length(), 64));
    // For @charset "utf-8"; the name starts at 10 and the closing quote stands at 15, which leaves
    // 5 characters. Without the exact start or the quote, the position is npos.
    const size_t end = text.starts_with(start) ? text.find('"', start.size()) : text.npos;
    if (end != text.npos) return tool::string(text.substr(start.size(), end - start.size()));
    // What the server said of the sheet comes before the encoding of the page. The result can
    // still be empty when neither is known.
    return sheet.encoding.is_empty() && owner.document_request ? owner.document_request->encoding : sheet.encoding;
}

// Also the way back in for sheets that import has requested: the key, the chain and the condition
// come from the request, so the rules sort and apply as if they had been read in place.
void parse_arrived_sheet(style_bag& bag, document& owner, const request& arrived) {
    sheet_source source;
    // Relative addresses in the sheet are resolved against this one, so it has to be the address
    // at which loading ended.
    source.url = arrived.get_final_url();
    source.origin_key = arrived.origin_key;
    source.media = arrived.media;
    source.import_chain = arrived.import_chain;
    source.condition = arrived.condition;
    source.given_by = arrived.cause;
    static const int content_style = attr::id_of_name("content-style");
    // Only for a sheet that the frame around this document has caused. The test for null matters:
    // a sheet without a cause in a document without a frame would otherwise compare equal.
    if (const element* frame = arrived.cause.get(); frame && frame == frame_of(owner)) {
        if (is_led_away(*frame, content_style, source.url)) return;  // its server has led on
        owner.sheets_of_frame.emplace_back(source.url);
    }
    // The mark travels in the chain, and import copies the chain, so what this sheet imports
    // carries it as well.
    if (!has_brought_programs(owner, arrived)) source.import_chain.push(sheet_source::anybodys_text);
    parse_style_sheet(bag, owner, source, tool::decode_text(arrived.data_bytes(), encoding_of(arrived, owner)));
}

// ---- @include

// Views run no scripts for style sheets; the statement is only checked.
void sheet_parser::read_include() {
    // Takes a string, then a string or an address, then any number of plain words up to the
    // semicolon or the end of the sheet.
    bool understood = lexer_.next_value_token() == css_token::string;
    int token = lexer_.next_value_token();
    understood &= token == css_token::string || token == css_token::url;
    // Reads at least one token, so the address itself isn't taken for the end of the statement.
    do token = lexer_.next_value_token();
    while (token == css_token::identifier);
    if (!understood || (token != ';' && token != css_token::end))
        skip(statement_, debug_severity::rejected, "in @include statement at (%s(%d)):\n");
}

// ---- @font-face

// Whether a source names a kind of file that can be read, or none.
static bool is_known_format(tool::wchars behind_address) {
    // Searches for parts of words: "woff" also finds woff2. In the same way "opentype" finds
    // embedded-opentype, so such a file is turned down by its ending .eot in read_font_sources,
    // not here.
    auto names = [&](const char16_t* word) { return behind_address.index_of(tool::wchars(word)) >= 0; };
    return !names(u"format(") || names(u"woff") || names(u"truetype") || names(u"opentype") || names(u"collection");
}

// One a line, to be tried in this order. local(name) means what the system has installed. Pages put a file in front
// that only one old browser could read.
tool::string sheet_parser::read_font_sources() {
    tool::string all;
    // Each round takes one source and the text behind it, up to the comma. When read_until finds
    // no further comma, the round that runs is the last.
    for (bool is_last = false; !is_last;) {
        const value source = values().read_one();
        tool::wchars behind;
        is_last = !lexer_.read_until(',', behind);
        tool::string address;
        if (source.is_function_call(u"local"))
            address = tool::string("local:") + tool::utf8::from_wchars(source.get_function()->param(0).to_string());
        else if (source.is_string())
            address = tool::utf8::from_wchars(source.get_chars());
        // Sources that can't be used are passed over, so the result may be empty; read_font_face
        // then rejects the whole rule.
        if (address.is_empty() || address.to_slice().chop('?').ends_with(".eot") || !is_known_format(behind)) continue;
        // A plain string is still relative to the sheet. Values with the unit url, and local
        // names, are taken as they are.
        if (source.is_string() && source.units() != value::url) address = tool::url::combine(source_.url, address);
        if (!all.is_empty()) all += "\n";
        all += address;
    }
    return all;
}

void sheet_parser::read_font_face() {
    const char16_t* start = statement_;
    if (lexer_.next_declaration_token() != '{')
        return skip(start, debug_severity::rejected, "in @font-face statement at (%s(%d))\n");
    tool::ustring family, range;
    tool::string sources;
    // The end of the sheet closes the block as the brace does, and what was read until then
    // counts.
    for (int token; (token = lexer_.next_declaration_token()) != '}' && token != css_token::end;) {
        if (token == ';') continue;
        const char16_t* item = lexer_.token_start();
        tool::ustring name(lexer_.token_text());
        value v;
        if (token == css_token::identifier && lexer_.next_declaration_token() == ':') {
            if (name == u"src") {
                // Read apart because it is a list. A later src replaces the earlier one, even when
                // none of its sources can be used.
                sources = read_font_sources();
                lexer_.skip_statement();
                continue;
            }
            v = values().read_one();
        }
        // Also reached with no identifier or no colon, as v was never set then. Only this
        // declaration is lost; the loop goes on behind it.
        if (v.is_undefined()) {
            skip(item, debug_severity::rejected, "in @font-face statement at (%s(%d))\n");
            continue;
        }
        // The first value tells all. Only a family without quotes may have several words.
        const char16_t* first = lexer_.token_start();
        lexer_.skip_statement();
        if (name == u"font-family") {
            // For My Font; the first value is only My, so the name is taken from the text up to
            // the semicolon, which is cut off. With quotes, the string value is the name.
            tool::wchars words = lexer_.text_from(first);
            if (words.ends_with(u";")) words = words.sub(0, int(words.length()) - 1);
            family = *first == '"' || *first == '\'' ? v.get_string() : tool::ustring(words.trim());
        } else if (name == u"unicode-range") {
            // Kept as text from the property's name on, without looking into it.
            range = tool::ustring(lexer_.text_from(item));
        }
    }
    if (family.is_empty() || sources.is_empty())
        return report(debug_severity::rejected, "in @font-face statement, declaration is not complete at (%s(%d))\n");
    // Files for parts of the characters are families of their own, which are asked one after the other.
    if (!range.is_empty()) family = family + u"\n" + range;
    // With a range, the family is now its name, a line break and the text of the range, so two
    // rules for one name with different ranges don't replace each other.
    bag_->add_font(family, sources, condition_);
    if (owner_) bag_->register_fonts(owner_);
}

// ---- @image-map

void sheet_parser::read_image_map() {
    const char16_t* start = statement_;
    // Skips from the start of the statement: unlike in @font-face, one bad declaration costs the
    // whole rule.
    auto fail = [&] { skip(start, debug_severity::rejected, "in @image-map statement at (%s(%d))\n"); };
    if (lexer_.next_declaration_token() != css_token::identifier) return fail();
    tool::ustring name(lexer_.token_text());
    if (lexer_.next_declaration_token() != '{') return fail();

    image_map_rule map;
    for (int token; (token = lexer_.next_declaration_token()) != '}' && token != css_token::end;) {
        if (token == ';') continue;
        tool::ustring property(lexer_.token_text());
        // Only these two are read as lists of groups. In other properties the items are the single
        // values.
        bool is_list = property == u"items" || property == u"src";
        if (token != css_token::identifier || lexer_.next_declaration_token() != ':' ||
            !values().read(value_reader::place::declaration, is_list))
            return fail();
        tool::slice<value> items = values().items();
        if (property == u"cells") {
            // Columns come first: "cells: 4 2" makes 4 columns and 2 rows. Any other number of
            // values ends the rule.
            if (items.size() != 2 || !items[0].is_number() || !items[1].is_number()) return fail();
            map.columns = items[0].get_int();
            map.rows = items[1].get_int();
        } else if (property == u"items") {
            for (const value& group : items) map.cells.push(group);
        } else if (property == u"src") {
            for (const value& group : items) {
                image_map_rule::source source;
                // Address and resolution may stand in either order. Without an address there is no
                // source, whereas the resolution may be left out.
                for (const value& part : group.style_items()) {
                    if (part.is_string() && part.units() == value::url)
                        source.url = tool::utf8::from_wchars(part.get_chars());
                    if (part.is_number()) source.resolution = part.get_int();
                }
                if (source.url.is_empty()) return fail();
                map.sources.push(source);
            }
        }
    }
    // Only the sources are demanded here. Without a document, a complete rule is read and has no
    // effect.
    if (map.sources.is_empty())
        report(debug_severity::rejected, "in @image-map statement, declaration is not complete at (%s(%d))\n");
    else if (owner_ && !owner_->define_image_map(name, map))
        report(debug_severity::ignored, "in @image-map statement, failed to parse items at (%s(%d))\n");
}

}  // namespace html
