import { vi } from 'vitest'

/** A picture may wait for the GPU, which the processor stands in for. The limit of `expect.poll` stands in the configuration. */
const LONGEST_WAIT_MS = 10_000

const { waitFor } = vi
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: LONGEST_WAIT_MS, ...options })

/** Test files share the storage of a browser: what one keeps there is none of the next one's business. */
localStorage.clear()
sessionStorage.clear()

/** React marks each of its steps for a profiler that nobody opens here: an eighth of what panels take. */
Object.assign(console, { timeStamp: undefined, createTask: undefined })
