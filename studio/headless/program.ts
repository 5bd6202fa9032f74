import { runEngineCli } from './engine'

// Whoever started the engine as a helper may die without a word; it cleans up and ends then too.
const end = () => process.kill(process.pid, 'SIGTERM')
process.on('disconnect', end)
process.channel?.unref()
if (process.connected === false) end()
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {}) // nobody reads them by then

const { text, exitCode } = await runEngineCli(process.argv.slice(2))
process.exitCode = exitCode
process.stdout.write(`${text}\n`)
