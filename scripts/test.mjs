// @ts-check
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { installPackages, ROOT, runScript } from './setup.mjs'

/** Longer than any test may take, twice. */
const LONGEST_SILENCE_MS = 8 * 60_000

installPackages()
const chosen = process.argv.slice(2)
if (chosen.length > 0) {
  runScript('vitest', chosen)
} else {
  runScript('build')
  // One after the other: browsers that share the processor with everything else miss their time limits.
  for (const project of ['node', 'page', 'e2e']) {
    const left = await runTests(project)
    // A browser that has run hundreds of files can starve one or stand still: what is left has to pass in a fresh one.
    if (left.length > 0 && (await runTests(project, left)).length > 0) process.exit(1)
  }
}

/**
 * Ends a run that stands still.
 * @param {string} project
 * @param {readonly string[]} [files] all unless given
 * @returns {Promise<string[]>} those that have not passed
 */
async function runTests(project, files = []) {
  const reporters = ['--reporter=default', `--reporter=${join(ROOT, 'scripts', 'test-progress.mjs')}`]
  const vitest = join(ROOT, 'node_modules', 'vitest', 'vitest.mjs')
  const run = spawn(process.execPath, [vitest, 'run', '--project', project, ...reporters, ...files], {
    cwd: ROOT,
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    detached: process.platform !== 'win32',
  })
  const left = new Set(files)
  let hasBegun = false
  const watchdog = setTimeout(() => {
    console.error(`The ${project} tests stand still, and are ended.`)
    stopRun('SIGKILL')
  }, LONGEST_SILENCE_MS)
  run.on('message', (/** @type {{ files?: string[], passed?: string }} */ news) => {
    watchdog.refresh()
    hasBegun = true
    for (const file of news.files ?? []) left.add(file)
    if (news.passed) left.delete(news.passed)
  })
  /** With all that it started. @param {NodeJS.Signals} signal */
  function stopRun(signal) {
    if (process.platform === 'win32') run.kill(signal)
    else process.kill(-(run.pid ?? 0), signal)
  }
  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM'])) {
    process.once(signal, () => {
      stopRun(signal)
      process.exit(1)
    })
  }
  const [status] = await once(run, 'exit')
  clearTimeout(watchdog)
  // A failure outside of the tests, which another run would repeat.
  if (left.size === 0 && (status || !hasBegun)) process.exit(status ?? 1)
  return [...left]
}
