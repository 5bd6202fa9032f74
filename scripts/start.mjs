// @ts-check
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { installPackages, ROOT, runScript, stop } from './setup.mjs'

installPackages()
if (isBuildOutdated()) runScript('build')

const { preview } = await import('vite')
try {
  const server = await preview({ configFile: join(ROOT, 'vite.config.ts'), logLevel: 'error' })
  console.log(`Quobrix Studio runs at ${server.resolvedUrls?.local[0]}`)
} catch (error) {
  stop(
    `The studio could not be served: ${error instanceof Error ? error.message : error}. Close what uses the port, or set PORT to a free one.`,
  )
}

function isBuildOutdated() {
  const page = join(ROOT, 'studio', 'dist', 'index.html')
  if (!existsSync(page)) return true
  const built = statSync(page).mtimeMs
  return ['studio', 'packages', 'package-lock.json', 'vite.config.ts'].some((name) =>
    isNewer(join(ROOT, name), built),
  )
}

/** @param {string} path @param {number} time @returns {boolean} */
function isNewer(path, time) {
  const info = statSync(path)
  if (!info.isDirectory()) return info.mtimeMs > time
  return readdirSync(path)
    .filter((name) => name !== 'dist' && name !== 'node_modules')
    .some((name) => isNewer(join(path, name), time))
}
