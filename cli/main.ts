import { lazyToolbelt } from './lazy-toolbelt'
import { cli } from './run'
import { configureHeadless } from './settings'

process.stdout.on('error', () => {}) // whoever reads it may stop early, as head does

configureHeadless({ toolbelt: lazyToolbelt })
const result = await cli(process.argv.slice(2))
if (result) {
  process.exitCode = result.exit
  process.stdout.write(`${result.text}\n`)
}
