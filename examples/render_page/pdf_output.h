// Pages of paper in a PDF file, in place of a picture.
#pragma once

#include "view/print_view.h"

// For what stands between the margins of a sheet of letter paper.
tool::handle<html::print_view> make_paper_view();
tool::array<tool::byte> make_pdf(html::print_view&);
