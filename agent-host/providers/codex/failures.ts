/*
 * Turns the error of a failed turn into a `CodexFailure` with a text for the person, and marks a
 * refused sign-in, so that callers needn't read the text.
 */
import { z } from 'zod'

const httpErrorSchema = z.record(z.string(), z.object({ httpStatusCode: z.number().nullish() }))

export const turnErrorSchema = z.object({ message: z.string(), codexErrorInfo: z.unknown() })

const CONNECTION_ERRORS = [
  'httpConnectionFailed',
  'responseStreamConnectionFailed',
  'responseStreamDisconnected',
]

export class CodexFailure extends Error {
  override name = 'CodexFailure'

  constructor(
    message: string,
    /** The model service doesn't know the account or key. */
    readonly isRefusal = false,
  ) {
    super(message)
  }
}

/** Why a turn failed, as the person reads it. */
export function codexFailure(error: z.infer<typeof turnErrorSchema> | null | undefined): CodexFailure {
  if (!error) return new CodexFailure('Codex ended this request early. Completed edits are kept.')
  const { message, codexErrorInfo } = error
  // The info is either a plain string, which fails the schema and gives no kind, or an object
  // keyed by kind: `{ httpConnectionFailed: { httpStatusCode: 401 } }` gives that kind and 401, a
  // refusal.
  const [kind, info] = Object.entries(httpErrorSchema.safeParse(codexErrorInfo).data ?? {})[0] ?? []
  const status = info?.httpStatusCode
  if (codexErrorInfo === 'unauthorized' || status === 401 || status === 403) {
    return new CodexFailure(
      'The model service refused the sign-in of Codex. Sign in to Codex again, then continue. Completed edits are kept.',
      true,
    )
  }
  // A status means that the service did answer, so a 502 falls through to Codex's own message.
  if (kind && CONNECTION_ERRORS.includes(kind) && !status) {
    return new CodexFailure(
      'Codex could not reach its model service. Check the internet connection, then continue. Completed edits are kept.',
    )
  }
  return new CodexFailure(message || 'Codex could not complete this request.')
}
