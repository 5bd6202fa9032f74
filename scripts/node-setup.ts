import { afterAll, vi } from 'vitest'

/** Test files share a process, which spares each of them its start. What one leaves there is none of the next one's business. */
vi.resetModules()

const { env } = process
const settings = { ...env }
const globals = Object.getOwnPropertyDescriptors(globalThis)

afterAll(async () => {
  await vi.dynamicImportSettled()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  process.env = env
  for (const name of Object.keys(env)) {
    if (!(name in settings)) delete env[name]
  }
  Object.assign(env, settings)
  for (const name of Object.getOwnPropertyNames(globalThis)) {
    if (name in globals) Object.defineProperty(globalThis, name, globals[name as keyof typeof globals])
    else Reflect.deleteProperty(globalThis, name)
  }
})
