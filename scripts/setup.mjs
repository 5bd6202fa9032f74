// @ts-check
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const ROOT = fileURLToPath(new URL('..', import.meta.url))

/** Installs the locked packages unless they are there. */
export function installPackages() {
  requireNode()
  if (areLockedPackagesInstalled()) return
  console.log('Installing the packages …')
  const { status } = spawnSync('npm', ['ci', '--include=dev'], {
    cwd: ROOT,
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: process.platform === 'win32',
  })
  if (status !== 0) {
    stop('The packages could not be installed. Check the network connection and run the command again.')
  }
}

function requireNode() {
  /** @type {{ engines: { node: string } }} */
  const { engines } = readJson('package.json')
  const oldest = engines.node.replace('>=', '')
  if (process.versions.node.localeCompare(oldest, 'en', { numeric: true }) >= 0) return
  stop(`This is Node.js ${process.versions.node}. Install ${oldest} or later and run the command again.`)
}

/** npm keeps beside the packages what it installed. Those for other systems stay out. */
function areLockedPackagesInstalled() {
  const record = 'node_modules/.package-lock.json'
  if (!existsSync(join(ROOT, record))) return false
  const installed = readJson(record).packages
  return Object.entries(readJson('package-lock.json').packages).every(
    ([path, { version, optional }]) =>
      optional || !path.startsWith('node_modules/') || installed[path]?.version === version,
  )
}

/** What pages and programs are made of. */
const SOURCES = ['agent-host', 'cli', 'desktop', 'packages', 'studio', 'package-lock.json']

/** Builds pages and programs unless they are as new as their sources. */
export function buildWhatChanged() {
  const built = ['studio/dist/index.html', 'dist/quobrix.js'].map(
    (file) => statSync(join(ROOT, file), { throwIfNoEntry: false })?.mtimeMs ?? 0,
  )
  const configs = readdirSync(ROOT).filter((name) => name.endsWith('.config.ts'))
  const isOutdated = [...SOURCES, ...configs].some((name) => isNewer(join(ROOT, name), Math.min(...built)))
  if (isOutdated) runScript('build')
}

/** @param {string} path @param {number} time @returns {boolean} */
function isNewer(path, time) {
  const info = statSync(path)
  if (!info.isDirectory()) return info.mtimeMs > time
  return readdirSync(path)
    .filter((name) => name !== 'dist' && name !== 'node_modules')
    .some((name) => isNewer(join(path, name), time))
}

/** @param {string} file */
function readJson(file) {
  return JSON.parse(readFileSync(join(ROOT, file), 'utf8'))
}

/**
 * Runs a script of package.json and ends this process when it fails.
 * @param {string} name
 * @param {string[]} [args]
 */
export function runScript(name, args = []) {
  const { status } = spawnSync('npm', ['run', '--silent', name, '--', ...args], {
    cwd: ROOT,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) process.exit(status ?? 1)
}

/**
 * @param {string} sentence
 * @returns {never}
 */
export function stop(sentence) {
  console.error(sentence)
  process.exit(1)
}
