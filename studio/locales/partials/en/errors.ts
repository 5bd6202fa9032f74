/*
 * The error texts live in a base module, and this only hangs them under `errors`, so changing a
 * wording there changes it here too.
 */
import { EDITOR_ERROR_TEXTS } from '@/base/error-texts'

export default { errors: EDITOR_ERROR_TEXTS }
