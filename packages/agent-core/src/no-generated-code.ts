import { config } from 'zod'

// The pages' policy forbids generated code, which the library tries as soon as the first record is described.
config({ jitless: true })
