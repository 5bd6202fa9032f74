import { config } from 'zod'

// The page's policy forbids generated code, which schemas would try as soon as the first is made.
config({ jitless: true })

const [{ installHarness }, { registerChecks }] = await Promise.all([
  import('./install'),
  import('../checks/register'),
])
installHarness()
registerChecks()
