// Audio.load("bell.wav").then(sound => sound.play())
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class audio_class;

}  // namespace qjs
