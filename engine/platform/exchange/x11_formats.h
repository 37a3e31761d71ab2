// How X11 programs name what they hand to each other, and the bytes that they expect behind each name.
#pragma once

#include "platform/exchange/exchange_data.h"

#include "foundation/text.h"

namespace x11 {

struct data_format {
    wing::data_kind kind;
    const char* name;
    bool is_offered = true;  // else it is only read
};

// For each kind, the best one comes first.
inline constexpr data_format data_formats[] = {
    {wing::data_kind::html, "text/html"},
    {wing::data_kind::files, "text/uri-list"},
    {wing::data_kind::link, "text/x-moz-url"},
    {wing::data_kind::text, "UTF8_STRING"},
    {wing::data_kind::text, "text/plain;charset=utf-8"},
    {wing::data_kind::text, "text/plain"},
    {wing::data_kind::text, "STRING", false},
    {wing::data_kind::json, "application/json"},
    {wing::data_kind::image, "image/png"},
    {wing::data_kind::image, "image/webp", false},
    {wing::data_kind::image, "image/jpeg", false},
    {wing::data_kind::image, "image/gif", false},
    {wing::data_kind::image, "image/bmp", false},
    {wing::data_kind::image, "image/svg+xml", false},
};

// From the form in which the engine keeps them, and to it.
tool::array<tool::byte> encode(const data_format&, tool::bytes);
tool::array<tool::byte> decode(const data_format&, tool::bytes);

}  // namespace x11
