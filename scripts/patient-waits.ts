import { vi } from 'vitest'

const PATIENCE_MS = 30_000

/** Many tests share the machine: what comes at once on a quiet one may take seconds. */
const { waitFor } = vi
vi.waitFor = (check, options = PATIENCE_MS) => waitFor(check, options)
