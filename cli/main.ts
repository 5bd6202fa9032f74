import { cli } from './run'

const result = await cli(process.argv.slice(2))
if (result) {
  process.exitCode = result.exit
  process.stdout.write(`${result.text}\n`)
}
