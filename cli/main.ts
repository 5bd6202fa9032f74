/*
 * Starts the command line with the user's toolbelt and writes its answer to standard output.
 */
import { lazyToolbelt } from './lazy-toolbelt'
import { cli } from './run'
import { configureHeadless } from './settings'

process.stdout.on('error', ({ code, message }: NodeJS.ErrnoException) => {
  if (code === 'EPIPE') return // whoever reads it may stop early, as head does
  process.stderr.write(`quobrix: The answer could not be written: ${message}\n`)
  process.exitCode = 1
})

configureHeadless({ toolbelt: lazyToolbelt })
const result = await cli(process.argv.slice(2))
if (result) {
  // Setting exitCode instead of calling process.exit lets a piped answer drain first.
  process.exitCode = result.exit
  process.stdout.write(`${result.text}\n`)
}
