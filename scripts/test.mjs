// @ts-check
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { installPackages, ROOT, runScript, tryScript } from './setup.mjs'

const PAGE_REPORT = join(ROOT, 'node_modules', '.cache', 'page-tests.json')

installPackages()
const chosen = process.argv.slice(2)
if (chosen.length > 0) {
  runScript('vitest', chosen)
} else {
  runScript('build')
  // One after the other: browsers that share the processor with everything else miss their time limits.
  runScript('vitest', ['--project', 'node'])
  runPageTests()
  runScript('vitest', ['--project', 'e2e'])
}

/** A browser that has run hundreds of files can starve one: what fails there has to pass in a fresh browser. */
function runPageTests() {
  rmSync(PAGE_REPORT, { force: true })
  const reports = ['--reporter=default', '--reporter=json', `--outputFile.json=${PAGE_REPORT}`]
  const status = tryScript('vitest', ['--project', 'page', ...reports])
  if (status === 0) return
  /** @type {{ testResults: { name: string, status: string }[] }} */
  const { testResults } = existsSync(PAGE_REPORT)
    ? JSON.parse(readFileSync(PAGE_REPORT, 'utf8'))
    : { testResults: [] }
  const failed = testResults.filter((file) => file.status === 'failed').map(({ name }) => name)
  if (failed.length === 0) process.exit(status)
  runScript('vitest', ['--project', 'page', ...failed])
}
