import { cli } from './run'

process.stdout.on('error', () => {}) // whoever reads it may stop early, as head does

const result = await cli(process.argv.slice(2))
if (result) {
  process.exitCode = result.exit
  process.stdout.write(`${result.text}\n`)
}
