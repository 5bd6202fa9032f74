/*
 * Passes on shared error texts, so their wording is edited in the imported module.
 */
import { START_ERROR_TEXTS } from '@/base/error-texts'

export default { errors: START_ERROR_TEXTS }
