import { ERROR_TEXTS } from '@/base/error-texts'

export default { errors: ERROR_TEXTS }
