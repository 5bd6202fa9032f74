import { config } from 'zod'

// The page's policy forbids generated code, which schemas would try as soon as the first is made.
config({ jitless: true })

const { installHarness } = await import('./install')
installHarness()
