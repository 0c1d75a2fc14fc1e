/*
 * Maps a light's role to its word in the stage's messages; a role without a case gives a null
 * string.
 */
#include "app/stage/service/light_name.h"

#include "app/l10n/stage_messages.h"

namespace quillo {

QString lightName(LightRole role) {
    switch (role) {
        case LightRole::key: return stageMessages().key();
        case LightRole::fill: return stageMessages().fill();
        case LightRole::rim: return stageMessages().rim();
    }
    return {};
}

}  // namespace quillo
