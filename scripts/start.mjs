// @ts-check
import { join } from 'node:path'
import { buildWhatChanged, installPackages, ROOT, stop } from './setup.mjs'

installPackages()
// The preview below serves what is already built, so this has to come first.
buildWhatChanged()

/**
 * A static import would be resolved before `installPackages` had run, and fail where Vite is not
 * installed yet.
 */
const { preview } = await import('vite')
try {
  const server = await preview({ configFile: join(ROOT, 'vite.config.ts'), logLevel: 'error' })
  console.log(`Quobrix Studio runs at ${server.resolvedUrls?.local[0]}`)
} catch (error) {
  stop(
    `The studio could not be served: ${error instanceof Error ? error.message : error}. Close what uses the port, or set PORT to a free one.`,
  )
}
