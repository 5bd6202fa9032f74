/**
 * Cuts an answer about a session down to two fixed lists of fields and checks that both halves
 * belong to one person. Null passes through as null, while an answer whose user id is no string,
 * or differs from the session's `userId`, ends in an error.
 */
const USER_FIELDS = ['id', 'name', 'email', 'emailVerified', 'image', 'createdAt', 'updatedAt', 'onboardedAt']
const SESSION_FIELDS = ['id', 'userId', 'expiresAt', 'createdAt', 'updatedAt']

type Fields = Record<string, unknown>

/** What the page may know of the sign-in. */
export interface AccountSession {
  user: Fields & { id: string }
  session: Fields & { userId: string }
}

/** Copies the known fields alone: the session's token stays in the host. */
export function parseAccountSession(value: unknown): AccountSession | null {
  if (value === null) return null
  // Object() makes an empty object of undefined, so such an answer reaches the id check below
  // instead of failing here.
  const { user, session } = Object(value) as Partial<Record<string, unknown>>
  const [person, signIn] = [pick(user, USER_FIELDS), pick(session, SESSION_FIELDS)]
  if (typeof person.id !== 'string' || signIn.userId !== person.id) {
    throw new Error('Invalid account session response')
  }
  return { user: { ...person, id: person.id }, session: { ...signIn, userId: person.id } }
}

function pick(value: unknown, names: readonly string[]): Fields {
  const fields = Object(value) as Fields
  return Object.fromEntries(names.filter((name) => name in fields).map((name) => [name, fields[name]]))
}
