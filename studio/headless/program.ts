import { runEngineCli } from './engine'

// Whoever started the engine as a helper may die without a word; it ends then too.
process.on('disconnect', () => process.kill(process.pid, 'SIGTERM'))
process.channel?.unref()

const { text, exitCode } = await runEngineCli(process.argv.slice(2))
process.exitCode = exitCode
process.stdout.write(`${text}\n`)
