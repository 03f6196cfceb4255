/*
 * A plain record of named whole-number amounts, a point in time and a free-form JSON value.
 */
#pragma once

#include "engine/base/DateTime.h"
#include "engine/base/Json.h"
#include "engine/types/Marks.h"

namespace match3::testtypes {

struct Remarks {
    KEY("amounts") std::map<std::string, int> Amounts;
    KEY("since") engine::DateTime Since;
    KEY("more") engine::Json More;
};

}  // namespace match3::testtypes
